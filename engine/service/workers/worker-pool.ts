import os from 'node:os';
import { Lane } from './lane';
import type { Calculator } from './thread-worker';

/** Makes a calculator; `onLost` is called when it has forgotten everything. */
export type MakeCalculator = (onLost: () => void) => Calculator;

/** The threads for calculations. The first is kept free for what follows a running recording. */
export class WorkerPool {
  private readonly lanes: Lane[];

  constructor(
    make: MakeCalculator,
    onLost: (lane: Lane) => void,
    count = Math.min(4, Math.max(2, os.cpus().length - 2)),
  ) {
    this.lanes = Array.from({ length: count }, () => {
      const lane: Lane = new Lane(make(() => onLost(lane)));
      return lane;
    });
  }

  get isIdle(): boolean {
    return this.lanes.every(lane => lane.load === 0);
  }

  get liveLane(): Lane {
    return this.lanes[0] as Lane;
  }

  /** All others. */
  get backgroundLanes(): readonly Lane[] {
    return this.lanes.slice(1);
  }

  /** The one with the least to do. */
  get freestLane(): Lane {
    return this.backgroundLanes.reduce((best, lane) => (lane.load < best.load ? lane : best));
  }

  /** Always the same for the same text: it remembers what it has found out. */
  laneFor(text: string): Lane {
    let hash = 0;
    for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0;
    return this.lanes[1 + (Math.abs(hash) % (this.lanes.length - 1))] as Lane;
  }

  stop(): void {
    for (const lane of this.lanes) lane.stop();
  }
}
