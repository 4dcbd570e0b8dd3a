import { pressedAt } from 'libs/components/pressed-at';
import { endTyping, settleTyping } from 'libs/components/settle-typing';
import type { ApplicationMenu } from 'shell/page/menu/application-menu';
import { type Combination, combinationOf, isFunctionKey, modifier, type System } from './combination';
import { announceCommand } from './command-by-key';
import { FieldEdits } from './field-edits';
import type { ShortcutTable } from './shortcuts';
import { textFieldOf } from './text-field';

export interface KeyNeeds {
  menu: ApplicationMenu;
  shortcuts: ShortcutTable;
  /** One of the shell's dialogs has all keys while it is open, but for those of menu items that stop something. */
  dialogIsOpen(): boolean;
  /** Raises the main window, which has the menus, when the key came from another one. */
  comeToFront(): void;
}

/**
 * Settles who gets a key of this window: first the page's controls, then the application menu, then the user's
 * shortcuts, and never the browser, but for what belongs to text fields and the clipboard. Call it before anything else
 * listens for keys in the window. Returns what ends it.
 */
export function installKeys(target: Window, needs: KeyNeeds): () => void {
  const { system } = needs.menu;
  const arrived = new WeakSet<Event>();
  const edits = new FieldEdits();
  const stopFollowing = edits.follow(target);

  /** A held key belongs to whoever had its first press, also when that has no use for it any more. */
  let pressed: { code: string; owner: Owner } | undefined;

  let waiting: (() => void) | undefined;
  const carryOut = () => {
    const command = waiting;
    waiting = undefined;
    command?.();
  };

  const settle = (event: KeyboardEvent) => {
    carryOut();
    // Enter may only confirm a character that is being composed: such keys are the input method's, and no control's.
    if (event.isComposing) return event.stopPropagation();
    const taker = ownerOf(event, system, edits);
    if (!event.repeat || pressed?.code !== event.code) pressed = { code: event.code, owner: taker };
    const { owner } = pressed;
    const isForPage = owner === 'page' || taker === 'page';
    const combination = combinationOf(event, system);
    const isShortcut = combination !== undefined && !needs.dialogIsOpen() && needs.shortcuts.isRegistered(combination);
    const list = closedListOf(event);
    const isKept = browserWouldAct(event) || (list && (isShortcut || !kKeysOfClosedList.has(event.key)));
    if (isBrowserKey(event, system) || (isForPage && isKept)) keepFromBrowser(event);
    // Keys that are passed on from another window open nothing.
    if (list && !isShortcut && event.isTrusted && kOpeningKeys.has(event.key)) list.showPicker();
    if (owner === 'field' || !combination) return;
    const isKeptByDialog = () => needs.dialogIsOpen() && !needs.menu.itemFor(combination)?.stops;
    if (isKeptByDialog()) return;
    if (needs.dialogIsOpen()) {
      event.stopPropagation(); // the dialog would take it for its own
      arrived.add(event);
    }
    // As it is now: by the time of the offer the choice may be made, and its first press is no use of it.
    const isBeingChosen = needs.shortcuts.takesAccelerators;
    // A later task: every control has had the event by then, and a handler that takes long holds up no one's drawing. The
    // browser puts the next keys and presses before such a task, and these are meant for what comes of this one.
    waiting = () => {
      if (!arrived.has(event) || event.defaultPrevented || isKeptByDialog()) return;
      if (isBeingChosen) reportChosen(combination, event.repeat, needs);
      else offer(combination, { event, page: target, clipboard: owner === 'clipboard' }, needs);
    };
    setTimeout(carryOut);
  };
  const arrive = (event: Event) => {
    arrived.add(event);
  };
  const keepSize = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };

  target.addEventListener('keydown', settle, { capture: true });
  target.addEventListener('keydown', arrive);
  target.addEventListener('pointerdown', carryOut, { capture: true });
  target.addEventListener('wheel', keepSize, { capture: true, passive: false });
  return () => {
    stopFollowing();
    target.removeEventListener('keydown', settle, { capture: true });
    target.removeEventListener('keydown', arrive);
    target.removeEventListener('pointerdown', carryOut, { capture: true });
    target.removeEventListener('wheel', keepSize, { capture: true });
  };
}

/** So that whoever chooses hears that a menu item has it. */
function reportChosen(combination: Combination, repeated: boolean, { menu, shortcuts }: KeyNeeds): void {
  if (!repeated && shortcuts.takesAccelerators && menu.hasAccelerator(combination)) shortcuts.report(combination);
}

