/*
 * Calculates the marks that show the value of each trace at the pointer. The computed allTrackers
 * first reads all that shall bring a recalculation: the pointer, the view, the drawn traces and an
 * atom that reports fetched samples. It then calls calcTrackers untracked, which goes through the
 * lanes, finds the delta reference of each and has signalTracker make a mark for each signal. A
 * new cause for recalculation therefore has to be read before the untracked part.
 */
import { SysEventType } from 'engine/protocol/enums';
import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { ChunkDescriptor } from 'libs/chart-dataset/dataset-interfaces';
import type { SysEventObserver } from 'libs/chart-dataset/recording-device-manager';
import type { Signal } from 'libs/chart-dataset/signal';
import { PixelPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import { DeltaStart } from 'libs/varn-delta/delta-start';
import { getAnchor, getValueAt } from 'libs/varn-delta/value-at';
import { computed, createAtom, type IAtom, untracked } from 'mobx';
import { calculateTracker, fixupTrackersInChannel, type Tracker } from './calculate-tracker';
import { type ViewX, viewX, viewY, type WorldX, worldX } from './position-tracker';

export const ITraceTrackers = 'ITraceTrackers';

/** For all channels without one. */
interface DeltaReference {
  position: TickPositionRecord;
  channel: ChannelDescriptor | undefined;
  /**
   * Taken from the id and not from the channel, so that a reference whose id leads to no channel
   * does not pass for one that covers all lanes.
   */
  isForAll: boolean;
}

const isCovered = (lane: ChannelView, { isForAll, channel }: DeltaReference): boolean =>
  isForAll || channel === lane.descriptor;

/**
 * Hands calculateTracker the pixel geometry as numbers and the rest as functions. Unit, range and
 * anchor are asked by block, because the block under the pointer is only found on the way and each
 * can have its own unit.
 */
export function signalTracker(
  lane: ChannelView,
  signal: Signal,
  mouseX: ViewX,
  leftEdge: WorldX,
  worldLength: WorldX,
  width: number,
  pixMap: BlockPixelMap,
  delta?: DeltaReference,
): Tracker | undefined {
  const { dataAccess } = signal.dataset;
  return calculateTracker({
    mouseX,
    worldOffsetX: leftEdge,
    worldLengthInVirtualPixels: worldLength,
    viewLeftX: viewX(0),
    viewRightX: viewX(width),
    pixMap,
    channelTop: viewY(lane.internalTopPixel),
    channelHeight: lane.internalDataHeight,
    accessData: ({ blockIndex, offsetInBlock }) =>
      dataAccess
        .accessPixelDataValue(signal.id, new PixelPosition(blockIndex, offsetInBlock), pixMap.ticksPerPixel)
        .unwrapOrUndefined(),
    signalDisplayMode: signal.eventDisplayMode,
    signalUnit: blockIndex => signal.getUnit(blockIndex).unwrapOrUndefined(),
    yRangeInPrefixedUnits: blockIndex => lane.channelYRangeInPrefixedUnits(blockIndex, signal).unwrapOrUndefined(),
    signalColor: () => signal.color,
    // Without an anchor the value is shown as it is, not as a difference.
    anchor: blockIndex => (delta && isCovered(lane, delta) ? getAnchor(signal, delta.position, blockIndex) : undefined),
    // Read at the pointer itself, not where the data item begins: mouse 4 with left edge 100 asks
    // for world pixel 104. Differences need it, since a drawn value can be an extreme of many
    // samples.
    exactValue: () => getValueAt(signal, pixMap.virtualPixelToTickPositionForCursor(mouseX + leftEdge)),
  });
}

/** The values of all traces under the pointer, kept with the lanes that it is over. */
export class TraceTrackers {
  readonly iid = ITraceTrackers;

  constructor(readonly host: Channels) {}

  /** In the order of the lanes and their signals. */
  static calcTrackers(
    isMouseOver: boolean,
    lanes: readonly ChannelView[],
    { blockPixelMap }: Pick<BlocksView, 'blockPixelMap'>,
    pointer: { x: number },
    leftEdge: WorldX,
    worldLength: WorldX,
    width: number,
  ): Tracker[] {
    if (!isMouseOver) return [];
    return lanes.flatMap(lane => {
      // The first signal speaks for the lane. A lane without signals has no reference and yields
      // no marks.
      const delta = lane.signals[0]?.dataset.deltaStart;
      const reference =
        delta instanceof DeltaStart && delta.position ? describeDelta(delta, delta.position) : undefined;
      const trackers = lane.signals.flatMap(
        signal =>
          signalTracker(lane, signal, viewX(pointer.x), leftEdge, worldLength, width, blockPixelMap, reference) ?? [],
      );
      return fixupTrackersInChannel(trackers, lane.internalTopPixel, lane.internalDataHeight);
    });
  }

  /**
   * Tells when samples were fetched, but not of the block that is being recorded: more of it comes in all the time. Also when a
   * value is there that was late.
   */
  @computed private get arrivals(): IAtom {
    const { dataset, blocksView } = this.host;
    const { dataAccess } = dataset;
    const tell = ({ blockIndex }: ChunkDescriptor) => {
      if (blockIndex !== blocksView.blockPixelMap.recordingBlockIndex) arrivals.reportChanged();
    };
    const tellOfLateValues: SysEventObserver = (_error, type) => {
      if (type === SysEventType.kOnUpdateChannels) arrivals.reportChanged();
    };
    // MobX calls the first function when the atom gets an observer and the second when it has lost
    // the last. Both must pass the same tell and tellOfLateValues, or the callbacks would stay
    // registered.
    const arrivals = createAtom(
      'fetched samples',
      () => {
        dataAccess.registerReceiveDataCallback(tell);
        dataset.registerSysEventObserver(tellOfLateValues);
      },
      () => {
        dataAccess.unregisterReceiveDataCallback(tell);
        dataset.unregisterSysEventObserver(tellOfLateValues);
      },
    );
    return arrivals;
  }

  /** How high and in which colour each trace is drawn, and which part of its range: the marks follow it. */
  @computed private get traces(): object[] {
    // Only the length of this is used. Each recalculation makes a new array, which is enough to
    // make allTrackers calculate again.
    return this.host.lanes.flatMap(lane => {
      const { internalTopPixel: top, internalDataHeight: height } = lane;
      return lane.signals.map(signal => ({
        top,
        height,
        color: signal.color,
        ...lane.transformRange({ min: 0, max: 1 }, signal, true),
      }));
    });
  }

  /** Follows the pointer, the view, its signals and their scales. */
  @computed get allTrackers(): readonly Tracker[] {
    const { isMouseOver, lanes, blocksView } = this.host;
    // Until it has moved, nobody knows where the pointer is.
    if (!isMouseOver || blocksView.cursorX === 0 || this.traces.length === 0) return [];
    // Comes after the early return, so the dataset is listened to only while there can be marks.
    this.arrivals.reportObserved();
    const { scrollable, cursorPosition, width, blockPixelMap } = blocksView;
    const leftEdge = worldX(scrollable?.leftEdgeVirtualPixel ?? 0);
    const worldLength = worldX(blockPixelMap.getWorldLengthInVirtualPixels());
    // Whatever the calculation reads for a signal or block does not become a dependency; the
    // values read above and the atom decide when it runs again.
    return untracked(() => {
      try {
        return TraceTrackers.calcTrackers(isMouseOver, lanes, blocksView, cursorPosition, leftEdge, worldLength, width);
      } catch {
        // One signal that fails takes the marks of all lanes with it, until something that is
        // followed changes. The error does not reach the readers of the computed.
        console.warn('Unable to draw all trackers; usually means the calculation for this signal is still committing.');
        return [];
      }
    });
  }

  /**
   * Nothing to release: the callbacks go with the last observer of the atom.
   */
  dispose(): void {}
}

const describeDelta = (delta: DeltaStart, position: TickPositionRecord): DeltaReference => ({
  position,
  channel: delta.channel,
  isForAll: delta.channelId === undefined,
});

export const isTraceTrackers = (extension: unknown): extension is TraceTrackers =>
  (extension as Partial<TraceTrackers> | null | undefined)?.iid === ITraceTrackers;
