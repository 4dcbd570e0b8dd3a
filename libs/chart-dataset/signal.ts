import { TChanPropFlags } from 'engine/protocol/enums';
import type { ChannelIdRecord, DatasetSys, UnitSys, YRange } from 'engine/protocol/types';
import { getDefaultChannelIndexTraceColorRGB } from 'libs/color/channel-colors';
import type { RGB } from 'libs/color/utility';
import { DatasetCAFEventIds, ISignalSubjectChangeInfo } from 'libs/events/dataset-events';
import { userAction } from 'libs/undohistory/index';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';
import { isTest } from 'libs/varn-config/index';
import { observable, observableRef } from 'mobx';
import type { Dataset } from './dataset';
import { kPrototypeBlock } from './dataset-interfaces';
import type { SignalCalculation } from './dataset-parts';
import type { RecordingDeviceManager } from './recording-device-manager';
import { requireRecordingOfDataset } from './recording-lookup';
import {
  RenameSignalAction,
  SetSignalColorAction,
  SetSignalEventDisplayModeAction,
  SetSignalSubjectAction,
} from './signal-actions';
import { SignalDeviceSettings } from './signal-device-settings';
import { kDefaultEventDisplayMode } from './signal-events-display';
import { requireZorbelId, SignalId } from './signal-id';
import { SignalVersions, type StoredSignal } from './signal-persist';
import { SubjectDescriptor } from './subject-descriptor';
import { Unit } from './unit';

/**
 * One signal of a dataset, across all blocks: an input of a device, or an output of a calculation. The engine has the last
 * word on names and subjects; what is kept of them here follows it.
 */
export class Signal {
  /** Into the theme's colours, which it may exceed; −1 until one was chosen. */
  @observable accessor colorIndex = -1;
  @observableRef accessor id = new SignalId();
  /** Which input it is of all that are recorded. Absent for calculated signals, and in some old files. */
  @observable accessor inputIndex: number | undefined;
  @observable accessor calculationId: string | undefined;
  @observable accessor isCalculated = false;
  @observable accessor eventDisplayMode: number = kDefaultEventDisplayMode;
  /** Absent until the calculation has taken up its outputs. */
  @observableRef accessor calculation: SignalCalculation | undefined;
  /** Absent until devices are connected. */
  @observableRef accessor streamSettings: SignalDeviceSettings | undefined;
  @observableRef private accessor knownSubject: SubjectDescriptor | undefined;
  private readonly noSubject = new SubjectDescriptor();
  /** Tells it from signals that had its input's number before. */
  origin: number | undefined;
  /** How many inputs a calculated signal came after. Noted when inputs go. */
  inputsBefore: number | undefined;
  /** While all have one subject: its own of before. */
  ownSubject: SubjectDescriptor | undefined;
  /** The name and the subject that the engine gave it last, and that listeners know. */
  private channelNameSys: string | undefined;
  private subjectNameSys: string | undefined;
  /** From before the engine kept it, until the engine was told. */
  private tempSubject: SubjectDescriptor | undefined;
  private owner: Dataset | undefined;

  static create(): Signal {
    return new Signal();
  }

  static read(record: StoredSignal): Signal {
    const stored = 'state' in record ? record.state : record;
    const signal = new Signal();
    signal.colorIndex = stored.colorIndex;
    signal.id = SignalId.read(stored.id);
    signal.inputIndex = stored.inputIndex;
    signal.calculationId = stored.calculationId;
    signal.isCalculated = stored.isCalculated ?? false;
    signal.eventDisplayMode = stored.eventDisplayMode ?? kDefaultEventDisplayMode;
    signal.channelNameSys = signal.displayName || stored._channelNameSys;
    if ('origin' in stored) signal.origin = stored.origin;
    if ('inputsBefore' in stored) signal.inputsBefore = stored.inputsBefore;
    if ('ownSubject' in stored && stored.ownSubject) signal.ownSubject = SubjectDescriptor.read(stored.ownSubject);
    if ('_subject' in stored && stored._subject) signal.tempSubject = SubjectDescriptor.read(stored._subject);
    return signal;
  }

