/*
 * Checks when FileLock.take fails, waits or replaces the lock file it finds. A worker with a
 * connection of its own plays the other program, so it can let go while the test's thread stands
 * still.
 */
import fs from 'node:fs';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { FileLock } from './file-lock';

/** Locks the file as another process does, tells so, and releases it a moment later. */
const holder = `
const { parentPort, workerData } = require('node:worker_threads');
const connection = new (require('better-sqlite3'))(workerData);
connection.exec('begin exclusive');
parentPort.postMessage('locked');
setTimeout(() => {
  require('node:fs').rmSync(workerData);
  connection.close();
}, 300);`;

test('a lock is waited for when asked to, and is then held', async () => {
  const file = path.join(getHost().facts.documents, 'engine');
  const worker = new Worker(holder, { eval: true, workerData: `${file}.lock` });
  await new Promise(done => worker.once('message', done));
  expect(() => FileLock.take(file)).toThrow('engine is open in another program.');
  // The worker removes the file before it closes, so the lock gained first may be on a file that
  // is gone. The identities then differ, and take starts again with a new one.
  const lock = FileLock.take(file, 20_000);
  expect(fs.existsSync(`${file}.lock`)).toBe(true);
  expect(() => FileLock.take(file)).toThrow('engine is open in another program.');
  lock.release();
  expect(fs.existsSync(`${file}.lock`)).toBe(false);
});

test('a lock that may only be read, from a crash of another user, is replaced: it would lock nothing', () => {
  const file = path.join(getHost().facts.documents, 'shared');
  fs.writeFileSync(`${file}.lock`, '');
  // Only the first look fails, so the second round finds its new lock writable.
  const access = vi.spyOn(fs, 'accessSync').mockImplementationOnce(() => {
    throw new Error('EACCES');
  });
  const removed = vi.spyOn(fs, 'rmSync');
  const lock = FileLock.take(file);
  // An empty lock is not removed for its content, so this call comes from the replacement.
  expect(removed).toHaveBeenCalledWith(`${file}.lock`);
  access.mockRestore();
  removed.mockRestore();
  expect(() => FileLock.take(file)).toThrow('shared is open in another program.');
  lock.release();
});
