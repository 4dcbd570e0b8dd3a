import type { Dataset } from 'libs/chart-dataset/dataset';
import { type LeftOutRegions, readRegions } from 'libs/chart-dataset/dataset-parts';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { generateUUID } from 'libs/utility/uuid';
import { blockUndoRedoText } from 'libs/varn-project/actions/recording-blocks';
import type { Selection } from 'libs/varn-selection/selection';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';
import type { Recording } from './recording';

/** Takes a stretch of time out of all signals, with the annotations and regions in it. */
@userActionClass('0f3f1a0e-2d57-4f0b-9f43-6f1b8c1f7f5e', 'Delete data in selection')
export class DeleteSelectionUserAction extends RecordingUserActionV2<Recording, { selection: Selection }> {
  static schema = z.object({
    deletionId: z.string(),
    left: TickPositionSchema,
    right: TickPositionSchema,
    regionsBefore: z.unknown().optional(),
    deltaBefore: z.unknown().optional(),
    leftOutBefore: z.record(z.string(), z.array(z.string())).optional(),
  });
  /** By which the engine knows what to bring back. */
  deletionId = '';
  left = makeTickPosition(0, 0);
  right = makeTickPosition(0, 0);
  /** The record of all regions, for an undo in another session. */
  regionsBefore: unknown;
  /** Absent in older records. */
  deltaBefore: unknown;
  /** Absent in older records. */
  leftOutBefore: LeftOutRegions | undefined;
  private changedRegions: readonly object[] | undefined;

  override storeInputs({ selection }: { selection: Selection }): void {
    this.deletionId = generateUUID();
    this.left = selection.leftTickPos;
    this.right = selection.rightTickPos;
  }
  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: localise('recording.delete-data.action', 'Delete data in selection'), long: '' };
  }
  override get blockUndoRedo() {
    return this.recording?.isSampling ? blockUndoRedoText : undefined;
  }

  override get changedPlace(): TickPositionRecord {
    return this.left;
  }

  do(): void {
    const { dataset } = this.getRecording();
    const { deletionId, left, right } = this;
    this.regionsBefore = dataset.regions.write(createSerialize(new PersistenceContextImpl()));
    this.deltaBefore = dataset.deltaStart.write();
    this.leftOutBefore = dataset.regions.leftOut;
    dataset.datasetSys.deleteDataSys(
      deletionId,
      left.blockIndex,
      left.offsetInBlock,
      right.blockIndex,
      right.offsetInBlock,
    );
    this.changedRegions = dataset.postDeleteData(left, right);
  }

  undo(): void {
    const { dataset } = this.getRecording();
    dataset.datasetSys.undoDeleteDataSys(this.deletionId);
    this.restoreRegions(dataset);
    if (this.leftOutBefore) dataset.regions.restoreLeftOut(this.leftOutBefore);
    if (this.deltaBefore !== undefined) dataset.deltaStart.restore(this.deltaBefore);
  }

  private restoreRegions(dataset: Dataset): void {
    if (this.changedRegions) {
      dataset.postUndoDeleteData(this.left, this.changedRegions);
      return;
    }
    const regions = readRegions(this.regionsBefore, createDeserialize(new PersistenceContextImpl()));
    regions.setDependencies(dataset);
    dataset.postUndoDeleteData(this.left, (regions as { items?: readonly object[] }).items ?? []);
    regions.dispose();
  }
}
