import { BlockSecondsToQelPositionSysFlags, SysTimeMode } from 'engine/protocol/enums';
import type { DatasetSys, DeviceManagerSys } from 'engine/protocol/types';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import type { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { announceName } from 'libs/undohistory/name-keepers';
import { type Maybe, maybe } from 'libs/utility/maybe';
import { disposable } from 'libs/varn-mixins/disposable';
import { createAtom, observableRef, runInAction } from 'mobx';
import type { Block } from './block';
import type { BlockChannel } from './block-channel';
import { BlockHeaderType, scaleChanged } from './block-header-type';
import { DatasetBlocks } from './dataset-blocks';
import { IDataset } from './dataset-interfaces';
import type { DatasetMetadata } from './dataset-metadata';
import type { DatasetAnnotations, DatasetRegions, DeltaStart, SignalCalculations } from './dataset-parts';
import type { DatasetPersistState } from './dataset-persist';
import type { DatasetSamplingState } from './dataset-sampling-state';
import type { DatasetSubjects } from './dataset-subjects';
import type { DatasetSysHolder } from './dataset-sys-holder';
import type { RecordingDeviceManager } from './recording-device-manager';
import type { Signal } from './signal';
import type { SignalId } from './signal-id';
import type { SignalNames } from './signal-names';
import type { SignalSet } from './signal-set';
import type { Signals } from './signals';
import type { SubjectDescriptor } from './subject-descriptor';
import { TickPosition, type TickPositionRecord } from './types';
import type { Unit } from './unit';

/** After a deletion or its undo other data lie from here on than before. */
interface MovedData {
  movedFrom?: TickPositionRecord;
}

export type DatasetEvent =
  | { type: 'init sys complete' }
  | ({ type: 'data changed'; ids: readonly SignalId[] } & MovedData)
  | ({ type: 'data deleted' } & MovedData)
  | { type: 'recorded signals changed'; added: readonly SignalId[]; removed: readonly SignalId[] }
  | { type: 'zorbel id arrived'; id: SignalId }
  | { type: 'signal renamed'; id: SignalId; formerName: string }
  /** Also of a calculated signal, which follows its sources. */
  | { type: 'signal subject changed'; id: SignalId; formerSubject: string };

const DisposableEventSource = disposable<{ release(): void }>(dataset => dataset.release())(
  NotifyEvents<DatasetEvent>(),
);

/** What a dataset has and what is asked of it: its parts, its blocks, times and places in them. */
export abstract class DatasetContents extends DisposableEventSource {
  /** True for a preview, which goes by the id of its origin. */
  idSetByClone = false;
  disposed = false;
  /** From the start of a block until sampling stops. */
  @observableRef accessor samplingState: DatasetSamplingState | undefined;
  /** Since the recording was opened; also when it is over, or was only monitored. */
  @observableRef accessor latestSampledBlock: DatasetSamplingState | undefined;
  @observableRef accessor deviceManagerRef: RecordingDeviceManager | undefined;
  protected readonly blockList = new DatasetBlocks(() => this.sysHolder);
  /** The engine does not tell observers which signals will be sampled: its events do. */
  protected readonly inputsAtom = createAtom('inputs of a dataset');
  private deviceManagerSys: DeviceManagerSys | undefined;
  /** While an undo or a redo runs. Whoever names a signal meanwhile looks here first. */
  namesToRestore: SignalNames | undefined;

  constructor(protected readonly state: DatasetPersistState) {
    super();
  }

  // Parts

  get id(): string {
    return this.sysHolder.id;
  }
  set id(id: string) {
    this.sysHolder.id = id;
  }
  get metadata(): DatasetMetadata {
    return this.state.metadata;
  }
  get subjects(): DatasetSubjects {
    return this.state.subjects;
  }
  get signals(): Signals {
    return this.state.signals;
  }
  get signalCalculations(): SignalCalculations {
    return this.state.signalCalculations;
  }
  get annotations(): Maybe<DatasetAnnotations> {
    return maybe(this.state.annotations);
  }
  set annotations(annotations: DatasetAnnotations | undefined) {
    this.state.annotations = annotations;
  }
  get regions(): DatasetRegions {
    return this.state.regions;
  }
  set regions(regions: DatasetRegions) {
    this.state.regions = regions;
  }
  get deltaStart(): DeltaStart {
    return this.state.deltaStart;
  }
  set deltaStart(deltaStart: DeltaStart) {
    this.state.deltaStart = deltaStart;
  }
  get sysHolder(): DatasetSysHolder {
    return this.state.sysHolder;
  }
  set sysHolder(sysHolder: DatasetSysHolder) {
    this.state.sysHolder = sysHolder;
  }

  // The engine

  /** Fails before the engine has opened the recording. Not there any more once the dataset is disposed. */
  get datasetSys(): DatasetSys {
    return this.sysHolder.sys as DatasetSys;
  }
  get datasetSysSafe(): DatasetSys | undefined {
    return this.sysHolder.setupCompleted ? this.sysHolder.sys : undefined;
  }
  /** Stays the dataset's. */
  getDeviceManagerSys(): DeviceManagerSys | undefined {
    this.deviceManagerSys ??= this.datasetSysSafe?.getDeviceManagerSys();
    return this.deviceManagerSys;
  }
  protected releaseDeviceManagerSys(): void {
    this.deviceManagerSys?.release();
    this.deviceManagerSys = undefined;
  }
  get zorbelCalculations() {
    return this.datasetSys.getCalculationsSys();
  }

  queryInterface(iid: string): this | undefined {
    return iid === IDataset.iid ? this : undefined;
  }
  notifyCAF(eventId: DatasetCAFEventIds, data?: unknown): void {
    getCAFEventMap().notifyCAF(this, eventId, data);
  }

  // Blocks. The one being sampled is the last.

  get blocks(): readonly Block[] {
    return this.blockList.all;
  }
  /** Those that are kept: what is only monitored is no data of the recording. */
  get recordedBlocks(): readonly Block[] {
    return this.blockList.recorded;
  }
  /** The block that is being sampled, and how far. Whoever shows it as it grows asks here, and keeps no answer. */
  get fillingBlock(): DatasetSamplingState | undefined {
    return this.blockList.filling && this.samplingState;
  }
  get blockLengths(): readonly number[] {
    return this.blockList.lengths;
  }
  get nonSamplingBlockLengths(): readonly number[] {
    return this.blockList.lengths.slice(0, this.blockList.finished.length);
  }
  get cumulativeBlockLengths(): readonly number[] {
    return this.blockList.cumulativeLengths;
  }
  get blockHeaderTypes(): readonly BlockHeaderType[] {
    return this.blockList.headerTypes;
  }
  getNumberOfBlocks(): number {
    return this.blocks.length;
  }
  getBlock(index: number): Block | undefined {
    return this.blockList.get(index);
  }
  getBlockChannel(blockIndex: number, signalId: SignalId): BlockChannel | undefined {
    return this.getBlock(blockIndex)?.getBlockChannel(undefined, signalId);
  }
  getFinishedBlockChannel(blockIndex: number, signalId: SignalId): BlockChannel | undefined {
    return this.blockList.finished[blockIndex]?.getBlockChannel(undefined, signalId);
  }

  getBlockHeaderForBlock(block: Block, signals?: readonly { id: SignalId }[]): BlockHeaderType {
    return this.blockList.headerOf(
      block,
      signals?.map(({ id }) => id),
    );
  }
  getBlockHeaderForBlockChannel(channel: BlockChannel, previous: BlockChannel | undefined): BlockHeaderType {
    if (channel.blockIndex === 0) return BlockHeaderType.FirstBlockInDataset;
    return scaleChanged(channel, previous) ? BlockHeaderType.ScaleChanged : BlockHeaderType.Default;
  }
  scaleChangedWithBlock({ blockIndex }: Block, signalId: SignalId): boolean {
    if (blockIndex === 0) return false;
    return scaleChanged(this.getBlockChannel(blockIndex, signalId), this.getBlockChannel(blockIndex - 1, signalId));
  }
  scaleChangedWithBlockChannel(channel: BlockChannel | undefined, previous: BlockChannel | undefined): boolean {
    return scaleChanged(channel, previous);
  }

  /** What is only monitored is no data of the signal. */
  channelHasData(
    signalId: SignalId,
    leftBlockIndex = 0,
    rightBlockIndex = this.getNumberOfBlocks() - 1,
    onlyFinishedRecordingData = false,
  ): boolean {
    const { finished, recorded } = this.blockList;
    const count = (onlyFinishedRecordingData ? finished : recorded).length;
    for (let index = leftBlockIndex; index <= rightBlockIndex && index < count; index++) {
      if ((this.getBlockChannel(index, signalId)?.numberOfSamples ?? 0) > 0) return true;
    }
    return false;
  }

  // Times and places

  getCumulativePosition({ blockIndex, offsetInBlock }: TickPositionRecord): number {
    return (this.cumulativeBlockLengths[blockIndex - 1] ?? 0) + offsetInBlock;
  }
  /** May lie outside the block. */
  blockSecondsToQelPosition(blockIndex: number, seconds: number): TickPosition {
    const { kNoLimiting } = BlockSecondsToQelPositionSysFlags;
    return TickPosition.from(this.datasetSys.BlockSecondsToQelPositionSys(kNoLimiting, blockIndex, seconds));
  }
  getDateOfCreationOrLastRecording(): Date {
    const last = this.getNumberOfBlocks() - 1;
    if (last < 0) return this.metadata.createdDate.toJSDate();
    const end = this.datasetSys.getBlockLengthTicks(last);
    // In UTC, as a date turns local when it is shown.
    const mode = SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC;
    return new Date(this.datasetSys.QelPositionToSeconds(last, end, mode) * 1000 + 0.5);
  }

  // Signals as the engine has them

  /** Of the stored samples; 0 when there are none. */
  getBlockDataType(): number {
    return this.datasetSys.getBlockDataTypeSys();
  }
  signalWillSample({ zorbelId }: SignalId): boolean {
    this.inputsAtom.reportObserved();
    return zorbelId !== undefined && (this.datasetSysSafe?.signalWillSampleSys(zorbelId) ?? false);
  }
  /**
   * Takes names and subjects over as the engine has settled them. To be called after every step that may change some. This is
   * the one place that tells of them, when all signals have theirs: to listeners of the dataset, and to whoever keeps something
   * under the names of a recording's signals.
   */
  followNames(): void {
    if (this.namesToRestore) this.datasetSysSafe?.setNameOrder(this.namesToRestore.order);
    const changes = runInAction(() => this.signals.items.flatMap(signal => signal.follow() ?? []));
    if (!this.idSetByClone) {
      for (const { id, from, to } of changes) {
        announceName({ of: 'signal', recordingId: this.id, id: id.localId, from, to });
      }
    }
    for (const { id, from, to } of changes) {
      if (from.name !== to.name) void this.emit({ type: 'signal renamed', id, formerName: from.name });
      if (from.subject !== to.subject) {
        void this.emit({ type: 'signal subject changed', id, formerSubject: from.subject });
      }
    }
  }
  get names(): SignalNames {
    return { order: this.datasetSysSafe?.getNameOrder() ?? {}, calculated: this.signalCalculations.names };
  }
  /** Given names, all signals are called so when it is done. */
  async changeWithNames(names: SignalNames | undefined, change: () => unknown): Promise<void> {
    this.namesToRestore = names;
    try {
      await change();
      await this.signalCalculations.completeEffects();
      if (names) await this.signalCalculations.restoreNames(names.calculated);
      this.followNames();
    } finally {
      this.namesToRestore = undefined;
    }
  }
  refreshCalculatedSignalSubjects(): void {
    this.followNames();
  }
  /** Signals that change together are named together: among themselves nobody gives way to others. */
  setSubjects(subjectOf: (signal: Signal) => SubjectDescriptor): void {
    const sys = this.datasetSysSafe;
    const nameOrder = sys?.getNameOrder();
    for (const signal of this.signals.recorded) signal.putSubject(subjectOf(signal));
    if (nameOrder) sys?.setNameOrder(nameOrder);
    this.followNames();
  }
  /** From the first block to the last one, both included; the prototype stands for data to come. */
  setUnit({ zorbelId }: SignalId, firstBlockIndex: number, lastBlockIndexInclusive: number, unit: Unit): void {
    if (zorbelId === undefined) return;
    this.datasetSys.setUnitSys(zorbelId, firstBlockIndex, lastBlockIndexInclusive, unit.createUnitSys());
  }
  copySelectionIntoClipboardAsText(selection: {
    leftTickPos: TickPositionRecord;
    rightTickPos: TickPositionRecord;
    signalSet: Pick<SignalSet, 'ids'>;
  }): Promise<void> {
    const { leftTickPos: left, rightTickPos: right, signalSet } = selection;
    return this.datasetSys.copySelectionIntoClipboardAsText(
      left.blockIndex,
      left.offsetInBlock,
      right.blockIndex,
      right.offsetInBlock,
      signalSet.ids.flatMap(({ zorbelId }) => zorbelId ?? []),
    );
  }

  // The signals' channels in the blocks

  addStorageForChannel(signalId: SignalId): void {
    const { zorbelId } = signalId;
    if (zorbelId === undefined || !this.datasetSysSafe?.channelExists(zorbelId)) return;
    for (const block of this.blockList.withPrototype()) block.appendChannelIfMissing(this.sysHolder, signalId);
  }
  removeStorageForChannel(signalId: SignalId): void {
    for (const block of this.blockList.withPrototype()) block.removeChannel(signalId);
  }

  addChannel(signalId: SignalId, subject: SubjectDescriptor | undefined, internal: boolean) {
    for (const block of this.blockList.withPrototype()) block.appendChannelIfMissing(this.sysHolder, signalId);
    return this.signals.addSignal(signalId, subject, internal);
  }

  /** Makes the block channels that are missing, or removes those there are. */
  refreshSignalData(ids: readonly SignalId[], kind: 'added' | 'removed' = 'added'): void {
    if (kind === 'removed') {
      for (const id of ids) this.removeStorageForChannel(id);
      return;
    }
    this.createBlockChannels(ids);
    void this.emit({ type: 'data changed', ids });
  }
  private createBlockChannels(ids: readonly SignalId[]): void {
    for (const id of ids) {
      for (const block of this.blockList.withPrototype()) block.createBlockChannel(this.datasetSys, id);
    }
  }

  /** Values or units have changed: what was fetched is void. */
  refreshBlockChannels(ids: readonly SignalId[]): void {
    const calculated: SignalId[] = [];
    for (const id of ids) {
      const signal = this.signals.get(id);
      if (signal?.isCalculated) {
        this.removeStorageForChannel(id);
        // Those who observe the calculation draw the signal again.
        const { calculation } = signal;
        signal.setCalculation(undefined);
        signal.setCalculation(calculation);
        calculated.push(id);
        continue;
      }
      for (const block of this.blockList.withPrototype()) {
        const channel = block.getBlockChannel(undefined, id);
        channel?.clearAllCaches();
        channel?.refresh();
      }
    }
    this.createBlockChannels(calculated);
    // Those who hear of the change ask for the headers at once.
    this.blockList.refreshHeaderTypes();
    void this.emit({ type: 'data changed', ids: calculated });
  }

  /** All that the dataset holds of the engine. */
  release(): void {
    if (this.disposed) return;
    this.blockList.release();
    for (const signal of this.signals.items) signal.dispose();
    this.sysHolder.dispose();
    this.signalCalculations.dispose();
    this.regions.dispose();
    this.releaseDeviceManagerSys();
    this.deltaStart.dispose();
    this.disposed = true;
  }
}
