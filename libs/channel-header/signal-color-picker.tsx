/*
 * Connects a signal to a colour picker: the signal's colour index selects the entry, and a chosen
 * index goes back through `uaSetColorIndex`. As an observer, the component renders again when
 * observable values it read from the signal change.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import { getAllChannelColorSelectorColors } from 'libs/color/colors';
import { ColorPicker, kSignalColorPickerHoverText, kSignalColorPickerTitle } from 'libs/components/colors/color-picker';
import { SignalBadge } from 'libs/components/signal-badge';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

interface SignalColorPickerProps {
  signal: Signal;
  disabled?: boolean;
}

/** Shows a signal's badge, and changes its colour. */
export const SignalColorPicker = observer(function SignalColorPicker({ signal, disabled }: SignalColorPickerProps) {
  // A negative colour index selects the first entry, since the picker gets at least 0. The badge
  // takes its colour from the signal itself, so it does not depend on that limit.
  return (
    <ColorPicker
      colors={getAllChannelColorSelectorColors()}
      selectedIndex={Math.max(0, signal.colorIndex)}
      onChange={index => void signal.uaSetColorIndex(index)}
      popupTitle={kSignalColorPickerTitle}
      hoverText={kSignalColorPickerHoverText}
      disabled={disabled}
      selectedItemRenderer={() => (
        <Badge>
          <SignalBadge componentSize="small" signalColor={signal.color} isCalculated={signal.isCalculated} margin="0" />
        </Badge>
      )}
    />
  );
});

/** Level with the arrow beside it. */
const Badge = styled.span`
  display: flex;
`;
