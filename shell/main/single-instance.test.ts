/*
 * Runs real claims on temporary data folders, with real sockets, notes and locks. A claim either
 * becomes the owner, hands its files to the owner that the note names, or throws. The tests put a
 * folder into one of these states, by a living first instance, a note written by hand or a lock
 * held in a child process, and then see which way the claim goes. An owner has to be released,
 * since its server and lock last until then.
 */
import { spawn } from 'node:child_process';
import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SingleInstance } from './single-instance';

function makeDataFolder(): string {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'single-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true, force: true }));
  return folder;
}

async function claimFirst(dataFolder: string): Promise<SingleInstance> {
  const first = await SingleInstance.claim(dataFolder, []);
  if (!first) throw new Error('Somebody else is first.');
  return first;
}

/** What a killed program leaves behind, or one that runs elsewhere. */
function writeNote(dataFolder: string, owner: object): void {
  // Fields of the given owner win over these. The machine decides whether a claim tries the port
  // at all: with any value but the claim's own, the note counts as one from elsewhere.
  const note = { port: 1, secret: 'x', machine: 'this', computer: 'laboratory-7', ...owner };
  fs.writeFileSync(path.join(dataFolder, 'running.json'), JSON.stringify(note));
}

/** Holds the lock as another process does. */
async function lock(dataFolder: string): Promise<void> {
  // It prints only once the exclusive transaction has begun, so the first output means that the
  // lock is held. The interval keeps the process alive, and the lock with it.
  const hold = `
    new (require('better-sqlite3'))(process.argv[1]).exec('begin exclusive');
    console.log('locked');
    setInterval(() => {}, 1000);`;
  const holder = spawn(process.execPath, ['-e', hold, path.join(dataFolder, 'running.lock')]);
  onTestFinished(() => void holder.kill('SIGKILL'));
  await new Promise(done => holder.stdout.once('data', done));
}

test('a second start hands its files over, also before the first one is ready for them, and from any environment', async () => {
  const dataFolder = makeDataFolder();
  const first = await claimFirst(dataFolder);
  const received: string[][] = [];
  // Nobody has called onFiles yet, so the first instance answers ok and keeps this list until
  // then.
  expect(await SingleInstance.claim(dataFolder, ['/early'])).toBeUndefined();
  first.onFiles(files => received.push(files));
  vi.stubEnv('XDG_RUNTIME_DIR', '');
  vi.stubEnv('TMPDIR', dataFolder);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await SingleInstance.claim(dataFolder, ['/a', '/b'])).toBeUndefined();
  expect(received).toEqual([['/early'], ['/a', '/b']]);
  await first.release();
  expect(fs.readdirSync(dataFolder)).toEqual([]);
});

test('a start during the closing of the first program takes its place', async () => {
  const dataFolder = makeDataFolder();
  const first = await claimFirst(dataFolder);
  first.closing = true;
  let now = 0;
  // Each look at the clock costs a second. The claim begins with a limit of about 11,000, so
  // getting past 20,000 shows that every answer of "closing" moves the limit on.
  vi.spyOn(Date, 'now').mockImplementation(() => (now += 1000));
  onTestFinished(() => void vi.restoreAllMocks());
  const second = SingleInstance.claim(dataFolder, ['/a']);
  await vi.waitUntil(() => now > 20_000); // it may take longer than a program without an answer is given
  await first.release();
  await (await second)?.release();
  expect(await second).toBeDefined();
});

test('a connection that says something now and then does not keep the program from ending', async () => {
  const dataFolder = makeDataFolder();
  const first = await claimFirst(dataFolder);
  const { port } = JSON.parse(fs.readFileSync(path.join(dataFolder, 'running.json'), 'utf8'));
  // Writes after the other side has gone raise an error, which would be thrown without a listener.
  const socket = net.connect(port, '127.0.0.1').on('error', () => {});
  // No newline ever comes, so the line is never complete. A server closes only after its
  // connections have, so release must destroy this one.
  await new Promise(done => socket.write('x', done));
  const talking = setInterval(() => socket.write('x'), 20);
  onTestFinished(() => clearInterval(talking));
  await first.release();
  expect(fs.readdirSync(dataFolder)).toEqual([]);
});

