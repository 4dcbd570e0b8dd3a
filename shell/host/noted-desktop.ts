/** The calls of `Host` that reach the user's desktop, noted instead of carried out: for tests and windowless runs. */
import fs from 'node:fs/promises';
import path from 'node:path';
import type { Host, Path } from './host';
import { toHostError } from './node-error';
import { checkAddress, checkPath, removable } from './refusals';

export type DesktopCalls = Pick<Host, 'reveal' | 'openOutside' | 'copyText' | 'holdAwake' | 'trash'>;

export interface DesktopCall {
  call: keyof DesktopCalls;
  arguments: unknown[];
}

/**
 * `noted` belongs to the caller and is only added to. Calls that are refused or fail leave no
 * note.
 */
export function noteDesktop(folder: Path, kept: readonly Path[], noted: DesktopCall[]): DesktopCalls {
  const note = (call: keyof DesktopCalls, ...args: unknown[]) => void noted.push({ call, arguments: args });
  // Gives each trashed file a folder of its own, so two files named `a.txt` end as `Trash/1/a.txt`
  // and `Trash/2/a.txt`.
  let trashed = 0;
  return {
    // Being async, it turns what `checkPath` throws into a rejection.
    reveal: async file => {
      checkPath(file);
      note('reveal', file);
    },
    openOutside: async address => note('openOutside', checkAddress(address)),
    copyText: async text => note('copyText', text),
    holdAwake: (holder, on) => note('holdAwake', holder, on),
    trash: async file => {
      const target = await removable(file, kept);
      const bin = path.join(folder, 'Trash', String(++trashed));
      try {
        // Comes before `mkdir` so that a missing file leaves no empty folder behind. `lstat` also
        // accepts a link whose target is gone.
        await fs.lstat(target);
        await fs.mkdir(bin, { recursive: true });
        await fs.rename(target, path.join(bin, path.basename(target)));
      } catch (error) {
        throw toHostError(error, file);
      }
      note('trash', file);
    },
  };
}
