import { getActiveTheme } from 'app/theme/active-theme';
import { TNumberOfChannelsFlags } from 'engine/protocol/enums';
import type { DatasetSys } from 'engine/protocol/types';
import { assertExists } from 'libs/utility/assert';
import { computed, observableShallow, runInAction } from 'mobx';
import type { Dataset } from './dataset';
import type { Region } from './dataset-parts';
import { leastFrequentlyUsedValue } from './least-frequently-used-value';
import type { RecordingDeviceManager } from './recording-device-manager';
import { Signal } from './signal';
import type { SignalId } from './signal-id';
import { SignalsVersions, type StoredSignals } from './signals-persist';
import type { SubjectDescriptor } from './subject-descriptor';
import { getTagsOfType, type Tag, tagsContainSubset } from './tags';

export interface CloneSignalsOptions {
  dataset: Dataset;
  includeCalculated?: boolean;
}

/**
 * The signals of a dataset, in the order of addition. The recorded ones follow the engine's inputs by their ids: one whose
 * input goes leaves the dataset, and comes back as it was, with its colour, when the input does.
 */
export class Signals {
  @observableShallow accessor items: Signal[] = [];
  numberOfNonEmptyChannels: number | undefined;
  private owner: Dataset | undefined;
  /** Read, but not connected to the engine yet. */
  private notLoaded: Signal[] = [];
  /** Recorded signals whose input has gone. */
  private gone: Signal[] = [];

  constructor(other?: Signals, cloneOptions?: CloneSignalsOptions) {
    if (!other) return;
    const { dataset, includeCalculated } = assertExists(
      cloneOptions as CloneSignalsOptions,
      'Clone Signals failed: undefined cloneOptions parameter. Only clones to another dataset are supported which must be passed in via options.',
    );
    if (dataset === other.owner) {
      throw new Error('Clone Signals failed: cloning into the same dataset as the original is not supported');
    }
    this.owner = dataset;
    this.items = other.items
      .filter(signal => includeCalculated || !signal.isCalculated)
      .map(signal => signal.clone({ dataset }));
  }

  clone(options: CloneSignalsOptions): Signals {
    return new Signals(this, options);
  }

  static read(record: StoredSignals): Signals {
    const { items } = 'state' in record ? record.state : record;
    const signals = new Signals();
    signals.items = items.map(Signal.read);
    if ('gone' in record) signals.gone = record.gone?.map(Signal.read) ?? [];
    signals.notLoaded = [...signals.items];
    return signals;
  }
  static readSettings(record: StoredSignals): Signals {
    return Signals.read(record);
  }
  write(): StoredSignals {
    const write = (signals: readonly Signal[]) => signals.map(signal => signal.write());
    const gone = this.gone.length > 0 ? write(this.gone) : undefined;
    return { items: write(this.items), gone, version: SignalsVersions.Latest };
  }
  writeSettings(): StoredSignals {
    return this.write();
  }

  /** The engine may have inputs for a new dataset already, as in an imported recording. */
  onCreate(dataset: Dataset): void {
    this.setDependencies(dataset);
    this.syncWithRecordedSysSignals();
  }
  setDependencies(dataset: Dataset): void {
    this.owner = dataset;
  }
  initSys(): void {
    const signals = this.notLoaded;
    this.notLoaded = [];
    // Some old files do not tell the inputs, but they hold the signals in their order.
    this.recorded.forEach((signal, place) => {
      signal.inputIndex ??= place;
    });
    for (const signal of signals) signal.onLoad(this.dataset);
    if (signals.some(({ storedSubject }) => storedSubject)) this.dataset.followNames();
  }

  get dataset(): Dataset {
    if (!this.owner) throw new Error('The signals belong to no dataset yet');
    return this.owner;
  }

  /** For a new engine dataset: it has channels of its own, which only their numbers tie to these signals. */
  forgetChannels(): void {
    this.gone = [];
    for (const signal of this.recorded) signal.origin = undefined;
  }

  // Views

  get all(): readonly Signal[] {
    return this.items;
  }
  /** In the order of their inputs. */
  @computed get recorded(): readonly Signal[] {
    return this.items.filter(signal => !signal.isCalculated);
  }
  @computed get calculated(): readonly Signal[] {
    return this.items.filter(signal => signal.isCalculated);
  }
  /** One list for all who ask, such as thousands of regions; the same goes for the ids. */
  @computed get list(): readonly Signal[] {
    return this.items.slice();
  }
  @computed get ids(): readonly SignalId[] {
    return this.items.map(signal => signal.id);
  }
  get length(): number {
    return this.items.length;
  }
  at(index: number): Signal | undefined {
    return this.items[index];
  }

