import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { initializeServicesForProject } from 'libs/service-api/service-api';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { type HowToHandle, handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { renameSchedulerSourceRecording } from 'libs/varn-project/actions/recording-blocks';
import { AuditHistory, createRecordingAuditSessions } from 'libs/varn-project/audit-history';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { ProjectImpl } from 'libs/varn-project/project-impl';
import type { ProjectSessionUndoHistory } from 'libs/varn-project/project-state';
import { ProjectStorage } from 'libs/varn-project/project-storage';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { getProjectFolderPath, projectExists } from 'libs/varn-projects/projects-util';
import { wishedNames } from 'libs/varn-recordings/wished-names';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { reportZorbelResources, type ZorbelProject } from 'libs/zorbel';
import { whenFilesAreFree, withLivingEngine, withOneEngine } from 'libs/zorbel/settle';
import { observable, observableRef, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import { swallowErrors } from './app-error';
import { ChangesWithoutActions } from './changes-without-actions';
import { listPlaces, openLeftFiles } from './left-files';
import { ProjectHolder } from './project-holder';
import { MissingProjectError, notReadable, readable, reportOpenFailure } from './project-open-failure';
import { checkRename } from './project-rename';
import { ProjectUndoHistory } from './project-undo-history';
import { reportIfIncompatibleProjectVersion } from './project-versions';
import type { RecordingStorage } from './recording-storage';
import { RecordingStorageManager } from './recording-storage-manager';
import { keepWishedNames } from './stored-wishes';
import { tellOfUnknownRecordings } from './unknown-recordings';
import { findOtherRecordings, trashRecordings } from './unneeded-recordings';

/** Fills a project that was just made. */
export type CreateCustomRecordings = (project: ProjectImpl) => Promise<unknown>;

const kNoHistory: ProjectSessionUndoHistory = { actions: [], indexToDoTo: -1 };

/**
 * One open project with its files. Whenever the program ends, the files hold everything that was done: what the last save
 * wrote, and the actions since. A project that did not open whole is never written.
 */
export class WorkspaceProject {
  /** Of the project file. */
  @observable accessor path: Path;
  @observableRef accessor projectHolder: ProjectHolder | undefined;
  @observableRef accessor actionsHistory: ProjectUndoHistory | undefined;
  auditHistory = new AuditHistory();
  readonly recordingStorages = new RecordingStorageManager();
  projectStorage: ProjectStorage | undefined;
  private changesWithoutActions: ChangesWithoutActions | undefined;
  private stopKeepingNames: (() => void) | undefined;
  /** Of recordings that had left the project in earlier sessions, until their files are in the trash. */
  private departedIds: readonly string[] = [];
  /** The last save has failed, and the user was told. What is in the project is whole, and the next save writes it. */
  @observable accessor isUnsaved = false;
  private lastSave: Promise<unknown> = Promise.resolve();
  /** That which ends the session, while it waits or is under way. */
  private endingSave: Promise<boolean> | undefined;

  constructor(
    path: Path,
    /** The file is made; else it has to be there. */
    private readonly isNew = false,
  ) {
    this.path = path;
  }

  get projectModel(): ProjectImpl | undefined {
    return this.projectHolder?.project;
  }
  /** It has opened whole, nothing has broken it since, and it could be saved. */
  get valid(): boolean {
    const { projectHolder: holder, actionsHistory: history } = this;
    return holder !== undefined && history !== undefined && !holder.project.error && !this.isUnsaved;
  }

  /** Nothing is wrong with it but that it could not be saved. */
  get isWholeButUnsaved(): boolean {
    const { projectHolder: holder, actionsHistory: history } = this;
    return this.isUnsaved && holder !== undefined && history !== undefined && !holder.project.error;
  }

  /** Whether the project is open now. A failure is on the error screen. */
  async init(createCustomRecordings?: CreateCustomRecordings): Promise<boolean> {
    if (this.actionsHistory) return false;
    try {
      if (!this.isNew && !projectExists(this.path)) throw new MissingProjectError();
      await whenFilesAreFree(getProjectFolderPath(this.path, false));
      await withOneEngine(async requireEngine => {
        if (this.projectStorage) await this.leaveHalfOpened();
        const storage = new ProjectStorage(this.path);
        this.projectStorage = storage;
        await this.createOrLoadModel(storage, createCustomRecordings, requireEngine);
      });
    } catch (error) {
      if (this.projectModel) this.projectModel.error = true;
      await reportOpenFailure(this.path, error);
      return false;
    }
    return this.projectHolder !== undefined && !getUIStore()?.anyAppError;
  }

  /**
   * Ends the session: what was done becomes part of the project and can no longer be undone. Answers whether it was
   * written. When that fails, the files and the history are as before.
   */
  save({ closes = false } = {}): Promise<boolean> {
    const saved = closes ? this.leavingRenames(() => this.endSession()) : this.endSession();
    this.endingSave = saved;
    const isOver = () => {
      if (this.endingSave === saved) this.endingSave = undefined;
    };
    saved.then(isOver, isOver);
    return saved;
  }

  private endSession(): Promise<boolean> {
    return this.afterLastSave(async () => {
      const { projectHolder: holder, actionsHistory: history, projectStorage: storage } = this;
      if (!holder || !history || !storage || holder.project.error) return false;
      const { project } = holder;
      history.commitAnyUnfinishedAction(true);
      const sessions = createRecordingAuditSessions(history);
      await this.saveRecordings(project.recordings.recordingHolders, ({ recordingId }) => sessions.get(recordingId));
      await swallowErrors(() => keepOwnFiles(project));

      const auditHistory = new AuditHistory();
      let ended = kNoHistory;
      await this.writeProject(holder, storage, history, auditHistory, () => {
        ended = history.getActions();
        auditHistory.actions = [...this.auditHistory.actions];
        auditHistory.appendNewHistorySession(history);
        return kNoHistory;
      });
      this.auditHistory = auditHistory;
      history.forget(ended.actions);
      // Only now: until here a crash would have brought the history back, which needs the deleted data.
      for (const { dataset } of project.recordings.openedRecordings) dataset.datasetSys?.clearZorbelActions();
      return true;
    });
  }

  /**
   * Keeps the undo history. With `onlyChanged`, recordings in which nothing has changed since their last save are left out. One that
   * `mayJoin` is left to the save that ends the session, when that waits for its turn as well.
   */
  async saveDuringSession({ onlyChanged = false, mayJoin = false } = {}): Promise<void> {
    const joined = await this.afterLastSave(async () => {
      if (mayJoin && this.endingSave) return { save: this.endingSave };
      const { projectHolder: holder, actionsHistory: history, projectStorage: storage } = this;
      if (!holder || !history || !storage || holder.project.error) return undefined;
      const { recordings, recordingsToDelete } = holder.project;
      history.commitAnyUnfinishedAction(true);
      // Deleted recordings too: they may come back.
      const holders = [...recordings.recordingHolders, ...recordingsToDelete];
      await this.saveRecordings(holders.filter(one => !onlyChanged || isChanged(one)));
      await this.writeProject(holder, storage, history, this.auditHistory, () => history.getActions());
      return undefined;
    });
    await joined?.save;
  }

  /** For a project that closes without being saved: its actions are in the files, and this brings the rest there. */
  async saveChangesWithoutActions(): Promise<void> {
    await this.leavingRenames(async () => {
      await this.actionsHistory?.whenListed(); // such as a rename that has begun
      this.changesWithoutActions?.hasten();
      await this.actionsHistory?.commits.commitAll(); // also lines that could not be written
    });
  }

  /**
   * For the save with which the project closes: it does not wait for names which the project's file keeps. When it fails, the project
   * stays open and goes on with them.
   */
  private async leavingRenames<T>(save: () => Promise<T>): Promise<T> {
    const leave = (isClosing: boolean) =>
      runInAction(() => {
        if (this.projectModel) this.projectModel.datasetPaths.leavesRenames = isClosing;
      });
    leave(true);
    try {
      return await save();
    } catch (error) {
      leave(false);
      throw error;
    }
  }

  /** Renames the project file, and its folder when the path says so. Fails when the name is taken, with all as before. */
  setName(desiredProjectFilePath: Path): void {
    const { path, projectModel, projectStorage } = this;
    if (desiredProjectFilePath !== path) checkRename(path, desiredProjectFilePath);
    if (!projectModel?.zorbelProject || !projectStorage) return;
    projectModel.zorbelProject.renameProject(projectStorage.rootStorage, desiredProjectFilePath);
    runInAction(() => {
      projectModel.path = desiredProjectFilePath;
      this.path = desiredProjectFilePath;
      const folder = projectModel.getProjectFolderPath();
      projectModel.recordings.followProjectFolder?.(folder);
      for (const holder of projectModel.recordingsToDelete) holder.followProjectFolder?.(folder);
    });
  }

  /**
   * Lets go of everything, also when a part of it fails, which is raised at the end. `isSaved`: the project in the file no
   * longer has the deleted recordings, so their files can go.
   */
  async close({ isSaved = false }: { isSaved?: boolean } = {}): Promise<void> {
    const { projectModel, projectStorage } = this;
    try {
      this.changesWithoutActions?.dispose();
      await this.lastSave;
      await whenFilesAreFree();
      this.stopKeepingNames?.();
      wishedNames.clear();
      this.projectStorage = undefined; // a later one would write what is left of the project
      this.actionsHistory?.commitAnyUnfinishedAction(true);
      if (isSaved && projectModel && projectStorage) await trashDeleted(projectModel, projectStorage);
      await projectModel?.close();
    } finally {
      try {
        this.recordingStorages.clear();
      } finally {
        setGlobalProjectInstance(undefined);
        setProjectUndoHistory(undefined);
        const place = projectStorage?.rootStorage.path;
        projectStorage?.release();
        // It stays beside its own place when another program has that.
        if (place && projectExists(place)) {
          runInAction(() => {
            this.path = place;
          });
        }
        reportZorbelResources();
      }
    }
  }

  /** Without a trace of what has failed there, since the engine had died. */
  private async leaveHalfOpened(): Promise<void> {
    await swallowErrors(() => this.close());
    resetNotificationsStore();
  }

  private async createOrLoadModel(
    storage: ProjectStorage,
    createCustomRecordings: CreateCustomRecordings | undefined,
    requireEngine: () => void,
  ): Promise<void> {
    const { path } = this;
    const record = readable(() => storage.readSnapshot());
    // The program may have ended before it had written the new project.
    const isNew = record === undefined;
    if (!isNew) {
      const errorBefore = getUIStore()?.anyAppError;
      reportIfIncompatibleProjectVersion(path, record);
      if (getUIStore()?.anyAppError !== errorBefore) return;
    }
    const holder = isNew
      ? new ProjectHolder(new ProjectImpl(path))
      : await ProjectHolder.read(path, record, new PersistenceContextImpl()).catch(notReadable);
    const { project } = holder;
    this.auditHistory = storage.readAuditHistory();
    const history = new ProjectUndoHistory({
      projectAccess: () => project,
      storage,
      getRecordingStorage: this.recordingStorages.getRecordingStorageWithoutMap,
      listRecordingStorages: () => this.recordingStorages.all,
      archive: actions => this.auditHistory.appendAppliedIncrementalActions(actions),
      saveSnapshots: options => this.saveDuringSession({ onlyChanged: true, ...options }),
    });
    runInAction(() => {
      this.projectHolder = holder;
      this.actionsHistory = history;
    });
    setGlobalProjectInstance(project);
    setProjectUndoHistory(history);

    let isRecoveryUnsaved = false;
    let unknownIds: readonly string[] = [];
    await project.init(
      path,
      async () => {
        if (!isNew) {
          this.departedIds = storage.readDepartedIds();
          isRecoveryUnsaved = await this.recover(history, requireEngine);
          const { unneeded, whole } = findOtherRecordings(project, this.departedIds, storage.readToldIds());
          unknownIds = whole;
          if (isRecoveryUnsaved && unneeded.length > 0) {
            // The lines that the last save lacks may name them.
            await this.saveRecovery();
            isRecoveryUnsaved = false;
          }
          await trashRecordings(project, unneeded, this.recordingStorages);
          this.departedIds = [];
        }
        if (isNew || this.isUnfinished(project, history)) await this.fill(project, createCustomRecordings);
      },
      zorbelProject => this.connectRecordings(project, history, zorbelProject),
    );
    await initializeServicesForProject(project);
    if (holder.needsSnapshot) await this.saveDuringSession();
    // Its steps are in the files already: nobody waits for a slow drive before the project shows.
    else if (isRecoveryUnsaved) void this.saveRecovery();
    this.changesWithoutActions = new ChangesWithoutActions(project, history);
    this.stopKeepingNames = keepWishedNames(project, storage, history);
    tellOfUnknownRecordings(project, storage, history, unknownIds);
  }

  private connectRecordings(
    project: ProjectImpl,
    history: ProjectUndoHistory,
    zorbelProject: ZorbelProject,
  ): Promise<void> {
    const { datasetPaths, recordings, devices, sessionUndoHistory } = project;
    this.recordingStorages.setDependencies({ zorbelProject, datasetPaths });
    const { addRecordingStorage, getRecordingStorage, queryRecordingStorage } = this.recordingStorages;
    recordings.setRecordingHolderDependencies?.({
      projectFolderPath: project.getProjectFolderPath(),
      datasetPaths,
      devices,
      addRecordingStorage,
      getRecordingStorage,
      queryRecordingStorage,
    });
    openLeftFiles(project, this.projectStorage?.readPlaces() ?? {}, this.recordingStorages);
    return history.prepareRecovery(sessionUndoHistory, zorbelProject);
  }

  /** The project is in its file before anything is done in it: the actions build on that. */
  private async fill(project: ProjectImpl, createCustomRecordings?: CreateCustomRecordings): Promise<void> {
    await this.saveDuringSession();
    if (createCustomRecordings) await createCustomRecordings(project);
    else if (project.recordings.setRecordingHolderDependencies) await project.createSession();
    await this.save(); // nobody wants to undo how the project began
  }

  /** The program ended before the project had its first recording, which is in the audit history ever after. */
  private isUnfinished({ recordings }: ProjectImpl, history: ProjectUndoHistory): boolean {
    return [recordings.recordingHolders, history.actions, this.auditHistory.actions].every(
      ({ length }) => length === 0,
    );
  }

  /** Answers whether the project has steps now that should be saved with it. */
  private async recover(history: ProjectUndoHistory, requireEngine: () => void): Promise<boolean> {
    const { hadIncrementalActions, isComplete, cutOffIds } = await history.recover();
    requireEngine();
    // What could not be brought back stays in the streams, until the user saves what there is.
    if (!hadIncrementalActions || !isComplete) return false;
    this.departedIds = [...this.departedIds, ...cutOffIds];
    return true;
  }

  private saveRecovery(): Promise<unknown> {
    return handleErrorAsync(() => this.saveDuringSession({ onlyChanged: true, mayJoin: true }), kHandleUnsavedRecovery);
  }

  /** Side by side. All have ended when this does; the first failure is raised then. */
  private async saveRecordings(
    holders: readonly RecordingHolder[],
    getSession?: (holder: RecordingHolder) => AuditHistory | undefined,
  ): Promise<void> {
    const { actionsHistory: history } = this;
    const saves = await Promise.allSettled(
      holders.map(async holder => {
        const { recording } = holder;
        if (!recording || (holder.storage as RecordingStorage).isAtRest) return;
        const document = {
          // What the engine answers must be as new as the steps that the snapshot has.
          preSerialize: async () => {
            do {
              await history?.whenListed();
              await recording.preSerialize();
            } while (history?.isListed === false);
          },
          write: () => {
            history?.commitAnyUnfinishedAction(true); // its line must not follow a snapshot that has it
            return recording.write();
          },
        };
        await (holder.storage as RecordingStorage).writeSnapshot(document, getSession?.(holder));
      }),
    );
    const failure = saves.find(save => save.status === 'rejected');
    if (failure) throw failure.reason;
  }

  /** All of it in one commit. `getSession` is called when the record is made and says which history goes with it. */
  private async writeProject(
    holder: ProjectHolder,
    storage: ProjectStorage,
    history: ProjectUndoHistory,
    auditHistory: AuditHistory,
    getSession: () => ProjectSessionUndoHistory,
  ): Promise<void> {
    const document = {
      preSerialize: async () => {
        await holder.preSerialize();
        await history.whenListed();
      },
      write: () => {
        history.commitAnyUnfinishedAction(true);
        holder.project.setSessionUndoHistory(getSession());
        return holder.write();
      },
    };
    // After a kill, one without a file is left out when it stands in the lines alone. A saved project would miss it at each start.
    await history.commits.commitNewRecordings();
    await storage.writeSnapshot(document, () => {
      history.clearProjectIncrementalStream();
      const departed = [...holder.project.recordingsToDelete].map(({ recordingId }) => recordingId);
      return Promise.all([
        storage.writePlaces(listPlaces(holder.project)),
        storage.writeAuditHistory(auditHistory),
        storage.writeDepartedIds([...this.departedIds, ...departed]),
      ]);
    });
    await storage.commit();
    history.commits.saved();
  }

  /** Whole with the next engine when this one dies in its midst. */
  private afterLastSave<T>(save: () => Promise<T>): Promise<T> {
    const done = this.lastSave.then(() => withLivingEngine(save));
    this.lastSave = done.catch(() => {});
    return done;
  }
}

/**
 * Recordings whose places other programs have taken get their names back, or that of the file in which they go on. No step needs the
 * former ones any more.
 */
async function keepOwnFiles(project: ProjectImpl): Promise<void> {
  for (const holder of project.recordings.recordingHolders) {
    if (!holder.isOpen || !holder.storage?.rootStorage.isBeside) continue;
    const { recordingId } = holder;
    const newId = await project.datasetPaths.renameRecording(recordingId, recordingId);
    renameSchedulerSourceRecording(project, recordingId, newId);
  }
}

/** From then on the project's file names none whose file is in the trash: one that the user takes out of there is his own. */
async function trashDeleted(project: ProjectImpl, storage: ProjectStorage): Promise<void> {
  const { size } = project.recordingsToDelete;
  const left = await project.commitRecordingDeletions();
  if (!left || left.length === size) return;
  await swallowErrors(async () => {
    await storage.writeDepartedIds(left);
    await storage.commit();
  });
}

/** A holder opens its file when it is asked for the storage: only open ones are. */
const isChanged = (holder: RecordingHolder): boolean => holder.isOpen && (holder.storage as RecordingStorage).isChanged;

const kHandleUnsavedRecovery: HowToHandle = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: 'The project is restored, but could not be saved',
};