  write(): StoredSignal {
    return {
      colorIndex: this.colorIndex,
      id: this.id.write(),
      inputIndex: this.inputIndex,
      calculationId: this.calculationId,
      isCalculated: this.isCalculated,
      eventDisplayMode: this.eventDisplayMode,
      _channelNameSys: this.channelNameSys,
      origin: this.origin,
      inputsBefore: this.inputsBefore,
      ownSubject: this.ownSubject?.write(),
      version: SignalVersions.Latest,
    };
  }

  clone(options: { dataset?: Dataset } = {}): Signal {
    const copy = new Signal();
    copy.colorIndex = this.colorIndex;
    copy.id = this.id.clone();
    copy.inputIndex = this.inputIndex;
    copy.calculationId = this.calculationId;
    copy.isCalculated = this.isCalculated;
    copy.eventDisplayMode = this.eventDisplayMode;
    copy.channelNameSys = this.channelNameSys;
    copy.subjectNameSys = this.subjectNameSys;
    copy.origin = this.origin;
    copy.inputsBefore = this.inputsBefore;
    copy.knownSubject = SubjectDescriptor.from(this.subject);
    copy.owner = options.dataset;
    return copy;
  }

  /** For a new signal. A recorded one has its engine id from here on. */
  onCreate(dataset: Dataset): void {
    this.owner = dataset;
    this.synchroniseSignalNames();
    if (!this.isCalculated) this.readSubject();
  }

  /** For a signal that was read, once its dataset has the engine's. */
  onLoad(dataset: Dataset): void {
    this.owner = dataset;
    this.synchroniseSignalNames();
    if (this.isCalculated) return;
    this.handleLegacySubject();
    // Asked again, so that a failed push shows as what it is.
    this.readSubject();
  }

  dispose(): void {
    this.streamSettings?.dispose();
    this.streamSettings = undefined;
  }

  get dataset(): Dataset {
    if (!this.owner) throw new Error('The signal belongs to no dataset yet');
    return this.owner;
  }

  /** Nothing while there is none, as for an input in a file of settings whose device is not there. */
  private get engineChannel(): { id: string; sys: DatasetSys } | undefined {
    const { zorbelId: id } = this.id;
    const sys = this.dataset.datasetSysSafe;
    return id !== undefined && sys?.channelExists(id) ? { id, sys } : undefined;
  }

  /** Repeated whenever the inputs may have changed. Changes that wait in the settings there are stay. */
  initStreamSettings(deviceManager: RecordingDeviceManager): void {
    if (this.isCalculated || this.inputIndex === undefined) return;
    const settings = this.streamSettings ?? new SignalDeviceSettings();
    settings.onZorbelLoadComplete(deviceManager, this.inputIndex, this.dataset);
    this.streamSettings = settings;
  }

  setCalculation(calculation: SignalCalculation | undefined): void {
    this.calculation = calculation;
    if (calculation) this.calculationId = calculation.id;
  }
  setId(signalId: SignalId): void {
    this.id = signalId;
    this.channelNameSys ??= this.displayName || undefined;
  }
  setColorIndex(colorIndex: number): void {
    this.colorIndex = colorIndex;
  }
  setEventDisplayMode(mode: number): void {
    this.eventDisplayMode = mode;
  }

  // Names

  get displayName(): string {
    return this.id.userName || this.id.calcName || '';
  }

  /** Absent where the name of a calculated signal is not the user's. */
  get editableName(): string | undefined {
    const isOwnName = !this.calculation || this.calculation.queryRequestedSignalName(this.id, 'explicit') !== undefined;
    return isOwnName ? this.id.userName : undefined;
  }

  get requestedName(): string | undefined {
    if (this.calculation) return this.calculation.queryRequestedSignalName(this.id, 'explicit');
    const { userName, zorbelId } = this.id;
    const known = zorbelId === undefined ? undefined : this.owner?.datasetSysSafe?.getChannelIdentity(zorbelId);
    return (known?.requestedName ?? userName) || undefined;
  }

  get signalIdSys(): SignalId {
    return this.id;
  }

  /** Tells it apart from those in the list that have the same name: by its subject, else by a number. */
  getUniqueDisplayName(signals: readonly Signal[]): string {
    return uniqueDisplayName(this, signals);
  }

