/** The small icon button in the rows of a list. */
import { kUIAnimationDuration, kUIDisabledOpacity, type Theme } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ComponentProps, ReactNode } from 'react';
import { ButtonICON } from '../../base-button';
import { Spinner } from '../../spinner-new';

const kHoverAlpha = 0.4;
const kActiveAlpha = 0.7;
const kSpinnerSize = 14;

type ListButtonIntent = 'standard' | 'destructive' | 'info';

function highlight(theme: Theme, intent: ListButtonIntent | undefined, opacity: number): string {
  const color =
    intent === 'destructive'
      ? theme.otherColor('warning')
      : intent === 'info'
        ? theme.otherColor('accentLow')
        : theme.uiColor(4);
  return color.replace(/,1\)$/, `,${opacity})`);
}

export interface ListButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon?: string;
  intent?: ListButtonIntent;
  fontSizeInPixels?: number;
  contentColor?: string;
  showSpinner?: boolean;
  isToggledOn?: boolean;
  /** After the glyph: what the button opens. */
  extraContent?: ReactNode;
}

export function ListButton({
  icon,
  intent,
  fontSizeInPixels = 16,
  contentColor,
  showSpinner,
  isToggledOn,
  extraContent,
  ...rest
}: ListButtonProps) {
  const theme = useTheme();
  return (
    <Button aria-label={rest.title} aria-pressed={isToggledOn} {...rest} $intent={intent}>
      {showSpinner ? (
        <Spinner mode="color" sizeInPixels={kSpinnerSize} />
      ) : (
        <ButtonICON
          className={icon && `vki ${icon}`}
          fontSizeInPixels={fontSizeInPixels}
          contentColor={contentColor ?? theme.textColor(2)}
        />
      )}
      {extraContent}
    </Button>
  );
}

const Button = styled.button.attrs(({ type = 'button' }) => ({ type }))<{ $intent?: ListButtonIntent }>`
  display: inline-flex;
  flex-direction: column;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  min-width: 24px;
  min-height: 24px;
  margin: 0;
  padding: 3px;
  border: 1px solid transparent;
  border-radius: 2px;
  background: transparent;
  cursor: pointer;
  transition:
    background ${kUIAnimationDuration}s,
    opacity ${kUIAnimationDuration}s;

  &:hover:enabled {
    background: ${({ theme, $intent }) => highlight(theme, $intent, kHoverAlpha)};
  }
  &:active:enabled {
    background: ${({ theme, $intent }) => highlight(theme, $intent, kActiveAlpha)};
    transition: none;
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    border-color: ${({ theme }) => theme.otherColor('focus')};
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
  &[aria-pressed='true'] .vki {
    stroke-width: 2px;
  }
`;
