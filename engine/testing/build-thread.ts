import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { aliases } from '../../aliases';

/** For what runs in plain Node.js, which takes no TypeScript. `remove` is for the end of the tests. */
export async function buildThread(entry: string): Promise<{ script: URL; remove(): void }> {
  const { name } = path.parse(entry);
  const outDir = path.resolve('dist', `${name}-${process.pid}`);
  await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: aliases },
    oxc: { target: 'es2022' },
    ssr: { noExternal: ['styled-components'] }, // its own form for Node.js has other exports
    build: { ssr: entry, outDir, target: 'es2022' },
  });
  return {
    script: pathToFileURL(path.join(outDir, `${name}.js`)),
    remove: () => fs.rmSync(outDir, { recursive: true, force: true }),
  };
}

export const buildPluginThread = () => buildThread('app/public/device-api/plugin-thread.ts');
