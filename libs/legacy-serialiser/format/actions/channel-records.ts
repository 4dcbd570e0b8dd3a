/** Old actions on lanes, signals, subjects and groups, as the audit of a project describes them. */

import { objectOrRef } from 'libs/persistence/references';
import { createSimpleSchema, type Props } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { list, object } from 'libs/serialiser/prop-types';
import { current } from '../../current-models';
import type { LegacySerialiserSubjectDescriptor } from '../legacy-subject-descriptor';
import type { LegacySerialiserSubjectSet } from '../legacy-subject-set';
import { actionRecord, type Field, flag, number, refersTo, refersToAll, tell, text, texts } from './action-record';

interface Named {
  name: string;
}
interface Displayed {
  displayName: string;
}

/**
 * Turns a stored index, counted from 0, into the position shown to a reader: 0 gives 1 and 3 gives
 * 4. A missing index is treated as 0 and so also gives 1.
 */
const position = (index: number | undefined): number => (index ?? 0) + 1;

export const RemoveSignalCalculationAction = actionRecord(
  'RemoveSignalCalculationAction',
  { appliedCalculation: refersTo<{ signalCalculation: { definition: Displayed } }>() },
  {
    short: 'Remove signal calculation',
    long: ({ appliedCalculation }) => appliedCalculation.signalCalculation.definition.displayName,
  },
);

export const AddSignalToChannelAction = actionRecord(
  'AddSignalToChannelAction',
  { signalName: text, insertionIndex: number },
  {
    short: 'Add signal to channel',
    // An insertion index of 0 for the signal 'ECG' reads "'ECG' at 1".
    long: ({ signalName, insertionIndex }) => `'${signalName}' at ${position(insertionIndex)}`,
  },
);

export const RemoveSignalFromChannelAction = actionRecord(
  'RemoveSignalFromChannelAction',
  { signalName: text, index: number },
  { short: 'Hide signal from channel', long: ({ signalName, index }) => `'${signalName}' at ${position(index)}` },
);

export const MoveSignalBetweenLanesAction = actionRecord(
  'MoveSignalBetweenLanesAction',
  { signal: refersTo<Displayed>(), from: number, to: number },
  {
    short: 'Drag drop signal between channels',
    // Both indexes go through `position`, so a move from index 0 to index 2 is told as from
    // channel 1 to 3.
    long: ({ signal, from, to }) => tell`'${signal.displayName}' from channel ${position(from)} to ${position(to)}`,
  },
);

export const ZoomOutAction = actionRecord(
  'ZoomOutAction',
  { channelName: text },
  { short: 'Y zoom out', long: ({ channelName }) => channelName, refusal: ' Not implemented' },
);

export const SetAllChannelHeightsAction = actionRecord(
  'SetAllChannelHeightsAction',
  { draggingChannelIndex: number },
  {
    short: 'Adjust channel heights',
    long: ({ draggingChannelIndex }) => `Channel ${position(draggingChannelIndex)}`,
    refusal: 'Not implemented',
  },
);

/**
 * The path from the subject of the action down to the signal names of each lane. A lane is found
 * by its place in `items`, which is what `channelIndex` refers to.
 */
interface Lanes {
  channels: { collection: { items: readonly { signals: readonly Displayed[] }[] } };
}

export const ToggleMaximizeChannelHeightAction = actionRecord(
  'ToggleMaximizeChannelHeightAction',
  { actionSubject: refersTo<Lanes>(), inMaxMode: flag, channelIndex: number },
  {
    // The flag tells the mode that is being left: true means that a lane was maximized, so the
    // action restores the heights.
    short: ({ inMaxMode }) => (inMaxMode ? 'Restore channel heights' : 'Maximize channel height'),
    // A missing index is checked before the lanes are read, and an index past the end finds no
    // lane; both give an empty text. A lane with signals 'A' and 'B' gives 'A, B'. A lane without
    // signals joins to an empty string, which is falsy, and so becomes '(empty channel)'.
    long: ({ actionSubject, channelIndex }) => {
      const lane = channelIndex === undefined ? undefined : actionSubject.channels.collection.items[channelIndex];
      if (!lane) return '';
      return lane.signals.map(({ displayName }) => displayName).join(', ') || '(empty channel)';
    },
    refusal: 'Not implemented',
  },
);

export const SwitchToSubjectAction = actionRecord(
  'SwitchToSubjectAction',
  { subjectSet: refersTo<LegacySerialiserSubjectSet | undefined>() },
  {
    // Says 'recording' just when there is a set without a subject. With no set at all the
    // condition is falsy too, and the text falls back to 'subject'.
    short: ({ subjectSet }) => `Select ${subjectSet && !subjectSet.subject ? 'recording' : 'subject'}`,
    // The order of the checks matters. No set gives an empty text without needing a project, but a
    // set with no open project throws. The recording is looked up before the name is chosen, so a
    // set whose recording is gone gives an empty text even if it has a subject. The name of the
    // subject goes before that of the dataset.
    long: ({ subjectSet }) => {
      if (!subjectSet) return '';
      const project = current('getProject')();
      if (!project) throw new Error('No project is open');
      const recording = project.recordings.get(subjectSet.recordingId);
      if (!recording) return '';
      return subjectSet.subject?.displayName ?? recording.dataset.metadata.name;
    },
  },
);

