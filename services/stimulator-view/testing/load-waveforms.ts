/** The shipped waveforms, as the program has them once it has loaded its plug-ins. */
import fs from 'node:fs';
import vm from 'node:vm';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { addWaveforms } from '../shipped-waveforms';

export function loadShippedWaveformsHere(): void {
  (globalThis as { window?: unknown }).window ??= globalThis;
  if (getFeaturesStore().allOfType('Stimulator Waveform').length > 0) return;
  const text = fs.readFileSync('plugins/Stimulator Waveforms/Waveforms/Waveforms.js', 'utf8');
  const module = { exports: {} };
  vm.runInThisContext(`(function (module) {${text}\n})`)(module);
  addWaveforms(module.exports);
}
