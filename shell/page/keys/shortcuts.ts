import type { ApplicationMenu } from 'shell/page/menu/application-menu';
import type { Shortcuts } from 'shell/page/shell';
import { type Combination, modifier } from './combination';

/** The content of a "ShortcutEvent" message. */
export interface ShortcutEvent {
  keyCode: string;
  modifierKey: number;
  /** A date, in milliseconds since 1970. None while keys are being chosen. */
  pressedAt?: number | undefined;
}

/** The registered combinations, and the part of them that only `installKeys` needs. */
export interface ShortcutTable extends Shortcuts {
  /** True while menu accelerators are to be reported instead of run. */
  readonly takesAccelerators: boolean;
  isRegistered(combination: Combination): boolean;
  report(combination: Combination, pressedAt?: number): void;
}

const name = (modifierBits: number, keyCode: string) => `${modifierBits} ${keyCode}`;

/**
 * The shortcuts that the user defined, for all windows of the program. Registrations are counted, since two owners may
 * share a combination and one of them may give it up.
 */
export function createShortcuts(menu: ApplicationMenu, report: (event: ShortcutEvent) => void): ShortcutTable {
  const registered = new Map<string, number>();
  let takesAccelerators = false;
  return {
    registerLocalShortcut(modifierBits, keyCode) {
      if (menu.hasAccelerator({ modifiers: modifierBits, key: keyCode })) return false;
      // An owner without a key registers all the same; no key event has this name, so it never fires.
      const combination = name(modifierBits, keyCode);
      registered.set(combination, (registered.get(combination) ?? 0) + 1);
      return true;
    },
    unregisterLocalShortcut(modifierBits, keyCode) {
      const combination = name(modifierBits, keyCode);
      const owners = (registered.get(combination) ?? 0) - 1;
      if (owners > 0) registered.set(combination, owners);
      else registered.delete(combination);
    },
    disposeAllLocalShortcuts() {
      registered.clear();
    },
    registerAcceleratorShortcutsAsLocal() {
      takesAccelerators = true;
    },
    unregisterAcceleratorShortcutsAsLocal() {
      takesAccelerators = false;
    },
    get takesAccelerators() {
      return takesAccelerators;
    },
    isRegistered({ modifiers, key }) {
      return registered.has(name(modifiers, key));
    },
    report({ modifiers, key }, pressedAt) {
      // The listeners know three modifiers; without the fourth the combination would be another one.
      if (modifiers & modifier.other) return;
      report({ keyCode: key, modifierKey: modifiers, pressedAt });
    },
  };
}
