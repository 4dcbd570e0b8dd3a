/** A recording in a list from which recordings are chosen. The list around it has the role "group". */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { getListGenericCellStyle, ListCell, ListIconCell, ListRow } from './list/components/list-row';
import { getTextColorFromIntent, Text } from './text/text';

/** What the selectors read of a recording. */
export interface SelectableRecording {
  /** The path of its file within the project. */
  readonly id: string;
  readonly name: string;
}

interface RecordingRowProps {
  recording: SelectableRecording;
  isSelected: boolean;
  /** For the last one chosen, where one must stay. */
  disabled?: boolean;
  onClick: (recordingId: string) => void;
}

export const RecordingRow = observer(function RecordingRow({
  recording: { id, name },
  isSelected,
  disabled,
  onClick,
}: RecordingRowProps) {
  const title = disabled
    ? localise('recording-select-button.disabled', 'Cannot remove all recordings')
    : isSelected
      ? localise('recording-select-button.remove', 'Remove ${0}', name)
      : localise('recording-select-button.add', 'Add ${0}', name);
  return (
    <ListRow
      role="button"
      aria-pressed={isSelected}
      rowHeight="short"
      useFlexibleHeight
      isSelected={isSelected}
      disabled={disabled}
      title={title}
      onClick={() => !disabled && onClick(id)}
    >
      <ListCell cellStyle={getListGenericCellStyle()}>
        <Name title={title} lineHeightInEm={1.3} leftIndent={4}>
          {name}
        </Name>
      </ListCell>
      <ListIconCell
        rowHeight="short"
        iconID={isSelected ? 'vki-tick-circle' : 'vki-circle-outline'}
        color={getTextColorFromIntent(isSelected ? 'success' : 'muted')}
      />
    </ListRow>
  );
});

const Name = styled(Text)`
  display: -webkit-box;
  overflow: hidden;
  color: inherit;
  overflow-wrap: anywhere;
  -webkit-box-orient: vertical;
  -webkit-line-clamp: 3;
`;
