/** The choice between all options and a selection of them, above the selector for the latter. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { StyledRadioButton } from 'libs/components/forms/styled-radio-button';
import { Text } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useId } from 'react';

interface SelectorOptionsProps {
  isAll: boolean;
  onSetAll: (isAll: boolean) => void;
  allLabel: string;
  selectLabel: string;
  children?: ReactNode;
}

/**
 * Holds no choice of its own: `isAll` decides which of the two buttons is checked, and a click
 * only reports through `onSetAll`.
 */
export const SelectorOptions = observer(function SelectorOptions({
  isAll,
  onSetAll,
  allLabel,
  selectLabel,
  children,
}: SelectorOptionsProps) {
  // Keeps the radio group and label ids apart when several of these are on one page; with a shared
  // group name, checking a button in one could clear the other.
  const id = useId();
  const choice = (isForAll: boolean, label: string) => {
    // Ends in `-true` or `-false`, so the two labels differ. The button takes its accessible name
    // from this element.
    const labelId = `${id}-${isForAll}`;
    return (
      <Choice>
        <StyledRadioButton
          radioGroup={`selector-options ${id}`}
          checked={isAll === isForAll}
          aria-labelledby={labelId}
          onChange={() => onSetAll(isForAll)}
        />
        <Label id={labelId} lineHeightInEm={1.3} onClick={() => onSetAll(isForAll)}>
          {label}
        </Label>
      </Choice>
    );
  };
  return (
    <Options>
      {choice(true, allLabel)}
      {choice(false, selectLabel)}
      <Below inert={isAll}>{children}</Below>
    </Options>
  );
});

const Options = styled.div`
  display: flex;
  flex-direction: column;
  gap: 10px;
  min-height: 0;
`;

const Choice = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
`;

const Label = styled(Text)`
  cursor: pointer;
`;

/**
 * The children stay mounted while all is chosen, so a search typed there is kept. `inert` blocks
 * clicks and focus but changes no looks, hence the opacity.
 */
const Below = styled.div`
  display: flex;
  flex-direction: column;
  min-height: 0;
  margin-left: 21px;

  &[inert] {
    opacity: ${kUIDisabledOpacity};
  }
`;
