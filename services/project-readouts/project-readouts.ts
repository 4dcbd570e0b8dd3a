import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Recording } from 'libs/varn-recordings/recording';
import { compareShallow, observableRef, reaction, runInAction } from 'mobx';
import { covers } from './covers';
import type { ReadoutDescriptor } from './readout-descriptor';
import { kReadoutsExtensionId, ReadoutManager, type ReadoutWindow } from './readout-manager';
import type { TimeReadoutDescriptor } from './time-readout-descriptor';

/**
 * The readouts of a project: those of the recording that it shows. With another recording their windows close, and those open
 * that it had when it was shown last. While a recording is being made its readouts stay: somebody may watch them from across the
 * room. One of the shown recording that would lie over them waits as long, or opens beside them when its own values come in, too.
 */
export class ProjectReadouts implements ProjectModel {
  /** Of the recordings whose readouts are open, the shown one first. */
  @observableRef private accessor managers: readonly ReadoutManager[] = [];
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
    this.use([]);
  }

  get manager(): ReadoutManager | undefined {
    return this.managers[0];
  }

  private follow(project: FullProject): void {
    if (this.stopFollowing) return;
    const stopRecording = reaction(
      // Not before its recordings can be used.
      () => (project.setupComplete ? this.getWatchedRecordings(project) : []),
      recordings => this.use(recordings.map(getOrMakeManager)),
      { fireImmediately: true, equals: compareShallow },
    );
    // The chart of a recording is made when it is first shown.
    const stopView = reaction(
      () => this.managers.map(({ blocksView }) => blocksView),
      () => {
        for (const manager of this.managers) manager.init();
      },
      { equals: compareShallow },
    );
    const stopWaiting = reaction(
      () => this.waitingWindows,
      (_waiting, former) => this.openWindows(former),
      { equals: compareShallow },
    );
    this.stopFollowing = () => {
      stopRecording();
      stopView();
      stopWaiting();
    };
  }

  /** One that begins unseen opens nothing; but what goes on when the project opens was watched before a crash. */
  private getWatchedRecordings(project: FullProject): Recording[] {
    const active = getActiveRecording(project);
    const former =
      this.managers.length > 0
        ? this.managers.map(({ recording }) => recording)
        : (project.recordings.openedRecordings as readonly Recording[]);
    const sampling = former.filter(one => one.isSampling && one !== active);
    return active ? [active, ...sampling] : sampling;
  }
  private use(managers: readonly ReadoutManager[]): void {
    const former = this.managers;
    for (const manager of former) if (!managers.includes(manager)) manager.dispose();
    runInAction(() => {
      this.managers = managers;
    });
    // The shown one comes last: whether its windows must wait depends on the others.
    for (const manager of managers.toReversed()) {
      if (former.includes(manager)) continue;
      manager.init();
      if (manager === this.manager) this.openWindows(manager.windows);
      else manager.openAllReadoutWindows();
    }
  }

  /** Of the shown recording: each would lie over one of another recording, as that of a copy does at first. */
  private get waitingWindows(): readonly ReadoutWindow[] {
    const [shown, ...others] = this.managers;
    if (!shown || shown.recording.isSampling) return [];
    const watched = others.flatMap(({ openWindows }) => openWindows);
    return shown.windows.filter(
      ({ canBeCreated, bounds }) => canBeCreated && watched.some(other => covers(bounds, other.bounds)),
    );
  }
  private openWindows(windows: readonly ReadoutWindow[]): void {
    const { manager, waitingWindows } = this;
    manager?.openAllReadoutWindows(
      manager.windows.filter(window => windows.includes(window) && !waitingWindows.includes(window)),
    );
  }

  // What the menus use

  createReadout(dataset: Dataset, signalId: SignalId): void {
    const recording = lookupRecordingFromDataset(dataset);
    const manager = recording && getOrMakeManager(recording);
    manager?.openReadout(signalId);
  }
  getOpenReadouts(): readonly ReadoutDescriptor[] {
    return this.managers.flatMap(({ openReadouts }) => openReadouts);
  }
  get areOfSeveralRecordings(): boolean {
    return this.managers.filter(({ openWindows }) => openWindows.length > 0).length > 1;
  }
  get areAnyOpen(): boolean {
    return this.managers.some(({ openWindows }) => openWindows.length > 0);
  }
  getTimeReadout(): TimeReadoutDescriptor | undefined {
    return this.manager?.timeReadout;
  }
  closeAllReadoutWindows(userDriven: boolean): void {
    for (const manager of this.managers) manager.closeAllReadoutWindows(userDriven);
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
