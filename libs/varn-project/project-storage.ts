import 'libs/legacy-serialiser/register';
import type { RootStorageSys } from 'engine/protocol/types';
import { LegacySerialiserProjectHistory } from 'libs/legacy-serialiser/format/legacy-undo-history';
import { readLegacyDocument } from 'libs/legacy-serialiser/read-document';
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { varnSerialize } from 'libs/persistence/save';
import type { StoredAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { openRootFileStorage, QelStorageSysMode } from 'libs/zorbel';
import { addRefQelStorageSys } from 'libs/zorbel/zorbel-resource-tracking';
import { commitPromise, doWithStream, doWithStreamAsync } from 'libs/zorbel-sys/qel-stream';
import type { Path } from 'shell/host/host';
import { z } from 'zod';
import { AuditHistory } from './audit-history';
import { QelStreamIncrementalStorage } from './incremental-storage';
import {
  kAuditHistoryStreamName,
  kDepartedStreamName,
  kLegacyHistoryStreamName,
  kPlacesStreamName,
  kSnapshotStreamName,
  kToldStreamName,
  kWishedNamesStreamName,
} from './stream-names';

/** The root of the project's document. */
export interface StoredDocument {
  preSerialize(): Promise<void>;
  write(): object;
}

const WishedNamesSchema = z.array(z.object({ recordingId: z.string(), name: z.string(), date: z.string() }));

/**
 * The open project file. What is written to it takes effect with the next commit, all of it together; a crash before that
 * leaves the state of the last one.
 */
export class ProjectStorage {
  readonly rootStorage: RootStorageSys;
  readonly incrementalStorage: QelStreamIncrementalStorage;

  /** Makes the file when it is missing; fails when it cannot be opened for writing. */
  constructor(projectFile: Path) {
    const { kQelStgWritableDefault, kQelStgCreate } = QelStorageSysMode;
    this.rootStorage = openRootFileStorage(projectFile, kQelStgWritableDefault | kQelStgCreate);
    addRefQelStorageSys(this.rootStorage, projectFile);
    this.incrementalStorage = new QelStreamIncrementalStorage(this.rootStorage);
  }

  /** `alsoWrite` is called in the turn in which the record is made, before anybody can change the document again. */
  async writeSnapshot(document: StoredDocument, alsoWrite?: () => unknown): Promise<void> {
    await document.preSerialize();
    const text = JSON.stringify(document.write());
    await Promise.all([this.writeText(kSnapshotStreamName, text), alsoWrite?.()]);
  }

  /** The record as it was written; nothing for a new file. */
  readSnapshot(): unknown {
    return this.readJson(kSnapshotStreamName);
  }

  async writeAuditHistory(auditHistory: AuditHistory): Promise<void> {
    const record = varnSerialize(null, auditHistory, new PersistenceContextImpl());
    await this.writeText(kAuditHistoryStreamName, JSON.stringify(record));
  }

  /** That of a project from an earlier version is made from its old history. Fails for a damaged stream. */
  readAuditHistory(): AuditHistory {
    const options = { persistenceContext: new PersistenceContextImpl(), allowUnresolvedExternals: true };
    const record = this.readJson(kAuditHistoryStreamName);
    if (record) return varnDeserialize(AuditHistory, record, options);
    const legacyRecord = this.readJson(kLegacyHistoryStreamName);
    return new AuditHistory({
      legacyHistory: legacyRecord
        ? readLegacyDocument(LegacySerialiserProjectHistory, legacyRecord, options)
        : undefined,
    });
  }

  /** Of recordings that had left the project when it was saved. */
  async writeDepartedIds(ids: readonly string[]): Promise<void> {
    if (ids.length > 0 || this.readDepartedIds().length > 0) {
      await this.writeText(kDepartedStreamName, JSON.stringify(ids));
    }
  }

  readDepartedIds(): string[] {
    return this.readIds(kDepartedStreamName);
  }

  /** By the ids of recordings that go on beside their own places, the ids of their files. */
  async writePlaces(places: Readonly<Record<string, string>>): Promise<void> {
    if (JSON.stringify(places) !== JSON.stringify(this.readPlaces())) {
      await this.writeText(kPlacesStreamName, JSON.stringify(places));
    }
  }

  readPlaces(): Record<string, string> {
    return z.record(z.string(), z.string()).catch({}).parse(this.readJson(kPlacesStreamName));
  }

  /** Of recordings in the project's folder that are not in the project. */
  writeToldIds(ids: readonly string[]): Promise<void> {
    return this.writeText(kToldStreamName, JSON.stringify(ids));
  }

  readToldIds(): string[] {
    return this.readIds(kToldStreamName);
  }

  /** Of recordings whose files do not have them yet. */
  writeWishedNames(names: z.infer<typeof WishedNamesSchema>): Promise<void> {
    return this.writeText(kWishedNamesStreamName, JSON.stringify(names));
  }

  readWishedNames(): z.infer<typeof WishedNamesSchema> {
    return WishedNamesSchema.catch([]).parse(this.readJson(kWishedNamesStreamName));
  }

  /** Each is read when it is asked for. */
  readActionsFromIncremental(): Iterable<StoredAction> | undefined {
    const { incrementalStorage } = this;
    return incrementalStorage.exists ? incrementalStorage.readActions() : undefined;
  }

  writeActionToIncremental(action: { _typeId_: string }, commit: boolean): void {
    const record = writeUserAction(action, this.incrementalStorage.getOrCreateWriteContext());
    this.incrementalStorage.writeAction(record, commit);
  }

  commit(): Promise<void> {
    return commitPromise(this.rootStorage);
  }

  release(): void {
    this.incrementalStorage.release();
    this.rootStorage.release();
  }

  private writeText(stream: string, text: string): Promise<void> {
    return doWithStreamAsync(this.rootStorage, stream, open => open.writeFile(text));
  }

  private readIds(stream: string): string[] {
    return z.array(z.string()).catch([]).parse(this.readJson(stream));
  }

  private readJson(name: string): unknown {
    if (!this.rootStorage.existsSync(name)) return undefined;
    const text = doWithStream(this.rootStorage, name, stream => stream.readFileSync('utf8'));
    return text ? JSON.parse(text) : undefined;
  }
}