  /** The empty name brings the one back that the device gives. */
  setName(name: string): void {
    if (this.calculation) {
      this.calculation.renameOutputSignal(this.id, name);
      return;
    }
    if (name === (this.editableName ?? '')) return;
    const { datasetSys } = this.dataset;
    datasetSys.setChannelNameSys(requireZorbelId(this.id) ?? '', name, TChanPropFlags.kChanPropUserName);
    this.dataset.followNames();
  }

  updateName(name: string): void {
    this.id.setEditableName(name);
  }

  /** The engine may have upgraded what it shares with this signal. */
  synchroniseSignalNames(): void {
    const sys = this.dataset.datasetSysSafe;
    const { inputIndex } = this;
    if (this.calculation || inputIndex === undefined || !sys) return;
    if (this.id.zorbelId !== undefined && !sys.channelExists(this.id.zorbelId)) return;
    const record = recordedIdSys(sys, inputIndex);
    if (!record) return;
    this.id.recordedIndex = inputIndex;
    this.id.zorbelIdArrived(record);
    this.origin = sys.getChannelIdentity(record.id)?.origin;
  }

  /**
   * Takes the name and the subject over that the engine has settled, for all signals together. Answers what has changed, which
   * is told once the others have theirs. Of calculated signals it knows only what the engine has taken up.
   */
  follow(): SignalNamesChange | undefined {
    const { id, engineChannel: channel, channelNameSys: formerName, subjectNameSys: formerSubject } = this;
    if (!channel) return undefined;
    const name = channel.sys.getChannelName(channel.id);
    if (name !== formerName || !this.isCalculated) this.takeName(name);
    const subjectSys = channel.sys.getSubjectOnChannel(channel.id);
    if (!this.knownSubject?.nameMatches(subjectSys)) this.knownSubject = new SubjectDescriptor(subjectSys);
    const subject = this.subject.name;
    this.channelNameSys = name;
    this.subjectNameSys = subject;
    const from = { name: formerName ?? name, subject: formerSubject ?? subject };
    return from.name === name && from.subject === subject ? undefined : { id, from, to: { name, subject } };
  }

  /** A name that nobody gave stays one that nobody gave, also when it got a number. */
  private takeName(name: string): void {
    const { inputIndex, id } = this;
    const isInput = !this.isCalculated && inputIndex !== undefined;
    const record = isInput ? this.dataset.datasetSys.getRecordedChannelId(inputIndex) : undefined;
    const userName = record ? record._userName : id.userName && name;
    if ((userName ?? '') !== (id.userName ?? '')) id.setEditableName(userName ?? '');
    id.defaultNameChanged((userName && (record?._calcName ?? id.calcName)) || name);
  }

  onCalculationUpdated(calcName: string): void {
    this.id.onCalculationUpdated(calcName);
  }

  /** The engine has taken up the calculation, and with it this signal's channel. */
  onCalculationApplied(zorbelSignalId: ChannelIdRecord): void {
    // Under the former engine id, which may be another one, and under the new one.
    this.dataset.removeStorageForChannel(this.id);
    this.id.zorbelIdArrived(zorbelSignalId);
    this.dataset.removeStorageForChannel(this.id);
    this.dataset.addStorageForChannel(this.id);
    this.takeName(this.dataset.datasetSys.getChannelName(zorbelSignalId.id));
    this.dataset.emit({ type: 'zorbel id arrived', id: this.id });
  }

  // Subject

  get subject(): SubjectDescriptor {
    return this.knownSubject ?? this.noSubject;
  }

  matchesSubject(subject: SubjectDescriptor): boolean {
    return this.subject.equals(subject);
  }

  /** The name may change with it. */
  setSubject(subject: SubjectDescriptor): void {
    this.putSubject(subject);
    this.dataset.followNames();
  }

  /** For signals that change together: who calls it has the dataset follow. */
  putSubject(subject: SubjectDescriptor): void {
    this.dataset.engineAnnotations.takeUp();
    const oldName = this.knownSubject?.name;
    this.knownSubject = subject;
    const sys = this.dataset.datasetSysSafe;
    if (!sys) return;
    if (oldName !== subject.name) {
      const info = new SignalSubjectChangeInfo(oldName, subject.name, this.dataset);
      this.dataset.notifyCAF(DatasetCAFEventIds.kSignalSubjectPreChange, info);
    }
    const { engineChannel: channel } = this;
    channel?.sys.setSubjectOnChannelSys(channel.id, subject.name);
  }

