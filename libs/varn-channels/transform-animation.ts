/** Values that glide to where they go, a step with each frame of the display. */
import type { Scaling } from 'libs/chart-dataset/linear-scaling';
import { runInAction } from 'mobx';

export const kTransformAnimationMs = 200;

type Interpolate<T> = (start: T, end: T, time: number) => T;

const pending = new Map<string, { frame: number; showEnd(): void }>();

/** A newer animation of the same key replaces the older one where it stands. The last value set is the end itself. */
export function animate<T>(
  start: T,
  end: T,
  durationMs: number,
  interpolate: Interpolate<T>,
  set: (value: T) => void,
  key?: string,
): void {
  cancelAnimation(key);
  let startedAt: number | undefined;
  const request = () => {
    const frame = requestAnimationFrame(onFrame);
    if (key) pending.set(key, { frame, showEnd: () => runInAction(() => set(end)) });
  };
  const onFrame = (now: number) => {
    startedAt ??= now;
    const progress = (now - startedAt) / durationMs;
    const isUnderWay = progress < 1;
    if (key && !isUnderWay) pending.delete(key);
    runInAction(() => set(isUnderWay ? interpolate(start, end, progress) : end));
    if (isUnderWay) request();
  };
  request();
}

/** For changes that must not be overwritten by what was begun before. */
function cancelAnimation(key: string | undefined): void {
  const found = key ? pending.get(key) : undefined;
  if (key === undefined || !found) return;
  cancelAnimationFrame(found.frame);
  pending.delete(key);
}

/** For whoever needs the values now, as to store them. */
export function finishAnimations(): void {
  for (const [key, { showEnd }] of [...pending]) {
    cancelAnimation(key);
    showEnd();
  }
}

const limited = (time: number): number => Math.min(1, Math.max(0, time));

const interpolateLinearly: Interpolate<number> = (start, end, time) => start + (end - start) * limited(time);

/** Slow at both ends. */
export const interpolateCubically: Interpolate<number> = (start, end, time) => {
  const t = limited(time);
  return interpolateLinearly(start, end, t < 0.5 ? 4 * t ** 3 : 0.5 * (2 * t - 2) ** 3 + 1);
};

export const interpolateLinearTransform: Interpolate<Scaling> = (start, end, time) => ({
  factor: interpolateCubically(start.factor, end.factor, time),
  offset: interpolateCubically(start.offset, end.offset, time),
});

export const interpolateLinearTransforms: Interpolate<readonly Scaling[]> = (starts, ends, time) =>
  starts.map((start, index) => interpolateLinearTransform(start, ends[index] ?? start, time));
