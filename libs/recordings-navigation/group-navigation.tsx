/** The searches to choose from, with what each finds. */
import { tagSetsMatch } from 'libs/chart-dataset/tags';
import { CloseButton } from 'libs/components/close-button';
import { ListButtonCell, ListContainer, ListHeaderRow, ListRow } from 'libs/components/list/components/list-row';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { getSearchLabel } from 'libs/varn-searches/search-descriptor';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { RecordingsListModel } from './recordings-list-model';

const kHistory = ['TODAY', 'YESTERDAY', 'WEEK', 'MONTH', 'YEAR', 'OLDER'] as const;

interface GroupNavigationProps {
  model: RecordingsListModel;
  /** Shows the buttons that remove saved searches. */
  hovered: boolean;
}

export const GroupNavigation = observer(function GroupNavigation({ model, hovered }: GroupNavigationProps) {
  const { activeSearch, recordings, searches } = model;
  const { savedSearches } = searches;
  const numberOfSubjects = recordings.allSubjects.filter(({ hasSubject }) => hasSubject).length;
  return (
    <ListContainer role="group" aria-label={localise('group-navigation.label', 'Groups of recordings')}>
      <ListHeaderRow role="heading" aria-level={3} headerTitle={localise('group-navigation.all', 'All')} />
      <Entry
        name={localise('group-navigation.recordings', 'Recordings')}
        count={recordings.recordingHolders.length}
        isSelected={activeSearch.searchType === 'ALL SESSIONS'}
        onClick={() => model.setActiveSearch('ALL SESSIONS')}
      />
      <Entry
        name={localise('group-navigation.subjects', 'Subjects')}
        count={numberOfSubjects}
        countLabel={localise('group-navigation.subjects-count', 'Number of subjects in the project')}
        isSelected={activeSearch.searchType === 'ALL SUBJECTS'}
        onClick={() => model.setActiveSearch('ALL SUBJECTS')}
      />

      <ListHeaderRow
        role="heading"
        aria-level={3}
        headerTitle={localise('group-navigation.saved-searches', 'Saved Searches')}
      />
      {savedSearches.length === 0 && (
        <Nothing relativeSize={-1} intent="dim" spaceBefore={6} spaceAfter={6} leftIndent={8}>
          {localise('group-navigation.no-saved-searches', 'No saved searches')}
        </Nothing>
      )}
      {savedSearches.map(({ name, tags }, index) => (
        <Entry
          // biome-ignore lint/suspicious/noArrayIndexKey: two searches may differ in the types of their tags only
          key={`${name} ${index}`}
          name={name}
          count={model.numberOfItemsInSearch(tags)}
          showsZero
          isSelected={activeSearch.isTagsSearch && tagSetsMatch(activeSearch.tags, tags)}
          onClick={() => {
            const saved = searches.savedSearches[index];
            if (saved) model.setActiveSearch(saved.tags);
          }}
        >
          <ListButtonCell
            content={
              <RemoveButton
                size="xsmall"
                title={localise('group-navigation.remove-search.title', 'Remove this search')}
                aria-label={localise('group-navigation.remove-search.label', 'Remove this search from saved searches')}
                $isShown={hovered}
                onClick={() => void searches.uaDelete(tags)}
              />
            }
          />
        </Entry>
      ))}

      <ListHeaderRow role="heading" aria-level={3} headerTitle={localise('group-navigation.history', 'History')} />
      {kHistory.map(type => (
        <Entry
          key={type}
          name={getSearchLabel(type)}
          label={`select group ${getSearchLabel(type)}`}
          count={model.numberOfItemsInSearch(type)}
          isSelected={activeSearch.searchType === type}
          onClick={() => model.setActiveSearch(type)}
        />
      ))}
    </ListContainer>
  );
});

interface EntryProps {
  name: string;
  label?: string;
  count: number;
  countLabel?: string;
  showsZero?: boolean;
  isSelected: boolean;
  onClick: () => void;
  children?: ReactNode;
}

const Entry = ({ name, label, count, countLabel, showsZero, isSelected, onClick, children }: EntryProps) => (
  <ListRow
    role="button"
    rowHeight="single-line"
    title={name}
    aria-label={label}
    aria-pressed={isSelected}
    isSelected={isSelected}
    onClick={onClick}
  >
    <Name>{name}</Name>
    {children}
    <Count aria-label={count > 0 ? countLabel : undefined}>{(count > 0 || showsZero) && count}</Count>
  </ListRow>
);

const Name = styled.span`
  flex: 1;
  align-self: center;
  min-width: 0;
  padding-left: 8px;
  overflow: hidden;
  font-size: 12px;
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const Count = styled.span`
  align-self: center;
  padding: 0 8px 0 4px;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 12px;
  font-variant-numeric: tabular-nums;
`;

const Nothing = styled(Text)`
  line-height: 1.2;
`;

const RemoveButton = styled(CloseButton)<{ $isShown: boolean }>`
  opacity: ${({ $isShown }) => ($isShown ? 1 : 0)};

  &:focus-visible {
    opacity: 1;
  }
`;
