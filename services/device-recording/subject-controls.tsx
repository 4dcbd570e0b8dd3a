/** The subjects of a recording: one name for all signals, or a list in which each subject has its own. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { AutoCompleteInput } from 'libs/components/autocomplete-input';
import { Row, RowLabel, RowValue, TopRowLabel } from 'libs/components/forms/form-rows';
import { Popover } from 'libs/components/popover/popover';
import { PopoverContent } from 'libs/components/popover/popover-content';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { compareNames } from 'libs/utility/compare-names';
import { generateUUID } from 'libs/utility/uuid';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { GroupInputControl } from './group-input-control';
import { NewSubjectBox } from './new-subject-box';
import type { RecordingPropertiesModel, RecordingPropertiesOptions } from './recording-properties-model';
import { SubjectBox } from './subject-box';

interface ModelProps {
  model: RecordingPropertiesModel;
}

/**
 * The name is only set on commit, not while typing. setSubject and onceThere are taken off the
 * model and called without it, so they must work without their this.
 */
export const SameSubjectOnAllChansControlSet = observer(function SameSubjectOnAllChansControlSet({
  model: { subject, setSubject, onceThere, options },
}: ModelProps) {
  return (
    <>
      <Row>
        <SubjectsLabel>Subject</SubjectsLabel>
        <RowValue>
          <AutoCompleteInput
            value={subject.name}
            suggestions={options.subjectTagSuggestions}
            placeholder="Subject name"
            aria-label="Subject name"
            onValueCommit={setSubject}
          />
        </RowValue>
      </Row>
      {/* Always there: what lies below must not move away from the press that ends the typing of a name. */}
      <GroupsRow topAlign>
        <TopRowLabel as="span">Group(s)</TopRowLabel>
        {subject.hasSubject ? (
          <GroupInputControl groups={options.groups} subject={subject} onceThere={onceThere} />
        ) : (
          <NoGroups>{localise('subject-control-set.group.no-subject', 'Name the subject first')}</NoGroups>
        )}
      </GroupsRow>
    </>
  );
});

/** How many there are, and a line for each with its signals. */
export function multiSubjectsSummary({ subjects, signals }: Dataset): { count: number; text: string } {
  // Subjects without signals are counted as well, and get a text with nothing after the colon.
  const { userDefinedSubjects } = subjects;
  const lines = userDefinedSubjects.map(subject => {
    // Only recorded signals are named. A subject 'Rat 1' with ECG and EMG gives 'Rat 1: ECG, EMG'
    // and a line break.
    const names = signals.recorded.filter(signal => signal.subject.equals(subject)).map(signal => signal.displayName);
    return `${subject.displayName}: ${names.join(', ')}${names.length > 0 ? '\n' : ''}`;
  });
  // The texts bring their own line breaks, so nothing is put between them.
  return { count: userDefinedSubjects.length, text: lines.join('') };
}

/**
 * Shows the count with the summary as its tooltip, and opens the list for editing. While the
 * settings are still on their way to another recording, inert keeps pointer and keyboard off the
 * button.
 */
export const MultipleSubjectsRow = observer(function MultipleSubjectsRow({
  model: { dataset, isOnItsWay, options },
}: ModelProps) {
  // Without a dataset there is nothing to count, and the list needs one to write to.
  if (!dataset) return null;
  // Worked out during the render, so that the observer follows the observable names and subjects
  // that it reads.
  const { count, text } = multiSubjectsSummary(dataset);
  return (
    <Row inert={isOnItsWay} /* the list would be that of the recording whose settings it gets */>
      <SubjectsLabel />
      <RowValue title={text}>
        {count === 1
          ? localise('subject-control-set.subjectCount', '1 subject')
          : localise('subject-control-set.subjectCountPlural', '${0} subjects', count)}
      </RowValue>
      <Popover placement="left-start" paddingFromContainerEdge={20}>
        <PopoverTrigger asChild>
          <StandardButton
            text={localise('subject-control-set.edit', 'Edit...')}
            title={localise('subject-control-set.edit.title', 'Name the subjects and choose the signals of each')}
          />
        </PopoverTrigger>
        <PopoverContent>
          <MultipleSubjectsList dataset={dataset} options={options} />
        </PopoverContent>
      </Popover>
    </Row>
  );
});

/** A new subject stands in this list alone until it has a signal. */
const MultipleSubjectsList = observer(function MultipleSubjectsList({
  dataset,
  options,
}: {
  /**
   * Read for the lines only once, when the list is mounted, and sorted by name then. Afterwards
   * the lines are the list's own state: a subject that gets its name elsewhere does not appear,
   * and a new one goes to the end instead of its sorted place.
   */
  dataset: Dataset;
  options: RecordingPropertiesOptions;
}) {
  /** A line stays the same one when its subject gets another name: the press that ends the typing may be on it. */
  const [lines, setLines] = useState(() =>
    dataset.subjects.userDefinedSubjects
      .toSorted((a, b) => compareNames(a.displayName, b.displayName))
      .map(({ name }) => ({ key: name, name })),
  );
  // Taken from the lines and not from the dataset, so that new subjects without signals also count
  // as existing when a name is checked.
  const names = lines.map(({ name }) => name);
  // Passed to each box as onRenamed. An empty name drops the line, as flatMap adds nothing for an
  // empty array; any other name replaces the old one under the same key. Renaming 'rat 1' to 'rat
  // 2' leaves a line with the key 'rat 1' and the name 'rat 2'.
  const rename = (key: string, name: string) =>
    setLines(lines.flatMap(line => (line.key !== key ? line : name ? { key, name } : [])));
  // New lines get a UUID as their key and not their name, because an older line may still have
  // that name as its key. After 'rat 1' has become 'rat 2', a newly created 'rat 1' would
  // otherwise share a key with it, and React could mix up the two boxes.
  return (
    <List aria-label={localise('multiple-subjects.list', 'Subjects of this recording')} role="group">
      <NewSubjectBox
        suggestions={options.subjectTagSuggestions}
        existing={names}
        onCreate={name => setLines([...lines, { key: generateUUID(), name }])}
      />
      {names.length === 0 && (
        <StyledText styleName="Paragraph" overrides={{ alignment: 'center', elementWidth: '100%', intent: 'muted' }}>
          {localise('multiple-subjects.empty', 'Create a subject, then choose its signals.')}
        </StyledText>
      )}
      {lines.map(({ key, name }) => (
        <SubjectBox
          key={key}
          dataset={dataset}
          name={name}
          options={options}
          names={names}
          onRenamed={newName => rename(key, newName)}
        />
      ))}
    </List>
  );
});

/**
 * A span, since the field beside it has its name from aria-label. MultipleSubjectsRow uses it
 * without words, just for its place in the row.
 */
export const SubjectsLabel = styled(RowLabel).attrs({ as: 'span' })``;

/** As high as the field that takes the words' place. */
const GroupsRow = styled(Row)`
  min-height: 28px;
`;

const NoGroups = styled(RowValue)`
  margin-top: 4px;
  color: ${({ theme }) => theme.textColor(2)};
`;

/**
 * Beyond 600 px the list scrolls within itself, so many subjects do not make the popover ever
 * higher.
 */
const List = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
  width: 360px;
  max-height: 600px;
  margin-top: 16px; /* below the cross */
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
