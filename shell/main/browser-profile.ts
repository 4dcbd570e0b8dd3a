/** The browser's profile belongs to the program that holds the data folder; a lock in it can only be left over. */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Path } from 'shell/host/host';

const locks = ['SingletonLock', 'SingletonSocket', 'SingletonCookie'];

/** Known before the browser has locked its profile, which takes it a while. */
const startedFile = (profile: Path) => path.join(profile, 'varnel-started');

export function noteBrowser(profile: Path, processId: number): void {
  try {
    fs.mkdirSync(profile, { recursive: true });
    fs.writeFileSync(startedFile(profile), String(processId));
  } catch {
    // Whether the browser can work without space is for it to say.
  }
}

/** In the program's data folder. A snap package cannot write there, since it is hidden, but to a folder of its own. */
export function profileFolder(browser: Path, dataFolder: Path, home = os.homedir()): Path {
  const snap = /^\/snap\/bin\/([\w-]+)/.exec(browser)?.[1];
  if (!snap) return path.join(dataFolder, 'Browser');
  const digest = createHash('sha256').update(dataFolder).digest('hex').slice(0, 12);
  return path.join(home, 'snap', snap, 'common', `varnel-tarvix-${digest}`);
}

/**
 * Makes a profile free that a crash left locked; for the owner of the data folder alone. The browser of a killed program
 * ends by itself, a moment later: until then the profile is still written to.
 */
export async function unlockProfile(profile: Path): Promise<void> {
  const started = readStarted(profile);
  const holder = readHolder(profile);
  // Once it found the next browser in its profile, it would hand its window over to that one, which would have two.
  if (started !== holder && runsWith(started, profile)) end(started);
  for (const patience = Date.now() + 5000; runsWith(holder, profile); await wait(50)) {
    if (Date.now() > patience) end(holder);
  }
  for (const name of locks) fs.rmSync(path.join(profile, name), { force: true });
}

function end(processId: number): void {
  try {
    process.kill(processId, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}

function readStarted(profile: Path): number {
  try {
    return Number(fs.readFileSync(startedFile(profile), 'utf8'));
  } catch {
    return 0;
  }
}

/** The browser that has locked the profile. On Windows it locks a file, which its end always frees. */
function readHolder(profile: Path): number {
  try {
    return Number(/-(\d+)$/.exec(fs.readlinkSync(path.join(profile, locks[0])))?.[1] ?? 0);
  } catch {
    return 0;
  }
}

/** The system may long have given the number to another program. */
function runsWith(processId: number, profile: Path): boolean {
  if (!processId) return false;
  try {
    process.kill(processId, 0); // quicker than to ask for its name
    return execFileSync('ps', ['-ww', '-o', 'args=', '-p', String(processId)], { encoding: 'utf8' }).includes(profile);
  } catch {
    return false;
  }
}
