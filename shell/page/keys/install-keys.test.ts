// @vitest-environment jsdom
import { ApplicationMenu } from 'shell/page/menu/application-menu';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { installKeys } from './install-keys';
import { createShortcuts, type ShortcutTable } from './shortcuts';

/**
 * One log for menu, shortcuts and raising the window, so that a single comparison shows what ran,
 * in which order, and that nothing else did.
 */
let happened: string[];
const comeToFront = () => happened.push('in front');
let menu: ApplicationMenu;
let shortcuts: ShortcutTable;
let uninstall: () => void;
/**
 * Read through a closure at each key, so a test can change it after the keys are installed.
 */
let dialogIsOpen = false;
let canUndo = false;

beforeEach(() => {
  document.body.innerHTML = '<div id="chart" tabindex="0"></div><input id="field" /><input type="checkbox" id="box" />';
  // Ignores the name of the command, so undo and redo get the same answer.
  document.queryCommandEnabled = () => canUndo;
  happened = [];
  canUndo = dialogIsOpen = false;
  menu = new ApplicationMenu('linux', {
    choose: id => happened.push(id),
    carryOut: role => happened.push(role),
  });
  menu.set([
    {
      label: 'Edit',
      submenu: [
        { role: 'copy' },
        { label: 'Delete', id: 'delete', accelerator: 'Delete' },
        { label: 'Undo', id: 'undo', accelerator: 'CmdOrCtrl+Z' },
        { label: 'New', id: 'new', accelerator: 'CmdOrCtrl+N' },
        { label: 'Add', id: 'add', accelerator: 'F4' },
        { label: 'Off', id: 'off', accelerator: 'CmdOrCtrl+K', enabled: false },
        { label: 'Hidden', id: 'hidden', accelerator: 'CmdOrCtrl+B', visible: false },
      ],
    },
  ]);
  // `push` returns the new length, which is above zero: the letter counts as having opened a menu,
  // and `comeToFront` follows.
  menu.openByLetter = letter => happened.push(`menu ${letter}`) > 0;
  shortcuts = createShortcuts(menu, ({ keyCode, modifierKey }) => happened.push(`shortcut ${modifierKey} ${keyCode}`));
  // Comes before a test adds listeners of its own, since `settle` has to see a key ahead of the
  // controls.
  uninstall = installKeys(window, { menu, shortcuts, dialogIsOpen: () => dialogIsOpen, comeToFront });
  vi.useFakeTimers();
});
afterEach(() => {
  // The window outlives each test, unlike the elements in its body: listeners left on it would
  // carry out the next test's keys as well.
  uninstall();
  vi.useRealTimers();
});

/** Presses the key and tells whether the browser would have acted on it. */
function press(id: string, key: string, more: KeyboardEventInit = {}): boolean {
  // "n" gives "KeyN", while "Delete" stays as it is. For the space bar this would give a blank, so
  // tests pass its code in `more`, which is spread last and wins.
  const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : key;
  const event = new KeyboardEvent('keydown', { key, code, bubbles: true, cancelable: true, ...more });
  // False once the real `preventDefault` was called. `keepFromBrowser` calls it before it covers
  // up the event's own properties, so the answer holds even where `defaultPrevented` still reads
  // false.
  const browserActs = document.getElementById(id)?.dispatchEvent(event) ?? false;
  // A command waits in a task of its own, so without this the log would still be empty when it is
  // compared.
  vi.runAllTimers();
  return browserActs;
}

const ctrl = { ctrlKey: true };

