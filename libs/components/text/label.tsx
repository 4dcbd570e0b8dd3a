/** The name of a control. A click on it goes to the control whose id it has. */
import styled, { css } from 'libs/varn-styled-components';
import {
  flexValueForTextVerticalAlignment,
  getTextColorFromIntent,
  type TextStyle,
  type TextVerticalAlignment,
  textFaceCss,
} from './text';

/**
 * Stands in when `rightIndent` is left out and also when it is 0, since the padding picks it with
 * `||`.
 */
const kRightIndent = 8;

export interface LabelStyle
  extends Pick<
    TextStyle,
    | 'relativeSize'
    | 'intent'
    | 'weight'
    | 'italic'
    | 'alignment'
    | 'leftIndent'
    | 'rightIndent'
    | 'spaceBefore'
    | 'spaceAfter'
    | 'disabled'
  > {
  verticalAlignment?: TextVerticalAlignment;
  width?: string;
  flex?: number | string;
  multiLine?: boolean;
}

/**
 * These names are kept off the DOM element, where `width` or `disabled` would end up as stray
 * attributes. The `Record` over `keyof LabelStyle` makes the type check fail when a property is
 * added to the interface but not here.
 */
const kOwnProperties: Readonly<Record<keyof LabelStyle, true>> = {
  relativeSize: true,
  intent: true,
  weight: true,
  italic: true,
  alignment: true,
  leftIndent: true,
  rightIndent: true,
  spaceBefore: true,
  spaceAfter: true,
  disabled: true,
  verticalAlignment: true,
  width: true,
  flex: true,
  multiLine: true,
};

const singleLineCss = css`
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/**
 * Without an intent a label is muted, where `Text` would be standard. The line height is rounded
 * up to an even number of pixels: 13px text gives 16.25px, hence 18px. An absent
 * `verticalAlignment` centres the label in its row.
 */
export const UILabel = styled.label.withConfig({ shouldForwardProp: name => !(name in kOwnProperties) })<LabelStyle>`
  ${textFaceCss}
  box-sizing: border-box;
  flex: ${({ flex }) => flex};
  align-self: ${({ verticalAlignment }) => flexValueForTextVerticalAlignment(verticalAlignment)};
  width: ${({ width = 'fit-content' }) => width};
  min-width: 0;
  margin: ${({ spaceBefore = 0 }) => spaceBefore}px 0 ${({ spaceAfter = 0 }) => spaceAfter}px;
  padding: 0 ${({ rightIndent }) => rightIndent || kRightIndent}px 0 ${({ leftIndent = 0 }) => leftIndent}px;
  color: ${({ intent = 'muted', theme }) => getTextColorFromIntent(intent, theme)};
  line-height: round(up, 1.25em, 2px);
  text-align: ${({ alignment = 'left' }) => alignment};
  cursor: ${({ htmlFor, disabled }) => (htmlFor && !disabled ? 'pointer' : 'default')};
  ${({ multiLine }) => multiLine !== true && singleLineCss}
`;
