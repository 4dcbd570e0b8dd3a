import { kUIDisabledOpacity, kUIShortAnimationDuration } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { getButtonActiveCSS, getButtonHoverCSS } from '../base-button';
import { fillUnderWhite } from '../readable-colors';
import type { RadioButtonProps } from './radio-button';

export const kDefaultRadioButtonSize = 13;
export const kSmallRadioButtonSize = 10;

interface StyledRadioButtonProps extends RadioButtonProps {
  sizeType?: 'small' | 'standard';
}

/** Drawn by the program: a ring that fills with the accent. */
export const StyledRadioButton = ({ radioGroup, sizeType, value = '', ...rest }: StyledRadioButtonProps) => (
  <Ring
    {...rest}
    type="radio"
    name={radioGroup}
    value={value}
    $size={sizeType === 'small' ? kSmallRadioButtonSize : kDefaultRadioButtonSize}
  />
);

const Ring = styled.input<{ $size: number }>`
  flex: none;
  box-sizing: border-box;
  width: ${({ $size }) => $size}px;
  min-width: ${({ $size }) => $size}px;
  height: ${({ $size }) => $size}px;
  margin: 0;
  border: 1.3px solid ${({ theme }) => theme.textColor(1)};
  border-radius: 50%;
  background: ${({ theme }) => theme.backgroundColor(0)};
  appearance: none;
  transition: all ${kUIShortAnimationDuration}s ease-in-out;

  &:checked {
    border: ${({ $size }) => $size / 3}px solid ${({ theme }) => fillUnderWhite(theme, theme.otherColor('accent'))};
    background: #fff;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('radio')}
  }
  &:enabled {
    cursor: pointer;
  }
  &:hover:enabled {
    ${({ theme }) => getButtonHoverCSS(theme.isLight())}
  }
  &:active:enabled {
    ${({ theme }) => getButtonActiveCSS(theme.isLight())}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
  }
`;