// The last two columns are independent. Delete on the chart runs the menu item and yet is left to
// the browser, as it has no modifier and is no function key; a held Ctrl+N is kept from the
// browser and runs nothing, as undo and redo alone may repeat.
it.each<[string, string, KeyboardEventInit, string[], boolean]>([
  ['chart', 'n', ctrl, ['new'], false],
  ['field', 'n', ctrl, ['new'], false],
  ['chart', 'Delete', {}, ['delete'], true],
  ['field', 'Delete', {}, [], true],
  ['box', 'Delete', {}, ['delete'], true],
  ['field', 'F4', {}, ['add'], false],
  ['field', 'z', ctrl, ['undo'], false],
  ['chart', 'z', { ...ctrl, repeat: true }, ['undo'], false],
  ['chart', 'n', { ...ctrl, repeat: true }, [], false],
  ['chart', 'c', ctrl, [], true], // the browser copies by itself
  ['field', 'a', ctrl, [], true],
  ['chart', 't', ctrl, [], false], // no new tab
  ['field', 'ArrowLeft', { altKey: true }, [], false], // no way back
  ['field', 'Delete', { ...ctrl, shiftKey: true }, [], false], // no clearing of the browser's data
  ['chart', 'Escape', { shiftKey: true }, [], false], // no list of the browser's tasks
  ['chart', 'BrowserRefresh', {}, [], false],
  ['chart', 'k', ctrl, [], false],
  ['chart', 'b', ctrl, [], false],
  ['chart', 'e', { altKey: true }, ['menu E', 'in front'], false],
  ['field', 'n', { ...ctrl, altKey: true, modifierAltGraph: true }, [], true],
  ['field', 'n', { ...ctrl, isComposing: true }, [], true],
])('in the %s, %s %o runs %j', (id, key, more, expected, browserActs) => {
  expect(press(id, key, more)).toBe(browserActs);
  expect(happened).toEqual(expected);
});

it('lets a text field undo what was typed in it until that is confirmed, and nothing of other fields', () => {
  canUndo = true; // as long as anything was typed anywhere in the window
  const field = document.getElementById('field') as HTMLInputElement;
  field.focus();
  // The browser could undo, but nothing was typed since the field got the focus, so `canUndo` of
  // the field's edits is false and the menu has the key.
  expect([press('field', 'z', ctrl), happened]).toEqual([false, ['undo']]);
  const type = (text: string) => {
    field.value = text;
    // Setting `value` fires no event, and `FieldEdits` compares texts when it hears `input`: here
    // "Rat" with the empty text from the start.
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }));
  };
  type('Rat');
  expect([press('field', 'z', ctrl), happened]).toEqual([true, ['undo']]);
  // In an `input` element Enter makes "Rat" the new text to compare with, so there is nothing of
  // the field's own left to undo.
  press('field', 'Enter');
  expect([press('field', 'z', ctrl), happened]).toEqual([false, ['undo', 'undo']]);
  type('Rat 2');
  press('field', 'n', ctrl); // has the field hand over its text
  expect([press('field', 'z', ctrl), happened.slice(2)]).toEqual([false, ['new', 'undo']]);
});

it('settles what is typed before a command by key that is no stop, and lets a start of the recording take the keyboard', () => {
  const field = document.getElementById('field') as HTMLInputElement;
  // Settling shows as a loss of focus, so the log tells whether it came before the command.
  field.addEventListener('focusout', () => happened.push('settled'));
  menu.set([
    { label: 'New', id: 'new', accelerator: 'CmdOrCtrl+N' },
    { label: 'Start', id: 'start', accelerator: 'Ctrl+Space', endsTyping: true },
    { label: 'Stop', id: 'stop', accelerator: 'Ctrl+J', stops: true },
  ]);
  field.focus();
  press('field', 'j', ctrl);
  // `splice` empties the log for the next step, and works because the press stands before it in
  // the array. A stop neither settles nor ends typing, hence no "settled".
  expect([happened.splice(0), document.activeElement]).toEqual([['stop'], field]);
  press('field', 'n', ctrl);
  expect([happened.splice(0), document.activeElement]).toEqual([['settled', 'new'], field]);
  press('field', ' ', { ...ctrl, code: 'Space' });
  expect([happened, document.activeElement]).toEqual([['settled', 'start'], document.body]);
});

it.each([
  ['key', () => new KeyboardEvent('keydown', { key: 'b', code: 'KeyB', bubbles: true })],
  ['press', () => new MouseEvent('pointerdown', { bubbles: true })],
])('a command by key comes before the next %s, however busy the window is', (_, next) => {
  const field = document.getElementById('field') as HTMLInputElement;
  for (const type of ['keydown', 'pointerdown']) field.addEventListener(type, () => happened.push('next'));
  const newRecording = { key: 'n', code: 'KeyN', bubbles: true, cancelable: true, ...ctrl };
  // Sent without `press`, which would run the timers at once: the command has to be still waiting
  // when the next event comes.
  document.getElementById('chart')?.dispatchEvent(new KeyboardEvent('keydown', newRecording));
  field.dispatchEvent(next());
  // The timer of the first key finds nothing waiting any more, so "new" is logged once.
  vi.runAllTimers();
  expect(happened).toEqual(['new', 'next']);
});

