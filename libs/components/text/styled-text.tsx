/** Text in one of the program's prepared styles. */
import type { ComponentProps } from 'react';
import { kTextStyleDefault, Text, type TextStyle } from './text';

/**
 * Each `relativeSize` is added to the base of 13 pixels, so Title1 is drawn at 27 and
 * WarningMessage at 12. A property that a style leaves out, such as `weight` in Paragraph, can
 * still be given directly. Default names them all, even `customColor` as undefined, so beside it
 * only `overrides` can change the look. `satisfies` checks the entries yet keeps their keys
 * literal, which `TextStyleName` relies on.
 */
export const textStyles = {
  Default: kTextStyleDefault,
  ModalTitle: { relativeSize: 3, weight: 'semibold', intent: 'muted' },
  PopoverTitle: { relativeSize: 1, weight: 'medium', intent: 'muted' },
  LargeTitle: { relativeSize: 10, weight: 'light', intent: 'bright', spaceAfter: 6 },
  Title1: { relativeSize: 14, weight: 'light', intent: 'bright', alignment: 'center', spaceAfter: 8 },
  Title2: { relativeSize: 10, weight: 'light', intent: 'bright', alignment: 'center', spaceAfter: 6 },
  Title3: { relativeSize: 8, weight: 'light', intent: 'bright', alignment: 'center', spaceAfter: 6 },
  Title4: { relativeSize: 6, weight: 'semibold', intent: 'bright', alignment: 'center', spaceAfter: 6 },
  Subtitle: { relativeSize: 4, weight: 'semibold', intent: 'standard', spaceAfter: 4 },
  WarningTitle: { relativeSize: 0, weight: 'semibold', intent: 'warning', spaceAfter: 2 },
  WarningMessage: { relativeSize: -1, weight: 'regular', intent: 'warning', spaceAfter: 0 },
  Paragraph: {
    relativeSize: 0,
    intent: 'standard',
    alignment: 'left',
    spaceBefore: 4,
    spaceAfter: 6,
    lineHeightInEm: 1.4,
  },
  ParagraphSmall: { relativeSize: -1, intent: 'standard', alignment: 'left', spaceBefore: 4, spaceAfter: 6 },
  MessageTitle: {
    relativeSize: 3,
    weight: 'light',
    intent: 'muted',
    alignment: 'center',
    spaceAfter: 6,
    elementWidth: '100%',
  },
  MessageBody: { relativeSize: 1, weight: 'regular', intent: 'standard', alignment: 'center', elementWidth: '100%' },
  UISectionTitle: { relativeSize: 0, weight: 'light', intent: 'muted', alignment: 'left', spaceAfter: 4 },
  Information: {
    relativeSize: -1,
    weight: 'light',
    intent: 'muted',
    alignment: 'left',
    spaceBefore: 0,
    spaceAfter: 8,
  },
} as const satisfies Record<string, TextStyle>;

export type TextStyleName = keyof typeof textStyles;

export interface StyledTextProps extends ComponentProps<typeof Text> {
  styleName: TextStyleName;
  /** The way to change what the style sets: it wins over properties given directly. */
  overrides?: TextStyle;
}

/**
 * The order of the spreads is the order of precedence, the last one winning. With Information, a
 * direct `spaceAfter` of 0 still yields 8, while 0 in `overrides` yields 0. A key present in
 * `overrides` with the value undefined also displaces the style's value, and `Text` then falls
 * back to its own default.
 */
export function StyledText({ styleName, overrides, ...direct }: StyledTextProps) {
  return <Text {...direct} {...textStyles[styleName]} {...overrides} />;
}
