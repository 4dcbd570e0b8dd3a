/** The older switch, sized by the height of its track and with one label after it. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import { useState } from 'react';
import { UILabel } from './text/label';

/** Pixels. */
interface ToggleSwitchProps {
  isOn: boolean;
  toggleCallback?: (isOn: boolean) => void;
  trackHeight?: number;
  /** Never less than what the height asks for. */
  trackWidth?: number;
  offColor?: string;
  labelText?: string;
  fontSize?: number;
  ariaLabel?: string;
  labelTogglesSwitch?: boolean;
  titleText?: string;
  disabled?: boolean;
  /** Does nothing, yet looks as always. */
  inactive?: boolean;
  animate?: boolean;
  uniqueId?: string;
  totalWidth?: number;
  padding?: string;
  disableTrackPadding?: boolean;
}

export function ToggleSwitch({
  isOn,
  toggleCallback,
  trackHeight = 20,
  trackWidth = 0,
  offColor,
  labelText,
  fontSize = 12,
  ariaLabel,
  labelTogglesSwitch,
  titleText,
  disabled,
  inactive,
  animate,
  uniqueId,
  totalWidth,
  padding = '0',
  disableTrackPadding,
}: ToggleSwitchProps) {
  const theme = useTheme();
  const [ownId] = useState(() => `${labelText}-${Math.floor(Math.random() * 100_000) + 1}`);
  const id = uniqueId ?? ownId;
  const isFixed = disabled || inactive;
  const width = Math.max(trackWidth, Math.floor(trackHeight * 1.6 + 6));
  const thumb = trackHeight + 2;
  const toggle = () => !isFixed && toggleCallback?.(!isOn);

  return (
    <Whole
      title={titleText}
      style={{ width: totalWidth ?? '100%', margin: disableTrackPadding ? '2px 0 2px 1px' : '8px 0 10px 4px' }}
    >
      <div style={{ padding }}>
        <Track
          onClick={toggle}
          $isFixed={isFixed}
          style={{
            width,
            height: trackHeight,
            borderRadius: Math.floor(trackHeight / 2),
            background: isOn ? theme.accentColor : (offColor ?? theme.uiColor(4)),
            opacity: disabled ? kUIDisabledOpacity : undefined,
            transition: animate ? 'background 0.5s' : undefined,
          }}
        >
          <Thumb
            type="button"
            role="switch"
            id={id}
            aria-checked={isOn}
            aria-label={ariaLabel ?? (labelText ? undefined : titleText)}
            aria-disabled={isFixed || undefined}
            style={{
              width: thumb,
              height: thumb,
              left: isOn ? width - thumb : 0,
              borderWidth: thumb > 20 ? 2 : 1,
              transition: animate ? 'left 0.1s, transform 0.1s' : undefined,
            }}
          />
        </Track>
      </div>
      {labelText && (
        <Label
          htmlFor={id}
          aria-label={ariaLabel}
          $reacts={labelTogglesSwitch && !isFixed}
          style={{
            marginLeft: 4,
            fontSize,
            color: disabled ? theme.disabledButtonTextColor : theme.textColor(2),
          }}
        >
          {labelText}
        </Label>
      )}
    </Whole>
  );
}

const Whole = styled.div`
  display: flex;
  align-items: center;
  justify-content: flex-start;
  overflow: visible;
`;

const Thumb = styled.button`
  position: absolute;
  top: -1px;
  box-sizing: border-box;
  margin: 0;
  padding: 0;
  border: solid ${({ theme }) => theme.inputBorderColor};
  border-radius: 50%;
  background: ${({ theme }) => (theme.id === 'LIGHT' ? theme.disabledButtonTextColor : theme.toolbarFontColor)};
  cursor: inherit;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('switch')}
  }
`;

const Track = styled.div<{ $isFixed?: boolean }>`
  position: relative;
  flex: none;
  cursor: ${({ $isFixed }) => ($isFixed ? 'default' : 'pointer')};

  &:hover ${Thumb} {
    transform: scale(1.1);
  }
  &:active ${Thumb} {
    transform: scale(1.15);
  }
`;

const Label = styled(UILabel)<{ $reacts?: boolean }>`
  &:hover {
    opacity: ${({ $reacts }) => $reacts && 0.9};
  }
`;
