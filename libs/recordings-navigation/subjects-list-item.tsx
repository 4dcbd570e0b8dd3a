/** A recording, or a subject of one, in the list that a search finds. */
import { RecordMode } from 'engine/protocol/enums';
import { kNoSubjectText } from 'libs/chart-dataset/subject-descriptor';
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import { convertToUITag } from 'libs/chart-dataset/tags';
import { ClickableArea } from 'libs/components/clickable-area';
import { Glyph } from 'libs/components/glyph';
import { CircleIcon } from 'libs/components/icon';
import { ListRow } from 'libs/components/list/components/list-row';
import { VirtualRows } from 'libs/components/list/components/virtual-rows';
import { Tags } from 'libs/components/tags';
import { Text } from 'libs/components/text/text';
import { kChartViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { Recording } from 'libs/varn-recordings/recording';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useId } from 'react';
import { getScheduleSourceId, type RecordingListItem } from './recordings-list-model';

interface SharedProps {
  navigateToSubjectSet: (subjectSet: SubjectSet) => void;
  ariaLabel?: string;
  testId?: string;
}

interface SubjectsListItemsProps extends SharedProps {
  /**
   * Undefined draws nothing at all, while an empty array still mounts the virtual list with a
   * count of 0.
   */
  items: readonly RecordingListItem[] | undefined;
  /** The element that scrolls. */
  scroller: HTMLElement | null;
}

/**
 * An estimate in pixels, not a fixed height: rows grow with a subtitle and with tags.
 */
const kUsualHeight = 48;
const kNothingIsRecorded = localise('subjects-list-item.monitoring', 'Nothing is being recorded');

export const SubjectsListItems = observer(function SubjectsListItems({
  items,
  scroller,
  ...rest
}: SubjectsListItemsProps) {
  if (!items) return null;
  // The key is made of the recording's id and the subject's name, not the index, so a row keeps
  // its identity when items are inserted or reordered. This needs at most one item per such pair.
  // When no item is active, findIndex gives -1 for rowInSight.
  return (
    <VirtualRows
      count={items.length}
      estimatedHeight={kUsualHeight}
      keyOf={index => `${items[index].subjectSet.recordingId} ${items[index].subjectSet.subject?.name ?? ''}`}
      renderRow={index => <SubjectsListItem {...rest} item={items[index]} />}
      rowInSight={items.findIndex(({ isActive }) => isActive)}
      scroller={scroller}
    />
  );
});

