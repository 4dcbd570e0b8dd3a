import { BlockSecondsToQelPositionSysFlags, SysTimeMode } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Region as RegionOfDataset } from 'libs/chart-dataset/dataset-parts';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import type { Tag } from 'libs/chart-dataset/tags';
import { TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import type { Unit } from 'libs/chart-dataset/unit';
import type { RGB } from 'libs/color/utility';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import type { Metadata } from 'libs/persistence/metadata-key-cache';
import { tickTimeAsSecondsToString } from 'libs/utility/time';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Recording } from 'libs/varn-recordings/recording';
import { computed, computedStruct, observableRef } from 'mobx';
import type { PrototypeRegion } from './prototype-region';
import type { Region } from './region';
import { getRegionPrototype } from './region-prototype-access';
import { IReadonlyRegion, kMultipleUnitsUnit, kNoType } from './regions-interfaces';

/** Stored regions lack what is added here: make it optional. */
export interface RegionState {
  id: string;
  typeId?: string | undefined;
  /** Moved by overwriting its numbers, so that holders see the new place. */
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
  /** Replaced at every change, never changed in place. */
  tags: readonly Tag[];
  signalSet: SignalSet;
  /** Of the annotation around which a generator made the region. It stays when the region is made one that can be edited. */
  annotationId?: string | undefined;
}

type UnitsOfSignals = ReadonlyMap<string, Unit>;

const holdSameObjects = (a: readonly object[], b: readonly object[]): boolean => arraysContainSameObjects(a, b);
const unitsAreEqual = (a: UnitsOfSignals, b: UnitsOfSignals): boolean =>
  a.size === b.size && [...a].every(([id, unit]) => b.get(id)?.toString() === unit.toString());

/**
 * A stretch of a recording's time over some of its signals, as everyone sees it who does not edit it. What follows from the
 * recorded data can be asked once the region has its dataset.
 */
export class ReadonlyRegion implements RegionOfDataset {
  @observableRef protected accessor datasetRef: Dataset | undefined;

  constructor(
    protected readonly state: RegionState,
    dataset?: Dataset,
  ) {
    this.datasetRef = dataset;
  }

  get id(): string {
    return this.state.id;
  }
  get leftTickPos(): TickPositionRecord {
    return this.state.leftTickPos;
  }
  get rightTickPos(): TickPositionRecord {
    return this.state.rightTickPos;
  }
  get signalSet(): SignalSet {
    return this.state.signalSet;
  }
  get tags(): readonly Tag[] {
    return this.state.tags;
  }
  get typeId(): string {
    return this.state.typeId || kNoType;
  }
  get annotationId(): string | undefined {
    return this.state.annotationId;
  }

  get dataset(): Dataset {
    if (!this.datasetRef) throw new Error('The region is used before it has a dataset');
    return this.datasetRef;
  }
  get hasDataset(): boolean {
    return this.datasetRef !== undefined;
  }
  get recording(): Recording | undefined {
    return this.datasetRef && lookupRecordingFromDataset(this.datasetRef);
  }
  /** Nothing for a region that cannot be edited. */
  get editable(): Region | undefined {
    return undefined;
  }
  queryInterface(iid: string): this | undefined {
    return iid === IReadonlyRegion.iid ? this : undefined;
  }

  // Type

  get prototype(): PrototypeRegion {
    return getRegionPrototype(this.typeId);
  }
  /** By its name. Kept, since a table asks thousands of regions for it again and again. */
  @computed get type(): string {
    const { prototype } = this;
    return prototype.isSpecificType() ? prototype.type : kNoType;
  }
  get displayColor(): RGB {
    return this.prototype.displayColor;
  }
  /** Regions are searched for by their type as by a tag. */
  @computedStruct get tagsIncludingType(): readonly Tag[] {
    return [...this.tags, { name: this.type, type: 'REGION' }];
  }

  // Time

