import { autorun, untracked } from 'mobx';
import type { ChannelView } from './channel-view';
import type { ChannelViewYState } from './channel-view-state';
import { isScaleHeld } from './kept-scale';

interface UnitsAtLeft {
  block: number;
  /** Without prefix, by the local ids of the lane's signals; nothing for a signal that has no data there. */
  units: ReadonlyMap<string, string | undefined>;
  scale: ChannelViewYState;
}

/**
 * Fits a lane once more when its signals have one unit again, because one left it, or has another unit: the scale that it has
 * was made for mixed units, and says nothing of these values. Lanes stay as they are when the view moves on to another block,
 * and when an undo has put another scale in place of the one for mixed units. The answer ends it.
 */
export function fitWhenUnitsAgree(getLanes: () => readonly ChannelView[]): () => void {
  const known = new WeakMap<ChannelView, UnitsAtLeft>();
  return autorun(() => {
    for (const lane of getLanes()) {
      const before = known.get(lane);
      const now = getUnitsAtLeft(lane);
      const isSameBlock = before?.block === now.block;
      // While blocks are read anew, a signal may lack its unit for a moment.
      if (isSameBlock && [...now.units].some(([id, unit]) => unit === undefined && before.units.get(id))) continue;
      known.set(lane, now);
      if (isSameBlock && before.scale === now.scale && areMixed(before) && !areMixed(now) && !isScaleHeld(lane))
        untracked(() => lane.autoScale());
    }
  });
}

function getUnitsAtLeft({ blocksView, signals, channelViewYState }: ChannelView): UnitsAtLeft {
  const block = blocksView.scrollable?.blockContainingUnitsAtLeft ?? 0;
  const unitOf = (signal: (typeof signals)[number]) => signal.getUnit(block).unwrapOrUndefined()?.unprefixedUnitName;
  return {
    block,
    units: new Map(signals.map(signal => [signal.id.localId, unitOf(signal)])),
    scale: channelViewYState,
  };
}

const areMixed = ({ units }: UnitsAtLeft): boolean =>
  new Set([...units.values()].filter(unit => unit !== undefined)).size > 1;
