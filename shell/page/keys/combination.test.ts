// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { ariaShortcut, combinationOf, combinationText, parseAccelerator, type System } from './combination';

it.each<[string, System, string | undefined, string | undefined]>([
  ['CmdorCtrl+Shift+H', 'linux', 'Ctrl+Shift+H', 'Control+Shift+H'],
  ['CmdOrCtrl+Shift+H', 'darwin', 'Cmd+Shift+H', 'Meta+Shift+H'],
  ['Ctrl+Space', 'win32', 'Ctrl+Space', 'Control+Space'],
  ['Ctrl+Space', 'darwin', 'Ctrl+Space', 'Control+Space'],
  ['Alt+Left', 'darwin', 'Opt+Left', 'Alt+ArrowLeft'],
  ['f4', 'win32', 'F4', 'F4'],
  ['Backspace', 'darwin', 'Delete', 'Backspace'],
  ['CmdOrCtrl+Nothing', 'linux', undefined, undefined],
])('writes the accelerator %s on %s as %s', (accelerator, system, text, aria) => {
  const combination = parseAccelerator(accelerator, system);
  expect(combination && combinationText(combination, system)).toBe(text);
  expect(combination && ariaShortcut(combination, system)).toBe(aria);
});

it.each<[string, System, KeyboardEventInit, string | undefined]>([
  ['a letter by what is typed', 'linux', { key: 'a', code: 'KeyQ', ctrlKey: true }, 'CmdOrCtrl+A'],
  ['a Cyrillic letter by its place', 'linux', { key: 'я', code: 'KeyZ', ctrlKey: true }, 'CmdOrCtrl+Z'],
  ['a letter typed with Option', 'darwin', { key: 'ƒ', code: 'KeyF', altKey: true }, 'Alt+F'],
  ['the comma where others have M', 'linux', { key: ',', code: 'KeyM' }, ','],
  ['a digit with Shift', 'linux', { key: '!', code: 'Digit1', shiftKey: true }, 'Shift+1'],
  ['Control beside Command', 'darwin', { key: ' ', code: 'Space', ctrlKey: true }, 'Ctrl+Space'],
  ['no modifier alone', 'linux', { key: 'Shift', code: 'ShiftLeft', shiftKey: true }, undefined],
])('names %s', (_, system, event, accelerator) => {
  const expected = accelerator && parseAccelerator(accelerator, system);
  expect(combinationOf(new KeyboardEvent('keydown', event), system)).toEqual(expected);
});
