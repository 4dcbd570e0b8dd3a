import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DatabaseFile } from './database-file';
import { Streams } from './streams';

let folder: string;
let file: DatabaseFile;
let streams: Streams;

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'streams-'));
  file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  streams = new Streams(file);
});
afterEach(() => {
  file.close();
  fs.rmSync(folder, { recursive: true });
});

const text = (bytes: Uint8Array) => Buffer.from(bytes).toString();
const bytes = (written: string) => new Uint8Array(Buffer.from(written));
const commit = () => {
  file.transaction(() => streams.store());
  streams.forget();
};

test('any writes read the same before and after a commit, and in a new session', () => {
  const expected = { content: '' };
  const write = (position: number, written: string) => {
    streams.write('incremental', position, bytes(written));
    const before = expected.content.padEnd(position, '\0');
    expected.content = before.slice(0, position) + written + before.slice(position + written.length);
  };
  const resize = (size: number) => {
    streams.resize('incremental', size);
    expected.content = expected.content.slice(0, size).padEnd(size, '\0');
  };
  const steps = [
    () => write(0, '{"first":1}\n'),
    commit,
    () => write(12, '{"second":2}\n'),
    () => write(25, '{"third":3}\n'),
    commit,
    () => write(20, 'overwritten'),
    () => resize(27),
    commit,
    () => resize(8),
    () => write(10, 'after a gap'),
    () => resize(30),
    commit,
    () => resize(0),
    () => write(0, 'new'),
  ];
  for (const step of steps) {
    step();
    expect(text(streams.read('incremental', 0, 1000))).toBe(expected.content);
    expect(text(streams.read('incremental', 7, 9))).toBe(expected.content.slice(7, 16));
    expect(streams.size('incremental')).toBe(expected.content.length);
  }
  commit();
  expect(text(new Streams(file).read('incremental', 0, 1000))).toBe('new');
});

test('a gap, as two programs have left that wrote the same file, costs only what stands behind it', () => {
  for (const line of ['1\n', '2\n', '3\n']) {
    streams.write('incremental', streams.size('incremental'), bytes(line));
    commit();
  }
  file.transaction(() => file.prepare('delete from stream_part where start = 2').run());
  const next = new Streams(file);
  expect(text(next.read('incremental', 0, 1000))).toBe('1\n');
  next.write('incremental', 2, bytes('4\n'));
  file.transaction(() => next.store());
  expect(text(new Streams(file).read('incremental', 0, 1000))).toBe('1\n4\n');
});

test('what was not committed is gone with the session, a stream made only for reading too', () => {
  streams.replace('snapshot', bytes('{}'));
  commit();
  streams.replace('snapshot', bytes('half a save'));
  streams.create('audit-history');
  const next = new Streams(file);
  expect(text(next.read('snapshot', 0, 1000))).toBe('{}');
  expect([next.exists('snapshot'), next.exists('audit-history')]).toEqual([true, false]);
  expect([streams.exists('audit-history'), streams.size('audit-history')]).toEqual([true, 0]);
});

test('files that are not ours, damaged, cut short, newer or in use are refused and left as they are', () => {
  const [ours] = [path.join(folder, 'a.vtxrec')];
  expect(() => DatabaseFile.open(ours)).toThrow('a.vtxrec is open in another program.');
  file.close();
  const whole = fs.readFileSync(ours);
  const newer = Buffer.from(whole);
  newer.writeUInt32BE(99, 60);
  const broken = Buffer.from(whole);
  broken.fill(0x55, 100, 16_384);
  const cases: [string, Buffer, string][] = [
    ['text', Buffer.from('a text of another program'), 'was not made by this program or is damaged.'],
    ['empty', Buffer.alloc(0), 'was not made by this program or is damaged.'],
    ['newer', newer, 'was made by a newer version'],
    ['short', whole.subarray(0, 40_000), 'is damaged.'],
    ['broken', broken, 'is damaged.'],
  ];
  for (const [name, content, message] of cases) {
    const other = path.join(folder, `${name}.vtxrec`);
    fs.writeFileSync(other, content);
    expect(() => DatabaseFile.open(other), name).toThrow(message);
    expect(fs.readFileSync(other).equals(content), name).toBe(true);
    expect(fs.existsSync(`${other}.lock`), name).toBe(false);
  }
  file = DatabaseFile.open(ours);
});
