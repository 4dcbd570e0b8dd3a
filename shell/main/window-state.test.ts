/*
 * Covers both halves of the window's memory: the file, written and read in a temporary folder, and
 * the choice of a place, which is plain arithmetic on made-up screens. The reading tests show that
 * a damaged file costs only what is damaged, or falls back to an empty state. The placing tests go
 * from remembered bounds, or none, to the bounds expected, with 30 pixels kept free at the top for
 * the title bar.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { placeOnScreen, readWindowState, writeWindowState } from './window-state';

/**
 * To be called inside a running test, since the removal is tied to the end of that test.
 */
const folder = () => {
  const made = fs.mkdtempSync(path.join(os.tmpdir(), 'window-state-'));
  onTestFinished(() => fs.rmSync(made, { recursive: true, force: true }));
  return made;
};
const screens = [
  { x: 0, y: 0, width: 1920, height: 1050 },
  { x: 1920, y: 0, width: 1280, height: 1024 },
];
/**
 * The first size centred on the first screen: (1920 - 1400) / 2 = 260 and (1050 - 900) / 2 = 75.
 */
const middle = { x: 260, y: 75, width: 1400, height: 900 };
const laptop = [{ x: 0, y: 0, width: 1280, height: 800 }];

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

// Text cut off fails to parse and another version fails the schema, so both give the empty state.
// Broken bounds are dropped alone, and the folders beside them survive.
test.each([
  ['cut off', '{"version":1,"main":{"x":', {}],
  ['of another version', '{"version":2,"lastFolders":{"open":"/a"}}', {}],
  ['with a broken part', '{"version":1,"main":{"x":"left"},"lastFolders":{"open":"/a"}}', { open: '/a' }],
])('a file that is %s never stops the start', (_, text, lastFolders) => {
  const data = folder();
  fs.writeFileSync(path.join(data, 'window-state.json'), text);
  expect(readWindowState(data)).toEqual({ version: 1, lastFolders });
});

// On the laptop the room is 1280 by 770 from y = 30. A window 1280 wide at x = 100 has to go to x
// = 0, while y = 60 stays, since 60 + 740 = 800 just reaches the bottom.
test.each([
  ['as it was left on the second screen', screens, { x: 2000, y: 100, width: 900, height: 700 }, 'there'],
  ['as it was left across two screens', screens, { x: 1500, y: 100, width: 900, height: 700 }, 'there'],
  ['no higher than the screen', screens, { x: 100, y: 50, width: 900, height: 1400 }, [100, 30, 900, 1020]],
  ['whole on a smaller screen', laptop, { x: 100, y: 60, width: 1280, height: 740 }, [0, 60, 1280, 740]],
  ['with its title bar on the screen', laptop, { x: 0, y: 0, width: 900, height: 700 }, [0, 30, 900, 700]],
  [
    'in the middle when its screen is gone',
    screens,
    { x: 4000, y: 100, width: 900, height: 700 },
    [260, 75, 1400, 900],
  ],
])('the window opens %s', (_, on, wanted, expected) => {
  // The wanted bounds are written in the order x, y, width, height, on which Object.values relies
  // here.
  const [x, y, width, height] = Array.isArray(expected) ? expected : Object.values(wanted);
  expect(placeOnScreen({ ...wanted, maximised: false }, on)).toEqual({ x, y, width, height, maximised: false });
});

test('the first window is in the middle of a large screen and fills a small one', () => {
  expect(placeOnScreen(undefined, screens)).toEqual({ ...middle, maximised: false });
  expect(placeOnScreen(undefined, laptop)).toEqual({ x: 0, y: 30, width: 1280, height: 770, maximised: true });
});
