import styled from 'libs/varn-styled-components';
import { Glyph } from '../../glyph';

export const kTickIconWidth = 14;

interface ListItemTickProps {
  isChecklist: boolean;
  isSelected: boolean;
}

/** Empty, but as wide, outside a checklist. */
export const ListItemTick = ({ isChecklist, isSelected }: ListItemTickProps) => (
  <Slot $isSelected={isSelected}>
    {isChecklist && <Glyph iconId={isSelected ? 'vki-checkbox-inverse-on' : 'vki-checkbox-off'} />}
  </Slot>
);

const Slot = styled.span<{ $isSelected: boolean }>`
  display: inline-flex;
  flex: none;
  width: ${kTickIconWidth}px;
  color: ${({ theme, $isSelected }) => ($isSelected ? theme.starkAccentColor : theme.textColor(1))};
  font-size: ${kTickIconWidth}px;
`;
