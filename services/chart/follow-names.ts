/*
 * Keeps the part of a recording that the chart shows in step with renames. The stored form of the
 * active subject set is handed out as a choice, rewritten for a list of name changes and shown
 * again through the chart. Subjects, signals and region types each follow by a rule of their own,
 * checked against the dataset of the active recording.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { findRenamedSignals, findRenamedSubjects } from 'libs/chart-dataset/renamed-signals';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { type StoredSubjectSet, SubjectSet, SubjectSetSchema } from 'libs/chart-dataset/subject-set';
import type { NameChange } from 'libs/undohistory/name-keepers';
import { followNamesInChoices } from 'libs/undohistory/named-choices';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import type { ChartProjectModel } from './chart-project-model';

/**
 * A chart that shows one subject, some signals or regions of some types goes on showing these when they get other names. Returns
 * what ends it.
 */
export const followNamesInChart = (chart: ChartProjectModel): (() => void) =>
  followNamesInChoices({
    key: 'what the chart shows',
    schema: SubjectSetSchema,
    // With no active subject set there is no entry, and so nothing to rename.
    get: (): Record<string, StoredSubjectSet> =>
      chart.activeSubjectSet ? { shown: chart.activeSubjectSet.write() } : {},
    set: (_, shown) => chart.showPart(SubjectSet.read(shown)),
    rename: (shown, changes) => withNewNames(chart, SubjectSet.read(shown), changes).write(),
  });

/** Nothing stands for the whole recording: of one that has become several, or that others have become as well. */
function followSubject(
  subject: SubjectDescriptor,
  dataset: Dataset,
  changes: readonly NameChange[],
): SubjectDescriptor | undefined {
  const renamed = findRenamedSubjects(dataset, changes).find(({ from }) => subject.nameMatches(from));
  if (renamed) return new SubjectDescriptor(renamed.to);
  // The subject was not renamed as a whole, but signals may have left it. If Rat's two signals
  // went to Cow and Pig, Rat has no channels left and is given up; while one remains, Rat stays.
  const hasLostSignals = findRenamedSignals(dataset, changes).some(({ from }) => subject.nameMatches(from.subject));
  const isGone = hasLostSignals && dataset.subjects.getSubjectChannels(subject.name).length === 0;
  return isGone ? undefined : subject;
}

function withNewNames(chart: ChartProjectModel, shown: SubjectSet, changes: readonly NameChange[]): SubjectSet {
  const dataset = getActiveRecording(chart.project)?.dataset;
  if (!dataset) return shown;
  const { recordingId, subject, channels, regions } = shown;
  const signals = findRenamedSignals(dataset, changes);
  const types = changes.flatMap(change => (change.of === 'region type' ? change : []));
  return new SubjectSet({
    recordingId,
    subject: subject && followSubject(subject, dataset, changes),
    channels: channels?.flatMap(name => {
      const newNames = signals.filter(({ from }) => from.name === name).map(({ to }) => to.name);
      // A name can belong to several signals. If one of two called EMG becomes O2, both names are
      // shown; once no EMG is left, only the new ones are. A name without changes stays as it is.
      return newNames.length > 0 && dataset.signals.findAll(name).length === 0 ? newNames : [name, ...newNames];
    }),
    regions: regions?.map(name => types.find(({ from }) => from === name)?.to ?? name),
  });
}
