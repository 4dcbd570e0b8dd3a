/** The searchable list of the open project's recordings, from which one or several are chosen. */
import { kCommonTxtAll, kCommonTxtNone, kCommonTxtSelect } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { Recording } from 'libs/varn-recordings/recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { PrimaryActionButton } from './action-buttons';
import { PopoverCloseButton } from './close-button';
import { ControlColumnBetweenGroupSpacer, ControlColumnFixedSpacer } from './control-column';
import { DropdownMenu, DropdownRootMenu, DropdownTrigger } from './dropdown-menu/dropdown-menu';
import { MenuItem } from './dropdown-menu/menu-item';
import { RowLite } from './forms/form-rows';
import { InlineICONButton } from './inline-icon-button';
import { ListContainer } from './list/components/list-row';
import { VirtualRows } from './list/components/virtual-rows';
import { RecordingRow, type SelectableRecording } from './recording-row';
import { SearchField } from './search-field';
import { type RecordingSelection, SelectedRecordingText } from './selected-recording-text';
import { StyledText } from './text/styled-text';
import { getTextColorFromIntent } from './text/text';

export interface RecordingSelectorContentProps {
  /**
   * With 'single' a click reports one id and closes; with 'multiple' each click reports the whole
   * new list and the content stays open.
   */
  selection: 'single' | 'multiple';
  /**
   * Undefined means every recording under 'multiple', but no recording under 'single'. An empty
   * list means none, so the two must not be interchanged.
   */
  selectedRecordingId?: RecordingSelection;
  /** With an id, or with a list that may be empty; without anything for all. */
  onSelected: (selection?: string | string[]) => void;
  /**
   * Under 'multiple' the Select button calls just this, because each click has already been
   * reported; closing neither confirms nor undoes a choice.
   */
  onClose: () => void;
  heading: string;
  subheading?: string;
}

/**
 * Expects searchTerm in lower case, as only the names are lowered here; the search field's handler
 * lowers the text before storing it. An empty term matches every name, and without an open project
 * the result is empty.
 */
function findRecordings(searchTerm: string): readonly SelectableRecording[] {
  const recordings = (getProject()?.recordings.allRecordings ?? []) as readonly Recording[];
  return recordings.filter(({ name }) => name.toLowerCase().includes(searchTerm));
}

export const RecordingSelectorContent = observer(function RecordingSelectorContent(
  props: RecordingSelectorContentProps,
) {
  const { selection, selectedRecordingId, onSelected, onClose, heading, subheading } = props;
  const [searchTerm, setSearchTerm] = useState('');
  // Held in state rather than in a ref object: the element exists only after the first render, and
  // storing it causes another one that hands it to VirtualRows.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // Row indexes refer to this filtered list, so count, keyOf and renderRow must all read the same
  // one.
  const listed = findRecordings(searchTerm);
  const isMultiple = selection === 'multiple';

  // Wrapping and flattening lets a single id and a list of ids be tested alike: 'a' becomes ['a'],
  // and ['a', 'b'] stays as it is.
  const isSelected = (id: string): boolean =>
    isMultiple
      ? selectedRecordingId === undefined || [selectedRecordingId].flat().includes(id)
      : id === selectedRecordingId;

  const choose = (id: string) => {
    if (!isMultiple) {
      // The choice is reported before the content closes, even when that id was already selected.
      onSelected(id);
      onClose();
      return;
    }
    const current =
      selectedRecordingId === undefined ? listed.map(recording => recording.id) : [selectedRecordingId].flat();
    // Builds a new array instead of changing the prop: with a and b selected, clicking b leaves a,
    // and clicking c gives a, b, c. Removing the last one gives an empty list, which stands for
    // none.
    onSelected(current.includes(id) ? current.filter(other => other !== id) : [...current, id]);
  };

  return (
    <Column>
      <PopoverCloseButton
        title={localise('recording-selection-content.close', 'Close the recording selector')}
        onClick={onClose}
      />
      <StyledText styleName="ModalTitle" overrides={{ rightIndent: 28 }}>
        {heading}
      </StyledText>
      {subheading && <StyledText styleName="ParagraphSmall">{subheading}</StyledText>}
      <ControlColumnFixedSpacer heightInPixels={12} />
      <SearchField
        value={searchTerm}
        valueDidChange={text => setSearchTerm(text.toLowerCase())}
        placeholderText={localise('recording-selector-content.serarchRecordings', 'Search recording files by name...')}
      />
      {isMultiple && (
        <Summary>
          <SelectedRecordingText selectedRecordingId={selectedRecordingId} />
          <BulkSelection isAll={selectedRecordingId === undefined} count={listed.length} onSelected={onSelected} />
        </Summary>
      )}
      <ControlColumnBetweenGroupSpacer />
      <Recordings ref={setScroller} role="group">
        <VirtualRows
          count={listed.length}
          estimatedHeight={26}
          keyOf={index => listed[index].id}
          renderRow={index => (
            <RecordingRow recording={listed[index]} isSelected={isSelected(listed[index].id)} onClick={choose} />
          )}
          scroller={scroller}
        />
      </Recordings>
      {isMultiple && (
        <Buttons>
          <PrimaryActionButton
            text={kCommonTxtSelect}
            title={kCommonTxtSelect}
            aria-label={kCommonTxtSelect}
            onClick={onClose}
          />
        </Buttons>
      )}
    </Column>
  );
});

interface BulkSelectionProps {
  /**
   * True just for an undefined selection, not for a list that happens to name every recording.
   */
  isAll: boolean;
  /** Of the recordings listed. */
  count: number;
  /**
   * Takes no single id: an empty list clears the selection, undefined chooses all.
   */
  onSelected: (selection?: string[]) => void;
}

/**
 * The button goes from all to none, and from none or a part to all. The menu items wrap the call
 * so that no click argument can reach onSelected as a selection.
 */
const BulkSelection = ({ isAll, count, onSelected }: BulkSelectionProps) => (
  <RowLite>
    <InlineICONButton
      size="small"
      icon={isAll ? 'vki-tick-circle' : 'vki-circle-outline'}
      contentColor={getTextColorFromIntent(isAll ? 'success' : 'muted')}
      title={kCommonTxtAll}
      aria-label={kCommonTxtAll}
      aria-pressed={isAll}
      onClick={() => onSelected(isAll ? [] : undefined)}
    />
    <DropdownMenu rootMenuPlacement="right-start">
      <DropdownTrigger asChild>
        <InlineICONButton size="small" icon="vki-caret-down" title={kCommonTxtSelect} aria-label={kCommonTxtSelect} />
      </DropdownTrigger>
      <DropdownRootMenu>
        <MenuItem label={`${kCommonTxtAll} ${count} recordings`} onClick={() => onSelected()} />
        <MenuItem label={kCommonTxtNone} onClick={() => onSelected([])} />
      </DropdownRootMenu>
    </DropdownMenu>
  </RowLite>
);

const Column = styled.div`
  display: flex;
  flex-direction: column;
  width: 300px;
  max-height: calc(100vh - 40px);
`;

const Summary = styled(RowLite)`
  align-items: center;
  justify-content: space-between;
  margin-top: 8px;
  padding: 4px;
`;

/**
 * The lower limit keeps the box in place when a search finds nothing; at about 26 pixels a row,
 * the upper one leaves room for some eleven rows.
 */
const Recordings = styled(ListContainer)`
  min-height: 80px;
  max-height: 300px;
`;

const Buttons = styled(RowLite)`
  justify-content: flex-end;
  margin-top: 4px;
  padding-top: 4px;
`;
