import { placeNotLess } from 'libs/utility/array';
import type { Cycle } from '../cycles/cycle-finder';
import type { BlockCycles } from '../cycles/find-cycles';
import type { SampledPart } from './range-samples';

/** The cycles that lie in a range with both their events, with their lengths in seconds. */
export interface RangeCycles {
  events: number;
  cycles: readonly (Cycle & { seconds: number; isNext: boolean })[];
  /** Nothing that comes later in the block changes them. */
  areCertain: boolean;
}

export function cyclesInRange(
  parts: readonly SampledPart[],
  cyclesOf: (part: SampledPart) => BlockCycles,
): RangeCycles {
  let events = 0;
  let areCertain = true;
  const cycles = parts.flatMap(part => {
    const found = cyclesOf(part);
    areCertain &&= part.end <= found.certain;
    events += placeNotLess(found.events, part.end) - placeNotLess(found.events, part.first);
    const inside = found.cycles.slice(
      placeNotLess(found.cycles, part.first, ({ first }) => first),
      placeNotLess(found.cycles, part.end, ({ end }) => end),
    );
    return inside.map((cycle, i) => ({
      ...cycle,
      seconds: (cycle.end - cycle.first) / part.signal.samplesPerSec,
      isNext: i > 0 && inside[i - 1].end === cycle.first,
    }));
  });
  return { events, cycles, areCertain };
}

export function meanOf<T>(items: readonly T[], value: (item: T) => number): number | undefined {
  return items.length === 0 ? undefined : items.reduce((sum, item) => sum + value(item), 0) / items.length;
}

export function periodDeviation({ cycles }: RangeCycles): number | undefined {
  const middle = meanOf(cycles, cycle => cycle.seconds);
  const variance = middle === undefined ? undefined : meanOf(cycles, cycle => (cycle.seconds - middle) ** 2);
  return variance === undefined ? undefined : Math.sqrt(variance);
}

/** From each cycle to the next one of the same block, gaps apart. */
export function periodChange({ cycles }: RangeCycles): number | undefined {
  const changes = cycles.flatMap((cycle, i) => (cycle.isNext ? [cycle.seconds - cycles[i - 1].seconds] : []));
  const square = meanOf(changes, value => value * value);
  return square === undefined ? undefined : Math.sqrt(square);
}
