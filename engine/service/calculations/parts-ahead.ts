import { kItemsPerChunk, type Level } from 'engine/samples/levels';
import { Urgency } from '../workers/lane';
import type { Computation } from '../workers/work';
import type { WorkerPool } from '../workers/worker-pool';

/** A view at its worst zoom needs nine. Those of places left behind make room. */
const kMostParts = 12;

interface Part {
  /** Until it is there, and when it cannot be had. */
  items: Float32Array | undefined;
  cancel: () => void;
}

/** What the parts are made from; undefined while that is not complete. */
type Describe = () => Computation | undefined;

/**
 * Places of a series that somebody looks at before the computation has reached them. Where results follow from the samples near
 * them, they are computed at once.
 */
export class PartsAhead {
  private readonly parts = new Map<string, Part>();

  constructor(
    private readonly pool: WorkerPool,
    private readonly describe: Describe,
    private readonly onMade: () => void,
  ) {}

  items(level: Level, first: number, count: number): Float32Array | undefined {
    const position = Math.floor(first / kItemsPerChunk[level]);
    const part = this.parts.get(`${level}:${position}`) ?? this.begin(level, position);
    const start = first - position * kItemsPerChunk[level];
    return part?.items?.subarray(start, start + count);
  }

  drop(): void {
    for (const { cancel } of this.parts.values()) cancel();
    this.parts.clear();
  }

  private begin(level: Level, position: number): Part | undefined {
    const described = this.describe();
    if (!described) return undefined;
    const { parts } = this;
    const key = `${level}:${position}`;
    const samples = kItemsPerChunk[level] * level;
    const part: Part = { items: undefined, cancel: () => {} };
    parts.set(key, part);
    part.cancel = this.pool.freestLane.add({
      urgency: Urgency.kAsked,
      work: () => ({ kind: 'part', ...described, level, from: position * samples, to: (position + 1) * samples }),
      done: ({ samples: items }) => {
        if (!items || parts.get(key) !== part) return;
        part.items = items;
        this.onMade();
      },
      // Its turn comes with all others.
      failed: () => {},
    });
    // What was looked at before is not waited for any more.
    const [oldest] = parts.keys();
    if (parts.size > kMostParts && oldest !== undefined) {
      parts.get(oldest)?.cancel();
      parts.delete(oldest);
    }
    return part;
  }
}
