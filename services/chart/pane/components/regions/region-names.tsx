import { rgbToCss } from 'libs/color/utility';
import type { Channels } from 'libs/varn-channels/channels';
import { ChannelsRegions, kRegionHandleWidthPixels } from 'libs/varn-regions/lanes-regions';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { NameOverData } from '../name-over-data';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';

/** At the left border, where the numbers of the scales stand over the data. */
const kScaleNumbersWidth = 32;

/** The type of the active region, and of the one under the pointer. Over the traces, in the part of the region that is in view. */
export const RegionNames = observer(function RegionNames({ lanes }: { lanes: Channels }) {
  const { regions, isMouseOver } = lanes;
  if (!(regions instanceof ChannelsRegions)) return null;
  const { activeRegion: active, draggingRegion } = regions;
  const touched = draggingRegion?.region ?? (isMouseOver ? regions.regionUnderMouse : undefined);
  return (
    <>
      {active && <RegionName model={regions} region={active} />}
      {touched && touched.id !== active?.id && <RegionName model={regions} region={touched} />}
    </>
  );
});

interface RegionNameProps {
  model: ChannelsRegions;
  region: ReadonlyRegion;
}

/** Once for each run of lanes that the region covers. */
const RegionName = observer(function RegionName({ model, region }: RegionNameProps) {
  // Only the lanes decide on them; where the region begins changes with every frame of a scroll.
  const tops = useComputed(region, () => model.getPositioningForRegion(region).map(({ top }) => top));
  if (!region.prototype.isSpecificType()) return null;
  const place = placedBy<HTMLDivElement>(({ style }) => {
    const { left = 0, width = 0 } = model.getPositioningForRegion(region)[0] ?? {};
    const isInView = left + width > 0 && left < model.blocksView.width;
    style.display = isInView ? 'flex' : 'none';
    style.setProperty('--region-left', `${Math.max(kScaleNumbersWidth, Math.round(left))}px`);
  });
  return tops.map(top => (
    <Line key={top} ref={place} style={{ top }}>
      <Name data-testid="region-name" aria-label={region.type} style={{ borderColor: rgbToCss(region.displayColor) }}>
        {region.type}
      </Name>
    </Line>
  ));
});

/** The space before the name gives way where the view ends. */
const Line = styled.div`
  position: absolute;
  right: 0;
  left: 0;
  pointer-events: none;

  &::before {
    flex: 0 1 var(--region-left);
    content: '';
  }
`;

const Name = styled(NameOverData)`
  flex: none;
  margin-left: ${kRegionHandleWidthPixels}px;
`;
