/** How the panels of channels and signals show a signal's colour and name, both of which can be changed there. */
import type { Signal } from 'libs/chart-dataset/signal';
import { getAllChannelColorSelectorColors } from 'libs/color/colors';
import { ColorPicker, kSignalColorPickerHoverText, kSignalColorPickerTitle } from 'libs/components/colors/color-picker';
import { SignalBadge } from 'libs/components/signal-badge';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

export const SignalColorPicker = observer(function SignalColorPicker({ signal }: { signal: Signal }) {
  return (
    <ColorPicker
      colors={getAllChannelColorSelectorColors()}
      selectedIndex={Math.max(0, signal.colorIndex)}
      onChange={index => void signal.uaSetColorIndex(index)}
      popupTitle={kSignalColorPickerTitle}
      hoverText={kSignalColorPickerHoverText}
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
