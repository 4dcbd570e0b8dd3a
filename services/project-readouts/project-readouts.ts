import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { IdOf } from 'libs/utility/id-of';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Recording } from 'libs/varn-recordings/recording';
import { observableRef, reaction, runInAction } from 'mobx';
import type { ReadoutDescriptor } from './readout-descriptor';
import { kReadoutsExtensionId, ReadoutManager } from './readout-manager';
import type { TimeReadoutDescriptor } from './time-readout-descriptor';

export const kRecordingsReadoutProjectModelId = 'Recordings Readouts' as IdOf<ProjectReadouts>;

/**
 * The readouts of a project: those of the recording that it shows. With another recording their windows close, and those open
 * that it had when it was shown last.
 */
export class ProjectReadouts implements ProjectModel {
  @observableRef accessor manager: ReadoutManager | undefined;
  private stopFollowing: (() => void) | undefined;

  onCreate(project: FullProject): void {
    this.follow(project);
  }
  onLoad(project: FullProject): void {
    this.follow(project);
  }
  /** The windows are put away as they stand, and come back with the project. */
  onEvent({ type }: ProjectEvent): void {
    if (type === 'ProjectWillClose') this.dispose();
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.use(undefined);
  }

  private follow(project: FullProject): void {
    if (this.stopFollowing) return;
    const stopRecording = reaction(
      // Not before its recordings can be used.
      () => (project.setupComplete ? getActiveRecording(project) : undefined),
      recording => this.use(recording && getOrMakeManager(recording)),
      { fireImmediately: true },
    );
    // The chart of a recording is made when it is first shown.
    const stopView = reaction(
      () => this.manager?.blocksView,
      () => this.manager?.init(),
    );
    this.stopFollowing = () => {
      stopRecording();
      stopView();
    };
  }

  private use(manager: ReadoutManager | undefined): void {
    if (manager === this.manager) return;
    this.manager?.dispose();
    runInAction(() => {
      this.manager = manager;
    });
    manager?.init();
    manager?.openAllReadoutWindows();
  }

  // What the menus use

  createReadout(dataset: Dataset, signalId: SignalId): void {
    const recording = lookupRecordingFromDataset(dataset);
    const manager = recording && getOrMakeManager(recording);
    manager?.openReadout(signalId);
  }
  getOpenReadouts(): readonly ReadoutDescriptor[] {
    return this.manager?.openReadouts ?? [];
  }
  getTimeReadout(): TimeReadoutDescriptor | undefined {
    return this.manager?.timeReadout;
  }
  closeAllReadoutWindows(userDriven: boolean): void {
    this.manager?.closeAllReadoutWindows(userDriven);
  }
}

/** One that could not be read stands there as it was stored, and gives way. */
function getOrMakeManager(recording: Recording): ReadoutManager {
  if (recording.hasExtension(kReadoutsExtensionId)) {
    const existing = recording.accessExtension(kReadoutsExtensionId);
    if (existing instanceof ReadoutManager) return existing;
    recording.removeExtension(kReadoutsExtensionId);
  }
  const manager = new ReadoutManager(recording);
  runInAction(() => recording.addExtension(kReadoutsExtensionId, manager));
  return manager;
}

export const getReadoutsAccess = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): ProjectReadouts | undefined => project?.getProjectModelById(kRecordingsReadoutProjectModelId);
