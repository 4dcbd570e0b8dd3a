/*
 * Holds the theme choice of a window as observable state and derives the theme object from it,
 * while the colorblind mode is read from and switched in a shared module. The exported store adds
 * popup ownership through a mixin.
 */
import { getThemeFromId, toggleTheme } from 'app/theme/active-theme';
import { getColorblindState, toggleColorblind } from 'app/theme/colorblind';
import type { Theme, ThemeId } from 'app/theme/theme-interfaces';
import { action, computed, observable } from 'mobx';
import { withOwnsPopup } from './ui-store-mixins';

export class MinimalUIStoreBase {
  @observable accessor themeId: ThemeId | undefined;

  /**
   * Until a theme id is set, 'DEFAULT' is looked up.
   */
  @computed get theme(): Theme {
    return getThemeFromId(this.themeId ?? 'DEFAULT');
  }
  /** In this window only. */
  @action toggleTheme(): void {
    this.themeId = toggleTheme(false);
  }
  @computed get colorblindOn(): boolean {
    return getColorblindState();
  }
  toggleColorblindMode(): void {
    toggleColorblind();
  }
}

/** The user-interface state of a child window: its theme and its popups. */
export class MinimalUIStore extends withOwnsPopup()(MinimalUIStoreBase) {}
