/** The shipped waveforms, as the program has them once it has loaded its plug-ins. */
import fs from 'node:fs';
import vm from 'node:vm';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { readPlugin } from 'libs/varn-plugins/load-plugin';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';

const kFile = 'plugins/Stimulator Waveforms/Waveforms/Waveforms.js';

export function loadShippedWaveformsHere(): void {
  (globalThis as { window?: unknown }).window ??= globalThis;
  if (getFeaturesStore().allOfType('Stimulator Waveform').length > 0) return;
  const module = { exports: {} };
  vm.runInThisContext(`(function (module) {${fs.readFileSync(kFile, 'utf8')}\n})`)(module);
  addWaveforms(module.exports, kFile);
}

/** As after a change of their plug-in. */
export function loadShippedWaveformsAnew(): void {
  const store = getFeaturesStore();
  for (const waveform of store.allOfType('Stimulator Waveform')) store.remove(waveform);
  loadShippedWaveformsHere();
}

/** Of a plug-in of the user, unless the file is one of the program's. */
export function addWaveforms(exports: object, file = 'Own.js'): void {
  const result = readPlugin(makePluginDescriptor(file), { ...exports });
  if (result.type === 'error') throw new Error(result.error.message);
  for (const feature of result.plugin.features) getFeaturesStore().add(feature);
}
