/**
 * The state of one written or read object graph. It numbers the objects, so that each is written in full once and by
 * number everywhere else, and on reading puts every object back at its number, whatever the order of the records.
 *
 * Most callers make one for each document. An append-only stream keeps one for all its records: later ones refer to
 * objects that earlier ones hold.
 */
import type { Context } from 'libs/serialiser/context';
import { type DataType, getDefaultModelSchema, type JsonObject, type ModelSchema } from 'libs/serialiser/model-schema';
import { assert } from 'libs/utility/assert';
import type { PersistableMaker } from './object-factory';
import { ObjectRef } from './object-ref';

/** An object that was referred to but never written in full. */
export interface ExternalRecord {
  obj: {
    _typeId_: string;
    version: number;
    referencingObjectTypeId: string;
    referencingObjectIndex?: number;
  };
  idx: number;
}

export interface PersistenceContextOptions {
  /** Which members are written: "setting" and "data" keep only members of that type or of type "all". */
  filter?: DataType;
  manageFileReferences?: boolean;
  /** Objects from outside the record to be read, with the externals that were written for them. */
  externals?: readonly object[];
  externalRefs?: readonly ExternalRecord[];
}

interface Entry {
  /** As written: 0 or more when the object is held in full, -1 - place when it is only referred to. */
  index: number;
  referencingObject?: object;
}

/** What persistable objects have in common; objects in a table are looked at no closer. */
interface Stored {
  _typeId_: string;
  version: number;
  onBeforeDeserialize?(record: JsonObject): void;
  onUnresolvedExternalReferencesFound?(): unknown;
}

export interface ResolvedFile {
  persistenceFileId: string;
  obj: unknown;
}

export type PersistenceContext = PersistenceContextImpl;

export class PersistenceContextImpl {
  readonly filter: DataType;
  readonly manageFileReferences: boolean;
  /** Makes the objects for records whose class is not declared, which fail the read otherwise. */
  makeUndeclared: PersistableMaker | undefined;

  private readonly table: (object | undefined)[] = [];
  /** Places of the table in the order in which they were filled. */
  private readonly filledPlaces: number[] = [];
  private readonly entries = new Map<object, Entry>();
  /** The objects of `entries` that are only referred to, so that externals need no walk over the whole table. */
  private readonly referredTo = new Set<object>();

  private readonly filedObjects = new Map<object, Entry>();
  private readonly fileReferencesRead = new Map<string, ((object: unknown) => void)[]>();

  /** Reference index of a missing object, to the indices of those that refer to it. */
  private readonly unresolvedExternals = new Map<number, Set<number>>();
  private readonly ignoredExternals = new Set<number>();

  constructor(options: PersistenceContextOptions = {}) {
    this.filter = options.filter ?? 'all';
    this.manageFileReferences = options.manageFileReferences ?? false;
    if (options.externals && options.externalRefs) this.placeExternals(options.externals, options.externalRefs);
  }

  /** The schema to read an object with. Puts the root of a read into the table before its members are read. */
  getSchema(target: object, { isRoot, json }: Context): ModelSchema | undefined {
    if (isRoot && typeof json.objIdx === 'number') this.addObjectOnRead(target, json.objIdx);
    (target as Stored).onBeforeDeserialize?.(json);
    return getDefaultModelSchema(target) ?? undefined;
  }

  findObjectIdx(object: object): number | undefined {
    return this.entries.get(object)?.index;
  }

  /** Registers an object that is being written in full; one referred to earlier keeps its number. */
  addObject(object: object, referencingObject?: object): number {
    const index = this.findObjectIdx(object);
    if (index !== undefined) return index >= 0 ? index : this.replaceRefOnlyWithObject(object, index);
    return this.append(object, referencingObject, false);
  }

  getObjectArrayLength(): number {
    return this.table.length;
  }

  /** Registers an object that is only referred to, unless it is known; answers its place in the table. */
  addRefOnly(object: object, referencingObject?: object): number {
    const index = this.findObjectIdx(object);
    return index === undefined ? this.append(object, referencingObject, true) : ObjectRef.makeObjectIndex(index);
  }

  replaceRefOnlyWithObject(object: object, index: number): number {
    const place = ObjectRef.makeObjectIndex(index);
    if (ObjectRef.isReference(index)) this.enter(object, place, this.entries.get(object)?.referencingObject);
    else assert(this.table[place] === object, `Another object stands at ${place} in the object table`);
    return place;
  }

  addFileReference(object: object, referencingObject?: object): number {
    const known = this.filedObjects.get(object);
    if (known) return known.index;
    const index = this.filedObjects.size;
    this.filedObjects.set(object, { index, referencingObject });
    return index;
  }

  /** `replace` gets the object once the file that holds it was read. */
  addFileReferenceOnRead(persistenceFileId: string, replace: (object: unknown) => void): void {
    const waiting = this.fileReferencesRead.get(persistenceFileId);
    if (waiting) waiting.push(replace);
    else this.fileReferencesRead.set(persistenceFileId, [replace]);
  }

  /** Hands out the objects read from files; answers the ids that are still missing. */
  resolveFileReferences(files: readonly ResolvedFile[]): string[] {
    const missing = new Set(this.fileReferencesRead.keys());
    for (const { persistenceFileId, obj } of files) {
      for (const replace of this.fileReferencesRead.get(persistenceFileId) ?? []) replace(obj);
      missing.delete(persistenceFileId);
    }
    return [...missing];
  }

