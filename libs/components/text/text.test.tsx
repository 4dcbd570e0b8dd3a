// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react';
import { darkTheme } from 'app/theme/dark-theme';
import { lightTheme } from 'app/theme/light-theme';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { contrast } from 'libs/color/readable';
import { afterEach, expect, test } from 'vitest';
import { renderInTheme } from '../testing/render-in-theme';
import { UILabel } from './label';
import { StyledText } from './styled-text';
import {
  getTextColorFromIntent,
  getTextFamilyFromWeight,
  getTextSizeFromRelativeSize,
  Text,
  type TextIntent,
} from './text';

// The preferences store is shared by all tests here, so a light theme or colour-blind setting
// would otherwise reach the next one. The intent test counts on starting in the dark theme.
afterEach(() => {
  cleanup();
  getUserPreferencesStore().rxUserPreferences({});
});

/**
 * `getByText` throws unless exactly one element matches, so each test needs distinct texts.
 */
const styleOf = (text: string) => getComputedStyle(screen.getByText(text));

// Text is parsed as a whole number, sign included: "+14" becomes 14, and 13 + 14 is 27. An absent
// size counts as 0.
test.each([
  [undefined, 13],
  ['0', 13],
  [-1, 12],
  ['-1', 12],
  ['+14', 27],
])('the relative size %s is %i pixels', (size, pixels) => {
  expect(getTextSizeFromRelativeSize(size)).toBe(pixels);
});

test('every weight has families of its own', () => {
  expect(getTextFamilyFromWeight()).toBe('UIFontregular, sans-serif');
  expect(getTextFamilyFromWeight('medium', true)).toBe('UIFontmediumItalic, sans-serif');
});

test('an intent takes its colour from the theme that is active now', () => {
  expect(getTextColorFromIntent('standard')).toBe(darkTheme.textColor(3));
  getUserPreferencesStore().rxUserPreferences({ theme: 'LIGHT' });
  // No theme is passed, so each call asks for the active one anew. An absent or unknown intent
  // falls back to the brightness of "standard", which is 3.
  for (const intent of ['standard', undefined, 'no such word']) {
    expect(getTextColorFromIntent(intent)).toBe(lightTheme.textColor(3));
  }
});

test.each([{}, { colorblind: true }])('coloured text reads on every panel, with the preferences %j', preferences => {
  getUserPreferencesStore().rxUserPreferences(preferences);
  const intents: TextIntent[] = ['warning', 'danger', 'info', 'accent', 'success'];
  for (const theme of [darkTheme, lightTheme]) {
    for (const intent of intents) {
      const color = getTextColorFromIntent(intent, theme);
      // 4.5 is the contrast that WCAG level AA asks of normal text. Background 6 is the one
      // `getTextColorFromIntent` tints against.
      expect(contrast(color, theme.backgroundColor(6)), `${intent} ${theme.id}`).toBeGreaterThanOrEqual(4.5);
    }
  }
});

test('the last text of a group adds no space after itself', () => {
  renderInTheme(
    <div>
      <Text spaceAfter={6}>first</Text>
      <Text spaceAfter={6}>last</Text>
    </div>,
  );
  // Both texts ask for 6 pixels; the `:last-child` rule of `Text` takes them from the second.
  expect([styleOf('first').marginBottom, styleOf('last').marginBottom]).toEqual(['6px', '0px']);
});

// The empty `<i />` keeps the second text from being the last child. Without it the `:last-child`
// rule would make its margin 0 in any case, and the override would prove nothing. `italic` gets
// through directly because Information does not set it.
test('a prepared style wins over properties, and overrides over the style', () => {
  renderInTheme(
    <div>
      <StyledText styleName="Information" spaceAfter={0} italic>
        direct
      </StyledText>
      <StyledText styleName="Information" overrides={{ spaceAfter: 0 }}>
        overridden
      </StyledText>
      <i />
    </div>,
  );
  expect([styleOf('direct').marginBottom, styleOf('overridden').marginBottom]).toEqual(['8px', '0px']);
  expect(styleOf('direct').fontFamily).toContain('UIFontlightItalic');
});

test('a label shows a hand only while it names a control that can be used', () => {
  renderInTheme(
    <>
      <UILabel htmlFor="field">usable</UILabel>
      <UILabel htmlFor="field" disabled>
        disabled
      </UILabel>
      <UILabel>alone</UILabel>
    </>,
  );
  expect(['usable', 'disabled', 'alone'].map(text => styleOf(text).cursor)).toEqual(['pointer', 'default', 'default']);
});
