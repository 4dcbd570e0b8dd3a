/** Shows which recordings are chosen, and opens the list of all when it is clicked. */
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { ClickableArea } from './clickable-area';
import { ControlRowBetweenItemSpacer } from './control-row';
import { Icon } from './icon';
import { Popover } from './popover/popover';
import { PopoverContent } from './popover/popover-content';
import { PopoverTrigger } from './popover/popover-trigger';
import { RecordingSelectorContent, type RecordingSelectorContentProps } from './recording-selector-content';
import { isRecordingSet, SelectedRecordingText, SourceRecordingIcon } from './selected-recording-text';

/**
 * Lets owners import these parts from the same module as the selector.
 */
export { RecordingSelectorContent, SelectedRecordingText, SourceRecordingIcon };

/** After the button that closes the list. */
const kSearchField = 1;

/**
 * onClose is left out because the selector supplies it from its own open state; the other props
 * pass on to the content unchanged.
 */
interface RecordingSelectorProps extends Omit<RecordingSelectorContentProps, 'onClose'> {
  /**
   * Keeps a click from opening the list and changes the icon's colour; it does not close a list
   * already open.
   */
  disabled?: boolean;
}

export const RecordingSelector = observer(function RecordingSelector({
  disabled,
  ...forContent
}: RecordingSelectorProps) {
  // Read without being taken out of forContent, as the content needs them too.
  const { heading, selectedRecordingId } = forContent;
  const theme = useTheme();
  // Shared by the popover, the row and the content's onClose. A click on the row gives true only
  // when the list is closed and the selector enabled; with the list open it gives false, disabled
  // or not.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Popover control={{ controlled: true, open: isOpen, onOpenChange: setIsOpen }} showDefaultCloseButton={false}>
      <PopoverTrigger asChild>
        <Row
          showFocus
          useCSSTransition={false}
          // Still takes the click that closes the popover.
          aria-disabled={disabled}
          onClick={() => setIsOpen(!isOpen && !disabled)}
        >
          <SourceRecordingIcon title={heading} recordingIsSet={isRecordingSet(selectedRecordingId)} />
          <ControlRowBetweenItemSpacer />
          <SelectedRecordingText selectedRecordingId={selectedRecordingId} />
          <ControlRowBetweenItemSpacer />
          <Icon
            iconId="vki-propspanel-outline"
            size={18}
            color={theme.otherColor(disabled ? 'accentLow' : 'accentHigh')}
            title={localise('recording-selector.select-recording', 'Select recording')}
          />
        </Row>
      </PopoverTrigger>
      <PopoverContent aria-label={heading} initialFocus={kSearchField}>
        <RecordingSelectorContent {...forContent} onClose={() => setIsOpen(false)} />
      </PopoverContent>
    </Popover>
  );
});

/**
 * The zero min-width lets the row shrink below its text's width inside a flex parent. The cursor
 * rule goes by aria-disabled because the row is given that and not the disabled attribute.
 */
const Row = styled(ClickableArea)`
  display: flex;
  align-items: center;
  min-width: 0;
  max-width: 100%;
  padding: 2px 4px;
  border-radius: 4px;
  color: ${({ theme }) => theme.textColor(3)};

  &[aria-disabled='true'] {
    cursor: default;
  }
`;
