import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory';
import { freeRecordingId, nameFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { wishedNames } from 'libs/varn-recordings/wished-names';
import { observable, runInAction, when } from 'mobx';
import { z } from 'zod';
import type { FullProject } from '../project-interfaces';
import type { RecordingHolder } from '../recording-interfaces';
import { inTurnOfRenames } from './in-turn';
import { renameSchedulerSourceRecording } from './recording-blocks';
import { getStoredHistory } from './stored-history';

interface Inputs {
  originalId: string;
  recordingId: string;
}

/**
 * Renames a recording and its file. The action is stored once before, marked as prospective, so that the file is found again
 * when the program ends between the rename and the saving of the project.
 */
@userActionClass('6b414102-61ae-4ba3-ab35-cbf9b2788a18', 'Set recording name')
export class SetRecordingIdAction extends ProjectUserActionV2<FullProject, Inputs> {
  static schema = z.object({
    originalId: z.string(),
    prospective: z.boolean().default(false),
    recordingId: z.string(),
  });
  originalId = '';
  prospective = false;
  recordingId = '';
  /** The project closes before the file's turn has come. Its next opening gives the name. */
  @observable accessor isLeft = false;

  getActionType() {
    return ActionType.SetRecordingName;
  }
  getDescriptions() {
    return { short: 'Set recording name', long: this.name };
  }
  get name(): string {
    return nameFromRecordingId(this.recordingId);
  }

  async do(restoring = false): Promise<void> {
    if (this.prospective) return;
    const project = this.getProject();
    if (restoring) {
      await this.findRecording();
      project.datasetPaths.applyRenameToMapOnly(this.originalId, this.recordingId, true);
      renameSchedulerSourceRecording(project, this.originalId, this.recordingId);
      return;
    }
    await this.whileShown(this.requireHolder(), this.name, async () => this.renameOrLeave(await this.findRecording()));
  }

  /** It gets back the name that it had. */
  override async redo(): Promise<void> {
    await this.whileShown(this.requireHolder(), this.name, async () => this.renameInTurn(await this.findRecording()));
  }

  async undo(): Promise<void> {
    if (this.prospective) return;
    const project = this.getProject();
    const holder = project.recordings.getRecordingHolder(this.recordingId);
    if (!holder) throw new Error('cannot undo rename of unknown recording');
    await this.whileShown(holder, nameFromRecordingId(this.originalId), async () => {
      if (!(await holder.readRecording())) throw new Error('cannot undo rename of missing recording');
      await inTurnOfRenames(holder, project.datasetPaths, async () => {
        this.originalId = await this.rename(holder, this.originalId);
      });
    });
  }

  /** Nobody waits for a drive to see what a recording is called. */
  private async whileShown(holder: RecordingHolder, name: string, rename: () => Promise<void>): Promise<void> {
    const isOver = wishedNames.add(holder, { name, date: this.date });
    try {
      await rename();
    } finally {
      isOver();
    }
  }

  private requireHolder(): RecordingHolder {
    const holder = this.getProject().recordings.getRecordingHolder(this.originalId);
    if (!holder) throw new Error(`cannot rename unknown recording: ${this.originalId}`);
    return holder;
  }

  private async findRecording(): Promise<RecordingHolder> {
    const holder = this.requireHolder();
    holder.enableRetryOpen(); // it may have failed because the file had another name
    if (!(await holder.readRecording())) throw new Error(`cannot rename missing recording: ${holder.recordingId}`);
    return holder;
  }

  /** The project's file keeps the name: a project that closes waits only for a rename that has begun. */
  private async renameOrLeave(holder: RecordingHolder): Promise<void> {
    const { datasetPaths } = this.getProject();
    const setLeft = (isLeft: boolean) =>
      runInAction(() => {
        this.isLeft = isLeft;
      });
    for (;;) {
      await inTurnOfRenames(holder, datasetPaths, async () => {
        if (datasetPaths.leavesRenames) setLeft(true);
        else await this.renameNow(holder);
      });
      if (!this.isLeft) return;
      await when(() => !datasetPaths.leavesRenames); // it has stayed open
      setLeft(false);
    }
  }

  private renameInTurn(holder: RecordingHolder): Promise<void> {
    return inTurnOfRenames(holder, this.getProject().datasetPaths, () => this.renameNow(holder));
  }

  private async renameNow(holder: RecordingHolder): Promise<void> {
    const { recordingHolders } = this.getProject().recordings;
    if (!recordingHolders.includes(holder)) throw new Error('cannot rename removed recording');
    this.originalId = holder.recordingId;
    this.recordingId = await this.rename(holder, this.recordingId);
    getStoredHistory().beginsNow?.(this); // steps that were done meanwhile know the recording by its former name
  }

  /**
   * Answers the id that the recording has then. Its drive may take long. Nothing is renamed when the project's file does not take the
   * announcement.
   */
  private async rename(holder: RecordingHolder, desiredId: string): Promise<string> {
    const project = this.getProject();
    const { recordingId: formerId } = holder;
    const id = freeRecordingId(project.getProjectFolderPath(), project.getKnownRecordingIds(), desiredId, formerId);
    // Somebody may have put a file where the recording was.
    if (id !== desiredId) getStoredHistory().useOtherName?.(this, desiredId, id);
    await this.announce(formerId, id);
    await holder.renameRecording(id, false);
    renameSchedulerSourceRecording(project, formerId, holder.recordingId);
    return holder.recordingId;
  }

  /** The project file must name the files as they are called now. */
  override async postExecuteComplete(restoring = false): Promise<void> {
    if (!restoring) await getStoredHistory().saveSnapshots?.();
  }

  private async announce(originalId: string, recordingId: string): Promise<void> {
    const history = getStoredHistory();
    if (history.isRestoring?.(this)) return;
    const rename = new SetRecordingIdAction({ project: this.getProject(), inputs: { originalId, recordingId } });
    rename.prospective = true;
    rename.date = this.date; // by which recovery knows the action that was being done, undone or redone
    await history.writeActionToStorage?.(rename);
  }
}