  static setTempSubject(signal: Signal, subject: Parameters<typeof SubjectDescriptor.read>[0] | undefined): void {
    if (subject) signal.tempSubject = SubjectDescriptor.read(subject);
  }

  /** As old records have one. */
  get storedSubject(): SubjectDescriptor | undefined {
    return this.tempSubject;
  }
  /** When all signals have theirs, the dataset has to follow their names. */
  private handleLegacySubject(): void {
    const { tempSubject, engineChannel: channel } = this;
    if (!tempSubject || !channel) return;
    if (channel.sys.getSubjectOnChannel(channel.id) !== tempSubject.displayName) {
      channel.sys.setSubjectOnChannelSys(channel.id, tempSubject.name);
    }
  }

  private readSubject(): void {
    const { zorbelId } = this.id;
    const sys = this.dataset.datasetSysSafe;
    this.knownSubject = new SubjectDescriptor(zorbelId === undefined ? '' : sys?.getSubjectOnChannel(zorbelId));
  }

  // Units and data in blocks. The prototype block stands for what will be recorded.

  /** Found through the dataset's own blocks, so that observers hear of a change. */
  getUnit(blockIndex: number): Maybe<Unit> {
    const channel = this.dataset.getBlockChannel(blockIndex, this.id);
    if (channel) return Some(channel.unit);
    const { zorbelId } = this.id;
    if (blockIndex !== kPrototypeBlock || zorbelId === undefined) return None();
    try {
      return maybe(this.dataset.getDeviceManagerSys()?.getUnit(zorbelId)).map(unitSys => new Unit(unitSys));
    } catch (error) {
      if (isTest()) return None();
      throw error;
    }
  }

  getUnitSys(blockIndex: number): UnitSys | undefined {
    if (!this.dataset.getBlockChannel(blockIndex, this.id)) return undefined;
    try {
      return this.dataset.datasetSys.getUnit(requireZorbelId(this.id) ?? '', blockIndex);
    } catch {
      return undefined;
    }
  }

  getUnitsForRange(blockStart: number, blockEndInclusive: number): Unit[] {
    return this.mapBlockRange(blockStart, blockEndInclusive, block => this.getUnit(block).unwrapOrUndefined());
  }

  getUnprefixedUnitName(blockIndex: number): string {
    return this.getUnit(blockIndex).unwrapOrUndefined()?.unprefixedUnitName ?? '';
  }

  hasMultipleUnitsInRange(blockStart = 0, blockEndInclusive = this.dataset.getNumberOfBlocks() - 1): boolean {
    if (blockStart === blockEndInclusive) return false;
    const [first, ...others] = this.mapBlockRange(blockStart, blockEndInclusive, block => this.getUnitSys(block));
    return first !== undefined && others.some(unit => !unit.isEqual(first));
  }

  /** −1 stands for the last block. A recording without data shows what will be recorded. */
  getDefaultRange(forBlock: number): Maybe<YRange> {
    const blocks = this.dataset.getNumberOfBlocks();
    const blockToUse = blocks === 0 ? kPrototypeBlock : forBlock < 0 ? blocks - 1 : forBlock;
    return maybe(this.dataset.getBlockChannel(blockToUse, this.id)?.defaultYRange);
  }

  findFirstBlockIndexWithDataInRange(blockStart: number, blockEndInclusive: number): number | undefined {
    const last = Math.min(blockEndInclusive, this.dataset.getNumberOfBlocks() - 1);
    for (let block = blockStart; block <= last; block++) {
      if (this.dataset.getBlockChannel(block, this.id)?.hasSamples) return block;
    }
    return undefined;
  }
  findFirstBlockIndexWithData(): number | undefined {
    return this.findFirstBlockIndexWithDataInRange(0, this.dataset.getNumberOfBlocks() - 1);
  }
  hasDataInRange(blockStart: number, blockEndInclusive: number): boolean {
    return this.findFirstBlockIndexWithDataInRange(blockStart, blockEndInclusive) !== undefined;
  }
  hasData(): boolean {
    return this.findFirstBlockIndexWithData() !== undefined;
  }

  /** The prototype may be either end, and comes last. */
  iterateOverBlockRange(blockStart: number, blockEndInclusive: number, visit: (blockIndex: number) => void): void {
    const last = Math.min(blockEndInclusive, this.dataset.getNumberOfBlocks() - 1);
    for (let block = blockStart; block <= last; block++) visit(block);
    if (blockEndInclusive === kPrototypeBlock) visit(kPrototypeBlock);
  }

