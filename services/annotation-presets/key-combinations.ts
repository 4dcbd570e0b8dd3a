/** The keys that add preset annotations, as they are stored and as people read them. */
import { getPlatform } from 'libs/varn-config/index';
import { keyLabel } from 'shell/page/keys/key-labels';

/** Bits, as the shell's shortcuts have them. Stored: never change one. */
export enum ModifierKey {
  None = 0,
  Alt = 1,
  CmdOrCtrl = 2,
  Shift = 4,
}

export interface KeyCombination {
  /** Empty for none. */
  keyCode: string;
  modifierKey: number;
}

export const sameKeys = (one: KeyCombination, other: KeyCombination): boolean =>
  one.keyCode === other.keyCode && one.modifierKey === other.modifierKey;

const kMacNames: readonly [ModifierKey, string][] = [
  [ModifierKey.CmdOrCtrl, 'Cmd'],
  [ModifierKey.Alt, 'Opt'],
  [ModifierKey.Shift, 'Shift'],
];
const kOtherNames: readonly [ModifierKey, string][] = [
  [ModifierKey.Alt, 'Alt'],
  [ModifierKey.CmdOrCtrl, 'Ctrl'],
  [ModifierKey.Shift, 'Shift'],
];

const modifierNames = (modifierKey: number): string[] =>
  (getPlatform() === 'mac' ? kMacNames : kOtherNames).flatMap(([bit, name]) => (modifierKey & bit ? name : []));

/** With a plus after each, so that the key can follow. */
export const convertModifierKeyCodeToString = (modifierKey: number): string =>
  modifierNames(modifierKey)
    .map(name => `${name}+`)
    .join('');

/** The key by what it types on this keyboard. */
export const convertModifierKeyCodeToArrayString = (modifierKey: number, keyCode: string): string[] =>
  [...modifierNames(modifierKey), keyLabel(keyCode)].filter(Boolean);
