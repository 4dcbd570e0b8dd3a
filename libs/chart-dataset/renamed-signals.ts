import type { NameChange, SignalNameChange } from 'libs/undohistory/name-keepers';
import type { Dataset } from './dataset';

export const findRenamedSignals = ({ id }: Dataset, changes: readonly NameChange[]): SignalNameChange[] =>
  changes.flatMap(change => (change.of === 'signal' && change.recordingId === id ? change : []));

/** The subjects whose signals all got another one. The empty name is that of no subject. */
export function findRenamedSubjects(dataset: Dataset, changes: readonly NameChange[]): { from: string; to: string }[] {
  const isThere = (name: string) => dataset.signals.all.some(({ subject }) => subject.name === name);
  return findRenamedSignals(dataset, changes)
    .map(({ from, to }) => ({ from: from.subject, to: to.subject }))
    .filter(({ from }) => !isThere(from));
}
