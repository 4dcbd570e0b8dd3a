/**
 * What a recording has besides its signals and their samples. The libraries of these parts stand above this one and refer to
 * the dataset, so each gives the way to make its part here as it loads. A dataset works without them, and writes what it read
 * of a part that nobody knows as it was; only annotations, which the engine keeps, are left out then.
 */
import type { AnnotationRecord } from 'engine/protocol/types';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { Dataset } from './dataset';
import type { DatasetRegion } from './dataset-types';
import type { DeletedRange } from './deleted-range';
import type { SignalId } from './signal-id';
import type { CalculatedNames } from './signal-names';
import type { Tag } from './tags';
import type { TickPositionRecord } from './types';

/** Makes signals of other signals. */
export interface SignalCalculation {
  readonly id: string;
  /** Its signals have no data, such as while the plug-in of a function is missing. */
  readonly hasFailed: boolean;
  queryRequestedSignalName(signalId: SignalId, declaration: 'explicit' | 'inherited'): string | undefined;
  renameOutputSignal(signalId: SignalId, requestedName: string): void;
  checkAndUpdate(): void;
}

export type CloneCalculations =
  { type: 'clone all' } | { type: 'clone subset'; include(calculation: SignalCalculation): boolean };

export interface SignalCalculations {
  readonly names: CalculatedNames;
  restoreNames(names: CalculatedNames): Promise<void>;
  write(serialize: Serialize): unknown;
  onCreate(dataset: Dataset): void;
  setDependencies(dataset: Dataset): void;
  onZorbelLoadComplete(): Promise<void>;
  completeEffects(): Promise<void>;
  clone(dataset: Dataset, options: CloneCalculations): void;
  dispose(): void;
}

export interface Region extends DatasetRegion {
  readonly tagsIncludingType: readonly Tag[];
  hasMatching(signalName: string): boolean;
}

/** Regions that are made anew whenever they are asked for, but for these: the ids of each maker, which tell their places. */
export type LeftOutRegions = Readonly<Record<string, readonly string[]>>;

export interface DatasetRegions {
  readonly allRegions: readonly Region[];
  write(serialize: Serialize): unknown;
  setDependencies(dataset: Dataset): void;
  cloneTo(dataset: Dataset): void;
  signalsChanged(): void;
  /** They move with their data. Plain data, for the undo. */
  readonly leftOut: LeftOutRegions;
  restoreLeftOut(leftOut: LeftOutRegions): void;
  /** Answers the regions changed as they were, for the undo. */
  adjustForDeletedData(deleted: DeletedRange, blockLengthsBefore: readonly number[]): readonly object[];
  refreshAndRestoreRegions(regions: readonly object[]): void;
  dispose(): void;
}

export interface Annotation {
  readonly sys: AnnotationRecord;
  init(dataset: Dataset): void;
  initSys(record: AnnotationRecord): void;
  /** Gives the engine what was changed. */
  pushSys(): void;
}

export interface DatasetAnnotations {
  readonly allTags: readonly Tag[];
  init(dataset: Dataset): void;
  add(annotation: Annotation, pushToZorbel?: boolean): Annotation;
  updateExistingCachedAnnotations(): void;
  renameSubject(from: string, to: string, ids?: readonly string[]): string[];
}

export interface DeltaStart {
  readonly position?: TickPositionRecord;
  write(): unknown;
  setDependencies(dataset: Dataset): void;
  adjustForDeletedData(deleted: DeletedRange, blockLengthsBefore: readonly number[]): void;
  /** As its record has it. */
  restore(record: unknown): void;
  dispose(): void;
}

export interface DatasetPartMakers {
  signalCalculations: {
    create(): SignalCalculations;
    read(record: unknown, deserialize: Deserialize): SignalCalculations;
  };
  regions: {
    create(): DatasetRegions;
    read(record: unknown, deserialize: Deserialize): DatasetRegions;
  };
  /** The collection is stored by the object-graph serialiser. */
  annotations: {
    create(): DatasetAnnotations;
    makeAnnotation(options: { annotationId: string; dataset: Dataset; pushToZorbel: boolean }): Annotation;
  };
  deltaStart: {
    create(): DeltaStart;
    read(record: unknown): DeltaStart;
  };
}

const makers: Partial<DatasetPartMakers> = {};

/** The returned function restores what was there before. */
export function setDatasetParts(parts: Partial<DatasetPartMakers>): () => void {
  const before = { ...makers };
  Object.assign(makers, parts);
  return () => {
    for (const name of Object.keys(parts) as (keyof DatasetPartMakers)[]) delete makers[name];
    Object.assign(makers, before);
  };
}

export const getAnnotationMaker = () => makers.annotations;

export const makeCalculations = (): SignalCalculations => makers.signalCalculations?.create() ?? new UnknownPart();
export const makeRegions = (): DatasetRegions => makers.regions?.create() ?? new UnknownPart();
export const makeDeltaStart = (): DeltaStart => makers.deltaStart?.create() ?? new UnknownPart();

/** Older records lack one part or another. */
export const readCalculations = (record: unknown, deserialize: Deserialize): SignalCalculations =>
  record === undefined
    ? makeCalculations()
    : (makers.signalCalculations?.read(record, deserialize) ?? new UnknownPart(record));
/** A recording from before its annotations were known has none in its record; the engine has them all the same. */
export const readAnnotations = (record: unknown, deserialize: Deserialize): DatasetAnnotations | undefined =>
  makers.annotations && (record === undefined ? makers.annotations.create() : deserialize<DatasetAnnotations>(record));
export const readRegions = (record: unknown, deserialize: Deserialize): DatasetRegions =>
  record === undefined ? makeRegions() : (makers.regions?.read(record, deserialize) ?? new UnknownPart(record));
export const readDeltaStart = (record: unknown): DeltaStart =>
  record === undefined ? makeDeltaStart() : (makers.deltaStart?.read(record) ?? new UnknownPart(record));

/** Stands for a part whose library is not there. */
class UnknownPart implements SignalCalculations, DatasetRegions, DeltaStart {
  readonly allRegions = [];
  readonly leftOut = {};
  constructor(private readonly record?: unknown) {}

  write(): unknown {
    return this.record;
  }
  onCreate(): void {}
  setDependencies(): void {}
  async onZorbelLoadComplete(): Promise<void> {}
  readonly names = {};
  async restoreNames(): Promise<void> {}
  async completeEffects(): Promise<void> {}
  clone(): void {}
  cloneTo(): void {}
  signalsChanged(): void {}
  adjustForDeletedData(): readonly object[] {
    return [];
  }
  refreshAndRestoreRegions(): void {}
  restoreLeftOut(): void {}
  restore(): void {}
  dispose(): void {}
}
