import { PointerAim } from 'libs/varn-dom/pointer-aim';
import { createContext } from 'react';
import type { System } from 'shell/page/keys/combination';
import type { DrawnItem } from './drawn-menu';
import type { MenuPlace } from './menu-place';

/** What every open menu shares with the bar. */
export interface MenuBarContext {
  system: System;
  lettersShown: boolean;
  /** Holds all open menus: none of them is inside the bar or another one. */
  layer: HTMLElement | null;
  aim: PointerAim;
  go(place: MenuPlace, by: 'pointer' | 'keyboard'): void;
  choose(item: DrawnItem): void;
}

export const MenuContext = createContext<MenuBarContext>({
  system: 'linux',
  lettersShown: false,
  layer: null,
  aim: new PointerAim(),
  go: () => {},
  choose: () => {},
});
