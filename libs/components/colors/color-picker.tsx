/** Shows the current colour and offers the others in a drop-down. */
import type { RGB } from 'libs/color/utility';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { ClickableArea } from '../clickable-area';
import { DropdownIcon } from '../font-icon-button';
import { withDropdown } from '../hoc/with-dropdown';
import { ColorButton } from './color-button';
import { ColorSelector } from './color-selector';

/**
 * Looked up once, when the module loads, and not at each rendering.
 */
export const kSignalColorPickerHoverText = localise('color-picker.hover-text', 'Edit signal color');
export const kSignalColorPickerTitle = localise('color-picker.title-text', 'Signal color');

interface ColorPickerProps {
  colors: readonly RGB[];
  /** Past the end it starts again at the first colour. */
  selectedIndex: number;
  /**
   * Gets the position in `colors`, from 0 to the last one.
   */
  onChange: (index: number) => void;
  popupTitle: string;
  /**
   * Stands on the wrapper, so that it covers the drop-down icon as well as the button.
   */
  hoverText?: string;
  disabled?: boolean;
  /** Draws the current colour in place of the swatch. */
  selectedItemRenderer?: (color: RGB) => ReactNode;
}

const help = (
  <HelpContent title="Color Picker" content={[{ icon: 'click', content: 'Click to select a new color.' }]} />
);

function CurrentColor({ colors, selectedIndex, hoverText, disabled, selectedItemRenderer }: ColorPickerProps) {
  // With six colours, index 8 shows the one at position 2. The list must not be empty: the
  // remainder by zero is NaN, which finds no colour.
  const color = colors[selectedIndex % colors.length];
  return (
    <Beside title={hoverText} {...hoverHelp(help)}>
      {selectedItemRenderer ? (
        <ClickableArea showFocus disabled={disabled} aria-label="Open color selector">
          {selectedItemRenderer(color)}
        </ClickableArea>
      ) : (
        <ColorButton colorRGB={color} showFocus disabled={disabled} aria-label="Open color selector" />
      )}
      <DropdownIcon />
    </Beside>
  );
}

/**
 * The width around the swatches follows from their size: each takes 15 pixels and a margin of 3 on
 * both sides, so six need 126 of the 136 pixels and a seventh, at 147, goes to the next row.
 */
const Choice = ({
  colors,
  selectedIndex,
  popupTitle,
  onChange,
  closeDropdown,
}: ColorPickerProps & { closeDropdown: () => void }) => (
  <Swatches>
    <ColorSelector
      colors={colors}
      selectedIndex={selectedIndex}
      popupTitle={popupTitle}
      onChange={index => {
        onChange(index);
        // Closes after the choice has been handed over; if `onChange` throws, the drop-down stays
        // open.
        closeDropdown();
      }}
    />
  </Swatches>
);

/**
 * Both parts read the picker's own props; `closeDropdown` is the one addition that the choice
 * needs.
 */
export const ColorPicker = withDropdown()(Choice, CurrentColor);

const Beside = styled.div`
  display: flex;
  align-items: center;
  gap: 3px;
  margin-right: 3px;
`;

/** Six swatches in a row. */
const Swatches = styled.div`
  width: 136px;
`;
