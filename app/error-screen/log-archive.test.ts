import fs from 'node:fs';
import path from 'node:path';
import { getLoggingPath, getZorbelLoggingPath } from 'libs/varn-config/app-paths';
import { getHost, setHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { zipAllLogs } from './log-archive';

const host = getHost();
const archive = path.join(host.facts.documents, 'Logs.zip');
beforeEach(async () => {
  const engineLogs = getZorbelLoggingPath()!;
  fs.mkdirSync(engineLogs, { recursive: true });
  fs.writeFileSync(path.join(getLoggingPath(), 'TarvixLog1.txt'), 'program');
  fs.mkdirSync(path.join(getLoggingPath(), 'folder'), { recursive: true });
  for (const name of ['older.txt', 'TarvixLog1.txt']) {
    fs.writeFileSync(path.join(engineLogs, name), 'engine');
    await new Promise(resolve => setTimeout(resolve, 20)); // so that one is newer
  }
});
afterEach(() => {
  setHost(host);
  fs.rmSync(archive, { force: true });
});

test("the archive holds the program's logs and the engine's newest, each under a name of its own", async () => {
  await zipAllLogs(archive);
  const unpacked = path.join(host.facts.documents, 'unpacked');
  await host.readZip(archive, unpacked);
  const files = fs.readdirSync(unpacked).filter(name => name.startsWith('TarvixLog1'));
  expect(files.map(name => [name, fs.readFileSync(path.join(unpacked, name), 'utf8')]).sort()).toEqual([
    ['TarvixLog1 (2).txt', 'engine'],
    ['TarvixLog1.txt', 'program'],
  ]);
  expect(fs.readdirSync(unpacked)).not.toContain('older.txt');
});

test('a file in the way stays, and a full disk is told', async () => {
  fs.writeFileSync(archive, 'mine');
  await expect(zipAllLogs(archive)).rejects.toThrow('There is already a file');
  expect(fs.readFileSync(archive, 'utf8')).toBe('mine');
  fs.rmSync(archive);
  setHost({ ...host, freeSpace: async () => ({ free: 3, size: 1e9 }) });
  await expect(zipAllLogs(archive)).rejects.toThrow('not enough disk space');
  expect(fs.existsSync(archive)).toBe(false);
});
