/** What stands left of the values: the groups with the names of their summaries, and their subjects. */
import { ClippedName } from 'libs/components/clipped-name';
import { Icon } from 'libs/components/icon';
import { getListHeaderExpansionIcon } from 'libs/components/list/components/list-row';
import { Popover } from 'libs/components/popover/popover';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import { usePopupOpen } from 'libs/varn-state/app-modal-access';
import styled from 'libs/varn-styled-components';
import { computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useMemo } from 'react';
import type { TableDatasetSubject } from '../table/table-dataset-subject';
import {
  getGroupBlockHeight,
  getSubjectBlockHeight,
  kSubjectTitleFontSize,
  kTableRowHeightPixels,
} from '../table/table-layout';
import type { TableModel } from '../table/table-model';
import type { GroupNames } from '../table/table-structure';
import { RecordingSignalInclusion, RecordingSubjectInclusion } from './signal-inclusion';

export const kTableGroupHelp = (
  <HelpContent
    title={localise('table-group.help.title', 'Group')}
    content={[{ icon: 'click', content: localise('table-group.help.click', 'Click to show or hide its subjects.') }]}
  />
);

export const SubjectsColumn = observer(function SubjectsColumn({ table }: { table: TableModel }) {
  let nextTop = 0;
  return (
    <Column style={{ width: table.params.subjectsColumnWidth }}>
      {table.drawn.names.map(names => {
        const top = nextTop;
        nextTop += getGroupBlockHeight(names.summaries.length, heightOf(names.subjects));
        return <GroupBlock key={names.group.id} table={table} names={names} top={top} />;
      })}
    </Column>
  );
});

const heightOf = (subjects: GroupNames['subjects']): number =>
  subjects.reduce((height, { rowCount }) => height + getSubjectBlockHeight(rowCount), 0);

interface GroupBlockProps {
  table: TableModel;
  names: GroupNames;
  /** In pixels, as in the grid. */
  top: number;
}

const GroupBlock = observer(function GroupBlock({ table, names, top }: GroupBlockProps) {
  const { groupDisplayOptions } = table.dataAccess;
  const { isExpanded, summaries, subjects } = names;
  const { name } = names.group;
  const summaryNames = summaries.map((summary, index, all) => (
    <SummaryName key={summary} data-last-header={(!isExpanded && index === all.length - 1) || undefined}>
      {summary}
    </SummaryName>
  ));
  // What is drawn may be behind: a second click takes back the first.
  const toggle = () => groupDisplayOptions.uaSetGroupExpanded(name, !groupDisplayOptions.isGroupExpanded(name));
  let nextTop = top + getGroupBlockHeight(summaries.length, 0);
  return (
    <>
      <GroupHeader
        {...hoverHelp(kTableGroupHelp)}
        role="button"
        tabIndex={0}
        aria-label={name}
        aria-expanded={isExpanded}
        onClick={toggle}
        onKeyDown={({ key, repeat }) => key === 'Enter' && !repeat && toggle()}
      >
        <GroupName title={name}>
          <Icon iconId={getListHeaderExpansionIcon(isExpanded)} size={12} />
          <Name>{name}</Name>
          {summaryNames[0]}
        </GroupName>
        {summaryNames.slice(1)}
      </GroupHeader>
      {subjects.map(({ subject, rowCount }, index) => {
        const subjectTop = nextTop;
        nextTop += getSubjectBlockHeight(rowCount);
        return (
          <SubjectRow
            key={`${subject.recordingId}\n${subject.name}`}
            table={table}
            subject={subject}
            rowCount={rowCount}
            top={subjectTop}
            index={index}
            count={subjects.length}
            above={subjects[index - 1]?.subject.displayName}
            below={subjects[index + 1]?.subject.displayName}
          />
        );
      })}
    </>
  );
});

interface SubjectRowProps {
  table: TableModel;
  subject: TableDatasetSubject;
  rowCount: number;
  top: number;
  /** Within its group of so many. */
  index: number;
  count: number;
  /** Names from which it can be told where there is no room for all of it. With others as they were it is not drawn again. */
  above: string | undefined;
  below: string | undefined;
}

