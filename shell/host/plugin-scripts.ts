/** Plug-ins on their way into a page: compiled by a process of their own, then offered as scripts of the local server. */
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs/promises';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { PRODUCT_NAME } from 'libs/varn-config/build-kind';
import type { Facts, Host, Path } from './host';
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
): Pick<Host, 'compilePlugin' | 'offerScript'> {
  return {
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

function checkPluginFile(facts: Facts, file: Path): void {
  const folders = [
    path.join(facts.program, 'plugins'),
    path.join(facts.documents, PRODUCT_NAME, 'Plugins'),
    appFoldersOf(facts).compiledPlugins,
  ];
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
