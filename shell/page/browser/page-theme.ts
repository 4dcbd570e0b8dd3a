import 'app/theme/tokens.css';
import { getActiveTheme } from 'app/theme/active-theme';
import { getColorblindState } from 'app/theme/colorblind';
import { autorun } from 'mobx';

/** Keeps the values of the style sheets on the active theme. */
export function followTheme(page: Document): void {
  autorun(() => {
    page.documentElement.dataset.theme = getActiveTheme().isLight() ? 'light' : 'dark';
    page.documentElement.dataset.colorblind = getColorblindState() ? 'on' : 'off';
  });
}
