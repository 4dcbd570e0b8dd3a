/**
 * Frames that go on without a picture: in a minimised window, and with the screen off or locked, the browser makes none.
 * Callbacks that have waited for 100 ms run from a timer. Install it before any library loads.
 */
export function installFrames(view: Window): void {
  const request = view.requestAnimationFrame.bind(view);
  const cancel = view.cancelAnimationFrame.bind(view);
  let waiting = new Map<number, FrameRequestCallback>();
  let running = new Map<number, FrameRequestCallback>();
  let lastId = 0;
  let frame = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const run = (time: number) => {
    cancel(frame);
    clearTimeout(timer);
    frame = 0;
    running = waiting;
    waiting = new Map();
    for (const [id, callback] of running) {
      running.delete(id); // one callback may cancel another of the same frame
      try {
        callback(time);
      } catch (error) {
        reportError(error);
      }
    }
  };

  view.requestAnimationFrame = callback => {
    if (!frame) {
      frame = request(run);
      timer = setTimeout(() => run(performance.now()), 100);
    }
    waiting.set(++lastId, callback);
    return lastId;
  };
  view.cancelAnimationFrame = id => {
    waiting.delete(id);
    running.delete(id);
  };
}
