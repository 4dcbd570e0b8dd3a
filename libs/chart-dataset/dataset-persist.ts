/** The stored forms of a dataset: whole, and with its settings alone. The records of its parts are read by these. */
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { z } from 'zod';
import { DatasetMetadata } from './dataset-metadata';
import {
  type DatasetAnnotations,
  type DatasetRegions,
  type DeltaStart,
  getAnnotationMaker,
  makeCalculations,
  makeDeltaStart,
  makeRegions,
  readAnnotations,
  readCalculations,
  readDeltaStart,
  readRegions,
  type SignalCalculations,
} from './dataset-parts';
import { DatasetSubjects, DatasetSubjectsSchema } from './dataset-subjects';
import { DatasetSysHolder } from './dataset-sys-holder';
import { Signals } from './signals';
import { SignalsSchema, SignalsSettingsSchema } from './signals-persist';

/** Stored numbers: never change one. Records of the first two are upgraded as old projects are read. */
export enum DatasetVersions {
  First = 1,
  MoveSubjectTags = 2,
  AddCreatedDate = 3,
  UseReadWrite = 4,
  /**
   * Shares its number with the member above. A further version needs its own member, a new value
   * here, a branch in the schemas below and a change in what commonWrite stamps.
   */
  Latest = 4,
}

/**
 * The parts typed as unknown pass the schema unchecked; their contents are left to the readers
 * that commonRead and readState call.
 */
const common = {
  metadata: z.unknown(),
  subjects: DatasetSubjectsSchema,
  signalCalculations: z.unknown().optional(),
  /** Missing in some files with settings. */
  sysHolder: z.unknown().optional(),
};
const settings = { ...common, signals: SignalsSettingsSchema };
const whole = {
  ...common,
  signals: SignalsSchema,
  regions: z.unknown().optional(),
  annotations: z.unknown().optional(),
  deltaStart: z.unknown().optional(),
};
/**
 * Version 3 nests the fields, as in { version: 3, state: { metadata, subjects } }, while version 4
 * has them beside the number, as in { version: 4, metadata, subjects }. Versions 1 and 2 match
 * neither branch and fail to parse, so they must be upgraded first.
 */
const inBothVersions = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.discriminatedUnion('version', [
    z.object({ state: z.object(shape), version: z.literal(DatasetVersions.AddCreatedDate) }),
    z.object({ ...shape, version: z.literal(DatasetVersions.UseReadWrite) }),
  ]);

export const DatasetSchema = inBothVersions(whole);
export const DatasetSettingsSchema = inBothVersions(settings);
export type StoredDataset = z.infer<typeof DatasetSchema>;
export type StoredDatasetSettings = z.infer<typeof DatasetSettingsSchema>;

/** All that a dataset stores. */
export class DatasetPersistState {
  /**
   * The readonly parts stay for the life of the state; the public ones can be replaced as a whole,
   * so don't hold on to them elsewhere.
   */
  constructor(
    readonly metadata: DatasetMetadata,
    readonly subjects: DatasetSubjects,
    public signals: Signals,
    readonly signalCalculations: SignalCalculations,
    public regions: DatasetRegions,
    /** Absent in a dataset that was read for its settings alone. */
    public annotations: DatasetAnnotations | undefined,
    public deltaStart: DeltaStart,
    public sysHolder: DatasetSysHolder,
  ) {}
}

/**
 * The default is evaluated at each call, so two new states don't share a holder. Annotations stay
 * undefined while no maker for them is registered.
 */
export const newState = (sysHolder = new DatasetSysHolder()): DatasetPersistState =>
  new DatasetPersistState(
    new DatasetMetadata(),
    new DatasetSubjects(),
    new Signals(),
    makeCalculations(),
    makeRegions(),
    getAnnotationMaker()?.create(),
    makeDeltaStart(),
    sysHolder,
  );

export function readState(record: StoredDataset, deserialize: Deserialize): DatasetPersistState {
  // Only the nested form has this key, so everything below handles both versions alike.
  const stored = 'state' in record ? record.state : record;
  const { metadata, subjects, signalCalculations, sysHolder } = commonRead(record, deserialize);
  return new DatasetPersistState(
    metadata,
    subjects,
    Signals.read(stored.signals),
    signalCalculations,
    readRegions(stored.regions, deserialize),
    readAnnotations(stored.annotations, deserialize),
    readDeltaStart(stored.deltaStart),
    sysHolder,
  );
}

/**
 * Regions and delta start are made anew even if the record came from a whole dataset. Annotations
 * are undefined rather than an empty collection, which is what readState gives for a missing
 * record once a maker is registered.
 */
export function readSettingsState(record: StoredDatasetSettings, deserialize: Deserialize): DatasetPersistState {
  const stored = 'state' in record ? record.state : record;
  const { metadata, subjects, signalCalculations, sysHolder } = commonRead(record, deserialize);
  return new DatasetPersistState(
    metadata,
    subjects,
    Signals.readSettings(stored.signals),
    signalCalculations,
    makeRegions(),
    undefined,
    makeDeltaStart(),
    sysHolder,
  );
}

export function commonRead(record: StoredDatasetSettings, deserialize: Deserialize) {
  const { metadata, subjects, signalCalculations, sysHolder } = 'state' in record ? record.state : record;
  // A missing holder, null and {} all lead to a new one; only an object with at least one key is
  // deserialized.
  const hasHolder = typeof sysHolder === 'object' && sysHolder !== null && Object.keys(sysHolder).length > 0;
  return {
    metadata: deserialize<DatasetMetadata>(metadata),
    subjects: DatasetSubjects.read(subjects),
    signalCalculations: readCalculations(signalCalculations, deserialize),
    sysHolder: hasHolder ? deserialize<DatasetSysHolder>(sysHolder) : new DatasetSysHolder(),
  };
}

/**
 * Stamps version 4 and writes flat, so a dataset read from the nested version 3 is stored in the
 * new form at its next save.
 */
export function commonWrite(state: DatasetPersistState, serialize: Serialize) {
  return {
    metadata: serialize(state.metadata),
    subjects: state.subjects.write(),
    signalCalculations: state.signalCalculations.write(serialize),
    sysHolder: serialize(state.sysHolder),
    version: DatasetVersions.UseReadWrite as const,
  };
}

export function writeState(state: DatasetPersistState, serialize: Serialize): StoredDataset {
  return {
    ...commonWrite(state, serialize),
    signals: state.signals.write(),
    regions: state.regions.write(serialize),
    annotations: serialize(state.annotations),
    deltaStart: state.deltaStart.write(),
  };
}

export function writeSettingsState(state: DatasetPersistState, serialize: Serialize): StoredDatasetSettings {
  const { subjects, signals } = state;
  // The spread must come first: it brings the full subjects, which the settings form then
  // replaces.
  return { ...commonWrite(state, serialize), subjects: subjects.writeSettings(), signals: signals.writeSettings() };
}
