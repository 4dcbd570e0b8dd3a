/**
 * Brings the waveforms that come with the program into the window. They must be there before a project is opened: the settings
 * of waveforms that are missing are only kept, not used.
 */
import { getPath } from 'libs/file-utility/path';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import * as zorbelEnums from 'libs/zorbel-sys/zorbel-enums';
import { getHost } from 'shell/host/current-host';
import { kStimulatorWaveformType, type ScriptWaveform } from './util/stimulator-script-accessors';

type OfferedModule = (module: { exports: object }, exports: object, require: (name: string) => never) => void;
interface WaveformsModule {
  features(libraries: object): ScriptWaveform[];
}

/**
 * Passes over a name that the store already holds under this type, so the first entry stays in
 * place and a second call with the same exports changes nothing.
 */
export function addWaveforms(exports: object): void {
  const store = getFeaturesStore();
  for (const feature of (exports as WaveformsModule).features({ 'zorbel-enums': zorbelEnums })) {
    if (store.get(feature.name, kStimulatorWaveformType)) continue;
    const descriptor = { name: feature.name, types: [kStimulatorWaveformType] as const };
    store.add(Object.assign({ descriptor }, { feature }));
  }
}

export async function loadShippedWaveforms(): Promise<void> {
  const host = getHost();
  const { join } = getPath();
  const folder = join(host.facts.program, 'plugins', 'Stimulator Waveforms');
  // Each folder is expected to hold a script of its own name: a folder "Sine" gives
  // "Sine/Sine.js". The scripts are loaded one after the other, and one that fails ends the loop,
  // so those behind it are not loaded.
  for (const { name } of host.list(folder)) await loadScript(join(folder, name, `${name}.js`));
}

async function loadScript(file: string): Promise<void> {
  const host = getHost();
  const bytes = new TextEncoder().encode(await host.loadText(file));
  // Two hex digits per byte, padded, so that 10 becomes "0a" and the SHA-1 digest is always 40
  // characters long.
  const digest = [...new Uint8Array(await crypto.subtle.digest('SHA-1', bytes))]
    .map(byte => byte.toString(16).padStart(2, '0'))
    .join('');
  const address = await host.offerScript(file, digest);
  // The load event comes after the script has run, so what it has put into __offered can be looked
  // up right behind this wait.
  await new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.onload = resolve;
    script.onerror = () => reject(new Error(`The plug-in ${file} could not be loaded`));
    script.src = address;
    document.head.append(script);
  });
  const run = (globalThis as { __offered?: Record<string, OfferedModule> }).__offered?.[address];
  const module = { exports: {} };
  run?.(module, module.exports, name => {
    throw new Error(`Plug-ins cannot load other modules: ${name}`);
  });
  // Read from the module again, as a script may have assigned a new object to module.exports
  // instead of filling the one it was given.
  addWaveforms(module.exports);
}
