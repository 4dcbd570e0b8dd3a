import 'libs/legacy-serialiser/register';
import type { RootStorageSys } from 'engine/protocol/types';
import { varnDeserialize } from 'libs/persistence/load';
import type { Persistable } from 'libs/persistence/persistable';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { varnPreSerialize, varnSerialize } from 'libs/persistence/save';
import { isRecordingUserAction } from 'libs/undohistory/persistent-action-queries';
import type { StoredAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { log } from 'libs/varn-log/log';
import { AuditHistory, appendAuditHistory } from 'libs/varn-project/audit-history';
import { QelStreamIncrementalStorage } from 'libs/varn-project/incremental-storage';
import type { StoredDocument } from 'libs/varn-project/project-storage';
import type {
  ProjectRecording,
  RecordingStorage as RecordingStorageAccess,
} from 'libs/varn-project/recording-interfaces';
import { readSnapshot, upgradeSnapshot } from 'libs/varn-project/recording-snapshot';
import {
  kAuditHistoryStreamName,
  kSnapshotPositionStreamName,
  kSnapshotStreamName,
} from 'libs/varn-project/stream-names';
import { openRootFileStorage, QelStorageSysMode, type ZorbelProject } from 'libs/zorbel';
import { addRefQelStorageSys } from 'libs/zorbel/zorbel-resource-tracking';
import { commitPromise, doWithStream } from 'libs/zorbel-sys/qel-stream';
import { describeRecord } from './same-record';

/**
 * The open file of a recording: its snapshot, the actions since, and the record of all sessions. What is written takes
 * effect with the next commit, all of it together.
 */
export class RecordingStorage implements RecordingStorageAccess {
  readonly incrementalStorage: QelStreamIncrementalStorage;
  /** The last line that was written or read, in the form of the snapshot's position. */
  private lastLine: string | undefined;
  /** What the last line says that was read. */
  lastRead: StoredAction | undefined;
  private hasOtherChanges = false;
  private isReleased = false;

  private constructor(readonly rootStorage: RootStorageSys) {
    this.incrementalStorage = new QelStreamIncrementalStorage(rootStorage);
  }

  /** With a project, the path is the recording's id. Fails for a missing file. */
  static makeFromPath(
    recordingPath: string,
    zorbelProject?: ZorbelProject,
    mode = QelStorageSysMode.kQelStgWritableDefault,
  ): RecordingStorage {
    if (zorbelProject) return new RecordingStorage(zorbelProject.openRootFileStorage(recordingPath, mode));
    const rootStorage = openRootFileStorage(recordingPath, mode);
    addRefQelStorageSys(rootStorage, recordingPath);
    return new RecordingStorage(rootStorage);
  }

  /** For the storage that the engine hands out with a new recording. */
  static makeFromStorageSys(rootStorage: RootStorageSys): RecordingStorage {
    return new RecordingStorage(rootStorage);
  }

  /** Whether the recording is another one by now than its snapshot with the session's history. */
  get isChanged(): boolean {
    return this.hasOtherChanges || this.hasActions;
  }
  get hasActions(): boolean {
    return this.incrementalStorage.getStreamSizeBytes() > 0;
  }
  /** A save leaves it out: it cannot be written, and lacks nothing. */
  get isAtRest(): boolean {
    return this.rootStorage.isReadOnly && !this.rootStorage.hasUncommitted && !this.hasOtherChanges;
  }
  noteChange(): void {
    this.hasOtherChanges = true;
  }

  /** From the first one, each read when it is asked for. */
  *readActionsFromIncremental(): Generator<StoredAction> {
    this.incrementalStorage.__resetToStartOfStream();
    for (const action of this.incrementalStorage.readActions()) {
      const changed = 'userActionReference' in action ? action.userActionReference : action;
      if (isRecordingUserAction(changed)) changed.storage = this;
      this.lastLine = describeRecord(action);
      this.lastRead = action;
      yield action;
    }
  }

  writeActionToIncremental(action: StoredAction, commit = true): void {
    const record = writeUserAction(action, this.incrementalStorage.getOrCreateWriteContext());
    this.incrementalStorage.writeAction(record, commit);
    this.lastLine = describeRecord(action);
  }

  async readAndUpgradeSnapshot(recordingId: string): Promise<ProjectRecording> {
    return readSnapshot(await upgradeSnapshot(this.readSnapshotText(), recordingId), recordingId);
  }

  /** For a snapshot that is known to be of this version. */
  readSnapshot(recordingId: string): ProjectRecording {
    return readSnapshot(this.readSnapshotText(), recordingId);
  }

  /** The text stands for the recording as it was when `preSerialize` had ended; actions done since are in the stream. */
  async writeSnapshot(recording: StoredDocument, session?: AuditHistory): Promise<void> {
    await recording.preSerialize();
    await this.replaceSnapshot(JSON.stringify(recording.write()), session);
  }

  async writeFirstSnapshot(recording: StoredDocument): Promise<void> {
    await recording.preSerialize();
    // Nobody waits for the drive. What fails here is told by the commit.
    this.putSnapshot(JSON.stringify(recording.write())).catch(() => this.noteChange());
  }

  /** For a recording that is still held in the classes of an earlier version. */
  async writeLegacySnapshot(recording: Persistable): Promise<void> {
    await varnPreSerialize(recording);
    await this.replaceSnapshot(JSON.stringify(varnSerialize(null, recording, new PersistenceContextImpl())));
  }

  /** Names the last line that the snapshot contains; empty when it was never written after one. */
  readSnapshotPosition(): string {
    return this.readText(kSnapshotPositionStreamName);
  }

  readAuditHistory(): AuditHistory {
    const text = this.readText(kAuditHistoryStreamName);
    if (!text) return new AuditHistory();
    return varnDeserialize(AuditHistory, JSON.parse(text), { persistenceContext: new PersistenceContextImpl() });
  }

  /** The caller sees to it that the file is committed. */
  appendAuditHistory(session: AuditHistory): Promise<void> {
    const history = this.readAuditHistory();
    appendAuditHistory(history, session);
    const record = varnSerialize(null, history, new PersistenceContextImpl());
    return this.writeText(kAuditHistoryStreamName, JSON.stringify(record));
  }

  /** Does nothing the second time. */
  release(): void {
    if (this.isReleased) return;
    this.isReleased = true;
    this.incrementalStorage.release();
    this.rootStorage.release();
  }

  async replaceSnapshot(text: string | undefined, session?: AuditHistory): Promise<void> {
    if (!text) {
      const message = 'Abandoning writing recording snapshot. Serialized recording model is empty.';
      log(message);
      console.warn(message);
      return;
    }
    try {
      await this.putSnapshot(text, session);
      // Awaited, so that the file is whole before the engine stops the thread that writes samples into it.
      await commitPromise(this.rootStorage);
    } catch (error) {
      this.noteChange(); // for the next save
      throw error;
    }
  }

  /**
   * All of it is written in one turn, before anything is awaited: an action that is done meanwhile goes into the emptied
   * stream, and its commit publishes the snapshot that it follows.
   */
  private putSnapshot(text: string, session?: AuditHistory): Promise<unknown> {
    const writes = session ? [this.appendAuditHistory(session)] : [];
    writes.push(this.writeText(kSnapshotStreamName, text));
    if (this.lastLine !== undefined) writes.push(this.writeText(kSnapshotPositionStreamName, this.lastLine));
    this.incrementalStorage.clearIncrementalStream();
    this.hasOtherChanges = false;
    return Promise.all(writes);
  }

  private readSnapshotText(): string {
    const text = this.readText(kSnapshotStreamName);
    if (!text) throw new Error('Failed to read recording snapshot');
    return text;
  }

  private readText(stream: string): string {
    if (!this.rootStorage.existsSync(stream)) return '';
    return doWithStream(this.rootStorage, stream, open => open.readFileSync('utf8'));
  }

  private writeText(stream: string, text: string): Promise<void> {
    return doWithStream(this.rootStorage, stream, open => open.writeFile(text));
  }
}
