/** An on-off switch. The owner holds the state and flips it on a click. */
import { type ColorKey, kUIDisabledOpacity, type Theme } from 'app/theme/theme-interfaces';
import { kCommonTxtGeneralOff, kCommonTxtGeneralOn } from 'libs/localisation/common-text-constants';
import styled, { useTheme } from 'libs/varn-styled-components';
import { type ButtonHTMLAttributes, useState } from 'react';
import { useAnsweredPresses } from './answered-presses';
import { fillUnderWhite } from './readable-colors';
import { UILabel } from './text/label';

/** Tracks in pixels. */
export const kUISizes = {
  small: { width: 24, height: 12, relativeTextSize: -1 },
  medium: { width: 32, height: 16, relativeTextSize: 0 },
};
const kThumbSizeDifference = 4;
const kLabelOffset = 8;
const kMaxLabelWidth = 160;

interface UISwitchProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  isOn: boolean;
  size?: keyof typeof kUISizes;
  /** Of the track. */
  elementId?: string;
  offLabelText?: string;
  onLabelText?: string;
  offLabelTitle?: string;
  onLabelTitle?: string;
  customOnColor?: ColorKey;
  customOffColor?: ColorKey;
  showWarningWhenOff?: boolean;
  /** What the switch is for, read aloud before its state. */
  ariaIdentifier: string;
}

function getTrackBackgroundColor(
  theme: Theme,
  { isOn, customOnColor, customOffColor, showWarningWhenOff }: UISwitchProps,
): string {
  if (isOn) return customOnColor ? theme.otherColor(customOnColor) : fillUnderWhite(theme, theme.otherColor('accent'));
  if (showWarningWhenOff) return theme.otherColor('warning');
  return customOffColor ? theme.otherColor(customOffColor) : theme.switchOff;
}

function getAriaLabel({ isOn, ariaIdentifier, onLabelText, offLabelText }: UISwitchProps): string {
  const text = isOn ? onLabelText : offLabelText;
  return `${ariaIdentifier}: ${isOn ? kCommonTxtGeneralOn : kCommonTxtGeneralOff}${text ? ` (${text})` : ''}`;
}

/** Other properties go to the track. */
export function UISwitch(props: UISwitchProps) {
  const {
    isOn,
    size = 'medium',
    elementId,
    offLabelText,
    onLabelText,
    offLabelTitle,
    onLabelTitle,
    customOnColor,
    customOffColor,
    showWarningWhenOff,
    ariaIdentifier,
    className,
    onClick,
    ...track
  } = props;
  const answerPress = useAnsweredPresses();
  const [ownId] = useState(() => `ui-switch-${Math.floor(Math.random() * 100_000) + 1}`);
  const id = elementId ?? ownId;
  const { width, height, relativeTextSize } = kUISizes[size];
  const thumb = height - kThumbSizeDifference;

  const getLabelComponent = (text: string | undefined, title: string | undefined, isOfOnState: boolean) => {
    if (!text) return null;
    const isCurrent = isOfOnState === isOn;
    return (
      <UILabel
        // With both texts, the current state's has nothing to switch to.
        htmlFor={!isCurrent || !offLabelText ? id : undefined}
        title={title}
        leftIndent={kLabelOffset}
        rightIndent={kLabelOffset}
        relativeSize={relativeTextSize}
        weight="regular"
        intent={isCurrent ? 'standard' : 'dim'}
        disabled={track.disabled}
        style={{ maxWidth: kMaxLabelWidth }}
      >
        {text}
      </UILabel>
    );
  };

  return (
    <Container className={className}>
      {getLabelComponent(offLabelText, offLabelTitle, false)}
      <Track
        id={id}
        aria-label={getAriaLabel(props)}
        aria-pressed={isOn}
        {...track}
        onClick={press => answerPress(press, () => onClick?.(press))}
        style={{ width, height, background: getTrackBackgroundColor(useTheme(), props), ...track.style }}
        $isWarning={!isOn && showWarningWhenOff}
      >
        <Thumb style={{ width: thumb, height: thumb, left: isOn ? width - thumb - 2 : 2 }} />
      </Track>
      {getLabelComponent(onLabelText, onLabelTitle, true)}
    </Container>
  );
}

const Container = styled.span`
  display: inline-flex;
  align-items: center;
`;

const Track = styled.button.attrs(({ type = 'button' }) => ({ type }))<{ $isWarning?: boolean }>`
  position: relative;
  flex: none;
  margin: 0;
  padding: 0;
  border: none;
  border-radius: 8px;
  box-shadow: ${({ theme, $isWarning }) => $isWarning && `0 0 0 3px ${theme.otherColor('warning', 0.25)}`};
  cursor: pointer;
  transition: background-color 120ms ease-out;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('switch')}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;

const Thumb = styled.span`
  position: absolute;
  top: 2px;
  border-radius: 50%;
  background: #fff;
  transition: left 120ms ease-out;
`;
