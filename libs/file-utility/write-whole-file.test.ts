/*
 * Checks that a writer failing halfway leaves the folder as it was, and that the error keeps its
 * code.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setHost } from 'shell/host/current-host';
import { HostError } from 'shell/host/host-error';
import { createNodeHost } from 'shell/host/node-host';
import { afterAll, expect, test } from 'vitest';
import { writeWholeFile } from './write-whole-file';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'whole-file-'));
afterAll(() => fs.rmSync(folder, { recursive: true }));

// The first two codes get a new message; any other error passes through unchanged.
test.each([
  ['ENOSPC', 'There is not enough room for FILE.'],
  ['EROFS', 'FILE cannot be written.'],
  ['OTHER', 'as it was'],
])('a failure (%s) leaves the earlier file and is told of it', async (code, text) => {
  setHost(createNodeHost({ folder }));
  const file = path.join(folder, 'rat.vtxset');
  fs.writeFileSync(file, 'earlier');
  const before = fs.readdirSync(folder);
  // The error carries the unfinished path, because one about a different path would not be
  // reworded.
  const written = writeWholeFile(file, async unfinished => {
    fs.writeFileSync(unfinished, 'half');
    throw new HostError('as it was', code, unfinished);
  });
  await expect(written).rejects.toMatchObject({ code, message: expect.stringContaining(text.replace('FILE', file)) });
  // Equal listings show that the half-written temporary file is gone.
  expect([fs.readdirSync(folder), fs.readFileSync(file, 'utf8')]).toEqual([before, 'earlier']);
});
