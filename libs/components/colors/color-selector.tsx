/** Swatches of all colours, the chosen one marked. */
import type { RGB } from 'libs/color/utility';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { StyledText } from '../text/styled-text';
import { ColorButton } from './color-button';

interface ColorSelectorProps {
  colors: readonly RGB[];
  selectedIndex: number;
  popupTitle: string;
  onChange: (index: number) => void;
}

export const ColorSelector = observer(function ColorSelector({
  colors,
  selectedIndex,
  popupTitle,
  onChange,
}: ColorSelectorProps) {
  return (
    <>
      <StyledText
        styleName="Paragraph"
        overrides={{ alignment: 'center', elementWidth: '100%', spaceBefore: 0, spaceAfter: 10 }}
      >
        {popupTitle}
      </StyledText>
      <Swatches>
        {colors.map((color, index) => (
          <Swatch
            // biome-ignore lint/suspicious/noArrayIndexKey: a colour is known by its index
            key={index}
            tabIndex={0}
            colorRGB={color}
            showFocus
            aria-label="Select color for signal"
            aria-pressed={index === selectedIndex}
            $isSelected={index === selectedIndex}
            onClick={() => onChange(index)}
          />
        ))}
      </Swatches>
    </>
  );
});

const Swatches = styled.div`
  display: flex;
  flex-wrap: wrap;
`;

const Swatch = styled(ColorButton)<{ $isSelected: boolean }>`
  box-sizing: border-box;
  margin: 3px;
  border: ${({ theme, $isSelected }) => $isSelected && theme.selectedColorBorder};
  outline: ${({ theme, $isSelected }) => $isSelected && theme.selectedColorOutline};

  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('colorPicker')}
  }
`;