  @computed get leftSecondsFromStartOfBlock(): number {
    return this.secondsOf(this.leftTickPos);
  }
  @computed get rightSecondsFromStartOfBlock(): number {
    return this.secondsOf(this.rightTickPos);
  }
  @computed get leftSecondsFromStartOfBlockStr(): string {
    return tickTimeAsSecondsToString(this.leftSecondsFromStartOfBlock);
  }
  @computed get rightSecondsFromStartOfBlockStr(): string {
    return tickTimeAsSecondsToString(this.rightSecondsFromStartOfBlock);
  }
  /** Of the data in it: what passed between blocks does not count. */
  @computed get lengthSecs(): number {
    const { leftTickPos: left, rightTickPos: right, dataset } = this;
    let seconds = this.rightSecondsFromStartOfBlock - this.leftSecondsFromStartOfBlock;
    for (let blockIndex = left.blockIndex; blockIndex < right.blockIndex; blockIndex++) {
      const end = this.secondsOf({ blockIndex, offsetInBlock: dataset.blockLengths[blockIndex] ?? 0 });
      seconds += end - this.secondsOf({ blockIndex: blockIndex + 1, offsetInBlock: 0 });
    }
    return seconds;
  }
  private secondsOf({ blockIndex, offsetInBlock }: TickPositionRecord): number {
    return this.convertPositionToSeconds(blockIndex, offsetInBlock, SysTimeMode.kFromStartOfBlock);
  }

  convertPositionToSeconds(blockIndex: number, tickIndex: number, timeMode: SysTimeMode): number {
    return this.dataset.datasetSys.QelPositionToSeconds(blockIndex, tickIndex, timeMode);
  }
  /** May lie outside the block. */
  convertBlockSecondsToPosition(blockIndex: number, seconds: number): TickPosition {
    const { kNoLimiting } = BlockSecondsToQelPositionSysFlags;
    return TickPosition.from(this.dataset.datasetSys.BlockSecondsToQelPositionSys(kNoLimiting, blockIndex, seconds));
  }

  // Signals

  @computedStruct get blocksInRange(): readonly number[] {
    const { first, last } = this.blocks;
    return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index);
  }
  /** The first one's unit is the region's. */
  get blocks(): { first: number; last: number } {
    return this.dataset.blocksBetween(this.leftTickPos, this.rightTickPos);
  }
  @computed({ equals: holdSameObjects }) get signalsWithData(): readonly Signal[] {
    const { first, last } = this.blocks;
    return this.signalSet.signals.filter(signal => signal.hasDataInRange(first, last));
  }
  /** By the engine's ids of the signals. */
  @computed({ equals: unitsAreEqual }) get units(): UnitsOfSignals {
    const units = new Map<string, Unit>();
    for (const signal of this.signalSet.signals) {
      const unit = signal.id.zorbelId && this.unitOf(signal);
      if (unit) units.set(signal.id.zorbelId ?? '', unit);
    }
    return units;
  }
  getUnitsForSignal(signalName: string, subjectName: string): Unit | undefined {
    const signal = this.getSignalForSubject(signalName, subjectName);
    return signal && this.unitOf(signal);
  }
  private unitOf(signal: Signal): Unit | undefined {
    const { first, last } = this.blocks;
    if (signal.hasMultipleUnitsInRange(first, last)) return kMultipleUnitsUnit;
    return signal.getUnitsForRange(first, last)[0];
  }

  getSignalForSubject(signalName: string, subjectName: string): Signal | undefined {
    return this.signalSet.getSignalForSubject(signalName, subjectName);
  }
  containsSignal(signalId: SignalId): boolean {
    return this.signalSet.has(signalId);
  }
  hasMatching(signalName: string): boolean {
    return this.signalSet.hasMatching(signalName);
  }

  /** Around which the region was made, for as long as it is there. */
  protected get annotation(): Annotation | undefined {
    return this.annotationId === undefined ? undefined : getAnnotations(this.dataset)?.items.get(this.annotationId);
  }
  get metadata(): Metadata | undefined {
    return this.annotation?.metadata as Metadata | undefined;
  }
}
