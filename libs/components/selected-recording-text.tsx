/** Says which recordings are chosen, in a few words and by an icon. */
import { localise } from 'libs/localisation/localise';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { CircleIcon } from './icon';
import { getTextColorFromIntent, Text } from './text/text';

/**
 * One recording by its id, the empty text for none; or a list, which may be empty. Nothing at all stands for all
 * recordings.
 */
export type RecordingSelection = string | readonly string[] | undefined;

export const kAllRecordingsSelectedText = localise('recording-selector.all-recordings', 'All recordings');
export const kNoneSelectedText = localise('recording-selector.none-selected', 'None selected');

/**
 * An empty text and an empty list both have length 0, so one test covers the two ways of choosing
 * none. Undefined counts as set, since it stands for all recordings.
 */
export const isRecordingSet = (selection: RecordingSelection): boolean =>
  selection === undefined || selection.length > 0;

function describe(selection: RecordingSelection): string {
  // This has to come first: isRecordingSet is true for undefined, so without this line the
  // undefined would be wrapped into a list of one and handed to nameOfRecording as an id.
  if (selection === undefined) return kAllRecordingsSelectedText;
  if (!isRecordingSet(selection)) return kNoneSelectedText;
  // Brings both forms to one list: 'a' becomes ['a'], and ['a', 'b'] stays as it is. A list of one
  // id is therefore named just like the bare id, and counting starts at two.
  const ids = [selection].flat();
  return ids.length === 1 ? nameOfRecording(ids[0]) : `${ids.length} recordings selected`;
}

interface SelectedRecordingTextProps {
  selectedRecordingId?: RecordingSelection;
}

export const SelectedRecordingText = observer(function SelectedRecordingText({
  selectedRecordingId,
}: SelectedRecordingTextProps) {
  return (
    <Text italic={!isRecordingSet(selectedRecordingId)} forceSingleLine>
      {describe(selectedRecordingId)}
    </Text>
  );
});

interface SourceRecordingIconProps {
  title: string;
  recordingIsSet: boolean;
}

/**
 * The one flag picks the icon and the colour intent together, so a warning sign cannot appear in
 * the info colour. The caller works the flag out, and isRecordingSet gives the fitting answer for
 * a selection.
 */
export const SourceRecordingIcon = observer(function SourceRecordingIcon({
  title,
  recordingIsSet,
}: SourceRecordingIconProps) {
  const theme = useTheme();
  return (
    <CircleIcon
      iconId={recordingIsSet ? 'vki-tag-recording' : 'vki-warning'}
      baseSize={23}
      backgroundColor={getTextColorFromIntent(recordingIsSet ? 'info' : 'warning', theme)}
      contentColor={theme.backgroundColor(3)}
      title={title}
    />
  );
});
