import { trashFile } from 'libs/file-utility/file-utility';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import type { RecordingHolder } from './recording-interfaces';

/**
 * The recordings that have left a project and may come back, until it closes: with an undo those that were deleted, with a redo
 * those whose making was undone. Their files stay where they are: no other recording gets their names meanwhile.
 */
export class DepartedRecordings {
  /** Their files go to the trash when the project was saved without them and closes. */
  readonly toDelete = new Set<RecordingHolder>();
  /** These and others: they are in use until the project closes. */
  readonly toDispose = new Set<RecordingHolder>();

  constructor(private readonly project: { getProjectFolderPath(): Path }) {}

  get ids(): string[] {
    return [...this.toDispose].map(({ recordingId }) => recordingId);
  }

  /** Takes one that has left. With `keepsFile` only the project forgets it. */
  putAside(holder: RecordingHolder, { keepsFile = false } = {}): void {
    if (!keepsFile) this.toDelete.add(holder);
    this.toDispose.add(holder);
  }
  find(recordingId: string): RecordingHolder | undefined {
    return [...this.toDispose].find(holder => holder.recordingId === recordingId);
  }
  takeBack(holder: RecordingHolder): void {
    this.toDelete.delete(holder);
    this.toDispose.delete(holder);
  }

  /** The files of deleted recordings. One that fails does not keep the others. Answers the ids of those that stay. */
  async moveToTrash(): Promise<string[]> {
    const left: string[] = [];
    for (const holder of this.toDelete) {
      const { recordingId, recording } = holder;
      this.toDelete.delete(holder);
      try {
        const storage = holder.hasOpenedStorage ? holder.storage : undefined;
        const { isWithoutFile = false, path = '' } = storage?.rootStorage ?? {};
        await recording?.completeEffects();
        if (recording?.hasExtension(kChartViewExtensionId)) {
          recording.accessExtension(kChartViewExtensionId).dispose?.();
        }
        await holder.dispose();
        this.toDispose.delete(holder);
        storage?.release();
        const places = [path, fullPathFromRecordingId(this.project.getProjectFolderPath(), recordingId)];
        const file = places.find(place => place && getHost().exists(place));
        if (file && !isWithoutFile) await trashFile(file);
      } catch (error) {
        left.push(recordingId);
        log('Could not delete recording on disk', recordingId, getErrorObject(error).message);
      }
    }
    return left;
  }
}
