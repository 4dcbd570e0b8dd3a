import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalBadge } from 'libs/components/signal-badge';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

interface SignalLabel {
  signal: Signal;
  /** In pixels of the lanes area. */
  position: { left: number; top: number; width: number; height: number };
}

/** The regions of the lanes, as far as their legends need them. */
export interface RegionsWithLegends {
  readonly dataset: Dataset;
  readonly regions: { readonly currentRegion?: object | undefined };
  /** One list for each lane that the region covers only in part. */
  getSignalLabelsForRegion(region: object): readonly (readonly SignalLabel[])[];
}

export const hasLegends = (regions: object | undefined): regions is RegionsWithLegends =>
  typeof (regions as Partial<RegionsWithLegends> | undefined)?.getSignalLabelsForRegion === 'function';

const kHelp = (
  <HelpContent title="Active Region" content={[{ content: 'The signals of the channel that the region includes.' }]} />
);

/** Tells which signals of a lane belong to the active region, where it does not include all of them. */
export const ActiveRegionLegends = observer(function ActiveRegionLegends({ model }: { model: RegionsWithLegends }) {
  const { currentRegion } = model.regions;
  const legends = currentRegion ? model.getSignalLabelsForRegion(currentRegion) : [];
  if (legends.length === 0) return null;
  const all = model.dataset.signals.all;
  return (
    <div {...hoverHelp(kHelp)}>
      {legends.flat().map(({ signal, position }) => (
        <Place key={`${signal.id.localId} ${position.top}`} style={position}>
          <SignalBadge
            componentSize="small"
            signalColor={signal.color}
            isCalculated={signal.isCalculated}
            title={localise('active-region-legends.title', 'Region includes ${0}', signal.getUniqueDisplayName(all))}
          />
        </Place>
      ))}
    </div>
  );
});

const Place = styled.div`
  position: absolute;
`;
