import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { nameFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import { z } from 'zod';

/** Stored number: never change it. */
const kVersion = 1;

export const TableDatasetSubjectSchema = z.object({
  subjectName: z.string(),
  recordingId: z.string(),
  version: z.literal(kVersion),
});
export type StoredTableDatasetSubject = z.infer<typeof TableDatasetSubjectSchema>;

/**
 * A subject as the table lists it: once for each recording that has it. The empty name stands for the signals of a
 * recording that have no subject.
 */
export class TableDatasetSubject extends SubjectDescriptor {
  readonly tags: readonly never[] = [];

  constructor(
    subjectName: string,
    readonly recordingId: string,
  ) {
    super(subjectName);
  }

  static readTableDatasetSubject(record: StoredTableDatasetSubject): TableDatasetSubject {
    return new TableDatasetSubject(record.subjectName, record.recordingId);
  }
  writeTableDatasetSubject(): StoredTableDatasetSubject {
    return { subjectName: this.name, recordingId: this.recordingId, version: kVersion };
  }

  get recordingName(): string {
    return nameOfRecording(this.recordingId);
  }
  override get displayName(): string {
    return this.hasSubject ? `${this.name} (${this.recordingName})` : this.recordingName;
  }
  override get inputFieldName(): string {
    return this.recordingName;
  }

  /** A subject that is not of the table has no recording, and equals those of its name in all of them. */
  override equals(other: SubjectDescriptor | undefined): boolean {
    if (!other) return !this.hasSubject;
    if (!this.nameMatches(other.name)) return false;
    // Not by the shown names: two recordings may have been given the same, until their files have them.
    const fileNameOf = ({ recordingId }: TableDatasetSubject) => nameFromRecordingId(recordingId);
    return !(other instanceof TableDatasetSubject) || fileNameOf(other) === fileNameOf(this);
  }

  addTag(): void {}
  removeTag(): void {}
  uaAddTag(): never {
    throw new Error('not implemented');
  }
  uaRemoveTag(): never {
    throw new Error('not implemented');
  }
}