test('of several starts after a crash exactly one becomes the first, whatever the computer is called by now', async () => {
  const dataFolder = makeDataFolder();
  writeNote(dataFolder, { computer: 'former-name' });
  // The losers may first read the old note, whose port does not answer. They try again until they
  // find the winner's note and hand over to it.
  const claims = await Promise.all(
    Array.from({ length: 6 }, () => SingleInstance.claim(dataFolder, [], { machine: 'this' })),
  );
  const [first, ...others] = claims.filter(claim => claim !== undefined);
  expect(others).toEqual([]);
  await first?.release();
});

test('a data folder in use on another computer is left alone, until nothing was heard of that one for ten minutes', async () => {
  const dataFolder = makeDataFolder();
  writeNote(dataFolder, { machine: 'another' });
  const heardOf = (minutesAgo: number) => {
    const time = Date.now() / 1000 - 60 * minutesAgo;
    fs.utimesSync(path.join(dataFolder, 'running.json'), time, time);
  };
  const inUse = 'in use on the computer "laboratory-7"';
  heardOf(9);
  await expect(SingleInstance.claim(dataFolder, [])).rejects.toThrow(inUse);
  // The file that shows the drive's clock is gone again, and no lock was tried.
  expect(fs.readdirSync(dataFolder)).toEqual(['running.json']);
  heardOf(11);
  await (await claimFirst(dataFolder)).release();

  writeNote(dataFolder, { machine: 'another' });
  heardOf(11);
  // The note is old enough now, but the lock is still held, so age alone does not give the folder
  // away.
  await lock(dataFolder);
  await expect(SingleInstance.claim(dataFolder, [])).rejects.toThrow(inUse);
});

test('a running program is heard of every minute, and leaves the folder to who took it meanwhile', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const dataFolder = makeDataFolder();
  const first = await claimFirst(dataFolder);
  const note = path.join(dataFolder, 'running.json');
  const text = fs.readFileSync(note, 'utf8');
  for (const _minute of [1, 2]) {
    // A time of zero makes any new writing visible. The second round shows that the timer is set
    // again after a writing.
    fs.utimesSync(note, 0, 0);
    vi.advanceTimersByTime(60_000);
    await vi.waitFor(() => expect(fs.statSync(note).mtimeMs).toBeGreaterThan(0));
  }
  expect(fs.readFileSync(note, 'utf8')).toBe(text);

  // This opening never finishes, so the next pulse is never set: three minutes bring one call, not
  // three.
  const open = vi.spyOn(fs.promises, 'open').mockReturnValue(new Promise(() => {}));
  onTestFinished(() => void open.mockRestore());
  for (const _minute of [1, 2, 3]) await vi.advanceTimersByTimeAsync(60_000);
  expect(open, 'while its drive is away').toHaveBeenCalledTimes(1);
  // Release compares the note with its own text and removes it only when they are the same.
  writeNote(dataFolder, { machine: 'another' });
  await first.release();
  expect(fs.readdirSync(dataFolder)).toEqual(['running.json']);
});

test('a program that never answers ends the wait with an error', async () => {
  const dataFolder = makeDataFolder();
  const silent = net.createServer(socket => socket.resume());
  await new Promise<void>(done => silent.listen(0, '127.0.0.1', done));
  writeNote(dataFolder, { port: (silent.address() as net.AddressInfo).port });
  // Without a held lock the claim would take the folder and never ask the silent port.
  await lock(dataFolder);
  const claim = SingleInstance.claim(dataFolder, [], { patience: 100, machine: 'this' });
  await expect(claim).rejects.toThrow('does not answer');
  silent.close();
});
