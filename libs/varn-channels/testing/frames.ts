/** Frames of a display that the test shows one by one. */
import { vi } from 'vitest';

/**
 * Stands in for the browser's frame requests. Its clock starts at 0 and moves only when show is
 * told by how much.
 */
export class TestFrames {
  private now = 0;
  private next = 1;
  private requested = new Map<number, (now: number) => void>();

  constructor() {
    vi.stubGlobal('requestAnimationFrame', (callback: (now: number) => void) => {
      this.requested.set(this.next, callback);
      return this.next++;
    });
    vi.stubGlobal('cancelAnimationFrame', (frame: number) => this.requested.delete(frame));
  }

  show(afterMs = 0): void {
    this.now += afterMs;
    const { requested } = this;
    // Replaced before the callbacks run, so that a frame requested by one of them waits for the
    // next show. An animation thus advances one step per call.
    this.requested = new Map();
    for (const callback of requested.values()) callback(this.now);
  }
  get areRequested(): boolean {
    return this.requested.size > 0;
  }
}
