import type { Kept, MemoryBudget } from '../memory-budget';

/**
 * Memory for results. It goes to a thread and comes back with them: making and freeing some for each step would take as long as
 * many a step.
 */
export class ResultRooms {
  private readonly free = new Map<ArrayBuffer, Kept>();

  constructor(private readonly memory: MemoryBudget) {}

  take(length: number): Float32Array {
    for (const [room, kept] of this.free) {
      if (room.byteLength < 4 * length) continue;
      kept.free();
      this.free.delete(room);
      return new Float32Array(room, 0, length);
    }
    return new Float32Array(length);
  }

  /** Nobody looks at these results any more. */
  giveBack(results: Float32Array): void {
    const room = results.buffer as ArrayBuffer;
    const kept = this.memory.keep(room.byteLength, () => this.free.delete(room));
    this.free.set(room, kept);
  }
}
