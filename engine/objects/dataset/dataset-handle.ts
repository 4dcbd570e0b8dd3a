import {
  BlockSecondsToQelPositionSysFlags,
  QelEnumDataType,
  RangeCalcCallbackFlags,
  SysEventType,
  SysOnAllQueuedEventsFlags,
  TNumberOfChannelsFlags,
  TRecordIndexConsts,
} from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import { isSameIid, kDatasetServicesId } from 'engine/protocol/interface-ids';
import type { StoredChannels } from 'engine/protocol/stored-channels';
import type {
  AnnotationRecord,
  BlockChannelSys,
  Cb,
  ChannelIdentity,
  ChannelIdRecord,
  DatasetSys,
  DeviceManagerSys,
  IDatasetServices,
  Iid,
  NameOrder,
  TickPosition,
  UnitSys,
  YRange,
} from 'engine/protocol/types';
import type { Level } from 'engine/samples/levels';
import { kSampledDatasetId } from '../sampled-dataset';
import { turns } from '../turns';
import { UnitSysImpl } from '../units/unit';
import type { Placed } from './annotations';
import { type Block, defaultYRange, rangeOf, unitIn } from './block';
import { blockChannelOf } from './block-channel';
import { cloneDataset } from './clone-dataset';
import { DatasetCalculations } from './dataset-calculations';
import type { DatasetCore } from './dataset-core';
import type { EventHandler } from './event-queue';
import { type PixelAnswer, requestPixels, requestYRange } from './sample-requests';
import { rateText, settingsToText, settingsToXml } from './settings-text';
import { withUnits, writeChannels } from './structure';
import { toDate, toPosition, toSeconds } from './time';

const kPrototype = TRecordIndexConsts.kPrototypeRecord;

/** A dataset as the models see it. */
export class DatasetHandle extends DatasetCalculations implements DatasetSys {
  private handler: EventHandler | undefined;

  constructor(core: DatasetCore) {
    super(core, 'Dataset', core.id);
  }

  override queryInterface(iid: Iid): object | undefined {
    const { core } = this;
    if (isSameIid(iid, kSampledDatasetId)) return core;
    if (!isSameIid(iid, kDatasetServicesId)) return undefined;
    const services: IDatasetServices = {
      clear: () => core.clear(),
      blockSysEventsTilNextLoop: () => core.events.holdBackUntilNextTurn(),
    };
    return services;
  }

  getIdInProject(): string {
    return this.core.id;
  }

  setEventHandler(handler: EventHandler): void {
    this.core.events.handler = handler;
    this.handler = handler;
  }

  /** Its event handler hears no more, even while a run that goes on ends: what it would look at is given back. */
  override release(): void {
    const events = this.isReleased ? undefined : this.core.events;
    if (events && events.handler === this.handler) events.handler = () => {};
    super.release();
  }

  onAllQueuedEventsFired(flags: number, cb: Cb): void {
    if (this.isReleased) {
      turns.add(() => cb(new ZorbelError('The dataset is used after release.', 'RELEASED')));
      return;
    }
    const { core } = this;
    const passesDevices = (flags & SysOnAllQueuedEventsFlags.kSysQueueDeviceCallback) !== 0 && core.manager;
    if (passesDevices) passesDevices.whenSettled(() => core.events.add(() => cb(null)));
    else core.afterServiceEvents(() => cb(null));
  }

  getDeviceManagerSys(): DeviceManagerSys | undefined {
    return this.core.manager?.open();
  }

  cloneSys(copyData: boolean): DatasetSys | undefined {
    return new DatasetHandle(cloneDataset(this.core, copyData));
  }

  clearZorbelActions(): void {
    this.core.blocks.forgetDeletions();
    this.core.annotations.forgetHidden();
  }

  // Blocks and time

  get numberOfBlocksSys(): number {
    return this.core.blocks.blocks.length;
  }

  get samplingBlockIndex(): number {
    return this.core.fillingBlock ? this.core.blocks.blocks.length - 1 : -1;
  }

