import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SingleInstance, socketName } from './single-instance';

function temporaryName(): string {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'single-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true, force: true }));
  return path.join(folder, 'socket');
}

async function claimFirst(name: string): Promise<SingleInstance> {
  const first = await SingleInstance.claim(name, []);
  if (!first) throw new Error('Somebody else is first.');
  return first;
}

test('a second start hands its files over, also before the first one is ready for them', async () => {
  const name = temporaryName();
  const first = await claimFirst(name);
  const received: string[][] = [];
  expect(await SingleInstance.claim(name, ['/early'])).toBeUndefined();
  first.onFiles(files => received.push(files));
  expect(await SingleInstance.claim(name, ['/a', '/b'])).toBeUndefined();
  expect(received).toEqual([['/early'], ['/a', '/b']]);
  await first.release();
});

test('a start during the closing of the first program takes its place', async () => {
  const name = temporaryName();
  const first = await claimFirst(name);
  first.closing = true;
  let now = 0;
  vi.spyOn(Date, 'now').mockImplementation(() => (now += 1000));
  onTestFinished(() => void vi.restoreAllMocks());
  const second = SingleInstance.claim(name, ['/a']);
  await vi.waitUntil(() => now > 20_000); // it may take longer than a program without an answer is given
  await first.release();
  await (await second)?.release();
  expect(await second).toBeDefined();
});

test('of several starts that find a dead socket exactly one becomes the first', async () => {
  const name = temporaryName();
  const dead = net.createServer();
  await new Promise<void>(done => dead.listen(`${name}-1`, done));
  fs.linkSync(`${name}-1`, name); // survives the server's end, as after a crash
  await new Promise(done => dead.close(done));
  const claims = await Promise.all(Array.from({ length: 6 }, () => SingleInstance.claim(name, [])));
  const [first, ...others] = claims.filter(claim => claim !== undefined);
  expect(others).toEqual([]);
  await first?.release();
});

test('a program that never answers ends the wait with an error', async () => {
  const name = temporaryName();
  const silent = net.createServer(socket => socket.resume());
  await new Promise<void>(done => silent.listen(name, done));
  await expect(SingleInstance.claim(name, [], 100)).rejects.toThrow('does not answer');
  silent.close();
});

test('names stay short and differ by data folder', () => {
  const name = socketName(`/home/${'x'.repeat(200)}`, 'linux', { XDG_RUNTIME_DIR: os.homedir() });
  expect(name.length).toBeLessThan(100);
  expect(name).not.toBe(socketName('/home/y', 'linux', { XDG_RUNTIME_DIR: os.homedir() }));
  expect(socketName('C:\\x', 'win32', {})).toMatch(/^\\\\\.\\pipe\\varnel-tarvix-/);
});
