import type { SysTimeMode } from 'engine/protocol/enums/time';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { getPath } from 'libs/file-utility/path';
import { kTarvixSettingsFiles, kVarnelFiles, kVarnelSettingsFiles } from 'libs/services-interfaces/files-interfaces';
import { runUserAction, type UserAction, userAction } from 'libs/undohistory';
import type { UserActionV2 } from 'libs/undohistory/user-action';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import { Result } from 'libs/utility/result';
import { getErrorObject, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { desiredRecordingIdFromName, freeRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { action } from 'mobx';
import type { Path } from 'shell/host/host';
import {
  AddRecordingToProjectAction,
  CreateRecordingAction,
  ImportRecordingSettingsAction,
} from './actions/copied-recording-actions';
import { CreateRecordingDefaultSettingsAction } from './actions/create-recording-default-settings-action';
import { DeleteRecordingAction } from './actions/delete-recording-action';
import { ImportFileAction } from './actions/import-file-action';
import { SetRecordingIdAction } from './actions/set-recording-id-action';
import { SetTimeDisplayModeAction } from './actions/set-time-display-mode-action';
import { findShell } from './find-shell';
import { ProjectBase } from './project-base';
import type { ProjectRecording, RecordingHolder } from './recording-interfaces';

export const kMinEnabledCalcs = 1;
export const kMaxEnabledCalcs = 5;

export interface NewRecordingOptions {
  settingsFile?: Path;
  /** The engine chooses one when absent. */
  name?: string;
}

type AddsRecording = (UserAction | UserActionV2) & { readonly recordingHolder: RecordingHolder | undefined };

/** How recordings come into the project, get their names, and leave it. */
export abstract class ProjectWithRecordingOperations extends ProjectBase {
  // Undoable changes

  @userAction uaCreateSession() {
    return new CreateRecordingDefaultSettingsAction({ project: this.self, inputs: {} });
  }
  @userAction uaCreateRecordingFromSettings(filePath: Path, _options?: NewRecordingOptions) {
    return new ImportRecordingSettingsAction({ project: this.self, inputs: { filePath } });
  }
  @userAction uaCreateSessionFromRecording(recording: ProjectRecording, { name }: NewRecordingOptions = {}) {
    return new CreateRecordingAction({ project: this.self, inputs: { sourceId: recording.id, name } });
  }
  /** The file lies in the project's folder already: as the user's own, or as a copy that was made for this. */
  @userAction uaAddRecordingToProject(recordingId: string, { isCopy = false } = {}) {
    return new AddRecordingToProjectAction(this.self, { recordingId, isCopy });
  }
  @userAction uaImportFile(filePath: Path) {
    return new ImportFileAction({ project: this.self, inputs: { filePath } });
  }
  /** May be handed out as a function. */
  readonly uaDeleteSession = (recordingId: string): Promise<void> | undefined =>
    runUserAction(() => {
      if (!this.recordings.get(recordingId)) throw new Error(`Cannot find session with id: ${recordingId}`);
      return new DeleteRecordingAction({ project: this.self, inputs: { recordingId } });
    });
  @userAction uaSetRecordingName(recordingHolder: RecordingHolder, name: string) {
    const { recordingId: originalId } = recordingHolder;
    const desiredId = desiredRecordingIdFromName(name, originalId);
    const recordingId = freeRecordingId(this.getProjectFolderPath(), desiredId, originalId);
    return new SetRecordingIdAction({ project: this.self, inputs: { originalId, recordingId } });
  }
  @userAction uaSetTimeMode(timeMode: SysTimeMode) {
    return new SetTimeDisplayModeAction(this.self, { timeMode });
  }

  // New recordings

  async createSession(): Promise<void> {
    await this.createSessionAsync();
  }

  async createSessionFromActiveRecording(): Promise<void> {
    const active = this.getActiveRecording();
    await (active ? this.createSessionFromRecordingAsync(active) : this.createSessionAsync());
  }

  createSessionAsync(options: NewRecordingOptions = {}): Promise<Result<ProjectRecording>> {
    return this._createSessionAsync(options);
  }

  _createSessionAsync({ settingsFile: filePath }: NewRecordingOptions = {}): Promise<Result<ProjectRecording>> {
    const project = this.self;
    return outcomeOf(() =>
      made(
        filePath
          ? new ImportRecordingSettingsAction({ project, inputs: { filePath } })
          : new CreateRecordingDefaultSettingsAction({ project, inputs: {} }),
      ),
    );
  }

  /** Fails when there is no new recording. */
  async createRecordingFromSettingsAsync(
    filePath: Path,
    _options?: NewRecordingOptions,
  ): Promise<Result<ProjectRecording>> {
    const recording = await made(new ImportRecordingSettingsAction({ project: this.self, inputs: { filePath } }));
    return Result.ok(recording);
  }

  createSessionFromRecordingAsync(
    { id: sourceId }: ProjectRecording,
    { name }: NewRecordingOptions = {},
  ): Promise<Result<ProjectRecording>> {
    const create = () => made(new CreateRecordingAction({ project: this.self, inputs: { sourceId, name } }));
    return this.whileLoading(() => outcomeOf(create));
  }

  // Files from outside

  /** Services may take the file; else it becomes a recording. */
  importFile(filePath: Path): void {
    const extension = getPath().extname(filePath);
    for (const service of this.servicesAccess.services) {
      const answer = handleError(() => service.fileImportHandler?.(this.self, filePath, extension), {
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
    void this.importFileAsync(filePath); // reports its own failures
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
    const importAction = new ImportFileAction({ project: this.self, inputs: { filePath } });
    let recording: ProjectRecording;
    try {
      recording = await recordingOf(importAction);
    } catch (error) {
      const { message } = getErrorObject(error);
      return Result.error(`Import file action failed to create recording for file: ${filePath}. ${message}`);
    }
    try {
      await recording.completeEffects();
      this.activeChartView?.main.autoscaleAll();
      return Result.ok(recording);
    } catch (error) {
      const { message } = getErrorObject(error);
      log(message);
      await findShell()?.dialogs.errorBox('Tarvix', message);
      return Result.error(`Import file: ${filePath} failed.`);
    }
  }

  // Recordings that leave

  /** The chart goes on to the recording before it. */
  @action deleteSessionForDataset(datasetId: string): void {
    const { recordings } = this;
    const index = recordings.getIndexOfRecording(datasetId);
    if (!recordings.get(datasetId)) return;
    recordings.remove(datasetId);
    if (this.activeSubjectSet) this.showRecordingBefore(index);
  }
  /** In place of one that has left the project. */
  showRecordingBefore(index: number): void {
    const next = this.recordings.recordingHolders[Math.max(0, index - 1)];
    this.chart?.navigateToSubjectSet(next && new SubjectSet({ recordingId: next.recordingId }));
  }

  // Calculations on a selection

  /** Adds the calculation or takes it away, within the numbers that the selection can show. */
  @action setSelectionPropertiesCalc(calculationClassName: string): void {
    const { length } = this.selectionCalculationClassNames;
    if (this.selectionCalculationClassNames.includes(calculationClassName)) {
      if (length > kMinEnabledCalcs) this.removeSelectionCalculation(calculationClassName);
    } else if (length < kMaxEnabledCalcs) {
      this.setSelectionCalculation(calculationClassName);
    }
  }
  readonly setSelectionCalculation = (calculationClassName: string): void => {
    this.state.selectionCalculationClassNames.push(calculationClassName);
  };
  readonly removeSelectionCalculation = (calculationClassName: string): void => {
    const names = this.state.selectionCalculationClassNames;
    const index = names.indexOf(calculationClassName);
    if (index >= 0) names.splice(index, 1);
  };

  private async whileLoading<T>(work: () => Promise<T>): Promise<T> {
    this.setIsRecordingSessionLoading();
    try {
      return await work();
    } finally {
      this.setIsRecordingSessionLoading(false);
    }
  }
}

/** The recording that this very action has made, when it is ready for use. */
async function made(addition: AddsRecording): Promise<ProjectRecording> {
  const recording = await recordingOf(addition);
  await recording.completeEffects();
  return recording;
}

/** Fails with the action, whose failure the history has shown to the user by then. */
async function recordingOf(addition: AddsRecording): Promise<ProjectRecording> {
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

const unsupported = (filePath: Path): string => `Import file failed: unsupported extension for file: ${filePath}`;
