import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { boundsOnScreen, readWindowState, writeWindowState } from './window-state';

const folder = () => {
  const made = fs.mkdtempSync(path.join(os.tmpdir(), 'window-state-'));
  onTestFinished(() => fs.rmSync(made, { recursive: true, force: true }));
  return made;
};
const screens = [
  { x: 0, y: 0, width: 1920, height: 1050 },
  { x: 1920, y: 0, width: 1280, height: 1024 },
];
const middle = { x: 260, y: 75, width: 1400, height: 900 };

test('what was written is read again', () => {
  const data = folder();
  const state = {
    version: 1 as const,
    main: { ...middle, maximised: true },
    lastFolders: { open: '/home/ada' },
    lastProgramVersion: '1.0.0',
  };
  writeWindowState(data, state);
  expect(readWindowState(data)).toEqual(state);
});

test.each([
  ['cut off', '{"version":1,"main":{"x":', {}],
  ['of another version', '{"version":2,"lastFolders":{"open":"/a"}}', {}],
  ['with a broken part', '{"version":1,"main":{"x":"left"},"lastFolders":{"open":"/a"}}', { open: '/a' }],
])('a file that is %s never stops the start', (_, text, lastFolders) => {
  const data = folder();
  fs.writeFileSync(path.join(data, 'window-state.json'), text);
  expect(readWindowState(data)).toEqual({ version: 1, lastFolders });
});

test.each([
  ['as it was left on the second screen', { x: 2000, y: 100, width: 900, height: 700 }, undefined],
  [
    'as high as the screens when it was higher',
    { x: 100, y: 20, width: 900, height: 1400 },
    { x: 100, y: 0, width: 900, height: 1050 },
  ],
  ['in the middle when never opened before', undefined, middle],
  ['in the middle when its screen is gone', { x: 4000, y: 100, width: 900, height: 700 }, middle],
  ['in the middle when its title bar is above the screen', { x: 100, y: -400, width: 900, height: 700 }, middle],
])('the window opens %s', (_, wanted, expected) => {
  expect(boundsOnScreen(wanted, screens)).toEqual(expected ?? wanted);
});
