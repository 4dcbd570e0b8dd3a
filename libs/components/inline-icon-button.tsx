/** A round button that holds only an icon. */
import { useTheme } from 'libs/varn-styled-components';
import type { ButtonHTMLAttributes, Ref } from 'react';
import { BaseButton, type BaseButtonProps, ButtonICON, type ButtonSize, getButtonSizes } from './base-button';
import { Spinner } from './spinner-new';

/** Why it is disabled, too, stands in its title. */
interface InlineICONButtonProps
  extends Omit<BaseButtonProps, 'disabledReason'>,
    Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'title' | 'disabled'> {
  /**
   * Without it the icon element is still drawn, but has no class.
   */
  icon?: string;
  size?: ButtonSize;
  /**
   * The spinner takes the place of the icon, while children stay. When it is off, aria-busy is
   * left out rather than set to false.
   */
  showSpinner?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

/**
 * Order matters in the properties below. What stands before the spread is a default that the
 * caller can replace, even with an explicit undefined. The colours come after it and use `??`, so
 * an undefined colour still falls back. The content colour is the caller's, else the accent while
 * toggled on, else a text colour.
 */
export function InlineICONButton({ icon, size, showSpinner, ...props }: InlineICONButtonProps) {
  const theme = useTheme();
  // One diameter serves as both height and width, which keeps the button round.
  const { circularButtonFontSize, circularButtonIconLeftMargin, diameter } = getButtonSizes(size);
  const transparent = theme.otherColor('transparent');
  return (
    <BaseButton
      fontSize={circularButtonFontSize}
      padding={0}
      height={diameter}
      width={diameter}
      isCircular
      aria-pressed={props.isToggledOn}
      aria-busy={showSpinner || undefined}
      {...props}
      contentColor={props.contentColor ?? (props.isToggledOn ? theme.otherColor('accent') : theme.textColor(2))}
      borderColor={props.borderColor ?? transparent}
      backgroundColor={props.backgroundColor ?? transparent}
      backgroundHoverColor={props.backgroundHoverColor ?? theme.uiColor(1)}
    >
      {showSpinner ? (
        <Spinner mode="color" sizeInPixels={circularButtonFontSize - 2} aria-hidden />
      ) : (
        <ButtonICON
          className={icon && `vki ${icon}`}
          fontSizeInPixels={circularButtonFontSize}
          iconLeftMargin={circularButtonIconLeftMargin}
        />
      )}
      {props.children}
    </BaseButton>
  );
}
