/*
 * Holds the two themes against tokens.css, which states the same values a second time for the
 * shell. The style sheet is parsed once into tables of tokens; the first tests compare them with
 * the theme objects, and the contrast tests then work on the tokens. The remaining tests cover the
 * theme methods and the choice of the active theme. All of them share one preferences store,
 * through which the colour-blind mode reaches the themes.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { colorChannels, contrast, kMarkContrast, kTextContrast, readable } from 'libs/color/readable';
import { beforeEach, describe, expect, test } from 'vitest';
import { changeTheme, getActiveTheme, getActiveThemeId, getThemeFromId, toggleTheme } from './active-theme';
import { darkTheme } from './dark-theme';
import { lightTheme } from './light-theme';
import type { AccessibleColorKey, ColorKey } from './theme-interfaces';

/**
 * Comments are removed first, since a brace or a declaration inside one would mislead the parsing
 * below.
 */
const css = readFileSync(path.join(import.meta.dirname, 'tokens.css'), 'utf8').replace(/\/\*[\s\S]*?\*\//g, '');
/**
 * Reads from the selector to the next closing brace, so a block must not contain nested braces. A
 * line `--other-white: #fff;` becomes the entry "other-white" with the value "#fff".
 */
const block = (selector: string): Record<string, string> =>
  Object.fromEntries(
    [
      ...css
        .split(selector)[1]
        .split('}')[0]
        .matchAll(/--([\w-]+):\s*([^;]+);/g),
    ].map(([, name, value]) => [name, value]),
  );
const shape = block(':root {');
const themes = [
  { name: 'dark', theme: darkTheme, tokens: block('[data-theme="dark"] {') },
  { name: 'light', theme: lightTheme, tokens: block('[data-theme="light"] {') },
];

const store = getUserPreferencesStore();
// Without empty preferences at the start, the colour-blind mode that one test turns on would
// change the colours in the next.
beforeEach(() => store.rxUserPreferences({}));
const turnOnColorblindMode = () => store.setUserPreference('colorblind', true, false);

/** One spelling for every colour: "r,g,b,a". */
const plain = (color: string): string => {
  // A colour without a fourth channel counts as opaque, so `rgb(1,2,3)` and `rgba(1,2,3,1)`
  // compare as equal.
  const [r, g, b, opacity = 1] = colorChannels(color);
  return [r, g, b, opacity].join();
};

describe.each(themes)('the $name theme and the style sheet of the shell hold the same values', ({ theme, tokens }) => {
  // Turns "field-baseline" into "fieldBaseline". A numbered token such as "uiColor-3" becomes
  // "uiColor3", which no theme has, so the filter below leaves it to the test of shades.
  const memberOf = (token: string) =>
    token.replace(/-(\w)/g, (_, letter) => letter.toUpperCase()) as keyof typeof theme;

  test('named members', () => {
    const compared = Object.entries({ ...shape, ...tokens }).filter(([token]) => memberOf(token) in theme);
    // Guards against an empty comparison: if the names stopped matching, the loop would have
    // nothing to check and the test would pass.
    expect(compared.length).toBeGreaterThan(80);
    for (const [token, value] of compared) {
      const member: unknown = theme[memberOf(token)];
      // Texts must agree to the letter here, spelling included, while numbers are compared after
      // `parseFloat` has dropped the unit, with a tolerance of 0.005.
      if (typeof member === 'string') expect(member, token).toBe(value);
      else if (typeof member === 'number') expect(member, token).toBeCloseTo(Number.parseFloat(value), 2);
      else
        expect((member as number[]).map((v, i) => (i < 3 ? Math.round(v * 255) : v)).join(), token).toBe(plain(value));
    }
  });

  test('shades, palettes and lists', () => {
    // Collects the theme's colours under the names of their tokens, so that one loop at the end
    // can compare them all.
    const colors: Record<string, string> = {};
    for (let i = 0; i < 10; i++) {
      colors[`backgroundColor-${i}`] = theme.backgroundColor(i);
      colors[`uiColor-${i}`] = theme.uiColor(i);
      if (i < 5) colors[`textColor-${i}`] = theme.textColor(i);
    }
    theme.channelColors.forEach((color, i) => {
      colors[`channelColors-${i}`] = color;
    });
    theme.colorSelectorColors.forEach(({ r, g, b }, i) => {
      colors[`colorSelectorColors-${i}`] = `rgb(${r},${g},${b})`;
    });
    // Starts from the tokens: "other-accent" asks the theme for "accent".
    const palette = (prefix: string) => {
      for (const token of Object.keys(tokens).filter(key => key.startsWith(prefix)))
        colors[token] = theme.otherColor(token.slice(prefix.length) as ColorKey);
    };
    palette('other-');
    // Has to come between the two palettes, because `otherColor` looks at the mode when it is
    // called.
    turnOnColorblindMode();
    palette('accessible-');

    for (const [token, color] of Object.entries(colors)) expect(plain(color), token).toBe(plain(tokens[token]));
  });
});

/**
 * The upper end is included: `range('textColor', 4)` gives five names, from "textColor-0" to
 * "textColor-4".
 */
const range = (name: string, to: number) => Array.from({ length: to + 1 }, (_, i) => `${name}-${i}`);
/**
 * These and the following lists name tokens, not members of the theme, since the contrast test
 * looks them up in the style sheet.
 */
const textGrounds = [
  ...range('backgroundColor', 6),
  ...['background', 'chromeColor', 'popupBackground', 'listItemBackgroundColor'],
];
const inks = ['accent-ink', 'accentHigh-ink', 'warning-ink', 'danger-ink', 'success-ink'];
const states = ['dangerColor', 'safeColor', 'warning'];
const controls = ['lightTextColor', 'lighterTextColor', 'buttonTextColor', 'subtleButtonTextColor', 'toolbarFontColor'];
const highlights = ['listHighlightColor', 'itemHighlightColor', 'subtleItemHighlightColor'];
const fills = ['accent-fill', 'warning-fill', 'danger-fill', 'warningBackground-fill'];
const nodes = ['sourceColor', 'parameterColor', 'outputColor'];
const signs = ['accentColor', 'activeToggleColor', 'selection-edge', 'starkAccentColor', 'busy-1', 'busy-2', 'busy-3'];

/** What stands on what, and the contrast it needs. */
const pairs: [string[], string[], number][] = [
  [[...range('textColor', 4), ...inks, ...states, ...controls], textGrounds, kTextContrast],
  [['inputTextColor', 'inputPlaceholderColor'], ['backgroundColor-0'], kTextContrast],
  [['inputTextColor'], ['inputErrorColor'], kTextContrast],
  [range('textColor', 4).slice(2), ['backgroundColor-7', 'uiColor-0', 'uiColor-1', ...highlights], kTextContrast],
  [['other-white'], [...fills, ...nodes, 'tooltipBackgroundError'], kTextContrast],
  [['other-black'], ['tooltipBackgroundInfo', 'tooltipBackgroundWarning'], kTextContrast],
  [['functionHeaderColor'], ['functionHeaderBgColor'], kTextContrast],
  [range('channelColors', darkTheme.channelColors.length - 1), ['background'], kMarkContrast],
  [
    range('colorSelectorColors', darkTheme.colorSelectorColors.length - 1),
    ['background', 'backgroundColor-2', 'listItemBackgroundColor'],
    kMarkContrast,
  ],
  [['field-baseline', 'switch-off'], ['backgroundColor-0', 'backgroundColor-5'], kMarkContrast],
  [['accent-fill'], ['backgroundColor-5'], kMarkContrast],
  [signs, ['background', 'listItemBackgroundColor'], kMarkContrast],
  [['focusColor'], ['backgroundColor-0', 'background'], kMarkContrast],
];

test.each(themes)('everything reads on every ground it may stand on: $name', ({ tokens }) => {
  // Gathers every pair that falls short, with the contrast reached and the one wanted, so a
  // failure shows the whole list and not just the first pair.
  const short = pairs.flatMap(([tops, grounds, wanted]) =>
    tops.flatMap(top =>
      grounds
        .filter(ground => contrast(tokens[top], tokens[ground]) < wanted)
        .map(ground => `${top} on ${ground}: ${contrast(tokens[top], tokens[ground]).toFixed(2)} of ${wanted}`),
    ),
  );
  expect(short).toEqual([]);
});

test.each(themes)('readable makes ink and fill of the named colours: $name', ({ theme, tokens }) => {
  const made = (key: ColorKey, ground: string, wanted?: number) =>
    plain(readable(theme.otherColor(key), ground, wanted));
  // The ink tokens are what `readable` makes of the named colours on this shade.
  const panel = theme.backgroundColor(6);
  for (const key of ['accent', 'accentHigh', 'warning', 'danger', 'success'] as const)
    expect(made(key, panel), key).toBe(plain(tokens[`${key}-ink`]));
  // Fills lie under white text, so they are made against white and not against the panel.
  for (const key of ['warning', 'warningBackground', 'danger'] as const)
    expect(made(key, '#fff'), key).toBe(plain(tokens[`${key}-fill`]));
  turnOnColorblindMode();
  // In this mode the contrast itself is measured instead of comparing with a stored token.
  for (const key of ['accent', 'accentHigh', 'warning', 'danger', 'success'] satisfies AccessibleColorKey[])
    expect(contrast(readable(theme.otherColor(key), panel), panel), key).toBeGreaterThanOrEqual(kTextContrast);
});

test('named colours: opacity, tint and the colour-blind mode', () => {
  expect(lightTheme.otherColor('accent')).toBe('rgba(48,137,198,1)');
  // The 0.3 asked for has no effect, since a shadow keeps its own opacity.
  expect(lightTheme.otherColor('shadow', 0.3)).toBe('rgba(200,200,200,0.8)');
  expect(lightTheme.otherColor('transparent')).toBe('rgba(0,0,0,0)');
  // Halfway to black: 48, 137 and 198 are halved, and the fraction stays.
  expect(lightTheme.otherColorWithTint('accent', 0.5)).toBe('rgba(24,68.5,99,1)');
  // The tint of 2 is cut to 1, which is all the way to black; the opacity is the 0.9 of tinted
  // shadows.
  expect(lightTheme.otherColorWithTint('shadow', 2)).toBe('rgba(0,0,0,0.9)');
  expect(darkTheme.otherColorWithTint('accent', 1)).toBe('rgba(255,255,255,1)');
  expect(darkTheme.otherColorWithTint('accent', -1)).toBe(darkTheme.otherColor('accent'));

  turnOnColorblindMode();
  // The accessible palette of the light theme uses one colour for both keys.
  expect(lightTheme.otherColor('success')).toBe(lightTheme.otherColor('accentHigh'));
});

test('focus outlines depend on the kind of element', () => {
  const focus = lightTheme.otherColor('focus');
  expect(lightTheme.focusCSSStyle()).toBe(`box-shadow: 0 0 0 1px ${focus}; outline: none;`);
  expect(lightTheme.focusCSSStyle('switch')).toBe(`box-shadow: 0 0 0 2px ${focus}; outline: none;`);
  expect(lightTheme.focusCSSStyle('modal')).toBe(`border: 1px solid ${focus}; outline: none;`);
  expect(lightTheme.focusCSSStyle('navigationButton')).toBe(`box-shadow: inset 0 0 2px 2px ${focus};`);
});

describe('selection', () => {
  test('the dark theme is active unless the preference says "LIGHT"', () => {
    // No value, an empty text and a number all become the id "DEFAULT", while "SEPIA" stays the id
    // and gets the dark theme only in `getThemeFromId`.
    for (const value of [undefined, '', 'SEPIA', 7]) {
      store.setUserPreference('theme', value, false);
      expect(getActiveTheme()).toBe(darkTheme);
    }
    expect(toggleTheme(false)).toBe('LIGHT');
    expect(getActiveTheme()).toBe(getThemeFromId('LIGHT'));
    // `toggleTheme` looks at the id and not at the theme shown: any id other than "DEFAULT" leads
    // to "DEFAULT".
    store.setUserPreference('theme', 'SEPIA', false);
    expect(toggleTheme(false)).toBe('DEFAULT');
  });

  test('a theme that the user did not choose follows the system', () => {
    changeTheme('LIGHT', false);
    expect(store.getUserPreference('themeSetByUser')).toBe(true);
    // The last argument says that the user did not choose, which removes the mark left by the call
    // before.
    changeTheme('DEFAULT', false, false);
    expect([getActiveThemeId(), store.getUserPreference('themeSetByUser')]).toEqual(['DEFAULT', undefined]);
  });
});
