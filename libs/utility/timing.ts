/**
 * One-shot timeouts on animation frames, for places where ordinary timers fire late, notably while sampling. Without
 * animation frames they are ordinary timers.
 */
export const kDefaultTimeoutMs = 0;

export interface RequestTimeoutHandle {
  timeoutId: number | ReturnType<typeof setTimeout> | undefined;
}

const hasFrames = (): boolean => typeof requestAnimationFrame === 'function';

/**
 * Calls back once, on the first frame after more than the timeout has passed. A previous handle is cancelled first, so that
 * of a burst of requests only the last one fires.
 */
export function requestTimeout(
  callback: () => void,
  timeoutMs = kDefaultTimeoutMs,
  previous?: RequestTimeoutHandle,
): RequestTimeoutHandle {
  clearRequestTimeout(previous);
  if (!hasFrames()) return { timeoutId: setTimeout(callback, timeoutMs) };

  const start = performance.now();
  const handle: RequestTimeoutHandle = { timeoutId: -1 };
  const onFrame = () => {
    if (performance.now() - start > timeoutMs) callback();
    else handle.timeoutId = requestAnimationFrame(onFrame);
  };
  handle.timeoutId = requestAnimationFrame(onFrame);
  return handle;
}

export function clearRequestTimeout(handle?: RequestTimeoutHandle): void {
  if (!handle) return;
  if (typeof handle.timeoutId === 'number' && hasFrames()) cancelAnimationFrame(handle.timeoutId);
  else clearTimeout(handle.timeoutId);
  handle.timeoutId = undefined;
}
