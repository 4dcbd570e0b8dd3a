// @vitest-environment jsdom

import { autorun } from 'mobx';
import { expect, it, vi } from 'vitest';
import { ariaShortcut, combinationOf, combinationText, parseAccelerator, type System } from './combination';
import { keyLabel } from './key-labels';

// Columns: the accelerator, the system, the text for people and the value for `aria-keyshortcuts`.
// The first and the `f4` row also show that case does not matter.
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
  // An accelerator with an unknown key parses to `undefined`, which `&&` passes on to be compared
  // with the expected `undefined`.
  expect(combination && combinationText(combination, system)).toBe(text);
  expect(combination && ariaShortcut(combination, system)).toBe(aria);
});

// `key` is what was typed and `code` the place on the keyboard. Latin letters go by the first,
// digits by the second. The three punctuation rows follow a French keyboard, where the place
// `KeyM` types a comma and is expected under the name ";".
it.each<[string, System, KeyboardEventInit, string | undefined]>([
  ['a letter by what is typed', 'linux', { key: 'a', code: 'KeyQ', ctrlKey: true }, 'CmdOrCtrl+A'],
  ['a Cyrillic letter by its place', 'linux', { key: 'я', code: 'KeyZ', ctrlKey: true }, 'CmdOrCtrl+Z'],
  ['a letter typed with Option', 'darwin', { key: 'ƒ', code: 'KeyF', altKey: true }, 'Alt+F'],
  ['the comma where others have M', 'linux', { key: ',', code: 'KeyM' }, ';'],
  ['the question mark above it', 'linux', { key: '?', code: 'KeyM', shiftKey: true }, 'Shift+;'],
  ['the semicolon beside it', 'linux', { key: ';', code: 'Comma' }, ','],
  ['a digit with Shift', 'linux', { key: '!', code: 'Digit1', shiftKey: true }, 'Shift+1'],
  ['Control beside Command', 'darwin', { key: ' ', code: 'Space', ctrlKey: true }, 'Ctrl+Space'],
  ['no modifier alone', 'linux', { key: 'Shift', code: 'ShiftLeft', shiftKey: true }, undefined],
])('names %s', (_, system, event, accelerator) => {
  // Parsed for the same system, so `CmdOrCtrl+A` on Linux stands for the Control key the event
  // carries.
  const expected = accelerator && parseAccelerator(accelerator, system);
  expect(combinationOf(new KeyboardEvent('keydown', event), system)).toEqual(expected);
});

it('people read what a key types on their keyboard', async () => {
  // From places to the characters typed there. `Equal` is missing on purpose of the check below:
  // "=" then keeps its own name.
  const german = new Map(
    Object.entries({ Slash: '-', BracketRight: '+', Semicolon: 'ö', Minus: 'ß', KeyY: 'z', Digit1: '1' }),
  );
  const french = new Map(Object.entries({ KeyM: ',', Comma: ';', Semicolon: 'm', Digit1: '&' }));
  const read = async (layout: ReadonlyMap<string, string>, names: string) => {
    vi.stubGlobal('navigator', { keyboard: { getLayoutMap: async () => layout } });
    let labels: string[] = [];
    // The layout arrives through a promise, after the first run. `autorun` reads the labels again
    // once it is known, and the timer below leaves time for that.
    const stop = autorun(() => {
      labels = [...names].map(keyLabel);
    });
    await new Promise(resolve => setTimeout(resolve));
    stop();
    vi.unstubAllGlobals();
    return labels.join(' ');
  };
  // "/" is read as "-", the character at `Slash`. "ö" becomes a capital while "ß" stays, and Z
  // remains Z although `KeyY` types it, since letters are already named by what they type.
  expect(await read(german, '/];-=Z1')).toBe('- + Ö ß = Z 1');
  // The digit keeps its name, though its key types "&" without Shift.
  expect(await read(french, ';,M1')).toBe(', ; M 1');
});
