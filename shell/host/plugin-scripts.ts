/** Plug-ins on their way into a page: compiled by a process of their own, then offered as scripts of the local server. */
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs/promises';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { kPluginSubfolders, pluginRoots } from 'libs/varn-config/plugin-folders';
import type { Facts, Host, Path, PluginFile } from './host';
import { HostError } from './host-error';
import { toHostError } from './node-error';
import { checkPath } from './refusals';

export interface OfferedScript {
  file: Path;
  /** As it was when its digest was compared. */
  text: string;
  /** What the server answers: it puts a function of `module`, `exports` and `require` into `__offered[address]`. */
  script: string;
}

export function pluginCalls(
  facts: Facts,
  offered: Map<string, OfferedScript>,
): Pick<Host, 'readPlugins' | 'compilePlugin' | 'offerScript'> {
  return {
    readPlugins: async () => {
      const [builtIn, ofUser] = pluginRoots(facts);
      const folders = [builtIn, ofUser].flatMap(root => kPluginSubfolders.map(name => path.join(root, name)));
      // Where they cannot be made there are no plug-ins of the user.
      for (const folder of folders.filter(one => one.startsWith(ofUser)))
        await fs.mkdir(folder, { recursive: true }).catch(() => {});
      return (await Promise.all(folders.map(folder => readScripts(folder)))).flat();
    },
    compilePlugin: async (entry, into) => {
      checkPath(entry);
      checkPath(into);
      const compiler = path.join(facts.program, 'workers', 'compile-typescript.js');
      await fs.access(compiler).catch(() => {
        throw new HostError(`ENOENT: this build has no compiler for plug-ins, '${compiler}'`, 'ENOENT', compiler);
      });
      const options = { cwd: facts.program, env: {}, maxBuffer: Number.POSITIVE_INFINITY };
      try {
        const { stdout } = await promisify(execFile)(process.execPath, [compiler, `'${entry}'`, `'${into}'`], options);
        return stdout;
      } catch (error) {
        throw toHostError(error, entry);
      }
    },
    offerScript: async (given, digest) => {
      checkPath(given);
      const file = path.resolve(given);
      checkPluginFile(facts, file);
      const text = await fs.readFile(file, 'utf8').catch(error => {
        throw toHostError(error, file);
      });
      if (createHash('sha1').update(text).digest('hex') !== digest) {
        throw new HostError(`Refused: '${file}' has changed since it was checked`, 'EREFUSED', file);
      }
      const address = `/offered/${createHash('sha1').update(`${file}\0${digest}`).digest('hex')}.js`;
      offered.set(address, { file, text, script: wrapPlugin(address, file, text) });
      return address;
    },
  };
}

/**
 * In the order of the folder. Installed packages and hidden files are no part of a plug-in, and links are followed, but for
 * one that leads back to a folder `above` it.
 */
async function readScripts(folder: Path, above: readonly Path[] = []): Promise<PluginFile[]> {
  const place = await fs.realpath(folder).catch(() => folder);
  if (above.includes(place)) return [];
  const names = await fs.readdir(folder).catch(() => []);
  const own = names.filter(name => name !== 'node_modules' && !name.startsWith('.'));
  const found = own.map(async (name): Promise<PluginFile[]> => {
    const file = path.join(folder, name);
    try {
      const status = await fs.stat(file);
      if (status.isDirectory()) return await readScripts(file, [...above, place]);
      // Reading a pipe would never end.
      const isScript = status.isFile() && /\.(ts|js|json)$/.test(name);
      return isScript ? [{ file, text: await fs.readFile(file, 'utf8') }] : [];
    } catch {
      return []; // a link to nothing, or a file that may not be read
    }
  });
  return (await Promise.all(found)).flat();
}

function checkPluginFile(facts: Facts, file: Path): void {
  const folders = [...pluginRoots(facts), appFoldersOf(facts).compiledPlugins];
  if (!folders.some(folder => file.startsWith(folder + path.sep))) {
    throw new HostError(`Refused: '${file}' lies in no plug-in folder`, 'EREFUSED', file);
  }
}

/** The line break closes a last comment, and lines keep their numbers. */
function wrapPlugin(address: string, file: Path, text: string): string {
  const body = text.replace(/^\uFEFF?#!/, '//');
  const begin = `(globalThis.__offered ??= {})[${JSON.stringify(address)}] = function (module, exports, require) {`;
  return `${begin}${body}\n};\n//# sourceURL=${pathToFileURL(file).href}`;
}
