/** One subject of a recording in the list of all: its name, groups, signals and outputs. */

import { SearchSelector } from 'libs/accessible-controls/search-selector';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { SubjectDescriptor, subjectNameMatches } from 'libs/chart-dataset/subject-descriptor';
import { AutoCompleteInput } from 'libs/components/autocomplete-input';
import { Row, RowValue } from 'libs/components/forms/form-rows';
import { Popover, usePopoverContext } from 'libs/components/popover/popover';
import { PopoverContent } from 'libs/components/popover/popover-content';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { filterSignals } from 'libs/components/signal-selector';
import { signalSelectorListItem } from 'libs/components/signal-selector-button';
import { BorderlessButton, StandardButton } from 'libs/components/standard-buttons';
import { UILabel } from 'libs/components/text/label';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef, useState } from 'react';
import { GroupInputControl } from './group-input-control';
import { OutputsBox } from './outputs-box';
import type { RecordingPropertiesOptions } from './recording-properties-model';
import { SubjectElems } from './subject-elements';

interface SubjectBoxProps {
  /**
   * The names that come with it include the one of this box itself, so a check for duplicates has
   * to leave that out.
   */
  dataset: Dataset;
  name: string;
  options: RecordingPropertiesOptions;
  /** All in the list. */
  names: readonly string[];
  /** An empty name: the subject is gone. */
  onRenamed: (newName: string) => void;
}

const kErrorKey = 'subject-box.error.message.existing.name';

/**
 * The name comes from the list and not from the dataset, which may not know a subject without
 * signals; the signals are found by that name at each render. Typing only changes the message. A
 * commit writes to the signals, or to outputs and groups when there are none, and then tells the
 * list.
 */
export const SubjectBox = observer(function SubjectBox({ dataset, name, options, names, onRenamed }: SubjectBoxProps) {
  // Follows each keystroke for the message below, while the name stays what it was until the
  // commit.
  const [typed, setTyped] = useState(name);
  const subject = new SubjectDescriptor(name);
  // Goes by subjectNameMatches and not by equality, so a name can be taken without being written
  // in the same way. The box's own name is skipped, or every subject would clash with itself.
  const isTaken = (text: string) => names.some(other => other !== name && subjectNameMatches(other, text));
  const error =
    typed === ''
      ? localise(kErrorKey, 'An unspecified name will remove this subject from this recording.')
      : isTaken(typed)
        ? localise(kErrorKey, 'This subject name is already in use')
        : '';
  // A new array, so the loop in commit still goes over all of them when the signals get their new
  // subject one by one.
  const signals = dataset.signals.recorded.filter(signal => signal.subject.nameMatches(name));

  // Typing ' Rat 1 ' commits 'rat 1'. An unchanged or taken name ends here without a trace in the
  // data; an empty one goes through, since that is how the trash button removes the subject.
  const commit = (text: string) => {
    const newName = text.trim().toLowerCase();
    if (newName === name || (newName && isTaken(newName))) return;
    // The steps are not awaited: onRenamed changes the list right away, whether or not they have
    // finished.
    for (const signal of signals) void signal.uaSetSubject(newName, newName !== '');
    // The steps of signals take along what else the subject has.
    if (signals.length === 0) renameWithoutSignals(newName);
    onRenamed(newName);
  };
  // Without signals no step takes the outputs and groups along, so they are moved here one by one.
  // With an empty new name the outputs get a descriptor without a name.
  const renameWithoutSignals = (newName: string) => {
    const renamed = new SubjectDescriptor(newName);
    const { subjects } = dataset;
    for (const output of subjects.getOutputsForSubject(name)) subjects.uaSetOutputSubject(output, renamed);
    // In another recording somebody may have the name for good.
    if (options.subjectTagSuggestions.some(known => subjectNameMatches(known, name))) return;
    // The filter makes its own array first, so taking the subject out of a group does not disturb
    // the loop. The old name leaves each saved group that had it; the new one enters only those
    // that accept it.
    for (const group of options.groups.savedGroups.filter(one => one.hasSubject(name))) {
      void group.uaRemoveSubjectFromGroup(subject);
      if (group.isCandidateSubjectForGroup(renamed)) void group.uaAddSubjectToGroup(renamed);
    }
  };
  return (
    <Box role="group" aria-label={subject.displayName}>
      <Row>
        <RowValue>
          <AutoCompleteInput
            value={name}
            suggestions={options.subjectTagSuggestions}
            placeholder="Subject name"
            aria-label="Subject name"
            onValueChange={setTyped}
            onValueCommit={commit}
          />
        </RowValue>
        <BorderlessButton
          icon="vki-trash"
          intent="destructive"
          title={localise('subject-box.remove', "Remove '${0}' from this recording", subject.displayName)}
          onClick={() => commit('')}
        />
      </Row>
      {error && <StyledText styleName="WarningMessage">{error}</StyledText>}
      <Row topAlign>
        <UILabel verticalAlignment="top" spaceBefore={5}>
          Group(s):
        </UILabel>
        <GroupInputControl groups={options.groups} subject={subject} />
      </Row>
      <SignalsBox dataset={dataset} subject={subject} signals={signals} />
      <OutputsBox dataset={dataset} subject={subject} />
    </Box>
  );
});

