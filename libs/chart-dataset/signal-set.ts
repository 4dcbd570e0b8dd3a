import { localise } from 'libs/localisation/localise';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { computed, observableRef, runInAction } from 'mobx';
import type { Dataset } from './dataset';
import { descriptorsEqual, isSubjectDescriptor } from './dataset-interfaces';
import type { Signal } from './signal';
import { requireZorbelId, SignalId } from './signal-id';
import { SignalSetVersions, type StoredSignalSet } from './signal-set-persist';
import { SubjectDescriptor } from './subject-descriptor';

export const kAllSignalsText = localise('signal-set.all-signals', 'All Signals');
export const kCustomSignalSetText = localise('signal-set.custom', 'selected signals');

/** How the engine names all channels. */
const kAllChannels = 'ALL';
/** The id of datasets that the engine does not know. */
const kUndefinedDatasetId = 'undefined id';

/**
 * The signals that something applies to: all of the dataset, also those to come; those of one subject; or a list. A signal
 * of the list that leaves the dataset stays listed, in case it comes back, and is left out of `signals` meanwhile.
 */
export class SignalSet {
  /** Replaced at every change, never changed in place. */
  @observableRef accessor specificIds: readonly SignalId[] | undefined;
  @observableRef accessor subject: SubjectDescriptor | undefined;
  @observableRef accessor dataset: Dataset | undefined;

  constructor(specificIds?: readonly SignalId[], subject?: SubjectDescriptor) {
    this.specificIds = specificIds;
    this.subject = subject;
  }

  /** A text is the name of a signal, which several subjects may have, or its engine id. */
  static create(dataset: Dataset | undefined, signals?: SubjectDescriptor | string | readonly SignalId[]): SignalSet {
    const set = new SignalSet();
    set.dataset = dataset;
    if (typeof signals === 'string') set.specificIds = findIds(dataset, signals);
    else if (isSubjectDescriptor(signals)) set.subject = signals;
    else if (signals) set.specificIds = [...signals];
    return set;
  }

  static fromOther({ specificIds, subject, dataset }: SignalSet): SignalSet {
    const set = new SignalSet(
      specificIds?.map(id => id.clone()),
      subject && SubjectDescriptor.from(subject),
    );
    set.dataset = dataset;
    return set;
  }

  static read(record: StoredSignalSet): SignalSet {
    const { subject, specificIds } = 'state' in record ? record.state : record;
    const isList = specificIds && (specificIds.length > 0 || ('hasNoSignals' in record && record.hasNoSignals));
    return new SignalSet(
      isList ? specificIds.map(SignalId.read) : undefined,
      subject && SubjectDescriptor.read(subject),
    );
  }

  write(): StoredSignalSet {
    return {
      subject: this.subject?.write(),
      specificIds: this.specificIds?.map(id => id.write()),
      hasNoSignals: this.specificIds?.length === 0 ? true : undefined,
      version: SignalSetVersions.Latest,
    };
  }

  setDependencies(dataset: Dataset): void {
    this.dataset = dataset;
  }

  /** Takes the dataset's own ids, which hear from the engine, in place of those that were read. */
  syncWithDataset(dataset: Dataset): void {
    this.dataset = dataset;
    if (this.subject || dataset.id === kUndefinedDatasetId) return;
    this.specificIds = this.specificIds?.map(id => {
      const signal = dataset.signals.get(id);
      if (!signal) this.reportMissing(id);
      return signal?.id ?? id;
    });
  }

  throwIfDependenciesNotSet(): void {
    this.requireDataset();
  }

  // Questions

  get isAll(): boolean {
    return !this.subject && !this.specificIds;
  }

  get ids(): readonly SignalId[] {
    const { signals, subjects } = this.requireDataset();
    if (this.subject) return subjects.getSubjectChannels(this.subject.name).map(({ id }) => id);
    return this.specificIds ?? signals.ids;
  }

  @computed get signals(): readonly Signal[] {
    const { signals } = this.requireDataset();
    return this.isAll ? signals.list : this.ids.flatMap(id => signals.get(id) ?? []);
  }

  get names(): string[] {
    return this.signals.map(({ displayName }) => displayName);
  }

  /** All signals include those that the dataset does not have. */
  has(id: SignalId): boolean {
    const { signals } = this.requireDataset();
    if (this.subject) {
      const signal = signals.get(id);
      return signal !== undefined && descriptorsEqual(signal.subject, this.subject);
    }
    return this.lists(id);
  }

  hasMatching(name: string, units?: string, forBlock?: number): boolean {
    const found = this.requireDataset().signals.findAll(name, this.subject, units, forBlock);
    return found.some(({ id }) => this.lists(id));
  }

