import { type Combination, parseAccelerator, type System, sameCombination } from 'shell/page/keys/combination';
import { type DrawnItem, drawnMenu, roleDefaults } from './drawn-menu';
import type { MenuDescription, MenuItem, MenuRole } from './menu-description';

export interface MenuActions {
  /** Tells the main window that the user chose the item with this id, and when he pressed its key, if he did. */
  choose(id: string, pressedAt: number | undefined): void;
  carryOut(role: MenuRole): void;
}

/**
 * The application menu as it was described last, and the one place that runs its items. The menu bar draws it; the keys
 * of every window look their accelerators up in it.
 */
export class ApplicationMenu {
  private description: MenuDescription = [];
  private whole: MenuDescription | undefined;
  private drawn: readonly DrawnItem[] = [];
  private readonly listeners = new Set<() => void>();
  /** Set by the menu bar: opens the menu with this access letter, and tells whether there is one. */
  openByLetter: ((letter: string) => boolean) | undefined;

  constructor(
    readonly system: System,
    private readonly actions: MenuActions,
  ) {}

  /** Takes the place of the whole menu. */
  set(description: MenuDescription): void {
    this.description = description;
    this.drawn = drawnMenu(description, this.system);
    for (const listener of this.listeners) listener();
  }

  /** What the menu holds when no dialog leaves out a part of it: its keys stay taken. */
  setWhole(description: MenuDescription): void {
    this.whole = description;
  }

  readonly getDrawn = (): readonly DrawnItem[] => this.drawn;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  run(item: MenuItem, pressedAt?: number): void {
    if (item.role) this.actions.carryOut(item.role);
    else if (item.id !== undefined) this.actions.choose(item.id, pressedAt);
  }

  /** Whether an item has it, also one that is left out at the moment. */
  hasAccelerator(combination: Combination): boolean {
    return this.find(combination, this.whole ?? this.description, false) !== undefined;
  }

  /** The first enabled item, in menu order, with this accelerator. */
  itemFor(combination: Combination): MenuItem | undefined {
    return this.find(combination, this.description, true);
  }

  private find(combination: Combination, items: MenuDescription, enabledOnly: boolean): MenuItem | undefined {
    for (const item of items) {
      if (enabledOnly && item.enabled === false) continue;
      if (item.submenu) {
        if (item.visible === false) continue;
        const inside = this.find(combination, item.submenu, enabledOnly);
        if (inside) return inside;
        continue;
      }
      if (item.visible === false && !item.acceleratorWorksWhenHidden) continue;
      const text = item.accelerator ?? (item.role && roleDefaults[item.role]?.accelerator);
      const accelerator = text ? parseAccelerator(text, this.system) : undefined;
      if (accelerator && sameCombination(accelerator, combination)) return item;
    }
    return undefined;
  }
}