// A modifier or a registered shortcut keeps a key from the browser, and so does any key but Enter,
// the space bar and Tab. Arrow up and down are absent: `showPicker` is for trusted events, which a
// script cannot make.
it.each<[string, KeyboardEventInit, string[], boolean]>([
  ['ArrowRight', {}, [], false],
  ['PageDown', {}, ['shortcut 0 PageDown'], false],
  ['p', {}, [], false],
  ['j', ctrl, ['shortcut 2 J'], false],
  ['Enter', {}, [], true],
  [' ', {}, [], true],
  ['Tab', {}, [], true],
])('a closed list chooses nothing by %s %o, which runs %j', (key, more, expected, browserActs) => {
  document.body.innerHTML = '<select id="list"><option>Pulse</option><option>Step</option></select>';
  shortcuts.registerLocalShortcut(0, 'PageDown');
  shortcuts.registerLocalShortcut(2, 'J');
  expect([press('list', key, more), happened]).toEqual([browserActs, expected]);
});

it('ends a held undo where it began', () => {
  const field = document.getElementById('field') as HTMLInputElement;
  const type = (text: string) => {
    field.value = text;
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    // Mimics a browser that has nothing left to undo once the field is empty.
    canUndo = text !== '';
  };
  field.focus();
  type('Rat');
  expect(press('field', 'z', ctrl)).toBe(true);
  type('');
  const held = { ...ctrl, repeat: true };
  // The first press was the field's, so its repeats run no menu item, even on the chart. They are
  // kept from the browser too, because by now a fresh press would be the page's.
  expect([press('field', 'z', held), press('chart', 'z', held), happened]).toEqual([false, false, []]);
  expect([press('field', 'z', ctrl), happened]).toEqual([false, ['undo']]);
  type('Rat');
  // The other way round: the press before was the page's, so the repeat goes on with the menu's
  // undo although the field has new text of its own.
  expect([press('field', 'z', held), happened]).toEqual([false, ['undo', 'undo']]);
});

it('leaves a key to the control that takes it, though the browser is kept from it already', () => {
  const chart = document.getElementById('chart');
  let looksTaken: boolean | undefined;
  chart?.addEventListener('keydown', event => {
    looksTaken = event.defaultPrevented;
    event.preventDefault();
  });
  press('chart', 'n', ctrl);
  expect([looksTaken, happened]).toEqual([false, []]);

  // `arrive` listens on the window while the event bubbles, so a key stopped on the way is not
  // noted as arrived and is not offered.
  chart?.addEventListener('keydown', event => event.stopPropagation());
  press('chart', 'F4');
  expect(happened).toEqual([]);
});

it('leaves keys that compose a character to the input method', () => {
  const heard = vi.fn();
  document.getElementById('field')?.addEventListener('keydown', heard);
  press('field', 'Enter', { isComposing: true });
  // `settle` stops such a key in the capture phase at the window, before it gets down to the
  // field.
  expect(heard).not.toHaveBeenCalled();
  press('field', 'Enter');
  expect(heard).toHaveBeenCalledOnce();
});

it('gives nothing to menu or shortcuts while a dialog is open, but for what stops something', () => {
  dialogIsOpen = true;
  press('chart', 'n', ctrl);
  menu.set([{ label: 'Stop', id: 'stop', accelerator: 'Ctrl+Space', stops: true }]);
  const field = document.getElementById('field');
  field?.addEventListener('keydown', event => {
    event.stopPropagation(); // as dialogs do
    happened.push(`typed ${event.key}`);
  });
  expect(press('field', ' ', { code: 'Space' })).toBe(true);
  // Stopped before it reaches the field, so no second "typed" is logged. `settle` notes it as
  // arrived by itself, or the stop would be dropped.
  expect(press('field', ' ', { ...ctrl, code: 'Space' })).toBe(false);
  expect(happened).toEqual(['typed  ', 'stop']);
});