  /** Asked for every region and annotation in view, so it makes no lists. */
  intersects(signalIds: readonly SignalId[]): boolean {
    const { signals, subjects } = this.requireDataset();
    if (this.specificIds && !this.subject) {
      for (const id of this.specificIds) if (isAmong(id, signalIds)) return true;
      return false;
    }
    for (const signal of signals.all) {
      if (subjects.hasSignal(this.subject?.name, signal) && isAmong(signal.id, signalIds)) return true;
    }
    return false;
  }

  /** The subject name '' stands for signals without a subject. */
  getSignalForSubject(signalName: string, subjectName: string): Signal | undefined {
    const { signals } = this.requireDataset();
    if (this.subject && !this.subject.nameMatches(subjectName)) return undefined;
    const signal = signals.findSignal(signalName, subjectName);
    if (!signal || (this.subject && !this.subject.equals(signal.subject))) return undefined;
    return this.lists(signal.id) ? signal : undefined;
  }

  isEqualTo(other: SignalSet): boolean {
    if (this.dataset !== other.dataset) return false;
    if (this.subject ? !other.subject || !this.subject.equals(other.subject) : other.subject) return false;
    const { specificIds } = this;
    if (!specificIds || !other.specificIds) return specificIds === other.specificIds;
    return (
      specificIds.length === other.specificIds.length && specificIds.every(id => isAmong(id, other.specificIds ?? []))
    );
  }

  get displayName(): string {
    if (this.subject) return this.subject.displayName;
    return this.specificIds ? this.names.join(', ') : kAllSignalsText;
  }

  /** The first of several signals stands for them. */
  get asZorbelChannelId(): string | undefined {
    return this.toChannelId(Number.POSITIVE_INFINITY);
  }
  /** An annotation belongs to one signal or to all. */
  get asZorbelChannelIdForAnnotation(): string | undefined {
    return this.toChannelId(1);
  }

  // Changes

  /** All signals become a list of the others. */
  removeSpecificId(signalId: SignalId): void {
    const { signals } = this.requireDataset();
    if (this.subject) {
      console.warn("Removing signals should only be for manual regions, which can't have a subject.");
      return;
    }
    const ids = this.specificIds ?? signals.all.map(({ id }) => id);
    this.setList(ids.filter(id => !id.equals(signalId)));
  }

  /** The text is "ALL", the engine id of a signal, or a signal's name; any other is taken for a subject's name. */
  setFromZorbelChannelId(text: string): void {
    const { signals } = this.requireDataset();
    const signal = signals.findByZorbelId(text);
    const found = signal ? [signal] : signals.findAll(text);
    if (text === kAllChannels) this.setToAllSignals();
    else if (found.length > 0) this.setFromSignalList(found);
    else {
      runInAction(() => {
        this.specificIds = undefined;
        this.subject = new SubjectDescriptor(text);
      });
    }
  }

  setToAllSignals(): void {
    this.setList(undefined);
  }
  setFromSignalList(signals: readonly Pick<Signal, 'id'>[]): void {
    this.setList(signals.map(({ id }) => id));
  }

  private setList(specificIds: readonly SignalId[] | undefined): void {
    runInAction(() => {
      this.subject = undefined;
      this.specificIds = specificIds;
    });
  }

  private lists(id: SignalId): boolean {
    return !this.specificIds || isAmong(id, this.specificIds);
  }

  private toChannelId(longestList: number): string | undefined {
    const { specificIds = [], subject } = this;
    const [first] = specificIds;
    if (subject || !first || specificIds.length > longestList) return kAllChannels;
    return specificIds.length < this.requireDataset().signals.all.length ? requireZorbelId(first) : kAllChannels;
  }

  private requireDataset(): Dataset {
    if (!this.dataset) throw new Error('The signal set is used before it has a dataset');
    return this.dataset;
  }

  private reportMissing(missing: SignalId): void {
    const message = `Failed to load signal set. A signal with ids ${missing.localId} and ${missing.zorbelId} could not be found in the dataset.`;
    const performAction = () => {
      if (this.specificIds) this.specificIds = this.specificIds.filter(id => !id.equals(missing));
    };
    handleError(
      () => {
        throw new Error(message);
      },
      {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: 'Region or annotation is missing signal',
        actions: [{ type: 'fixup', text: 'Accept', performAction }],
      },
    );
  }
}

function isAmong(id: SignalId, ids: readonly SignalId[]): boolean {
  for (const other of ids) if (id.equals(other)) return true;
  return false;
}

function findIds(dataset: Dataset | undefined, text: string): SignalId[] {
  const named = dataset?.signals.findAll(text) ?? [];
  if (named.length > 0) return named.map(({ id }) => id);
  const signal = dataset?.signals.findByZorbelId(text);
  if (!signal) throw new Error(`There is no signal "${text}"`);
  return [signal.id];
}
