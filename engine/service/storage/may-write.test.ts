import fs from 'node:fs';
import path from 'node:path';
import { getHost } from 'shell/host/current-host';
import { afterEach, expect, test, vi } from 'vitest';
import { describe, whyNotToRecord } from './may-write';

const file = path.join(getHost().facts.documents, 'a.vtxrec');
const fails = (error: object) => () => {
  throw Object.assign(new Error(), error);
};
const has = (bytes: number) => {
  fs.writeFileSync(file, '');
  fs.truncateSync(file, bytes);
};
afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(file, { force: true });
});

test.each<[string, number, (() => never) | undefined, string]>([
  ['an account that may take no more', 0, fails({ code: 'UNKNOWN', errno: -122 }), 'your account may take no more'],
  ['an account that may take hardly any more', 0, undefined, 'your account may take no more'],
  ['a full drive', 0, fails({ code: 'ENOSPC' }), 'is full. Free some space'],
  ['a drive that was pulled out', 0, fails({ code: 'EIO' }), 'cannot be reached. Check that its drive is connected.'],
  ['the longest file on its drive', 2 ** 32 - 4096, undefined, 'has reached 4 GB'],
])('what the database calls a failed write is %s', (_name, size, failure, message) => {
  has(size);
  if (failure) vi.spyOn(fs, 'writeSync').mockImplementation(failure);
  expect(describe({ code: 'SQLITE_IOERR_WRITE' }, file).message).toContain(message);
  expect(fs.existsSync(`${file}.tmp`)).toBe(false);
});

test.each<[string, number, Partial<fs.StatsFs>, string | undefined]>([
  ['a drive that tells no size', 0, { blocks: 0, bavail: 0, bsize: 4096 }, undefined],
  ['a drive with little room', 0, { blocks: 1e6, bavail: 1000, bsize: 4096 }, 'less than 100 MB'],
  ['a file whose drive is gone', Number.NaN, {}, 'was moved or removed, or its drive is gone'],
  ['a file that may grow on', 4.25e9, { type: 0xef53, blocks: 1e9, bavail: 1e9, bsize: 4096 }, undefined],
  ['a file that may not', 4.25e9, { type: 0x4d44, blocks: 1e9, bavail: 1e9, bsize: 4096 }, 'Go on in a new recording.'],
])('whether a recording can begin in %s', (_name, size, drive, refusal) => {
  if (size >= 0) has(size);
  vi.spyOn(fs, 'statfsSync').mockReturnValue(drive as fs.StatsFs);
  const found = whyNotToRecord(file);
  if (refusal) expect(found).toContain(refusal);
  else expect(found).toBeUndefined();
});