  // Looking up

  get(id: SignalId): Signal | undefined {
    return this.items[this.getIndex(id)];
  }
  /** Asked for while drawing: an iterator would be one more object each time. */
  getIndex(id: SignalId): number {
    const { items } = this;
    for (let index = 0; index < items.length; index++) if (items[index]?.id.equals(id)) return index;
    return -1;
  }
  has(id: SignalId): boolean {
    return this.getIndex(id) >= 0;
  }

  find(name: string, subject?: SubjectDescriptor, units?: string, forBlock?: number): Signal | undefined {
    return this.items.find(signal => this.signalMatches(signal, name, subject, units, forBlock));
  }
  findAll(name: string, subject?: SubjectDescriptor, units?: string, forBlock?: number): Signal[] {
    return this.items.filter(signal => this.signalMatches(signal, name, subject, units, forBlock));
  }
  /** The subject name '' stands for no subject. */
  findSignal(displayName: string, subjectName: string): Signal | undefined {
    return this.items.find(signal => signal.displayName === displayName && signal.subject.nameMatches(subjectName));
  }
  findByZorbelId(zorbelId: string): Signal | undefined {
    return this.items.find(signal => signal.id.zorbelId === zorbelId);
  }
  /** None for an input whose number is only there because a later one has data or a device. */
  ofInput(inputIndex: number): Signal | undefined {
    return this.recorded.find(signal => signal.inputIndex === inputIndex);
  }
  findByLocalId(localId: string): Signal | undefined {
    return this.items.find(signal => signal.id.localId === localId);
  }

  signalMatches(signal: Signal, name: string, subject?: SubjectDescriptor, units?: string, forBlock?: number): boolean {
    if (signal.displayName !== name || (subject && !signal.matchesSubject(subject))) return false;
    if (units === undefined || forBlock === undefined) return true;
    return signal.getUnit(forBlock).unwrapOrUndefined()?.unitName === units;
  }

  // Recorded signals

  appendRecordedSignal(inputIndex: number): Signal {
    const signal = Signal.create();
    signal.inputIndex = inputIndex;
    // Not by who else is there already: after a crash signals that came later are.
    signal.setColorIndex(this.recorded.filter(other => (other.inputIndex ?? 0) < inputIndex).length);
    this.putRecorded(signal);
    return signal;
  }

  /** Also those without a device, as long as they have data. */
  static countInputs(datasetSys: DatasetSys): number {
    return datasetSys.numberOfChannelsSys(-1, TNumberOfChannelsFlags.kNChanAll);
  }

  /** Answers which signals came and went. */
  syncWithRecordedSysSignals(
    deviceManager?: RecordingDeviceManager,
    numSysChannelsOverride?: number,
    zorbelIdsAffected: readonly string[] = [],
  ): { added: SignalId[]; removed: SignalId[] } {
    const sys = this.dataset.datasetSys;
    const count = numSysChannelsOverride ?? Signals.countInputs(sys);
    const inputs = Array.from({ length: count }, (_, index) => index).flatMap(index => {
      const id = sys.getRecordedChannelId(index)?.id;
      return id === undefined ? [] : { index, id, origin: sys.getChannelIdentity(id)?.origin };
    });
    const isOf = (signal: Signal, { id, origin }: { id: string; origin: number | undefined }) =>
      signal.id.zorbelId === id && (signal.origin === undefined || signal.origin === origin);
    this.updateNumberOfNonEmptyChannels();

    const removed = this.recorded.filter(signal => !inputs.some(input => isOf(signal, input)));
    this.gone.push(...removed);
    if (removed.length > 0) this.notePlaces();
    for (const signal of removed) {
      this.dataset.subjects.signalWent(signal);
      signal.dispose();
    }
    if (removed.length > 0) this.items = this.items.filter(signal => !removed.includes(signal));

    const added = inputs.flatMap(input => {
      if (this.recorded.some(signal => isOf(signal, input))) return [];
      const known = this.gone.find(signal => isOf(signal, input));
      if (!known) return this.appendRecordedSignal(input.index);
      this.gone = this.gone.filter(signal => signal !== known);
      this.putRecorded(known);
      return known;
    });

    if (deviceManager) {
      const isAffected = ({ id, streamSettings }: Signal) =>
        !streamSettings || zorbelIdsAffected.length === 0 || zorbelIdsAffected.includes(id.zorbelId ?? '');
      for (const signal of this.recorded) if (isAffected(signal)) signal.initStreamSettings(deviceManager);
    }
    return { added: added.map(({ id }) => id), removed: removed.map(({ id }) => id) };
  }

