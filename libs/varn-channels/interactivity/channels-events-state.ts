import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { isEventDisplayModeOn, SignalEventDisplayModeFlags } from 'libs/chart-dataset/signal-events-display';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { action, observableRef } from 'mobx';
import type { ChannelDescriptor } from '../channel-descriptor';
import type { Channels } from '../channels';

/** What the events belong to. */
export type EventsSource =
  | { type: 'channel'; channel: ChannelDescriptor | undefined }
  | { type: 'range calc'; rangeCalc: { readonly rangeAccess?: { readonly channel?: { readonly id: SignalId } } } };

type EventsDataset = Pick<Dataset, 'datasetSysSafe'>;

/** The engine's objects may be gone, as while another project is opened. */
export function areSignalEventsDisplayed({
  id,
  dataset,
  eventDisplayMode,
}: Pick<Signal, 'id' | 'eventDisplayMode'> & { readonly dataset: EventsDataset }): boolean {
  if (id.zorbelId === undefined) return false;
  try {
    if (!dataset.datasetSysSafe?.signalHasEvents(id.zorbelId)) return false;
  } catch (error) {
    console.warn('The engine could not tell of events:', error instanceof Error ? error.message : error);
    return false;
  }
  return isEventDisplayModeOn(SignalEventDisplayModeFlags.EventMarkers, eventDisplayMode);
}

/**
 * Which signals show the marks of events in the lanes. The layer that draws the marks puts its own functions in place of those for
 * the pointer.
 */
export class ChannelsEventsState {
  /** Lane by lane. */
  @observableRef accessor visibleEventSignals: readonly SignalId[] = [];

  /** Answers whether there were events. */
  onClick: (x: number, y: number) => Promise<boolean> = () => Promise.resolve(false);
  onMouseMove: (x: number, y: number) => void = () => {};
  onMouseLeave: () => void = () => {};
  closeEventPopup: () => void = () => {};

  private heardDataset: Dataset | undefined;
  private stopListening: (() => void) | undefined;

  constructor(
    readonly channels: Pick<Channels, 'dataset' | 'lanes'>,
    readonly source: EventsSource,
  ) {
    this.listen();
  }
  release(): void {
    this.stopListening?.();
    this.stopListening = undefined;
  }
  /** The lanes may have got another dataset since. */
  private listen(): void {
    const { dataset } = this;
    if (dataset === this.heardDataset) return;
    this.release();
    this.heardDataset = dataset;
    if (!isEventSource(dataset)) return;
    dataset.register(this.onDatasetEvent);
    this.stopListening = () => dataset.unregister(this.onDatasetEvent);
  }

  get dataset(): Dataset {
    return this.channels.dataset;
  }
  private readonly onDatasetEvent = ({ type }: ModelEvent): void => {
    if (type === 'data changed') this.updateVisibleEvents();
  };

  @action updateVisibleEvents(): void {
    this.listen();
    this.visibleEventSignals = this.channels.lanes.flatMap(({ signals }) =>
      signals.filter(areSignalEventsDisplayed).map(({ id }) => id),
    );
  }
}
