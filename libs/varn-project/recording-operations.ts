import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { kTarvixSettingsFiles, kVarnelFiles, kVarnelSettingsFiles } from 'libs/services-interfaces/files-interfaces';
import { runUserAction, type UserAction } from 'libs/undohistory';
import type { UserActionV2 } from 'libs/undohistory/user-action';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import { Result } from 'libs/utility/result';
import { getErrorObject, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { observableRef, runInAction } from 'mobx';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import type { AddsRecording } from './actions/adding-recordings';
import { CreateRecordingAction, ImportRecordingSettingsAction } from './actions/copied-recording-actions';
import { CreateRecordingDefaultSettingsAction } from './actions/create-recording-default-settings-action';
import { ImportFileAction } from './actions/import-file-action';
import { ComingRecording } from './coming-recording';
import { findShell } from './find-shell';
import type { FullProject, NewRecordingOptions } from './project-interfaces';
import type { ProjectRecording } from './recording-interfaces';

type Addition = (UserAction | UserActionV2) & AddsRecording;

interface GrowingProject extends FullProject {
  setIsRecordingSessionLoading(isLoading?: boolean): void;
}

/** Makes the recordings of a project, also out of files. */
export class NewRecordings {
  /** The last one that the user has asked for. */
  @observableRef accessor newest: ComingRecording | undefined;

  constructor(private readonly project: GrowingProject) {}

  get inTheMaking(): Promise<Result<ProjectRecording>> | undefined {
    return this.newest?.isOnItsWay ? this.newest.made : undefined;
  }

  async createSession(): Promise<void> {
    await this.createSessionAsync();
  }

  async createSessionFromActiveRecording(): Promise<void> {
    const active = this.project.getActiveRecording();
    await (active ? this.createSessionFromRecordingAsync(active) : this.createSessionAsync());
  }

  createSessionAsync(options: NewRecordingOptions = {}): Promise<Result<ProjectRecording>> {
    return this._createSessionAsync(options);
  }

  _createSessionAsync({ settingsFile: filePath }: NewRecordingOptions = {}): Promise<Result<ProjectRecording>> {
    const { project } = this;
    return this.make(() =>
      filePath
        ? new ImportRecordingSettingsAction({ project, inputs: { filePath } })
        : new CreateRecordingDefaultSettingsAction({ project, inputs: {} }),
    );
  }

  /** Fails when there is no new recording. */
  async createRecordingFromSettingsAsync(
    filePath: Path,
    _options?: NewRecordingOptions,
  ): Promise<Result<ProjectRecording>> {
    const recording = await made(new ImportRecordingSettingsAction({ project: this.project, inputs: { filePath } }));
    return Result.ok(recording);
  }

  createSessionFromRecordingAsync(
    source: ProjectRecording,
    { name, leavesUndone = false }: NewRecordingOptions = {},
  ): Promise<Result<ProjectRecording>> {
    const makeAction = () => {
      const action = new CreateRecordingAction({ project: this.project, inputs: { sourceId: source.id, name } });
      return Object.assign(action, { leavesUndone });
    };
    return leavesUndone ? this.whileLoading(() => outcomeOf(() => made(makeAction()))) : this.make(makeAction, source);
  }

  /** The user has asked for it, and goes on with it at once. */
  private make(makeAction: () => Addition, source?: ProjectRecording): Promise<Result<ProjectRecording>> {
    const { project } = this;
    let action: Addition | undefined;
    const making = this.whileLoading(() =>
      outcomeOf(() => {
        action = makeAction();
        return made(action);
      }),
    );
    runInAction(() => {
      this.newest = new ComingRecording(project, making, () => action?.recordingHolder, source);
    });
    // Others have fields in the same place.
    if (project.anyActiveChartView) getUIStore()?.showActiveChartViewPropertiesInSidebar?.();
    return making;
  }

  // Files from outside

  /** Services may take the file; else it becomes a recording. */
  importFile(filePath: Path): void {
    const extension = getPath().extname(filePath);
    for (const service of this.project.servicesAccess.services) {
      const answer = handleError(() => service.fileImportHandler?.(this.project, filePath, extension), {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: 'File not imported',
      });
      if (answer === 'handled') return;
    }
    if (this.resolveImportHandlerForFile(filePath).isNone) {
      handleError(
        () => {
          throw new Error(unsupported(filePath));
        },
        { type: 'notify and log', id: kProjectErrorNotificationId, title: 'File not imported' },
      );
      return;
    }
    void this.project.importFileAsync(filePath); // reports its own failures
  }

  resolveImportHandlerForFile(filePath: Path): Maybe<() => Promise<Result<ProjectRecording>>> {
    const extension = getPath().extname(filePath).slice(1).toLowerCase();
    if (kTarvixSettingsFiles.includes(extension)) {
      return Some(() => this.createSessionAsync({ settingsFile: filePath }));
    }
    const isImported = [...kVarnelSettingsFiles, ...kVarnelFiles].includes(extension);
    return isImported ? Some(() => this._importFileAsync(filePath)) : None();
  }

  async importFileAsync(filePath: Path): Promise<Result<ProjectRecording>> {
    const handler = this.resolveImportHandlerForFile(filePath).unwrapOrUndefined();
    return handler ? this.whileLoading(handler) : Result.error(unsupported(filePath));
  }

  async _importFileAsync(filePath: Path): Promise<Result<ProjectRecording>> {
    if (!filePath) return Result.error('imported file path must not be empty');
    const importAction = new ImportFileAction({ project: this.project, inputs: { filePath } });
    let recording: ProjectRecording;
    try {
      recording = await recordingOf(importAction);
    } catch (error) {
      const { message } = getErrorObject(error);
      return Result.error(`Import file action failed to create recording for file: ${filePath}. ${message}`);
    }
    try {
      await recording.completeEffects();
      this.project.activeChartView?.main.autoscaleAll();
      return Result.ok(recording);
    } catch (error) {
      const { message } = getErrorObject(error);
      log(message);
      await findShell()?.dialogs.errorBox('Tarvix', message);
      return Result.error(`Import file: ${filePath} failed.`);
    }
  }

  private async whileLoading<T>(work: () => Promise<T>): Promise<T> {
    this.project.setIsRecordingSessionLoading();
    try {
      return await work();
    } finally {
      this.project.setIsRecordingSessionLoading(false);
    }
  }
}

/** The recording that this very action has made, when it is ready for use. */
async function made(addition: Addition): Promise<ProjectRecording> {
  const recording = await recordingOf(addition);
  await recording.completeEffects();
  return recording;
}

/** Fails with the action, whose failure the history has shown to the user by then. */
async function recordingOf(addition: Addition): Promise<ProjectRecording> {
  await runUserAction(() => addition);
  const recording = addition.recordingHolder?.recording;
  if (!recording) throw new Error('The action has made no recording');
  return recording;
}

async function outcomeOf(make: () => Promise<ProjectRecording>): Promise<Result<ProjectRecording>> {
  try {
    return Result.ok(await make());
  } catch (error) {
    return Result.error(getErrorObject(error));
  }
}

const unsupported = (filePath: Path): string =>
  getHost().status(filePath)?.kind === 'folder'
    ? localise('import-file.folder', 'Folders cannot be imported, only the files in them: ${0}', filePath)
    : `Import file failed: unsupported extension for file: ${filePath}`;