export const SubjectsListItem = observer(function SubjectsListItem({
  item,
  navigateToSubjectSet,
  ariaLabel,
  testId,
}: SharedProps & { item: RecordingListItem }) {
  const theme = useTheme();
  // The clickable area has the same label in all rows, so it is described by the title element
  // with this id, which tells a screen reader which row it is on.
  const nameId = useId();
  const { recording, subjectSet, nameAccess, tags, isActive } = item;
  const { subject } = subjectSet;
  // A row for a subject names that subject alone; a row for a whole recording names all subjects
  // of its dataset. The names also go into the tooltip, one per line under the recording's name.
  const subjectNames = subject ? [subject.displayName] : recording.dataset.subjects.subjectDisplayNames;
  // Title and subtitle swap roles. For subject "Anna" in recording "Run 1" the title is "Anna" and
  // the subtitle "Run 1"; for the whole recording the title is "Run 1" and the subtitle lists its
  // subjects, such as "Anna, Ben".
  const title = subject ? subject.displayName : nameAccess();
  const subtitle = subject ? nameAccess() : subjectNames.join(', ');
  const show = localise('subjects-list-item.title', 'Show recording in ${0}', kChartViewTitle);
  // Monitoring is tested before isSampling because it implies it; the other way round the idle
  // lamp would never show. A subtitle that is empty or equals kNoSubjectText is left out, and
  // aria-current is omitted rather than set to false on inactive rows.
  return (
    <ListRow aria-label={ariaLabel} data-testid={testId} useFlexibleHeight isSelected={isActive}>
      <Area
        showFocus
        title={show}
        aria-label={show}
        aria-describedby={nameId}
        aria-current={isActive || undefined}
        onClick={() => navigateToSubjectSet(subjectSet)}
      >
        {getScheduleSourceId() === recording.id && (
          <CircleIcon
            iconId="vki-schedule"
            baseSize={23}
            backgroundColor={theme.otherColor(theme.isLight() ? 'accent' : 'accentLow')}
            contentColor={theme.otherColor('white')}
            title={localise('subjects-list-item.source.icon', 'Schedule Source Recording')}
          />
        )}
        <Information title={[`${nameAccess()}:`, ...subjectNames].join('\n')}>
          <Title id={nameId}>
            {isMonitoring(recording) ? (
              <IdleLamp title={kNothingIsRecorded}>
                <Glyph iconId="vki-circle-outline" />
              </IdleLamp>
            ) : (
              recording.isSampling && <Lamp iconId="vki-media-record vki-flash-1hz" />
            )}
            <Line customColor="inherit" forceSingleLine>
              {title}
            </Line>
          </Title>
          {subtitle && subtitle !== kNoSubjectText && (
            <Line relativeSize={-2} intent="muted" forceSingleLine>
              {subtitle}
            </Line>
          )}
          <Line relativeSize={-2} intent="muted" forceSingleLine>
            {describeData(recording, subjectSet)}
          </Line>
          {tags.length > 0 && <Tags readonly tags={tags.map((tag, index) => convertToUITag(tag, String(index)))} />}
        </Information>
      </Area>
    </ListRow>
  );
});

/** It samples, and nothing of it is kept: a schedule waits. */
const isMonitoring = ({ isSampling, deviceManager }: Recording): boolean =>
  isSampling && deviceManager.recordMode === RecordMode.kMonitor;

/** A block of which nothing is kept does not count. */
export function describeData(recording: Recording, { subject }: SubjectSet): string {
  const { dataset } = recording;
  // While monitoring, one block is taken off: 3 blocks count as 2. With no blocks yet the result
  // is -1, which is why the check below is for zero or less.
  const blocks = dataset.blocks.length - (isMonitoring(recording) ? 1 : 0);
  if (blocks <= 0) return localise('subjects-list-item.no-data', 'No data');
  // Calculated channels of a subject are filtered out; for a whole recording the dataset's
  // recorded signals are counted.
  const signals = subject
    ? dataset.subjects.getSubjectChannels(subject.name).filter(({ isCalculated }) => !isCalculated).length
    : dataset.signals.recorded.length;
  const blockText = `${blocks} block${blocks > 1 ? 's' : ''}`;
  // One block with 4 signals gives "1 block, 4 recorded signals"; with no signals the text is just
  // "1 block".
  return signals > 0 ? `${blockText}, ${signals} recorded signal${signals > 1 ? 's' : ''}` : blockText;
}

/**
 * The zero min-width lets this flex item become narrower than its content; without it a long
 * single-line name could push the row wider than the list. Information and Title repeat it, since
 * each nested flex level needs its own.
 */
const Area = styled(ClickableArea)`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 8px;
  min-width: 0;
  padding: 7px 8px;
`;

const Information = styled.span`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 5px;
  min-width: 0;
`;

const Title = styled.span`
  display: flex;
  align-items: center;
  gap: 5px;
  min-width: 0;
`;

const Line = styled(Text)`
  max-width: 100%;
`;

const Lamp = styled(Glyph)`
  color: ${({ theme }) => theme.otherColor('success')};
  font-size: 12px;
`;

/**
 * A span around the glyph rather than a styled glyph like Lamp, so that it can carry the tooltip.
 */
const IdleLamp = styled.span`
  color: ${({ theme }) => theme.textColor(0)};
  font-size: 12px;
`;