function offer(
  combination: Combination,
  { event, page, clipboard }: { event: KeyboardEvent; page: Window; clipboard: boolean },
  { menu, shortcuts, comeToFront }: KeyNeeds,
): void {
  // The browser has cut, copied or pasted already; the menu's items would do it a second time.
  if (clipboard) return;
  if (event.repeat && !isUndo(combination) && !isRedo(combination)) return;
  // Looked up first: what was typed may start something during which the item is off.
  const item = menu.itemFor(combination);
  const isCommand = item || shortcuts.isRegistered(combination);
  if (isCommand && !announceCommand(page)) return;
  if (item?.endsTyping) endTyping(page.document);
  else if (isCommand && !item?.stops) settleTyping(page.document);
  if (item) menu.run(item, pressedAt(event));
  else if (isCommand) shortcuts.report(combination, pressedAt(event));
  else if (combination.modifiers === modifier.alt && menu.system !== 'darwin') {
    if (menu.openByLetter?.(combination.key)) comeToFront();
  }
}

type Owner = 'field' | 'clipboard' | 'page';

/** Whose key it is before anyone else sees it. */
function ownerOf(event: KeyboardEvent, system: System, edits: FieldEdits): Owner {
  if (event.keyCode === 229) return 'field'; // it begins a composition
  const typesCharacter = event.key.length === 1 || event.key === 'Dead';
  if (event.getModifierState('AltGraph') && typesCharacter) return 'field';
  const combination = combinationOf(event, system);
  const field = textFieldOf(event);
  if (field && system === 'darwin' && typesCharacter && event.altKey && !event.metaKey && !event.ctrlKey)
    return 'field';
  if (!combination) return 'page';
  if (field && fieldKeeps(combination, field, edits)) return 'field';
  return isClipboardKey(combination) ? 'clipboard' : 'page';
}

const editingKeys = new Set(['Left', 'Right', 'Up', 'Down', 'Home', 'End', 'Backspace', 'Delete']);
const fieldKeysWithCtrl = new Set(['X', 'C', 'V', 'A', 'Insert']);

function fieldKeeps(combination: Combination, field: HTMLElement, edits: FieldEdits): boolean {
  const { modifiers, key } = combination;
  if ((modifiers & ~modifier.shift) === 0) return !isFunctionKey(key);
  if (editingKeys.has(key)) return true;
  if (modifiers === modifier.cmdOrCtrl && fieldKeysWithCtrl.has(key)) return true;
  if (isUndo(combination)) return edits.canUndo(field);
  if (isRedo(combination)) return edits.canRedo(field);
  return false;
}

function isUndo({ modifiers, key }: Combination): boolean {
  return key === 'Z' && modifiers === modifier.cmdOrCtrl;
}

function isRedo({ modifiers, key }: Combination): boolean {
  return (
    (key === 'Z' && modifiers === (modifier.cmdOrCtrl | modifier.shift)) ||
    (key === 'Y' && modifiers === modifier.cmdOrCtrl)
  );
}

function isClipboardKey({ modifiers, key }: Combination): boolean {
  if (modifiers === modifier.cmdOrCtrl) return ['X', 'C', 'V', 'Insert'].includes(key);
  return modifiers === modifier.shift && (key === 'Insert' || key === 'Delete');
}

/**
 * Keys that mean nothing to text fields, and to the browser: go back, forward, home or load again; open the list of its
 * tasks; clear its data.
 */
function isBrowserKey({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent, system: System): boolean {
  if (key === 'Escape') return shiftKey;
  if (key === 'Delete' || key === 'Backspace') return shiftKey && (ctrlKey || metaKey);
  if (['ArrowLeft', 'ArrowRight', 'Home'].includes(key)) return altKey && system !== 'darwin';
  return key.startsWith('Browser');
}

/**
 * Lists hear of keys only while they are closed. The browser would have them choose what nobody has seen, such as another
 * stimulus: it gets no more than those by which one opens, or is left. All others are the page's.
 */
const kKeysOfClosedList = new Set(['Enter', ' ', 'Tab']);
/** They open a list as they open the program's own menus. */
const kOpeningKeys = new Set(['ArrowUp', 'ArrowDown']);

function closedListOf({ target }: Event): HTMLSelectElement | undefined {
  return (target as Element).tagName === 'SELECT' ? (target as HTMLSelectElement) : undefined;
}

function browserWouldAct(event: KeyboardEvent): boolean {
  return event.ctrlKey || event.metaKey || event.altKey || isFunctionKey(event.key);
}

/**
 * Cancels the browser's own action, yet leaves the event looking untouched: the controls' `preventDefault` must still
 * tell that one of them took the key.
 */
function keepFromBrowser(event: KeyboardEvent): void {
  event.preventDefault();
  let taken = false;
  Object.defineProperties(event, {
    defaultPrevented: { get: () => taken },
    preventDefault: {
      value: () => {
        taken = true;
      },
    },
  });
}