  getExternals(): ExternalRecord[] {
    const externals: ExternalRecord[] = [];
    for (const object of this.referredTo) {
      const { index, referencingObject } = this.entries.get(object) as Entry;
      if (this.ignoredExternals.has(index)) continue;
      const { _typeId_, version } = object as Stored;
      externals.push({
        obj: {
          _typeId_,
          version,
          referencingObjectTypeId: (referencingObject as Stored | undefined)?._typeId_ ?? 'unknown',
          referencingObjectIndex: referencingObject && this.findObjectIdx(referencingObject),
        },
        idx: ObjectRef.refIndexToObjIndex(index),
      });
    }
    return externals;
  }

  /** Tells developers of objects that this write refers to but that no one wrote. The write itself stands. */
  reportExternals(expected: readonly object[] = []): void {
    const unexpected = this.getExternals().filter(({ idx }) => !expected.includes(this.getObject(idx) as object));
    const count = unexpected.length;
    if (count === 0) return;
    const entries = unexpected.map(({ obj, idx }) => {
      const referencing = this.getObject(obj.referencingObjectIndex);
      return `external: { type: ${obj._typeId_}, index: ${idx}, } referenced by: {${referencing ? stringify(referencing) : 'unknown'} }`;
    });
    assert(
      false,
      `Error during serialize() - ${count} object${count === 1 ? '' : 's'} being persisted as refOnly() ` +
        `${count === 1 ? 'was' : 'were'} never fully witten out via objectOrRef(). ` +
        `${count === 1 ? 'This was' : 'These are'}: [\n${entries}]`,
    );
  }

  /** Supplies an object that the records to be read refer to but do not hold. */
  setExternal(index: number, object: object, referencingObject?: object): void {
    this.place(object, index);
    this.enter(object, index, referencingObject);
  }

  /** Remembers who refers to an object that was not read in full yet. */
  addExternalRefForTracking(refIndex: number, referencingObject: object): void {
    const referencingIndex = this.findObjectIdx(referencingObject);
    if (referencingIndex === undefined) return;
    const object = this.getObject(refIndex);
    const index = object && this.findObjectIdx(object);
    if (index !== undefined && index >= 0) return;
    const referencing = this.unresolvedExternals.get(refIndex) ?? new Set();
    this.unresolvedExternals.set(refIndex, referencing.add(referencingIndex));
  }

  /** Asks those who refer to missing objects whether they can do without. */
  onUnresolvedExternalReferencesFound(): void {
    for (const [refIndex, referencing] of this.unresolvedExternals) {
      for (const index of referencing) {
        const object = this.getObject(index) as Stored | undefined;
        if (object?.onUnresolvedExternalReferencesFound?.() === 'ignore') this.ignoredExternals.add(refIndex);
      }
    }
  }

  /** Puts an object that is being read at its number. An object that already stands there stays. */
  addObjectOnRead(object: object, index: number, isReference = false, referencingObject?: object): void {
    const place = ObjectRef.makeObjectIndex(index);
    const isFree = !this.table[place];
    if (!isFree && isReference) return;
    if (isFree) this.place(object, place);
    else this.unresolvedExternals.delete(ObjectRef.makeRefIndex(place));
    this.enter(object, isReference ? ObjectRef.makeRefIndex(place) : place, referencingObject);
  }

  getObject(index: number | undefined): object | undefined {
    return index === undefined ? undefined : this.table[ObjectRef.makeObjectIndex(index)];
  }

  /** In the order of the table, which has gaps where records referred to by number were not read. */
  getAllLoadedObjects(): (object | undefined)[] {
    return [...this.table];
  }

  /** How many objects were put into the table so far; see `getObjectsLoadedSince`. */
  getLoadMark(): number {
    return this.filledPlaces.length;
  }

  /**
   * The objects put into the table since a mark was taken, in its order. A stream is read record by record through one
   * context, so this must not look at the whole table.
   */
  getObjectsLoadedSince(mark: number): object[] {
    const places = [...new Set(this.filledPlaces.slice(mark))].sort((a, b) => a - b);
    return places.map(place => this.table[place] as object);
  }

  clear(): void {
    this.table.length = 0;
    this.filledPlaces.length = 0;
    this.entries.clear();
    this.referredTo.clear();
  }

  private append(object: object, referencingObject: object | undefined, isReference: boolean): number {
    const place = this.table.length;
    this.place(object, place);
    this.enter(object, isReference ? ObjectRef.makeRefIndex(place) : place, referencingObject);
    return place;
  }

  private place(object: object, place: number): void {
    this.table[place] = object;
    this.filledPlaces.push(place);
  }

  private enter(object: object, index: number, referencingObject: object | undefined): void {
    this.entries.set(object, { index, referencingObject });
    if (ObjectRef.isReference(index)) this.referredTo.add(object);
    else this.referredTo.delete(object);
  }

  private placeExternals(externals: readonly object[], externalRefs: readonly ExternalRecord[]): void {
    assert(
      externals.length === externalRefs.length,
      'The number of externals supplied does not match the number of external references',
    );
    const unmatched = [...externalRefs];
    for (const object of externals) {
      const match = unmatched.findIndex(({ obj }) => obj._typeId_ === (object as Stored)._typeId_);
      const [record] = match < 0 ? [] : unmatched.splice(match, 1);
      if (record) this.setExternal(record.idx, object);
    }
    assert(
      unmatched.length === 0,
      `There are ${unmatched.length} unresolved references: \n${JSON.stringify(unmatched)}`,
    );
  }
}

function stringify(object: object): string {
  return Object.entries(object)
    .map(
      ([name, value]) =>
        `${name}: ${typeof value === 'object' ? Object.prototype.toString.call(value) : String(value)}`,
    )
    .join(', ');
}
