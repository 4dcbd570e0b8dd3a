/** The look of every field: on a base line, where its state speaks. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { css } from 'libs/varn-styled-components';
import { getTextFamilyFromWeight } from './text/text';

export interface FieldStyle {
  /** Refused text. */
  $hasError?: boolean;
  /** False underlines the field in the warning colour. */
  $isValid?: boolean;
}

/** The mark of an invalid entry stays while the user is in the field. */
const invalidWhileFocusedCss = css`
  box-shadow:
    0 0 0 1px ${({ theme }) => theme.otherColor('focus')},
    inset 0 -2px 0 ${({ theme }) => theme.otherColor('warning')};
`;

export const fieldCss = css<FieldStyle>`
  box-sizing: border-box;
  width: 100%;
  min-width: 0;
  height: 24px;
  margin: 0;
  padding: 0 8px;
  border: 1px solid ${({ theme }) => theme.inputBorderColor};
  border-radius: 4px;
  background: ${({ theme, $hasError }) => ($hasError ? theme.inputErrorColor : theme.inputBackgroundColor)};
  box-shadow: inset 0 ${({ theme, $isValid }) =>
    $isValid === false ? `-2px 0 ${theme.otherColor('warning')}` : `-1px 0 ${theme.fieldBaseline}`};
  color: ${({ theme }) => theme.inputTextColor};
  font-family: ${getTextFamilyFromWeight('regular')};
  font-size: ${({ theme }) => theme.fontSize};

  &::placeholder {
    color: ${({ theme }) => theme.inputPlaceholderColor};
    opacity: 1;
  }
  &:focus {
    ${({ theme }) => theme.focusCSSStyle('input')}
    ${({ $isValid }) => $isValid === false && invalidWhileFocusedCss}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
  }
`;
