/** The choice of an annotation's signals, kept as the text of its option, stays the same one when these get other names. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { findRenamedSignals, findRenamedSubjects } from 'libs/chart-dataset/renamed-signals';
import { type NamedSignal, uniqueDisplayName } from 'libs/chart-dataset/signal';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { NameChange } from 'libs/undohistory/name-keepers';
import { followNamesInChoices, type NamedChoices } from 'libs/undohistory/named-choices';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import { z } from 'zod';

/**
 * Such a choice is made for the project, whose recordings may call their signals differently: it goes along with the recording
 * that the user works with. Returns what ends it.
 */
export const followNamesInSignalOptions = (
  project: FullProject,
  choices: Pick<NamedChoices<string>, 'key' | 'get' | 'set'>,
): (() => void) =>
  followNamesInChoices({
    ...choices,
    schema: z.string(),
    rename: (option, changes) => {
      const dataset = getActiveRecording(project)?.dataset;
      return (dataset && findRenamedOptions(dataset, changes).find(({ from }) => from === option)?.to) ?? option;
    },
  });

/** Also those of signals that kept their names, and were told from a renamed one by their subjects or numbers. */
function findRenamedOptions(dataset: Dataset, changes: readonly NameChange[]): { from: string; to: string }[] {
  const { recorded } = dataset.signals;
  const own = findRenamedSignals(dataset, changes);
  const formerly = recorded.map((signal): NamedSignal => {
    const { from } = own.find(({ id }) => id === signal.id.localId) ?? {};
    return from ? { id: signal.id, displayName: from.name, subject: new SubjectDescriptor(from.subject) } : signal;
  });
  const ofSignals = formerly.map((former, place) => {
    return { from: uniqueDisplayName(former, formerly), to: uniqueDisplayName(recorded[place] ?? former, recorded) };
  });
  const ofSubjects = findRenamedSubjects(dataset, changes)
    .filter(({ from, to }) => from !== '' && to !== '')
    .map(({ from, to }) => ({ from: subjectOption(from), to: subjectOption(to) }));
  return [...ofSubjects, ...ofSignals];
}

const subjectOption = (name: string): string => new SubjectDescriptor(name).prefixedDisplayName;
