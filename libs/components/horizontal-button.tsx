/** A button that lays out an icon or spinner, a label, a drop-down arrow and more in one row. */
import styled from 'libs/varn-styled-components';
import {
  type ButtonHTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useRef,
} from 'react';
import { BaseButton, type BaseButtonProps, ButtonICON, type ButtonSize, getButtonSizes } from './base-button';
import { useKeyboardWhileDisabled } from './focus-in-layers';
import { Spinner } from './spinner-new';

export interface HorizontalButtonProps
  extends BaseButtonProps,
    Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'title' | 'disabled' | 'children'> {
  text?: string;
  /** Such as "vki-tick". */
  icon?: string;
  /** Beside the icon, in the accent colour: something else that a press does. */
  secondIcon?: string | undefined;
  size?: ButtonSize;
  showSpinner?: boolean;
  /** Keeps room for the spinner, so that nothing moves when it comes and goes. */
  canShowSpinner?: boolean;
  showDownArrow?: boolean;
  iconColor?: string;
  /** Drawn after everything else: the popup that the button opens. */
  extraContent?: ReactNode;
  /** Instead of `onClick` while the key is held. */
  onShiftClick?(): void;
  onAltClick?(): void;
  dataTestId?: string;
  ref?: Ref<HTMLButtonElement>;
}

export function HorizontalButton({
  text,
  icon,
  secondIcon,
  size,
  showSpinner,
  canShowSpinner,
  showDownArrow,
  iconColor,
  extraContent,
  onClick,
  onShiftClick,
  onAltClick,
  dataTestId,
  ref,
  ...base
}: HorizontalButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  useImperativeHandle(ref, () => button.current as HTMLButtonElement, []);
  useKeyboardWhileDisabled(button, base.disabled);
  const { height, padding, fontSize, iconFontSize, itemPadding, arrowFontSize, downArrowPadding } =
    getButtonSizes(size);

  const gap = text || showDownArrow ? itemPadding : 0;
  // Even, as buttons are high, so that the text stands on whole pixels and level with the icon.
  const lineHeight = 2 * Math.ceil(fontSize * 0.65);
  // As much on both sides, so that a label without an icon stays in the middle.
  const roomAfter = canShowSpinner && !icon ? iconFontSize + gap : 0;

  const dispatch = (event: MouseEvent<HTMLButtonElement>) => {
    if (event.shiftKey && onShiftClick) onShiftClick();
    else if (event.altKey && !event.shiftKey && onAltClick) onAltClick();
    else onClick?.(event);
  };

  const press = (event: KeyboardEvent<HTMLButtonElement>) => {
    base.onKeyDown?.(event);
    // The browser would click at each repetition of a key that is held.
    if (event.repeat && event.key === 'Enter' && event.target === event.currentTarget) event.preventDefault();
  };

  return (
    <BaseButton
      ref={button}
      data-testid={dataTestId}
      fontSize={fontSize}
      padding={padding}
      height={height}
      aria-pressed={base.isToggledOn}
      aria-busy={showSpinner || undefined}
      {...base}
      onClick={dispatch}
      onKeyDown={press}
    >
      {(icon || showSpinner || canShowSpinner) && (
        <IconSlot style={{ width: iconFontSize, marginRight: gap }}>
          {showSpinner ? (
            <Spinner mode="color" sizeInPixels={iconFontSize} aria-hidden />
          ) : (
            <ButtonICON
              className={icon && `vki ${icon}`}
              fontSizeInPixels={iconFontSize}
              contentColor={iconColor === base.contentColor ? undefined : iconColor}
            />
          )}
        </IconSlot>
      )}
      {secondIcon && (
        <SecondIconSlot style={{ width: iconFontSize, marginRight: gap }}>
          <ButtonICON className={`vki ${secondIcon}`} fontSizeInPixels={iconFontSize} />
        </SecondIconSlot>
      )}
      {text && <Label style={{ lineHeight: `${lineHeight}px`, marginRight: roomAfter }}>{text}</Label>}
      {showDownArrow && (
        <>
          <Spacer />
          <ButtonICON
            className="vki vki-caret-down-large"
            fontSizeInPixels={arrowFontSize}
            style={{ paddingLeft: downArrowPadding, opacity: 0.8 }}
          />
        </>
      )}
      {extraContent}
    </BaseButton>
  );
}

const IconSlot = styled.span`
  display: inline-flex;
  flex: none;
  justify-content: center;
`;

const SecondIconSlot = styled(IconSlot)`
  color: ${({ theme }) => theme.otherColor('accent')};
`;

const Label = styled.span`
  min-width: 0;
  overflow: hidden;
  text-overflow: ellipsis;
`;

const Spacer = styled.span`
  flex: 1;
`;
