/** Where regions lie in lanes, in pixels of the lanes area. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import type { ReadonlyRegion } from './readonly-region';

export interface RegionRectangle {
  left: number;
  width: number;
  top: number;
  height: number;
}

/** A lane, as far as its place goes. */
export interface PlacedLane {
  readonly internalTopPixel: number;
  readonly internalDataHeight: number;
}

/** Lane runs by the lists of signals, which regions on all signals share, for as long as the lanes stay. */
export type ContiguousChannelsCache = WeakMap<readonly SignalId[], readonly (readonly PlacedLane[])[]>;

/**
 * One rectangle for each run of adjacent lanes that show signals of the region. None for a region beside the view, unless it is
 * the active one.
 */
export function getPositioningForRegion(
  region: ReadonlyRegion,
  blocksView: Pick<BlocksView, 'blockPixelMap' | 'tickPosToClientPix' | 'width'>,
  regions: { readonly currentRegionId: string | undefined },
  visibleSignalIds: readonly SignalId[],
  channels: readonly PlacedLane[],
  laneSignals: readonly (readonly SignalId[])[],
  contiguousChannels: ContiguousChannelsCache,
): RegionRectangle[] {
  if (!blocksView.blockPixelMap) return [];
  const { signalSet } = region;
  const { ids } = signalSet;
  const isVisible = () => signalSet.intersects(visibleSignalIds);
  const runs =
    contiguousChannels.get(ids) ?? (isVisible() ? contiguousChannelsForRegion(channels, signalSet, laneSignals) : []);
  contiguousChannels.set(ids, runs);
  if (runs.length === 0) return [];
  const left = blocksView.tickPosToClientPix(region.leftTickPos);
  const right = blocksView.tickPosToClientPix(region.rightTickPos);
  if (region.id !== regions.currentRegionId && (right < 0 || left > blocksView.width)) return [];

  return runs.flatMap(run => {
    const [first] = run;
    const last = run.at(-1);
    if (!first || !last) return [];
    const top = first.internalTopPixel;
    return { left, width: Math.abs(right - left), top, height: last.internalTopPixel + last.internalDataHeight - top };
  });
}

export function contiguousChannelsForRegion<Lane>(
  channels: readonly Lane[],
  signalSet: Pick<SignalSet, 'intersects'>,
  laneSignals: readonly (readonly SignalId[])[],
): Lane[][] {
  const runs: Lane[][] = [];
  let run: Lane[] | undefined;
  channels.forEach((lane, index) => {
    if (!signalSet.intersects(laneSignals[index] ?? [])) {
      run = undefined;
      return;
    }
    if (!run) {
      run = [];
      runs.push(run);
    }
    run.push(lane);
  });
  return runs;
}