  get recordedSoFarSys(): { begun: number; ended: number } {
    const { lastBlock, hidden, fillingBlock } = this.core;
    const filling = hidden?.number ?? fillingBlock?.source.recorded.number ?? 0;
    const begun = Math.max(lastBlock, filling);
    return { begun, ended: filling > 0 ? filling - 1 : begun };
  }

  getBlockLengthTicks(block: number): number {
    return this.core.blocks.blocks[block]?.ticks ?? 0;
  }

  placeSampledAt(date: number): TickPosition | undefined {
    return this.core.placeSampledAt(date);
  }

  secsPerTick(block: number): number {
    return this.blockOrLast(block)?.secsPerTick ?? this.core.secsPerTickToCome;
  }

  QelPositionToSeconds(block: number, offset: number, timeMode: number): number {
    const found = this.core.block(block);
    const first = this.core.blocks.blocks[0];
    return found && first ? toSeconds(found, first, offset, timeMode) : offset * this.core.secsPerTickToCome;
  }

  QelPositionToDate(block: number, offset: number, timeMode: number): string {
    const found = this.core.block(block);
    const first = this.core.blocks.blocks[0];
    return found && first ? toDate(found, first, offset, timeMode) : '';
  }

  BlockSecondsToQelPositionSys(flags: number, block: number, seconds: number): TickPosition {
    const found = this.core.block(block);
    if (found) return toPosition(flags, block, found, seconds);
    const isLimited = (flags & BlockSecondsToQelPositionSysFlags.kLimitToRecordEnd) !== 0;
    return { blockIndex: block, offsetInBlock: isLimited ? 0 : seconds / this.core.secsPerTickToCome };
  }

  getBlockDataTypeSys(): number {
    return this.core.channels.slotCount > 0 ? QelEnumDataType.Float : QelEnumDataType.kQelEnumDataTypeNone;
  }

  // Channels

  numberOfChannelsSys(block: number, flags: number): number {
    const found = block === -1 || block === kPrototype ? undefined : this.core.blocks.blocks[block];
    if (found && !(flags & TNumberOfChannelsFlags.kNChanAll)) return found.source.recorded.channels.length;
    return this.core.channels.slotCount;
  }

  getRecordedChannelId(inputIndex: number): ChannelIdRecord | undefined {
    return this.core.channels.idRecord(inputIndex);
  }

  setRecordedChannelId(inputIndex: number, _id: string, userName: string): void {
    const channel = this.core.channels.slot(inputIndex);
    if (channel) this.core.channels.names.rename(channel, userName);
  }

  getRecordedChannelDefaultName(inputIndex: number): string {
    return this.core.channels.slot(inputIndex)?.defaultName ?? '';
  }

  channelExists(id: string): boolean {
    return this.core.channels.find(id) !== undefined;
  }

  signalWillSampleSys(id: string): boolean {
    return this.core.channels.find(id)?.input?.willSample ?? false;
  }

  getChannelName(id: string): string {
    return this.core.channels.find(id)?.name || id;
  }

  setChannelNameSys(id: string, name: string, _flag: number): string {
    return this.core.channels.names.rename(this.core.requireChannel(id), name);
  }

  getSubjectOnChannel(id: string): string {
    const channel = this.core.channels.find(id);
    return channel ? this.core.channels.subjectOf(channel) : '';
  }

  setSubjectOnChannelSys(id: string, subject: string): string {
    return this.core.channels.setSubject(this.core.requireChannel(id), subject);
  }

  getChannelIdentity(id: string): ChannelIdentity | undefined {
    const channel = this.core.channels.find(id);
    if (!channel) return undefined;
    const otherInput = this.core.channels.otherInputOf(channel);
    return { origin: channel.origin, requestedName: channel.wantedName, ...(otherInput && { otherInput }) };
  }

  getStoredChannels(): StoredChannels {
    return writeChannels(this.core);
  }

  getNameOrder(): NameOrder {
    return this.core.channels.nameOrder;
  }

  setNameOrder(order: NameOrder): void {
    this.core.channels.nameOrder = order;
  }