  private mapBlockRange<T>(start: number, endInclusive: number, read: (block: number) => T | undefined): T[] {
    const values: T[] = [];
    this.iterateOverBlockRange(start, endInclusive, block => {
      const value = read(block);
      if (value !== undefined) values.push(value);
    });
    return values;
  }

  // Display

  get color(): RGB {
    return getDefaultChannelIndexTraceColorRGB(this.colorIndex);
  }

  /** Not greyed out: it will be sampled, or may turn out to be. */
  get isEnabledDisplayed(): boolean {
    if (this.isCalculated) return true;
    const isSearching = this.dataset.deviceManagerRef?.devices?.searchStatus.type === 'started';
    return this.streamSettings !== undefined && (isSearching || this.streamSettings.samplingEnabled);
  }

  /** An input that is switched off, and was so whenever something was recorded. */
  get isUnused(): boolean {
    return this.streamSettings?.samplingEnabled === false && !this.hasData();
  }

  // Undoable changes

  /** `isRename`: the subject is called so from now on, and all its signals are told in turn. */
  @userAction uaSetSubject(subjectName: string, isRename = false) {
    const subject = new SubjectDescriptor(subjectName);
    const inputs = { subject, originalSubject: this.subject, signalId: this.id, isRename };
    return new SetSignalSubjectAction({ recording: requireRecordingOfDataset(this.dataset), inputs });
  }

  @userAction uaSetColorIndex(colorIndex: number) {
    const inputs = { colorIndex, originalColorIndex: this.colorIndex, signalId: this.id };
    return new SetSignalColorAction({ recording: requireRecordingOfDataset(this.dataset), inputs });
  }

  @userAction uaSetEventDisplayMode(eventDisplayMode: number) {
    const inputs = { signalId: this.id, eventDisplayMode, originalEventDisplayMode: this.eventDisplayMode };
    return new SetSignalEventDisplayModeAction({ recording: requireRecordingOfDataset(this.dataset), inputs });
  }

  @userAction uaSetSignalName(newName: string) {
    const inputs = {
      signalId: this.id,
      displayName: this.displayName,
      requestedName: this.requestedName ?? '',
      newRequestedName: newName,
      subject: this.subject,
    };
    const recording = requireRecordingOfDataset(this.dataset, 'could not find recording for dataset');
    return new RenameSignalAction({ recording, inputs });
  }
}

export type NamedSignal = Pick<Signal, 'id' | 'displayName' | 'subject'>;

export function uniqueDisplayName({ id, displayName, subject }: NamedSignal, signals: readonly NamedSignal[]): string {
  const alike = signals.filter(signal => signal.displayName === displayName);
  if (alike.length < 2) return displayName;
  const isOnlyOneOfSubject = alike.filter(signal => signal.subject.equals(subject)).length === 1;
  // A number behind a name stands for another signal.
  const isNumber = /^\d+$/.test(subject.name);
  if (isOnlyOneOfSubject) return `${displayName} (${isNumber ? subject.prefixedDisplayName : subject.displayName})`;
  return `${displayName} (${alike.findIndex(signal => signal.id.equals(id)) + 1})`;
}

export interface SignalNames {
  name: string;
  subject: string;
}
export interface SignalNamesChange {
  id: SignalId;
  from: SignalNames;
  to: SignalNames;
}

/** Observers obtain it through the interface cast. */
class SignalSubjectChangeInfo implements ISignalSubjectChangeInfo {
  constructor(
    readonly oldName: string | undefined,
    readonly newName: string,
    readonly dataset: Dataset,
  ) {}

  queryInterface(iid: string): this | undefined {
    return iid === ISignalSubjectChangeInfo.iid ? this : undefined;
  }
}

/** The engine's id of an input, with the name as it is shown: two devices may call their inputs alike. */
export function recordedIdSys(sys: DatasetSys, inputIndex: number): ChannelIdRecord | undefined {
  const record = sys.getRecordedChannelId(inputIndex);
  if (!record || record._userName) return record;
  const name = sys.getChannelName(record.id);
  return name === record.id ? record : { ...record, _calcName: name };
}
