/**
 * Brings the scripts of a plug-in into the window, after which they can be run at once and as often as needed. The policy of
 * the pages lets no text become a script, so they come from the program's own server, exactly as they were read and checked.
 */
import { getPath } from 'libs/file-utility/path';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { evaluateModule, type ModuleFile, type ModuleFiles, type ModuleFunction } from './module-evaluation';
import { pluginFiles } from './plugin-storage';
import type { PluginsIO } from './plugins-io';
import type { PluginDescriptor } from './plugins-util';
import type { TrialFile } from './trial-worker';

/** How long a plug-in may take when it is run for the first time. */
const kTrialPatience = 5000;

interface OfferedPlugin {
  readonly files: ModuleFiles;
  readonly trial: readonly (readonly [string, TrialFile])[];
}

const plugins = new Map<Path, OfferedPlugin>();

/** What a page does with a script; tests without a page put their own in place. */
export const pageScripts = { load: loadScript, endsInTime };

/** One script that cannot be read only concerns those that load it. */
export async function offerPlugin(descriptor: PluginDescriptor, io: PluginsIO): Promise<void> {
  const { basename, dirname, join, sep } = getPath();
  const folder = dirname(descriptor.absolutePath);
  const offer = async (file: string): Promise<[string, ModuleFile, TrialFile]> => {
    const name = file.replaceAll(sep, '/');
    const path = join(folder, file);
    if (name.endsWith('.json')) {
      const json = io.readFileSync(path);
      return [name, { type: 'data', json }, { json }];
    }
    const address = await getHost().offerScript(path, io.digestOf(path));
    const script = await pageScripts.load(address).then(
      (run): ModuleFile => ({ type: 'script', run }),
      (error): ModuleFile => ({ type: 'broken', error }),
    );
    return [name, script, { address }];
  };
  const files = await Promise.all(pluginFiles(descriptor, ['.js', '.json'], io).map(offer));
  const hasEntry = files.some(([name]) => name === basename(descriptor.absolutePath));
  if (!hasEntry) throw new Error(`${descriptor.absolutePath} is not there any more.`);
  plugins.set(descriptor.absolutePath, {
    files: new Map(files.map(([name, file]) => [name, file])),
    trial: files.map(([name, , file]) => [name, file]),
  });
}

/** What the plug-in exports. Runs it afresh. */
export function runOfferedPlugin({ absolutePath }: PluginDescriptor, libraries: (name: string) => unknown): unknown {
  const plugin = plugins.get(absolutePath);
  if (!plugin) throw new Error(`${absolutePath} was not offered to this window.`);
  return evaluateModule(getPath().basename(absolutePath), plugin.files, libraries);
}

/**
 * Whether the plug-in comes to an end when it is loaded. It is run in a thread of its own: one in an endless loop would
 * take the window with it.
 */
export function pluginEndsInTime({ absolutePath }: PluginDescriptor): Promise<boolean> {
  return pageScripts.endsInTime(getPath().basename(absolutePath), plugins.get(absolutePath)?.trial ?? []);
}

function loadScript(address: string): Promise<ModuleFunction> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    let problem = 'The script could not be loaded.';
    // A text that is no script reaches the window, not the element; and nobody else must take it for a fault of theirs.
    const onError = (event: ErrorEvent) => {
      if (!(event.error instanceof SyntaxError) || !isOf(event.filename)) return;
      problem = `${event.error.message} (line ${event.lineno})`;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const isOf = (file: string) => file.endsWith(address) || file.startsWith('file:');
    addEventListener('error', onError, true);
    const finish = () => {
      removeEventListener('error', onError, true);
      script.remove();
      const run = (globalThis as { __offered?: Record<string, ModuleFunction> }).__offered?.[address];
      if (run) resolve(run);
      else reject(new SyntaxError(problem));
    };
    script.onload = finish;
    script.onerror = finish;
    script.src = address;
    document.head.append(script);
  });
}

function endsInTime(entry: string, files: OfferedPlugin['trial']): Promise<boolean> {
  const worker = new Worker(new URL('./trial-worker.ts', import.meta.url), { type: 'module', name: 'plug-in trial' });
  return new Promise<boolean>((resolve, reject) => {
    let patience: ReturnType<typeof setTimeout> | undefined;
    worker.onerror = () => reject(new Error('The plug-in could not be tried out.'));
    worker.onmessage = ({ data }) => {
      clearTimeout(patience);
      // It says twice that it is there: when it begins, and when the plug-in has ended.
      if (data === 'ended') resolve(true);
      else patience = setTimeout(() => resolve(false), kTrialPatience);
    };
    worker.postMessage({ entry, files });
  }).finally(() => worker.terminate());
}
