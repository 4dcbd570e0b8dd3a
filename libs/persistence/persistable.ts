import { createModelSchema, type JsonObject, type ModelSchema } from 'libs/serialiser/model-schema';
import { SerializationStatus } from 'libs/serialiser/serialization-status';
import { objectFactory } from './object-factory';
import type { PersistenceContext } from './persistence-context';

export { SerializationStatus };

interface Declaration {
  typeId: string;
  version: number;
}

const kDeclaration = Symbol('persistable class');

/**
 * Base of every model object that is stored as part of an object graph. `persistableClass` gives a class its type id and
 * current version, which every new instance carries; one that was read carries what was stored until it is upgraded.
 * Classes must not declare `_typeId_` or `version` again: that would reset them.
 */
export class Persistable {
  declare _typeId_: string;
  version = 1;
  _serializationStatus_: number = SerializationStatus.kNullState;

  /** Only on instances made for reading a stored version; see `persistableClass`. */
  declare upgrade?: (instance: Persistable) => Persistable;
  declare legacyTypeIds?: readonly (string | undefined)[];
  declare serializeInfo?: ModelSchema;

  /** Called before the object's members are read. */
  onBeforeDeserialize?(record: JsonObject): void;
  /** Called before the object's members are written, once for each of its classes that has stored members. */
  onBeforeSerialize?(): void;
  /** Awaited before a save, to fetch state from elsewhere. */
  onBeforeSerializeAsync?(): Promise<void>;
  /** Called when the whole graph was read and upgraded; without a context for objects stored through `object`. */
  onDeserializeComplete?(context?: PersistenceContext): void;
  /** Answers "ignore" when the object can do without the objects that the file lacks. */
  onUnresolvedExternalReferencesFound?(): unknown;

  constructor() {
    const declaration = (new.target as { [kDeclaration]?: Declaration })[kDeclaration];
    if (!declaration) return;
    this._typeId_ = declaration.typeId;
    this.version = declaration.version;
  }

  /** The file that holds the object, for a class stored in files of its own. */
  get persistenceFileId(): string | undefined {
    return undefined;
  }

  hasBeenSerialized(): boolean {
    return this.isStatusTrue(SerializationStatus.kHasBeenSerialized);
  }

  isStatusTrue(flag: number): boolean {
    return (this._serializationStatus_ & flag) !== 0;
  }
}

/** Base of the document's view models. */
export class ViewBase extends Persistable {}

export function declarePersistable(clazz: new () => Persistable, declaration: Declaration): void {
  Object.defineProperty(clazz, kDeclaration, { value: declaration });
}

export function isPersistable(thing: unknown): boolean {
  return (thing as { version?: unknown } | null | undefined)?.version !== undefined;
}

createModelSchema(Persistable, { _typeId_: true, version: true }, objectFactory, true).isPersistableBase = true;
