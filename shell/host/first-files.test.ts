/*
 * Checks which questions `FirstLooks` can answer from what `readFirstFiles` gathered in a
 * temporary folder, and which it hands back with `undefined`. `{ result: undefined }` is a real
 * answer, "not there", and must not be confused with that. The questions share one `looks`, so the
 * call that writes has to come last.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readFirstFiles } from './first-files';
import { FirstLooks } from './first-looks';
import { createNodeHost } from './node-host';

test('a page knows the small files of the start until it changes one', () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'first-files-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true }));
  const at = (name: string) => path.join(folder, name);
  fs.writeFileSync(at('known.json'), '{}');
  // 131072 bytes, twice the limit of 65536: its status is kept, its text is not.
  fs.writeFileSync(at('large.json'), ' '.repeat(1 << 17));
  fs.mkdirSync(at('Projects'));
  const host = createNodeHost({ folder });
  // `missing` cannot be listed and so does not join the known folders.
  const looks = new FirstLooks(readFirstFiles(host, [folder, at('missing')]));

  const result = (...[call, ...args]: Parameters<typeof host.exists> | string[]) =>
    looks.answer(call as 'exists', args);
  expect(result('exists', at('known.json'))).toEqual({ result: true });
  expect(result('status', at('known.json'))).toEqual({ result: host.status(at('known.json')) });
  expect(result('readText', at('known.json'))).toEqual({ result: '{}' });
  expect(result('loadText', at('known.json'))).toEqual({ result: '{}' });
  expect(result('exists', at('Projects'))).toEqual({ result: true });
  expect(result('exists', at('none.json'))).toEqual({ result: false });
  expect(result('status', at('none.json'))).toEqual({ result: undefined });
  // Nothing is known of these: the file's content, a folder's content, links themselves, other folders.
  expect(result('readText', at('large.json'))).toBeUndefined();
  expect(result('readText', at('none.json'))).toBeUndefined();
  expect(result('list', at('Projects'))).toBeUndefined();
  // Any second argument makes the page ask itself.
  expect(result('status', at('known.json'), 'keep')).toBeUndefined();
  expect(result('exists', at('missing/known.json'))).toBeUndefined();
  expect(result('exists', at('Projects/known.json'))).toBeUndefined();

  // Nothing is written to disk; the call's name alone makes `looks` drop its files, so the earlier
  // `false` becomes `undefined`.
  result('writeText', at('none.json'), '');
  expect(result('exists', at('none.json'))).toBeUndefined();
});
