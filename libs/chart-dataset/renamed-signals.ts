import type { NameChange, SignalNameChange } from 'libs/undohistory/name-keepers';
import type { Dataset } from './dataset';
import type { Signal } from './signal';

export const findRenamedSignals = ({ id }: Dataset, changes: readonly NameChange[]): SignalNameChange[] =>
  changes.flatMap(change => (change.of === 'signal' && change.recordingId === id ? change : []));

/**
 * The subjects that got another name: all their signals have it now. The empty name is that of no subject. When a recording gets
 * one subject for all signals, or several again, subjects become one or one becomes several, which is no new name.
 */
export function findRenamedSubjects(dataset: Dataset, changes: readonly NameChange[]): { from: string; to: string }[] {
  const { signals, subjects } = dataset;
  const renamed = findRenamedSignals(dataset, changes);
  const isThere = (name: string) => signals.all.some(({ subject }) => subject.name === name);
  const isMoved = ({ id }: Signal) => renamed.some(change => change.id === id.localId);
  // Some had the one subject before.
  if (!subjects.multiSubject && !signals.recorded.every(isMoved)) return [];
  const moves = renamed
    .map(({ from, to }) => ({ from: from.subject, to: to.subject }))
    .filter(({ from }) => !isThere(from));
  return moves.filter(({ from, to }) => moves.every(other => (other.from === from) === (other.to === to)));
}
