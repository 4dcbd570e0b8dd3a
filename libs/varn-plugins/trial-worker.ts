/** Loads a plug-in as the window will, with nothing in reach that it could do harm to. What it answers does not matter. */
import { evaluateModule, type ModuleFile, type ModuleFunction } from './module-evaluation';

export type TrialFile = { readonly address: string } | { readonly json: string };

interface Trial {
  entry: string;
  files: [string, TrialFile][];
}

/** In place of every library: can be read, called and made, and is empty when it is gone through. */
const anything: object = new Proxy(() => {}, {
  get: (_target, name) =>
    name === Symbol.toPrimitive ? () => 0 : name === Symbol.iterator ? () => [].values() : anything,
  apply: () => anything,
  construct: () => anything,
});

addEventListener('message', async ({ data }: MessageEvent<Trial>) => {
  const files = new Map(await Promise.all(data.files.map(prepare)));
  postMessage('begun');
  try {
    const exported = evaluateModule(data.entry, files, () => anything) as Partial<
      Record<string, (...args: unknown[]) => unknown>
    >;
    for (const name of ['features', 'getDeviceClasses', 'getDeviceUIClasses']) exported[name]?.(anything);
  } catch {
    // The window will meet the same failure, and tell of it.
  }
  postMessage('ended');
});

async function prepare([name, file]: [string, TrialFile]): Promise<[string, ModuleFile]> {
  if ('json' in file) return [name, { type: 'data', json: file.json }];
  try {
    await import(/* @vite-ignore */ file.address);
    const run = (globalThis as { __offered?: Record<string, ModuleFunction> }).__offered?.[file.address];
    return [name, run ? { type: 'script', run } : { type: 'broken', error: new Error() }];
  } catch (error) {
    return [name, { type: 'broken', error: error as Error }];
  }
}
