/** Compact buttons among the fields of a form. */
import styled from 'libs/varn-styled-components';
import { fillUnderWhite } from '../readable-colors';
import SecondaryButton from '../secondary-button';

/**
 * The side padding is half the theme's font size, so "12px" would give 6px; `calc` needs that size
 * to carry its unit. The gap after an icon needs an element there, as bare text is not matched by
 * `+ *`.
 */
export const FormButton = styled(SecondaryButton)`
  min-height: 24px;
  margin-left: 8px;
  padding: 0 calc(${({ theme }) => theme.fontSize} / 2);
  font-size: 10px;

  .vki {
    font-size: 16px;
  }
  .vki + * {
    margin-left: 4px;
  }
  &:hover,
  &:focus {
    transition: none;
  }
`;

/**
 * Hover and focus colours apply only while enabled, so they cannot cover the disabled look.
 */
export const PrimaryActionButton = styled(FormButton)`
  background: ${({ theme }) => theme.focusedAccentColor};
  color: ${({ theme }) => theme.foregroundOnAccentColor};

  &:hover:enabled,
  &:focus:enabled {
    background: ${({ theme }) => fillUnderWhite(theme, theme.otherColor('accent'))};
  }
  &:disabled {
    background: ${({ theme }) => theme.buttonSubtleBackground};
    color: ${({ theme }) => theme.disabledButtonTextColor};
  }
`;
