/** The data of one recording. Converted to version 3, which the current reader takes. */

import { getPath } from 'libs/file-utility/path';
import { theObjectFactory } from 'libs/persistence/object-factory';
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { list, object } from 'libs/serialiser/prop-types';
import { serializable } from 'libs/serialiser/serializable';
import { log } from 'libs/varn-log/index';
import { DateTime } from 'luxon';
import { getHost } from 'shell/host/current-host';
import { getDocumentFolder } from '../current-models';
import { wholeObject } from '../stored-forms';
import type { LegacySerialiserSubjectDescriptor } from './legacy-subject-descriptor';

/** As far as old documents use the current classes that stand above this library. */
interface DatasetMetadata {
  tags: object[];
  createdDate: DateTime;
}
/**
 * Lists just the members that this library uses. sys may be undefined, so the code below reaches
 * it through datasetSys, which throws in that case.
 */
interface DatasetSysHolder {
  id: string;
  sys: { release(): void; getIdInProject(): string } | undefined;
  onZorbelLoadComplete(project: unknown, rootStorage: unknown): void;
}

@persistableClass('DatasetSubjectsState')
export class LegacySerialiserDatasetSubjectsState extends Persistable {
  @varnSerializable(objectNoRefs()) accessor allChannelsSubject: LegacySerialiserSubjectDescriptor | undefined;
  /** Signals have subjects of their own. */
  @varnSerializable() accessor multiSubject = false;
}

@persistableClass('DatasetSubjects')
export class LegacySerialiserDatasetSubjects extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserDatasetSubjectsState();

  get allChannelsSubject(): LegacySerialiserSubjectDescriptor | undefined {
    return this.state.allChannelsSubject;
  }
  get multiSubject(): boolean {
    return this.state.multiSubject;
  }
}

/** As the current reader takes it, which needs the signals of every recording. */
class NoSignals extends Persistable {
  @varnSerializable(list()) accessor items: object[] = [];

  /**
   * This class has no persistableClass decorator, so the type name and version are set by hand on
   * each instance. They mark it as version 2 of 'Signals', with items as an empty list.
   */
  constructor() {
    super();
    this._typeId_ = 'Signals';
    this.version = 2;
  }
}

export const DatasetPersistStateVersions = { First: 1, RemoveObjectOrRef: 2 } as const;

/**
 * The layout of version 1, in which the first four fields and sysHolder could be stored as an
 * object or as a reference to one. The fields are unknown because nothing here looks inside them.
 * Their names are the same as in the version 2 class below, and a field renamed in one has to be
 * renamed in the other.
 */
export class LegacySerialiserDatasetPersistStateV1 extends Persistable {
  @varnSerializable(objectOrRef()) accessor metadata: unknown;
  @varnSerializable(objectOrRef()) accessor subjects: unknown;
  @varnSerializable(objectOrRef()) accessor signals: unknown;
  @varnSerializable(objectOrRef()) accessor signalCalculations: unknown;
  @varnSerializable(objectNoRefs(), { dataType: 'data' }) accessor regions: unknown;
  @varnSerializable(objectNoRefs(), { dataType: 'data' }) accessor annotations: unknown;
  @varnSerializable(objectNoRefs(), { dataType: 'data' }) accessor deltaStart: unknown;
  @serializable(objectOrRef()) accessor sysHolder: unknown;
}

/**
 * The two versions differ in how the fields are read, not in what they mean. That is why version 1
 * names its own schema while the upgrade to version 2 has nothing to change.
 */
@persistableClass(
  'DatasetPersistState',
  [],
  [
    { version: DatasetPersistStateVersions.First, schema: LegacySerialiserDatasetPersistStateV1 },
    { version: DatasetPersistStateVersions.RemoveObjectOrRef, upgrade: () => {} },
  ],
)
export class LegacySerialiserDatasetPersistState extends Persistable {
  @varnSerializable(wholeObject()) accessor metadata: DatasetMetadata | undefined;
  @varnSerializable(object(LegacySerialiserDatasetSubjects)) accessor subjects = new LegacySerialiserDatasetSubjects();
  /**
   * The type leaves out undefined: a state built afresh already holds an empty NoSignals, so code
   * that replaces the value must supply another object.
   */
  @varnSerializable(wholeObject()) accessor signals: object = new NoSignals();
  @varnSerializable(wholeObject()) accessor signalCalculations: object | undefined;
  @varnSerializable(wholeObject(), { dataType: 'data' }) accessor regions: object | undefined;
  @varnSerializable(wholeObject(), { dataType: 'data' }) accessor annotations: object | undefined;
  @varnSerializable(wholeObject(), { dataType: 'data' }) accessor deltaStart: object | undefined;
  @serializable(wholeObject()) accessor sysHolder: DatasetSysHolder | undefined;
}