it('reports registered shortcuts, as long as one of their owners is left', () => {
  expect(shortcuts.registerLocalShortcut(2, 'N')).toBe(false);
  expect(shortcuts.registerLocalShortcut(0, '')).toBe(true);
  // 6 is `cmdOrCtrl` and `shift` together, 2 | 4. Registered twice, it takes two releases to go.
  expect([shortcuts.registerLocalShortcut(6, 'G'), shortcuts.registerLocalShortcut(6, 'G')]).toEqual([true, true]);
  shortcuts.unregisterLocalShortcut(6, 'G');
  press('chart', 'G', { ...ctrl, shiftKey: true });
  expect(happened).toEqual(['shortcut 6 G']);
  shortcuts.unregisterLocalShortcut(6, 'G');
  press('chart', 'G', { ...ctrl, shiftKey: true });
  expect(happened).toHaveLength(1);
});

it('takes keys of the menu for taken while a dialog leaves them out of it', () => {
  // `setWhole` tells of items that `set` has not put in the menu: Ctrl+P counts as taken, yet runs
  // nothing.
  menu.setWhole([{ label: 'File', submenu: [{ label: 'Print', id: 'print', accelerator: 'CmdOrCtrl+P' }] }]);
  expect(shortcuts.registerLocalShortcut(2, 'P')).toBe(false);
  press('chart', 'p', ctrl);
  expect(happened).toEqual([]);
  shortcuts.registerAcceleratorShortcutsAsLocal();
  press('chart', 'p', ctrl);
  expect(happened).toEqual(['shortcut 2 P']);
});

it('reports menu accelerators instead of running them while a shortcut is being chosen', () => {
  shortcuts.registerAcceleratorShortcutsAsLocal();
  press('chart', 'n', ctrl);
  // On the clipboard's keys `offer` does nothing, but `reportChosen` does not ask whose key it is,
  // so Ctrl+C is reported.
  press('chart', 'c', ctrl);
  shortcuts.unregisterAcceleratorShortcutsAsLocal();
  press('chart', 'n', ctrl);
  expect(happened).toEqual(['shortcut 2 N', 'shortcut 2 C', 'new']);
});

it('does not count the press with which a shortcut was chosen, however soon the choice is made', () => {
  shortcuts.registerAcceleratorShortcutsAsLocal();
  const event = new KeyboardEvent('keydown', { key: 'j', code: 'KeyJ', bubbles: true, cancelable: true, ...ctrl });
  document.getElementById('chart')?.dispatchEvent(event);
  // Made between the press and its task. The press remembers that a choice was going on, so it
  // goes to `reportChosen`, which finds the choice over, and not to `offer`, which would report
  // the new shortcut.
  shortcuts.registerLocalShortcut(2, 'J');
  shortcuts.unregisterAcceleratorShortcutsAsLocal();
  vi.runAllTimers();
  expect(happened).toEqual([]);
  press('chart', 'j', ctrl);
  expect(happened).toEqual(['shortcut 2 J']);
});

it('says when a key was pressed, however long it had to wait', () => {
  const pressed: (number | undefined)[] = [];
  // Both objects are made anew for each test, so these spies need no restoring.
  vi.spyOn(menu, 'run').mockImplementation((_, pressedAt) => pressed.push(pressedAt));
  vi.spyOn(shortcuts, 'report').mockImplementation((_, pressedAt) => pressed.push(pressedAt));
  shortcuts.registerLocalShortcut(0, 'Q');
  for (const key of ['F4', 'q']) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true });
    // `timeStamp` has no setter, so the event gets a property of its own, 300 milliseconds in the
    // past.
    Object.defineProperty(event, 'timeStamp', { value: performance.now() - 300 });
    document.body.dispatchEvent(event);
    // Runs the waiting task without moving the clock, so that `Date.now()` below is still the time
    // of the presses.
    vi.advanceTimersByTime(0);
  }
  expect(pressed).toEqual([Date.now() - 300, Date.now() - 300]);
});
