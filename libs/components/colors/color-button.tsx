/*
 * Draws one colour as a small square button, by giving its hex form to `ClickableArea` as the
 * background. A caller's style can change the size, but a `backgroundColor` or `useCSSTransition`
 * passed in is overridden.
 */
import { type RGB, rgbToHex } from 'libs/color/utility';
import type { ButtonHTMLAttributes, Ref } from 'react';
import { ClickableArea, type ClickableAreaProps } from '../clickable-area';

/** Of a swatch, in pixels. */
export const kDimension = 15;

interface ColorButtonProps extends ClickableAreaProps, ButtonHTMLAttributes<HTMLButtonElement> {
  colorRGB: RGB;
  ref?: Ref<HTMLButtonElement>;
}

/** A swatch that can be pressed. */
export const ColorButton = ({ colorRGB, style, ...rest }: ColorButtonProps) => (
  <ClickableArea
    {...rest}
    useCSSTransition={false}
    backgroundColor={rgbToHex(colorRGB)}
    style={{ width: kDimension, height: kDimension, flex: 'none', ...style }}
  />
);