  /** Before inputs go: they and others come back to the same side of each calculated signal. */
  private notePlaces(): void {
    let inputs = 0;
    for (const signal of this.items) {
      if (signal.isCalculated) signal.inputsBefore ??= inputs;
      else inputs = (signal.inputIndex ?? inputs) + 1;
    }
  }

  /** Recorded signals stand in the order of their inputs, and calculated ones keep their places among them. */
  private putRecorded(signal: Signal): void {
    const { inputIndex = 0 } = signal;
    const next = this.items.findIndex(other =>
      other.isCalculated
        ? other.inputsBefore !== undefined && other.inputsBefore > inputIndex
        : (other.inputIndex ?? 0) > inputIndex,
    );
    runInAction(() => {
      signal.onCreate(this.dataset);
      const { subjects } = this.dataset;
      subjects.signalCame(signal);
      this.items.splice(next < 0 ? this.items.length : next, 0, signal);
    });
  }

  // Other changes

  /** A copy of the signal with that id, else a new one. It is not part of the dataset yet. */
  createChannel(signalId: SignalId, subject?: SubjectDescriptor, isCalculated = false): Signal {
    const signal = this.get(signalId)?.clone() ?? Signal.create();
    signal.isCalculated = isCalculated;
    signal.setId(signalId);
    signal.onCreate(this.dataset);
    if (subject) signal.setSubject(subject);
    return signal;
  }

  /** Takes the place of the signal with that id, when there is one. */
  addSignal(id: SignalId, subject?: SubjectDescriptor, isCalculated?: boolean): Signal {
    const place = this.getIndex(id);
    const signal = this.createChannel(id, subject, isCalculated);
    const colors = getActiveTheme().channelColors.length;
    const used = this.items.map(({ colorIndex }) => colorIndex);
    signal.setColorIndex(leastFrequentlyUsedValue(used, colors - 1) % colors);
    runInAction(() => this.items.splice(place < 0 ? this.items.length : place, place < 0 ? 0 : 1, signal));
    return signal;
  }

  /** Of a dataset from which this one was copied. The engine has them when their calculations are taken up here. */
  addCopiesOfCalculated(originals: readonly Signal[]): void {
    const { dataset } = this;
    runInAction(() => {
      for (const original of originals) {
        const copy = original.clone({ dataset });
        copy.id.id = undefined;
        this.items.push(copy);
      }
    });
  }

  /** The order that these are given in, at the places that they have among the others. */
  orderCalculated(ordered: readonly Signal[]): void {
    const present = ordered.filter(signal => this.items.includes(signal));
    const places = present.map(signal => this.items.indexOf(signal)).sort((a, b) => a - b);
    if (places.every((place, i) => this.items[place] === present[i])) return;
    runInAction(() => {
      places.forEach((place, i) => {
        const signal = present[i];
        if (signal) this.items[place] = signal;
      });
    });
  }

  removeSignal(id: SignalId): void {
    this.items = this.items.filter(signal => !signal.id.equals(id));
  }
  clear(): void {
    this.items = [];
  }

  setSignalName(id: SignalId, name: string): void {
    this.get(id)?.setName(name);
  }

  updateNumberOfNonEmptyChannels(): void {
    this.numberOfNonEmptyChannels = this.items.filter(signal => signal.hasData()).length;
  }

  // Names and searches

  getChannelName(channelId: SignalId): string {
    return this.get(channelId)?.displayName ?? '';
  }
  getDefaultChannelName(signalId: SignalId): string {
    return this.get(signalId)?.id.calcName ?? '';
  }

  /** Whether a region with all the region tags covers a signal that one of the channel tags names. */
  hasChannelsCorrespondingToRegions(tags: readonly Tag[]): boolean {
    const regionTags = getTagsOfType(tags, 'REGION');
    if (regionTags.length === 0) return true;
    const channelTags = getTagsOfType(tags, 'CHANNEL');
    return this.dataset.regions.allRegions.some(
      region =>
        tagsContainSubset(region.tagsIncludingType, regionTags) &&
        this.hasChannelsCorrepondingToRegion(channelTags, region),
    );
  }
  hasChannelsCorrepondingToRegion(channelTags: readonly Tag[], region: Region): boolean {
    return this.items.some(({ id }) => {
      const name = this.getChannelName(id);
      const isNamed = channelTags.length === 0 || channelTags.some(tag => tag.name === name);
      return isNamed && region.hasMatching(name);
    });
  }
}
