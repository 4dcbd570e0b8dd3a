import { findCyclePreset } from './presets';

/** Initial peak heights from before beats were sought in the strength of an ECG and in the upper part of a pulse. */
const kFormerValues: ReadonlyMap<string, number> = new Map([
  ['Heart - ECG', 3],
  ['Heart - ECG (small animal)', 3],
  ['Heart - Pulse', 1.5],
]);

/** What a peak height that was stored then is today: as many times the initial one as it was, in digits that can be read. */
export function presentHeight(preset: string, height: number): number {
  const former = kFormerValues.get(preset);
  if (former === undefined) return height;
  return Number(((height / former) * findCyclePreset(preset).value).toPrecision(3));
}