export const AddSubjectTagAction = actionRecord(
  'AddSubjectTagAction',
  { actionSubject: refersTo<Named>(), tag: refersTo<Named>(), subject: refersTo<Displayed | undefined>() },
  {
    short: 'Add subject tag',
    // Names the subject if there is one and otherwise the object acted on. `??` falls back on null
    // or undefined alone, so an empty display name is kept as it is.
    long: ({ tag, subject, actionSubject }) =>
      tell`'${tag.name}' added to ${subject?.displayName ?? actionSubject.name}`,
  },
);

export const SetDatasetSubjectAction = actionRecord(
  'SetDatasetSubjectAction',
  { subject: text, originalChannelNames: texts },
  { short: 'Set recording subject', long: ({ subject }) => `To '${subject}'` },
);

export const SetSingleSubjectAction = actionRecord(
  'SetSingleSubjectAction',
  { newSubject: text },
  { short: 'Set single subject', long: ({ newSubject }) => `To ${newSubject}` },
);

/** These two keep their fields in a part of their own. */
const statePart = <State>(props: () => Props): Field<State> => ({
  // The schema is built when the form is asked for, not when the record is declared, which is why
  // `props` is a function.
  form: () => object(createSimpleSchema(props())),
  // Gives each record an object of its own. The cast hides that this object starts with none of
  // the fields that `State` promises; they are there once something has filled them.
  initial: () => ({}) as State,
});

/**
 * The type argument names the one field the text reads, while the schema lists all four that the
 * stored state may hold. A field added to the text has to be in both.
 */
export const SetSignalSubjectAction = actionRecord(
  'SetSignalSubjectAction',
  {
    actionSubject: refersTo<Named>(),
    state: statePart<{ subject: string }>(() => ({
      subject: primitive(),
      subjects: list(),
      subjectDescriptor: objectOrRef(),
      originalSubject: primitive(),
    })),
  },
  {
    short: 'Set signal subject',
    long: ({ state, actionSubject }) => tell`To '${state.subject}' on ${actionSubject.name}`,
  },
);

export const SetSignalColorAction = actionRecord(
  'SetSignalColorAction',
  {
    actionSubject: refersTo<Named>(),
    state: statePart<{ colorIndex: number }>(() => ({ colorIndex: primitive(), originalColorIndex: primitive() })),
  },
  { short: 'Change signal color', long: ({ actionSubject }) => tell`For signal '${actionSubject.name}'` },
);

export const RenameSignalAction = actionRecord(
  'RenameSignalAction',
  { channelName: text, originalChannelName: text },
  {
    short: 'Rename signal',
    long: ({ channelName, originalChannelName }) => `From ${originalChannelName} to ${channelName}`,
  },
);

/**
 * Version 1 holds the wrapped subjects described below, and version 2 holds them directly. The
 * `earlier` parts of the group records translate the first into the second.
 */
export const SubjectGroupActionVersions = { First: 1, Latest: 2 } as const;

/** The first version wrapped every subject in an object of its own. */
interface WrappedSubject {
  subject: LegacySerialiserSubjectDescriptor;
}
/**
 * Has to be declared above the calls to `subjectGroupAction`: that function is hoisted, but it
 * reads this const as soon as it is called.
 */
const wrappedSubject = () => object(createSimpleSchema({ subject: objectOrRef() }));

export const AddSubjectToGroupAction = subjectGroupAction('AddSubjectToGroupAction', 'Add subject to group');
export const RemoveSubjectFromGroupAction = subjectGroupAction(
  'RemoveSubjectFromGroupAction',
  'Remove subject from group',
);

export const RemoveAllSubjectsFromGroupAction = actionRecord(
  'RemoveAllSubjectsFromGroupAction',
  { actionSubject: refersTo<Named>(), originalSubjects: refersToAll<LegacySerialiserSubjectDescriptor>() },
  {
    short: 'Remove all subjects from group',
    long: ({ actionSubject }) => actionSubject.name,
    earlier: {
      fields: { originalSubjects: { form: () => list(wrappedSubject()) } },
      // The earlier form leaves a list of wrappers in a field typed as a list of subjects, hence
      // the double cast. Each wrapper is replaced by its content in the same order, so [{ subject:
      // a }, { subject: b }] becomes [a, b], and an empty list stays empty.
      upgrade: record => {
        const wrapped = record.originalSubjects as unknown as WrappedSubject[];
        record.originalSubjects = wrapped.map(({ subject }) => subject);
      },
    },
  },
);

export const CreateGroupAction = actionRecord(
  'CreateGroupAction',
  { name: text },
  { short: 'Create new group', long: ({ name }) => name },
);

/**
 * Adding to and removing from a group store the same fields and share one older form, so both
 * records are built here and differ in name and short text.
 */
function subjectGroupAction(name: string, short: string) {
  return actionRecord(
    name,
    { actionSubject: refersTo<Named>(), subject: refersTo<LegacySerialiserSubjectDescriptor>() },
    {
      short,
      long: ({ subject, actionSubject }) => tell`${subject.displayName}, ${actionSubject.name}`,
      earlier: {
        fields: { subject: { form: wrappedSubject } },
        // Unwraps the subject in place. It may run once per record: a second run would look for a
        // `subject` on the descriptor itself and overwrite the field with what it finds there.
        upgrade: record => {
          record.subject = (record.subject as unknown as WrappedSubject).subject;
        },
      },
    },
  );
}