export const DatasetVersions = { First: 1, MoveSubjectTags: 2, AddCreatedDate: 3, Latest: 3 } as const;

/**
 * The upgrades stand in version order: 2 fills the metadata's tags and 3 its creation date. Both
 * are function declarations further down, which are hoisted, so they can be named here before the
 * class that they take is defined.
 */
export const persistableDataset = () =>
  persistableClass(
    'Dataset',
    [],
    [
      { version: DatasetVersions.First },
      { version: DatasetVersions.MoveSubjectTags, upgrade: moveSubjectTags },
      { version: DatasetVersions.AddCreatedDate, upgrade: addCreatedDate },
    ],
  );

@persistableDataset()
export class LegacySerialiserDataset extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserDatasetPersistState();

  /** The recording's id in the project. */
  get id(): string {
    // A missing holder and an empty id both give the text 'undefined id'. A caller therefore gets
    // a non-empty string and cannot test for undefined.
    return this.sysHolder?.id || 'undefined id';
  }
  set id(id: string) {
    // An existing holder is kept, together with its sys, and just gets the new id. A holder is
    // made only when the state has none.
    if (this.sysHolder) this.sysHolder.id = id;
    else this.sysHolder = makeHolder(id);
  }

  get subjects(): LegacySerialiserDatasetSubjects {
    return this.state.subjects;
  }
  get metadata(): DatasetMetadata | undefined {
    return this.state.metadata;
  }
  get sysHolder(): DatasetSysHolder | undefined {
    return this.state.sysHolder;
  }
  set sysHolder(holder: DatasetSysHolder | undefined) {
    this.state.sysHolder = holder;
  }

  /**
   * For callers that cannot go on without the sys. It throws both when there is no holder and when
   * the holder has no sys.
   */
  get datasetSys(): NonNullable<DatasetSysHolder['sys']> {
    const sys = this.sysHolder?.sys;
    if (!sys) throw new Error('Attempt to use disposed DatasetSys!');
    return sys;
  }

  obtainAndSetRecordingId(project: unknown, rootStorage: unknown): void {
    // The holder is told that loading is complete before it is asked for the id in the project, so
    // keep this order. Without a holder this call is skipped, and the next line throws from
    // datasetSys. The id that comes back replaces the one in the holder.
    this.sysHolder?.onZorbelLoadComplete(project, rootStorage);
    this.id = this.datasetSys.getIdInProject();
  }

  disposeDatasetSys(): void {
    // Goes through datasetSys, so it throws instead of passing silently when there is no sys to
    // release.
    this.datasetSys.release();
  }
}

function moveSubjectTags(dataset: LegacySerialiserDataset): void {
  // The tags once belonged to the subject for all channels. If that subject or its list is
  // missing, the metadata gets an empty list, so tags is an array after this step. A dataset
  // without metadata is left as it is.
  if (dataset.metadata) dataset.metadata.tags = dataset.subjects.allChannelsSubject?.tags ?? [];
}

function addCreatedDate(dataset: LegacySerialiserDataset): void {
  // Needs the sysHolder in place, because the id comes from there and serves as the file name to
  // look up. With no metadata the file system is not touched.
  if (dataset.metadata) dataset.metadata.createdDate = findCreatedDate(dataset.id);
}

/** When the recording's file was made; now, when that cannot be found out. */
function findCreatedDate(id: string): DateTime {
  const folder = getDocumentFolder();
  if (!folder) {
    console.warn('The project path is undefined.');
    log('The project path is undefined.');
    return DateTime.now();
  }
  try {
    // The id is taken as a path relative to the document folder: folder 'docs' and id 'a.rec' give
    // 'docs/a.rec', with the separator of the path module in use.
    const file = getPath().join(folder, id);
    const status = getHost().status(file);
    // Thrown to reach the catch below, so a missing file is logged and gives the current time like
    // any other failure. The upgrade itself goes on.
    if (!status) throw new Error(`${file} does not exist`);
    // The creation time is read as milliseconds since the epoch: 1500 means one and a half seconds
    // after it.
    return DateTime.fromMillis(status.created);
  } catch (error) {
    // Prefers the stack. A thrown value that is not an Error, or an Error without a stack, is
    // turned into text instead.
    const text = (error instanceof Error && error.stack) || String(error);
    console.warn(text);
    log(`Caught exception: ${text}`);
    return DateTime.now();
  }
}

/** The holder's class stands above this library. */
function makeHolder(id: string): DatasetSysHolder {
  // The class is looked up by name at run time, so this library needs no import of it. The module
  // that declares it must have been loaded before an id is set on a dataset without a holder;
  // otherwise this throws.
  const make = theObjectFactory.getClazz('DatasetSysHolder', -1);
  if (!make) throw new Error('No module has declared "DatasetSysHolder"');
  return Object.assign(make() as unknown as DatasetSysHolder, { id });
}