/**
 * ChosenSignals stands inside the Popover though outside its content, because it asks the
 * popover's context whether the list is open.
 */
const SignalsBox = observer(function SignalsBox(props: {
  dataset: Dataset;
  subject: SubjectDescriptor;
  signals: readonly Signal[];
}) {
  return (
    <Row topAlign>
      <UILabel verticalAlignment="top" spaceBefore={3}>
        {localise('signals-box.signalsHeader', 'Signals: ')}
      </UILabel>
      <Popover placement="right" paddingFromContainerEdge={20}>
        <ChosenSignals signals={props.signals} />
        <PopoverTrigger asChild>
          <StandardButton
            icon="vki-edit"
            title={localise('signals-box.edit', 'Choose the signals of this subject')}
            aria-label={localise('signals-box.edit', 'Choose the signals of this subject')}
          />
        </PopoverTrigger>
        <PopoverContent>
          <SubjectSignalList {...props} />
        </PopoverContent>
      </Popover>
    </Row>
  );
});

/** They keep their room while the list is open, which would move away from under the pointer. */
const ChosenSignals = observer(function ChosenSignals({ signals }: { signals: readonly Signal[] }) {
  const { open } = usePopoverContext();
  const place = useRef<HTMLDivElement>(null);
  const [minHeight, setMinHeight] = useState<number>();
  // A layout effect runs before the browser paints, so the height is held from the first picture
  // with the open list. If the chips take 66 px at that moment, the box stays at least 66 px high
  // when some are unticked, and can still grow. Closing sets undefined, which lets it shrink to
  // its content.
  useLayoutEffect(() => setMinHeight(open ? place.current?.offsetHeight : undefined), [open]);
  return (
    <Chips ref={place} style={{ minHeight }}>
      <SubjectElems subjectSignals={signals} />
    </Chips>
  );
});

/** Chosen signals of other subjects move to this one. */
const SubjectSignalList = observer(function SubjectSignalList({
  dataset,
  subject,
  signals,
}: {
  dataset: Dataset;
  subject: SubjectDescriptor;
  signals: readonly Signal[];
}) {
  const { recorded } = dataset.signals;
  // Signals without a subject and those of this one share the first heading; each other subject
  // has its own. If A has none, B has this one and C has 'rat 2', then A and B are available and C
  // stands under 'rat 2'.
  const isAvailable = (signal: Signal) => !signal.subject.hasSubject || signal.subject.equals(subject);
  const others = dataset.subjects.userDefinedSubjects.filter(other => !other.equals(subject));
  const options = {
    [localise('subject-signal-list-column.availibleSignalsHeading', 'Available Signals')]: recorded.filter(isAvailable),
    ...Object.fromEntries(
      others.map(other => [other.displayName, recorded.filter(signal => signal.subject.equals(other))]),
    ),
  };
  // What arrives is treated as the whole new selection, and only the differences are written. From
  // A and B to B and C: A loses its subject, C gets this one whatever it had before, and B is left
  // alone, so it gets no needless step.
  const choose = (chosen: Signal[]) => {
    for (const signal of signals) if (!chosen.includes(signal)) void signal.uaSetSubject('');
    for (const signal of chosen) if (!signals.includes(signal)) void signal.uaSetSubject(subject.name);
  };
  return (
    <SignalList>
      <SearchSelector options={options} selected={signals} filter={filterSignals} onChange={choose}>
        {signalSelectorListItem}
      </SearchSelector>
    </SignalList>
  );
});

const Box = styled.div`
  display: flex;
  flex-direction: column;
  gap: 6px;
  padding: 8px;
  border-bottom: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
`;

/**
 * The border-box matters for the held height: offsetHeight includes the 4 px of padding, and
 * without it the box would grow by those 4 px whenever the list opens.
 */
const Chips = styled.div`
  display: flex;
  flex: 1;
  flex-wrap: wrap;
  align-content: flex-start;
  gap: 4px 0;
  box-sizing: border-box;
  min-width: 0;
  padding-top: 4px;
`;

const SignalList = styled.div`
  width: 240px;
  padding-top: 12px;
`;
