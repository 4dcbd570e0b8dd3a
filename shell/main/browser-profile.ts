/** The browser's profile belongs to the program that holds the data folder; a lock in it can only be left over. */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Path } from 'shell/host/host';

const locks = ['SingletonLock', 'SingletonSocket', 'SingletonCookie'];

/** In the program's data folder. A snap package cannot write there, since it is hidden, but to a folder of its own. */
export function profileFolder(browser: Path, dataFolder: Path, home = os.homedir()): Path {
  const snap = /^\/snap\/bin\/([\w-]+)/.exec(browser)?.[1];
  if (!snap) return path.join(dataFolder, 'Browser');
  const digest = createHash('sha256').update(dataFolder).digest('hex').slice(0, 12);
  return path.join(home, 'snap', snap, 'common', `varnel-tarvix-${digest}`);
}

/**
 * Makes a profile free that a crash left locked. The browser of a killed program ends by itself, a moment later: until
 * then the profile is still written to. Throws when another computer has it, as with a home folder on a server.
 */
export async function unlockProfile(profile: Path): Promise<void> {
  const lock = path.join(profile, locks[0]);
  const owner = readLock(lock);
  if (!owner) return;
  if (owner.computer !== os.hostname() && !runsWith(owner.processId, profile)) {
    throw new Error(
      `Varnel Tarvix is in use on the computer "${owner.computer}". Close it there, or remove ${lock} if it has crashed.`,
    );
  }
  for (const end = Date.now() + 5000; runsWith(owner.processId, profile); await wait(50)) {
    if (Date.now() > end) process.kill(owner.processId, 'SIGKILL');
  }
  for (const name of locks) fs.rmSync(path.join(profile, name), { force: true });
}

/** On Windows the browser locks a file, which its end always frees. */
function readLock(lock: Path): { computer: string; processId: number } | undefined {
  try {
    const [, computer = '', processId] = /^(.*)-(\d+)$/.exec(fs.readlinkSync(lock)) ?? [];
    return { computer, processId: Number(processId) };
  } catch {
    return undefined;
  }
}

/** The system may long have given the number to another program. */
function runsWith(processId: number, profile: Path): boolean {
  if (!processId) return false;
  try {
    return execFileSync('ps', ['-ww', '-o', 'args=', '-p', String(processId)], { encoding: 'utf8' }).includes(profile);
  } catch {
    return false;
  }
}