  getUnit(id: string, block: number): UnitSys {
    const { core } = this;
    const channel = core.requireChannel(id);
    const found = block === kPrototype ? undefined : core.block(block);
    const data = found && core.data(found, id);
    const unit = data ? unitIn(found, data) : core.channels.unitToCome(channel);
    return UnitSysImpl.from(unit.getTwoPointConversionValues());
  }

  getInputKind(id: string, baseUnit: string): string | undefined {
    return this.core.channels.inputKind(this.core.requireChannel(id), baseUnit);
  }

  setUnitSys(id: string, firstBlock: number, lastBlock: number, unit: UnitSys, inputKind?: string): void {
    const { core } = this;
    const channel = core.requireChannel(id);
    const values = unit.getTwoPointConversionValues();
    const isChanged = core.blocks.blocks
      .filter((_, index) => index >= firstBlock && index <= lastBlock)
      .map(block => this.setUnitIn(block, id, UnitSysImpl.from(values)))
      .includes(true);
    this.setUnitInHiddenBlock(id, firstBlock, lastBlock, UnitSysImpl.from(values));
    if (lastBlock === kPrototype) {
      core.channels.setConversion(channel, unit, inputKind);
      core.sendUnitsToCome();
      core.raise(SysEventType.kOnSetupChannels, { type: 'signals data', channelIds: [id] });
      core.calculations.followDataToCome();
    }
    if (!isChanged) return;
    core.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcUnitsChange, [id]);
    core.raiseDataChanged([id, ...core.calculations.refresh([id])]);
  }

  setUnitAsync(id: string, _unitIndex: 0, block: number, unit: UnitSys, cb: Cb): void {
    try {
      this.setUnitSys(id, block, block, unit);
      this.core.events.add(() => cb(null));
    } catch (error) {
      turns.add(() => cb(error as ZorbelError));
    }
  }

  getBlockChannelSys(block: number, id: string): BlockChannelSys | undefined {
    return blockChannelOf(this.core, block, id);
  }

  getBlockChannelDefaultYRange(block: number, id: string): YRange {
    const found = blockChannelOf(this.core, block, id) ?? blockChannelOf(this.core, kPrototype, id);
    return found?.getDefaultYRange() ?? defaultYRange(new UnitSysImpl(), rangeOf(10));
  }

  signalHasEvents(id: string): boolean {
    return this.core.channels.find(id)?.calculated?.hasEvents ?? false;
  }

  getSignalSettingsInfo(id: string, block: number, asText: boolean): string {
    const { core } = this;
    const channel = core.channels.find(id);
    if (!channel) return '';
    const found = core.block(block);
    const data = found && core.data(found, id);
    if (channel.calculated) return asText && data ? rateText(data.samplesPerTick / found.secsPerTick) : '';
    const settings = data?.setup.settings ?? channel.input?.settings;
    if (!settings) return '';
    return asText ? settingsToText(settings) : settingsToXml(settings);
  }

  // Samples

  getSignalValue(flags: number, id: string, block: number, offset: number): number {
    const { core } = this;
    const found = core.block(block);
    core.channels.find(id)?.calculated?.requireValues(found);
    const data = found && core.data(found, id);
    if (!found || !data) return Number.NaN;
    return core.values.read(flags, found, data, found.tickWithin(offset), () => core.allData(found));
  }
  isValueLate(id: string, block: number): boolean {
    const { core } = this;
    const found = core.block(block);
    const data = found && core.data(found, id);
    const isBeingCalculated = data?.isLate || (found?.isFilling === false && data?.isFilling === true);
    return isBeingCalculated || core.values.isLate;
  }

  getRecentMean(id: string): number {
    const block = this.core.block(-1);
    const data = block?.channel(id);
    if (!block || data?.recentMean === undefined) return Number.NaN;
    const { factor, offset } = unitIn(block, data).line();
    return data.recentMean * factor + offset;
  }

  getPixelsDataSys(
    block: number,
    id: string,
    startItem: number,
    itemCount: number,
    samplesPerItem: Level,
    byteWindow: Uint8Array,
    cb: Cb<PixelAnswer>,
  ): void {
    const found = this.find(block, id, cb);
    if (!found) return;
    const unit = () => unitIn(found.block, found.data);
    requestPixels(this.core.items, found.data, unit, startItem, itemCount, samplesPerItem, byteWindow, cb);
  }

  findYDataRangeSys(
    id: string,
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    flags: number,
    cb: Cb<{ min: number; max: number }>,
  ): void {
    if (this.isReleased) {
      turns.add(() => cb(new ZorbelError('The dataset is used after release.', 'RELEASED')));
      return;
    }
    requestYRange(this.core.ranges(id, startBlock, startOffset, endBlock, endOffset), flags, cb);
  }

  // Delta reference

  setDelta(ids: string[], block: number, offset: number): void {
    this.core.setDelta(ids, block, offset);
  }

  clearDelta(): void {
    this.core.clearDelta();
  }

  // Annotations

  addAnnotation(record: AnnotationRecord, idNumber: number): number | undefined {
    return this.core.annotations.add(record, idNumber);
  }

  updateAnnotation(record: AnnotationRecord): void {
    this.core.updateAnnotation(record);
  }

  deleteAnnotation(id: number): void {
    this.core.annotations.delete(id);
  }

  getAnnotation(id: number): AnnotationRecord | undefined {
    return this.core.annotations.get(id);
  }

  isAnnotationToCome(id: number): boolean {
    return this.core.annotations.isToCome(id);
  }

  getAllAnnotations(): AnnotationRecord[] {
    return this.core.annotations.all();
  }

  getAnnotationIdsInRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): number[] {
    return this.core.annotations.inRange(startBlock, startOffset, endBlock, endOffset).map(idOf);
  }

  getRightMostAnnotationIdInRange(
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
  ): number {
    const last = this.core.annotations.inRange(startBlock, startOffset, endBlock, endOffset).at(-1);
    return last ? idOf(last) : -1;
  }

  getNextAnnotationId(): number {
    return this.core.annotations.takeNumber();
  }

  // Deletion of data

  deleteDataSys(
    deletionId: string,
    leftBlock: number,
    leftOffset: number,
    rightBlock: number,
    rightOffset: number,
  ): void {
    this.requireIdle();
    const left = { block: leftBlock, tick: Math.max(0, leftOffset) };
    const { blocks, channels } = this.core;
    channels.names.changeChannels(() => blocks.delete(deletionId, left, { block: rightBlock, tick: rightOffset }));
    this.core.blocksChanged();
  }

  undoDeleteDataSys(deletionId: string): void {
    this.requireIdle();
    const { blocks, channels } = this.core;
    channels.names.changeChannels(() => blocks.undo(deletionId));
    this.core.blocksChanged();
  }

  private requireIdle(): void {
    if (this.core.fillingBlock) throw new ZorbelError('Data cannot be deleted while sampling.', 'SAMPLING');
  }

  /** What is shown changes, never the samples. */
  private setUnitIn(block: Block, id: string, unit: UnitSysImpl): boolean {
    const data = this.core.data(block, id);
    if (!data || unit.baseName !== data.setup.baseUnit) return false;
    block.units.set(id, unit.withBasePrefix(data.setup.basePrefix));
    return true;
  }

  /** What was done before the page was loaded is done again now, and a block of that time may still be recorded. */
  private setUnitInHiddenBlock(id: string, firstBlock: number, lastBlock: number, unit: UnitSysImpl): void {
    const { hidden, blocks } = this.core;
    const index = blocks.blocks.length;
    if (!hidden || firstBlock > index || lastBlock < index) return;
    const isFitting = hidden.channels.some(channel => channel.id === id && channel.baseUnit === unit.baseName);
    if (isFitting) this.core.hidden = withUnits(hidden, { [id]: unit.getTwoPointConversionValues() });
  }

  private blockOrLast(block: number): Block | undefined {
    return block === kPrototype ? undefined : this.core.block(block);
  }
}

const idOf = ({ anchored }: Placed): number => anchored.record.id;
