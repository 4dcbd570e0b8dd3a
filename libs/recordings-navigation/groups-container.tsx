/** What the active search finds. */
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { ControlRowFlexibleSpacer } from 'libs/components/control-row';
import { ListContainer } from 'libs/components/list/components/list-row';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { RecordingsListModel } from './recordings-list-model';
import { SubjectsListItems } from './subjects-list-item';

const kShowAll = localise('groups-container.show-all', 'Show all recordings');

interface GroupsContainerProps {
  model: RecordingsListModel;
  /** After an item was chosen. */
  onNavigated?: () => void;
}

/**
 * Keyed by searchType. A search type without an entry, such as TODAY or OLDER, takes
 * kNothingFromThen instead, so a new kind of search that is not a period needs its own text here.
 */
const kNothing: Readonly<Partial<Record<string, string>>> = {
  'ALL SESSIONS': localise('groups-container.no-recordings', 'No recordings yet. "New recording" makes one.'),
  'ALL SUBJECTS': localise(
    'groups-container.no-subjects',
    'No subjects yet. Name them in the properties of a recording.',
  ),
  UNTAGGED: localise('groups-container.all-tagged', 'All recordings have tags.'),
};
const kNoneIsOpen = localise('groups-container.none-open', 'None of the recordings is open.');
const kNothingFromThen = localise('groups-container.no-recordings-then', 'No recordings from this time.');

export const GroupsContainer = observer(function GroupsContainer({ model, onNavigated }: GroupsContainerProps) {
  // Held as state and not as a plain ref, because the rows need the element itself: it is null in
  // the first render, and setting it renders again with the mounted element.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const { activeSearch, items, recordings, search, searches } = model;
  const hasSearchTags = search.searchTags.length > 0;
  // As after a project file was copied without its recordings.
  const isNoneOpen = recordings.recordingHolders.length > 0 && recordings.allRecordings.length === 0;
  // It stays the active one, with nothing selected in the list of searches.
  const isSearchGone = activeSearch.isTagsSearch && !searches.isSaved(activeSearch.tags);

  // Builds a new set from only the recording and subject of the chosen row. Channels and regions
  // that the row's own set was narrowed to are left behind, and those of the searches model take
  // their place. The callback runs last, after the chart or the selection was told.
  const navigate = ({ recordingId, subject }: SubjectSet) => {
    const { channelTags: channels, regionTags: regions } = searches;
    model.options.onNavigateToSubjectSet(new SubjectSet({ recordingId, subject, channels, regions }));
    onNavigated?.();
  };

  // An empty list gives one reason, and the order of the checks decides which. That no recording
  // is open comes first, since no search could find anything then. Typed tags come next, then a
  // removed search, and last the text for the search type. With TODAY active, recordings open and
  // no tags typed, kNothing has no entry and the text is kNothingFromThen. The way back is offered
  // only for a removed search without typed tags, so it stands under the message that explains it.
  return (
    <Column>
      {hasSearchTags && (
        <Header>
          <Text relativeSize={-1} weight="medium" intent="muted" forceSingleLine>
            {localise('groups-container.search-result', 'Search result')}
          </Text>
          <ControlRowFlexibleSpacer />
          <StandardButton
            size="small"
            text={localise('groups-container.save-search', 'Save Search')}
            title={localise('groups-container.save-search.title', 'Save group to the sidebar')}
            aria-label={localise('groups-container.save-search.label', 'group save button')}
            onClick={() => void searches.uaSave([...search.searchTags])}
          />
        </Header>
      )}
      <Well ref={setScroller} aria-label={localise('groups-container.label', 'Recordings')}>
        {items.length === 0 && (
          <Nothing relativeSize={-1} intent="dim" lineHeightInEm={1.4}>
            {isNoneOpen
              ? kNoneIsOpen
              : hasSearchTags
                ? localise('groups-container.nothing-found', 'Nothing has all these tags.')
                : isSearchGone
                  ? localise(
                      'groups-container.search-gone',
                      'This search was removed. Choose another one beside this list.',
                    )
                  : (kNothing[activeSearch.searchType ?? ''] ?? kNothingFromThen)}
          </Nothing>
        )}
        {isSearchGone && !hasSearchTags && (
          <WayBack
            size="small"
            text={kShowAll}
            title={kShowAll}
            aria-label={kShowAll}
            onClick={() => model.setActiveSearch('ALL SESSIONS')}
          />
        )}
        <SubjectsListItems
          items={items}
          scroller={scroller}
          navigateToSubjectSet={navigate}
          ariaLabel="recording results"
          testId="recording-results"
        />
      </Well>
    </Column>
  );
});

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 6px;
  min-width: 0;
`;

/**
 * Keeps its full height, so that a lack of space is taken from the list below and not from the
 * save button.
 */
const Header = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 4px;
  padding-left: 8px;
`;

/**
 * Without the zero minimum a flex item does not get shorter than its content, and a long list
 * would stretch the column.
 */
const Well = styled(ListContainer)`
  flex: 1;
  min-height: 0;
`;

const Nothing = styled(Text)`
  padding: 8px;
`;

const WayBack = styled(StandardButton)`
  align-self: flex-start;
  margin: 0 8px;
`;
