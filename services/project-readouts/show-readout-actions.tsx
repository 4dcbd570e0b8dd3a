/** What the properties of a channel and of a signal offer about readouts. */
import type { Signal } from 'libs/chart-dataset/signal';
import { StandardButton } from 'libs/components/standard-buttons';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { observer } from 'mobx-react-lite';
import { channelReadoutsDescription, kSignalReadoutDescription } from './readout-menus';
import { getReadoutsAccess } from './readouts-access';

interface ShowReadoutsModel {
  readonly description: string;
  show(): void;
}

/**
 * Asks for one readout per signal, in the order given. Without access to readouts the loop runs
 * through and does nothing.
 */
const showAll = (signals: readonly Signal[]): void => {
  const readouts = getReadoutsAccess(getProject() as FullProject | undefined);
  for (const { dataset, id } of signals) readouts?.createReadout(dataset, id);
};

export const makeShowChannelReadoutsModel = ({
  channel,
}: {
  channel: { readonly signals: readonly Signal[] };
}): ShowReadoutsModel => ({
  // A getter, so the text is worked out at each read. ShowReadouts reads it while it renders as an
  // observer, so a change of observable state behind the text can redraw the button. Spreading the
  // model into another object would freeze the text.
  get description() {
    return channelReadoutsDescription(channel as Parameters<typeof channelReadoutsDescription>[0]);
  },
  show: () => showAll(channel.signals),
});

export const makeShowSignalReadoutModel = ({
  channelSignal,
}: {
  channelSignal: { readonly signal: Signal };
}): ShowReadoutsModel => ({
  description: kSignalReadoutDescription,
  show: () => showAll([channelSignal.signal]),
});

const ShowReadouts = observer(function ShowReadouts({ model }: { model: ShowReadoutsModel }) {
  return <StandardButton text={model.description} onClick={() => model.show()} />;
});

/**
 * One component under two names: what differs between a channel and a signal lies wholly in the
 * model passed in.
 */
export const ShowReadoutChannelPropertiesAction = ShowReadouts;
export const ShowReadoutSignalPropertiesAction = ShowReadouts;
