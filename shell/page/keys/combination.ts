/** Key combinations: read from accelerator texts and key events, written for people and for assistance. */
import type { Facts } from 'shell/host/host';

export type System = Facts['system'];

/** `other` is Control on macOS, and the Windows or Super key elsewhere. */
export const modifier = { alt: 1, cmdOrCtrl: 2, shift: 4, other: 8 } as const;

export interface Combination {
  /** Bits of `modifier`. */
  readonly modifiers: number;
  /** As in `keyNames`, "A" to "Z" or "0" to "9". */
  readonly key: string;
}

const functionKeys = Array.from({ length: 24 }, (_, index) => `F${index + 1}`);
const characterKeys: Record<string, string> = {
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Backslash: '\\',
  Backquote: '`',
};
const namedKeys: Record<string, string> = {
  ' ': 'Space',
  Enter: 'Enter',
  Tab: 'Tab',
  Escape: 'Escape',
  Backspace: 'Backspace',
  Delete: 'Delete',
  Insert: 'Insert',
  Home: 'Home',
  End: 'End',
  PageUp: 'PageUp',
  PageDown: 'PageDown',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
};

const keyNames = new Map(
  [
    ...'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789',
    ...functionKeys,
    ...Object.values(characterKeys),
    ...Object.values(namedKeys),
  ].map(name => [name.toLowerCase(), name]),
);

function modifierBit(word: string, system: System): number | undefined {
  const mac = system === 'darwin';
  switch (word) {
    case 'cmdorctrl':
    case 'commandorcontrol':
      return modifier.cmdOrCtrl;
    case 'ctrl':
    case 'control':
      return mac ? modifier.other : modifier.cmdOrCtrl;
    case 'cmd':
    case 'command':
      return mac ? modifier.cmdOrCtrl : modifier.other;
    case 'alt':
    case 'option':
      return modifier.alt;
    case 'shift':
      return modifier.shift;
    default:
      return undefined;
  }
}

/** `undefined` for a text that names no key, or one that no keyboard event could match. */
export function parseAccelerator(text: string, system: System): Combination | undefined {
  const words = text.toLowerCase().split('+');
  const key = keyNames.get(words.pop() ?? '');
  if (key === undefined) return undefined;
  let modifiers = 0;
  for (const word of words) {
    const bit = modifierBit(word.trim(), system);
    if (bit === undefined) return undefined;
    modifiers |= bit;
  }
  return { modifiers, key };
}

/**
 * The combination that a key event stands for; `undefined` for modifiers alone and for keys without a name. Letters go by
 * what is typed, so that they are where the layout has them, but by their place when the layout types no Latin letters.
 */
export function combinationOf(event: KeyboardEvent, system: System): Combination | undefined {
  const key = keyNameOf(event);
  if (key === undefined) return undefined;
  const [cmdOrCtrl, other] = system === 'darwin' ? [event.metaKey, event.ctrlKey] : [event.ctrlKey, event.metaKey];
  const modifiers =
    (event.altKey ? modifier.alt : 0) |
    (cmdOrCtrl ? modifier.cmdOrCtrl : 0) |
    (event.shiftKey ? modifier.shift : 0) |
    (other ? modifier.other : 0);
  return { modifiers, key };
}

export function keyNameOf({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string | undefined {
  if (/^[a-z]$/i.test(key)) return key.toUpperCase();
  if (/^[0-9]$/.test(key)) return key;
  if (functionKeys.includes(key)) return key;
  if (Object.hasOwn(namedKeys, key)) return namedKeys[key];
  if (Object.hasOwn(characterKeys, code)) return characterKeys[code];
  const letterPlace = /^Key([A-Z])$/.exec(code)?.[1];
  const isElsewhere = /^[!-~]$/.test(key);
  // A French keyboard has the M in the semicolon's place, and a comma in that of the M: so each key has a name of its own.
  if (letterPlace === 'M' && isElsewhere) return characterKeys.Semicolon;
  if (letterPlace) return isElsewhere ? keyNames.get(key) : letterPlace;
  return /^(?:Digit|Numpad)([0-9])$/.exec(code)?.[1];
}

/** Its name is the character that stands there on an American keyboard. */
export function isCharacterKey(key: string): boolean {
  return Object.values(characterKeys).includes(key);
}

export function isFunctionKey(key: string): boolean {
  return functionKeys.includes(key);
}

export function sameCombination(one: Combination, other: Combination): boolean {
  return one.key === other.key && one.modifiers === other.modifiers;
}

const plainWords: Record<string, string> = { PageUp: 'Page Up', PageDown: 'Page Down', Escape: 'Esc' };
const macWords: Record<string, string> = { ...plainWords, Backspace: 'Delete', Delete: 'Forward Delete' };

/** In the words printed on the system's keyboards: "Ctrl+Shift+H", "Cmd+Shift+H". */
export function combinationText({ modifiers, key }: Combination, system: System): string {
  const mac = system === 'darwin';
  const words = [
    modifiers & modifier.other && (mac ? 'Ctrl' : 'Win'),
    modifiers & modifier.cmdOrCtrl && (mac ? 'Cmd' : 'Ctrl'),
    modifiers & modifier.alt && (mac ? 'Opt' : 'Alt'),
    modifiers & modifier.shift && 'Shift',
    (mac ? macWords : plainWords)[key] ?? key,
  ];
  return words.filter(Boolean).join('+');
}

/** For `aria-keyshortcuts`. */
export function ariaShortcut({ modifiers, key }: Combination, system: System): string {
  const mac = system === 'darwin';
  const arrow = ['Left', 'Right', 'Up', 'Down'].includes(key);
  const words = [
    modifiers & modifier.other && (mac ? 'Control' : 'Meta'),
    modifiers & modifier.cmdOrCtrl && (mac ? 'Meta' : 'Control'),
    modifiers & modifier.alt && 'Alt',
    modifiers & modifier.shift && 'Shift',
    arrow ? `Arrow${key}` : key,
  ];
  return words.filter(Boolean).join('+');
}
