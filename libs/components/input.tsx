/** The single-line field on which the other fields are styled. Takes everything that an input element takes. */
import { css, default as styled } from 'libs/varn-styled-components';
import { fieldCss } from './field-css';
import { getTextFamilyFromWeight } from './text/text';

export interface InputStyle {
  $noBorder?: boolean;
  /** Only false marks the entry as invalid. */
  $isValid?: boolean;
}

/** Of the colour of borders around fields, among the theme's background colours. */
export const kDefaultInputBorderColourIndex = 9;

const noBorderCss = css`
  border-color: transparent;
  background: transparent;
  box-shadow: none;
`;

export const Input = styled.input<InputStyle>`
  ${fieldCss}
  /* A frameless window can be dragged by its title area, but not by a field there. */
  -webkit-app-region: no-drag;

  &::placeholder {
    font-family: ${getTextFamilyFromWeight('light', true)};
  }
  ${({ $noBorder }) => $noBorder && noBorderCss}
`;
