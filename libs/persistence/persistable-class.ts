import { type AnyClass, getDefaultModelSchema } from 'libs/serialiser/model-schema';
import { type ObjectFactory, type PersistableMaker, theObjectFactory } from './object-factory';
import { declarePersistable, type Persistable } from './persistable';

/** One stored version of a class. */
export interface PersistableVersion {
  /** From 1 upwards, rising along the list. */
  version: number;
  /** A class whose stored members are the layout of this version; without it, the declared class itself. */
  schema?: AnyClass;
  /** Brings an instance read at an earlier version to this one, in place. Every version but the first has one. */
  upgrade?(instance: Persistable): void;
  /** The type id under which this version was stored, where it was another. */
  _typeId_?: string;
}

/**
 * Declares a class under the type id that its records carry for good. Records of every version listed can be read;
 * after the whole document was read, each instance is upgraded to the last one. Meant for the most derived class.
 */
export function persistableClass(
  uniqueIdOfPersistableType: string,
  legacyIds: readonly string[] = [],
  versions: readonly PersistableVersion[] = [],
  objectFactory: ObjectFactory = theObjectFactory,
): <Class extends new () => Persistable>(clazz: Class, context?: ClassDecoratorContext<Class>) => void {
  return clazz => {
    const typeId = uniqueIdOfPersistableType;
    const currentVersion = versions.at(-1)?.version ?? 1;
    const make = () => new clazz();
    if (versions.length === 0) objectFactory.addClazz(typeId, 1, make);
    for (const entry of versions) {
      const makeForReading = readingVariant(clazz, typeId, versions, entry);
      objectFactory.addClazz(typeId, entry.version, makeForReading);
      if (entry._typeId_) objectFactory.addClazz(entry._typeId_, entry.version, makeForReading);
    }
    for (const legacyId of legacyIds) objectFactory.addClazz(legacyId, currentVersion, make);
    declarePersistable(clazz, { typeId, version: currentVersion });
  };
}

/** Composes steps that convert a parsed record; each gets the answer of the one before and the same further arguments. */
export function makeUpgrade<Args extends unknown[]>(
  ...steps: ((record: never, ...args: Args) => unknown)[]
): (record: unknown, ...args: Args) => unknown {
  return (record, ...args) => steps.reduce((converted, step) => step(converted as never, ...args), record);
}

/** Makes instances with the layout of one stored version, which upgrade themselves from there. */
function readingVariant(
  clazz: new () => Persistable,
  typeId: string,
  versions: readonly PersistableVersion[],
  entry: PersistableVersion,
): PersistableMaker {
  const layoutOf = ({ schema }: PersistableVersion) => getDefaultModelSchema(schema ?? clazz) ?? undefined;
  const upgrade = (instance: Persistable) => {
    for (const later of versions.slice(1)) {
      if (instance.version >= later.version) continue;
      later.upgrade?.(instance);
      instance.version = later.version;
      instance.serializeInfo = layoutOf(later);
    }
    instance._typeId_ = typeId;
    return instance;
  };
  return () => {
    const instance = new clazz();
    // A record that names no version is read in the newest layout and must not be upgraded from version 1.
    instance.version = entry.version;
    instance.serializeInfo = layoutOf(entry);
    instance.legacyTypeIds = [entry._typeId_];
    instance.upgrade = upgrade;
    return instance;
  };
}
