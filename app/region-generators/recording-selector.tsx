/*
 * Lets the user choose the recordings for a generator, either several or exactly one. The
 * component keeps no choice of its own: it shows what it is given and reports each change through
 * the callback. An absent choice stands for all recordings and is kept apart from an empty list
 * throughout. In multiple mode radio options switch between all and some, while single mode shows
 * just the search list.
 */
import { caseInsensitive, SearchSelector, SelectorOptions } from 'libs/accessible-controls/search-selector';
import { RecordingRow } from 'libs/components/recording-row';
import { SelectedRecordingText } from 'libs/components/selected-recording-text';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import { observer } from 'mobx-react-lite';
import { SelectorRow } from './selector-row';

const kSelectRecordingsButtonTitle = localise('region-generator.recordings.title', 'Select Recordings');
const kSelectRecordingsExplainerText = localise(
  'region-generator.recordings.explainer',
  'Regions are made in these recordings.',
);
const kAllRecordingsRadioText = localise(
  'region-generator.recordings.all',
  'All recordings in project (including subsequently added)',
);
const kSelectRecordingsRadioText = localise('region-generator.recordings.some', 'Select recordings');

interface RegionGeneratorRecordingSelectorProps {
  /** All recordings when absent. */
  selected?: string | readonly string[] | undefined;
  selectionMode: 'multiple' | 'single';
  /**
   * Called without a list when all recordings are meant, which happens in multiple mode only.
   */
  onSelected: (selected?: string[]) => void;
}

export const RegionGeneratorRecordingSelector = observer(function RegionGeneratorRecordingSelector({
  selected,
  selectionMode,
  onSelected,
}: RegionGeneratorRecordingSelectorProps) {
  // Only opened recordings are offered.
  const options = getProjectOrThrow().recordings.openedRecordings.map(({ id }) => id);
  // A single id becomes a list of one, and a list stays as it is. Undefined must not become an
  // empty list, since it means all.
  const chosen = selected === undefined ? undefined : [selected].flat();
  const isMultiple = selectionMode === 'multiple';

  const choose = (ids: string[]) => {
    if (isMultiple) return onSelected(ids);
    // In single mode the newly clicked id is the one that was not chosen before: with a chosen,
    // the ids a and b give b. If nothing new is among them, as when the chosen one is clicked off,
    // the choice stays, so it cannot become empty.
    const clicked = ids.find(id => !chosen?.includes(id));
    if (clicked) onSelected([clicked]);
  };
  const search = (
    <SearchSelector
      options={options}
      selected={chosen}
      filter={(query, id) => caseInsensitive(query, nameOfRecording(id))}
      onChange={choose}
    >
      {({ value: id, isSelected, toggle, disabled }) => (
        <RecordingRow
          recording={{ id, name: nameOfRecording(id) }}
          isSelected={isSelected}
          disabled={disabled}
          onClick={toggle}
        />
      )}
    </SearchSelector>
  );
  return (
    <SelectorRow
      label={localise('region-generator.recordings', 'Recordings')}
      heading={kSelectRecordingsButtonTitle}
      summary={<SelectedRecordingText selectedRecordingId={chosen} />}
    >
      <StyledText styleName="ParagraphSmall">{kSelectRecordingsExplainerText}</StyledText>
      {isMultiple ? (
        <SelectorOptions
          isAll={chosen === undefined}
          allLabel={kAllRecordingsRadioText}
          selectLabel={kSelectRecordingsRadioText}
          onSetAll={isAll => {
            // Without this, picking the option that is already on would replace the chosen
            // recordings with the first one.
            if (isAll === (chosen === undefined)) return;
            // Changing from all to some starts with the first opened recording. With none opened
            // this is an empty list, which still differs from all.
            onSelected(isAll ? undefined : options.slice(0, 1));
          }}
        >
          {search}
        </SelectorOptions>
      ) : (
        search
      )}
    </SelectorRow>
  );
});
