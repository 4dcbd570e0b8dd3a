/** What the program can be told when it is started. */
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import type { Path } from 'shell/host/host';

/** When the program runs already, it gets only the files of a second start. */
export interface CommandLine {
  /** To be opened, absolute */
  files: Path[];
  suppressDeviceSearch: boolean;
  /** The browser to use instead of searching for one */
  browser?: Path;
  /** Takes the place of the user's home, data, log and documents folders */
  data?: Path;
  /** The same program without visible windows */
  headless: boolean;
  /** Development builds only: where requests for pages are passed on to */
  devServer?: string;
}

/** An option that does not exist or lacks its value. */
export class WrongOption extends Error {
  readonly exitCode = 2;
}

/** `words` come after the program's name; relative paths are resolved against the caller's folder. */
export function readCommandLine(words: readonly string[], callerFolder: Path, development: boolean): CommandLine {
  const { values, positionals } = parse(words, development);
  const at = (file: string) => path.resolve(callerFolder, file);
  return {
    files: positionals.map(file => (/^file:/i.test(file) ? decodeFileAddress(file) : at(file))),
    suppressDeviceSearch: values['suppress-device-search'] === true,
    headless: values.headless === true,
    ...(typeof values.browser === 'string' && { browser: at(values.browser) }),
    ...(typeof values.data === 'string' && { data: at(values.data) }),
    ...(typeof values['dev-server'] === 'string' && { devServer: values['dev-server'] }),
  };
}

function parse(words: readonly string[], development: boolean) {
  try {
    return parseArgs({
      args: [...words],
      allowPositionals: true,
      options: {
        'suppress-device-search': { type: 'boolean' },
        browser: { type: 'string' },
        data: { type: 'string' },
        headless: { type: 'boolean' },
        ...(development && { 'dev-server': { type: 'string' as const } }),
      },
    });
  } catch (error) {
    // Node.js appends advice on how to pass a file that begins with a dash; its first sentence says what is wrong.
    throw new WrongOption(error instanceof Error ? error.message.replace(/\. To specify.*$/s, '.') : String(error));
  }
}

function decodeFileAddress(address: string): Path {
  try {
    return fileURLToPath(address);
  } catch {
    throw new WrongOption(`'${address}' is not the address of a file on this computer.`);
  }
}
