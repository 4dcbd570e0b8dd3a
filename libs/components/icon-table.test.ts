/*
 * Searches the program's sources for icon names with the prefix `vki-` and fails if the icon table
 * lacks one of them.
 */
import fs from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { kIconAnimations, kIconCharacters, kIconDrawings } from './icon-table';

/**
 * Relative to the working directory; a folder that does not exist is skipped.
 */
const folders = ['app', 'libs', 'services', 'modules', 'plugins'];

test('every icon that the program names has a drawing', () => {
  // Animation classes and the bracket characters carry the same prefix, so they count as known.
  const known = new Set([kIconAnimations, Object.keys(kIconCharacters), Object.keys(kIconDrawings)].flat());
  const unknown = folders
    .filter(folder => fs.existsSync(folder))
    .flatMap(folder =>
      fs.readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(name => path.join(folder, name)),
    )
    .filter(file => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
    .flatMap(file =>
      // What ends in a hyphen is put together while the program runs.
      [...fs.readFileSync(file, 'utf8').matchAll(/\bvki-([\w-]*\w)\b(?!-)/g)]
        .filter(([, name]) => !known.has(name))
        .map(([id]) => `${id} in ${file}`),
    );
  // Compared as a list, so that a failure prints entries such as `vki-foo in libs/a.ts`.
  expect(unknown).toEqual([]);
});