export const SubjectRow = observer(function SubjectRow(props: SubjectRowProps) {
  const { table, subject, rowCount, top, index, count, above, below } = props;
  const { dataAccess } = table;
  const [isOpen, setIsOpen] = usePopupOpen();
  const { recordingId, name, displayName, hasSubject } = subject;
  const isPartlyExcluded =
    dataAccess.hasExcludedCells &&
    dataAccess
      .getSignalsForTableDatasetSubject(subject)
      .some(signal => !dataAccess.cellsAreIncluded(recordingId, name, signal.name));
  const Inclusion = hasSubject ? RecordingSubjectInclusion : RecordingSignalInclusion;
  const height = getSubjectBlockHeight(rowCount);
  return (
    <SubjectBox
      title={displayName}
      style={{ flexBasis: height }}
      data-subject
      data-first={index === 0 || undefined}
      data-last={index === count - 1 || undefined}
    >
      <KeptInView table={table} top={top} room={height - kTableRowHeightPixels}>
        <Popover placement="right" control={{ controlled: true, open: isOpen, onOpenChange: setIsOpen }}>
          <PopoverTrigger asChild>
            <SubjectName type="button" onClick={() => setIsOpen(true)}>
              {isPartlyExcluded && (
                <Icon
                  iconId="vki-forbidden"
                  size={12}
                  title={localise('table-subjects-column.excluded', 'Some signals are excluded')}
                />
              )}
              <ClippedName name={displayName} others={[above, below].filter(name => name !== undefined)} />
            </SubjectName>
          </PopoverTrigger>
          {isOpen && <Inclusion dataAccess={dataAccess} subject={subject} />}
        </Popover>
      </KeptInView>
    </SubjectBox>
  );
});

interface KeptInViewProps {
  table: TableModel;
  top: number;
  /** How far down it may go. */
  room: number;
  children: ReactNode;
}

/** Stays beside those rows of a long subject that are in sight. It is drawn again only while it moves within its rows. */
const KeptInView = observer(function KeptInView({ table, top, room, children }: KeptInViewProps) {
  const offset = useMemo(
    () => computed(() => Math.max(0, Math.min(Math.floor(table.scrollTop) - top, room))),
    [table, top, room],
  ).get();
  return <div style={{ transform: `translateY(${offset}px)` }}>{children}</div>;
});

const Column = styled.div`
  display: flex;
  flex-direction: column;
  font-size: ${kSubjectTitleFontSize}px;
`;

const GroupHeader = styled.div`
  flex: none;
  box-sizing: border-box;
  padding: 0 8px 0 6px;
  background: ${({ theme }) => theme.backgroundColor(3)};
  cursor: pointer;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

const GroupName = styled.div`
  display: flex;
  align-items: center;
  gap: 6px;
  min-width: 0;
  height: ${kTableRowHeightPixels}px;
  color: ${({ theme }) => theme.textColor(4)};
  font-family: UIFontsemibold, sans-serif;
`;

const Name = styled.span`
  min-width: 0;
  overflow: hidden;
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/** The first stands beside the name of the group. */
const SummaryName = styled.div`
  flex: none;
  height: ${kTableRowHeightPixels}px;
  margin-left: auto;
  color: ${({ theme }) => theme.textColor(2)};
  font-family: UIFontregular, sans-serif;
  line-height: ${kTableRowHeightPixels}px;
  text-align: right;
`;

/** Lines as in the grid. */
const SubjectBox = styled.div`
  flex: none;
  box-sizing: border-box;
  min-width: 0;
  border-bottom: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};

  &[data-first] {
    border-top: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
  }
  &[data-last] {
    border-bottom-color: ${({ theme }) => theme.dialogSeparatorColor};
  }
`;

const SubjectName = styled.button`
  display: flex;
  align-items: center;
  gap: 4px;
  box-sizing: border-box;
  width: 100%;
  height: ${kTableRowHeightPixels - 2}px;
  margin: 0;
  padding: 0 8px 0 24px;
  border: 0;
  background: none;
  color: ${({ theme }) => theme.textColor(3)};
  font: inherit;
  text-align: left;
  cursor: pointer;

  &:hover {
    background: ${({ theme }) => theme.backgroundColor(5)};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;
