/** Which signals of which subjects are left out of the table. */
import { deserializeMap, serializeMap } from 'libs/persistence/maps';
import { observable } from 'mobx';
import { z } from 'zod';

/** By recording, subject and signal. What is not there is included. */
export type IncludedCells = Map<string, Map<string, Map<string, boolean>>>;

export const IncludedCellsSchema = z.record(z.string(), z.record(z.string(), z.record(z.string(), z.boolean())));
export type StoredIncludedCells = z.infer<typeof IncludedCellsSchema>;

const same = <Value>(value: Value): Value => value;

export const readIncludedCells = (stored: StoredIncludedCells = {}): IncludedCells =>
  observable.map(
    deserializeMap(subjects => deserializeMap(signals => deserializeMap(same, signals), subjects), stored),
  );

export const writeIncludedCells = (cells: IncludedCells): StoredIncludedCells =>
  serializeMap(
    (subjects: Map<string, Map<string, boolean>>) =>
      serializeMap((signals: Map<string, boolean>) => serializeMap(same<boolean>, signals), subjects),
    cells,
  );

export function setIncluded(
  cells: IncludedCells,
  { recordingId, subjectName }: { recordingId: string; subjectName: string },
  signalNames: readonly string[],
  isIncluded: boolean,
): void {
  if (!cells.has(recordingId)) cells.set(recordingId, new Map());
  const subjects = cells.get(recordingId);
  if (!subjects?.has(subjectName)) subjects?.set(subjectName, new Map());
  for (const name of signalNames) subjects?.get(subjectName)?.set(name, isIncluded);
}
