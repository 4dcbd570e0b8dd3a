import type { Context } from 'libs/serialiser/context';
import { kProductUpgradeNeeded, VarnError } from 'libs/varn-errors/varn-error';
import type { Persistable } from './persistable';

/** Makes a default instance of a class, ready to be filled with the layout of one stored version. */
export type PersistableMaker = () => Persistable;

/** Which class reads a record, by its type id and version. */
export class ObjectFactory {
  /** By type id, then by version; versions may be missing. */
  readonly clazzes = new Map<string, PersistableMaker[]>();

  /** A copy whose registrations can be changed without touching the original. */
  static fromExisting(existing: ObjectFactory): ObjectFactory {
    const copy = new ObjectFactory();
    for (const [typeId, makers] of existing.clazzes) copy.clazzes.set(typeId, [...makers]);
    return copy;
  }

  addClazz(typeId: string, version: number, make: PersistableMaker): void {
    const makers = this.clazzes.get(typeId) ?? [];
    if (makers[version]) {
      throw new Error(`ObjectFactory: Persistable class name ${typeId} is not unique. Change it to a unique name.`);
    }
    makers[version] = make;
    this.clazzes.set(typeId, makers);
  }

  /** Absent for an unknown type id. Version -1 asks for the newest; any other must be registered. */
  getClazz(typeId: string, version: number): PersistableMaker | undefined {
    const makers = this.clazzes.get(typeId);
    if (!makers) return undefined;
    const make = version === -1 ? makers.at(-1) : makers[version];
    if (make) return make;
    const cause = `"${typeId}" is stored at version ${version}; this program reads ${Object.keys(makers).join(', ')}`;
    throw new VarnError(kProductUpgradeNeeded, { cause });
  }

  clear(): void {
    this.clazzes.clear();
  }
}

/** The window's factory: filled while classes are declared, before any record is read. */
export let theObjectFactory = new ObjectFactory();

/** Makes another factory the shared one; the returned function restores the one before. */
export function overrideObjectFactory(factory: ObjectFactory): () => void {
  const before = theObjectFactory;
  theObjectFactory = factory;
  return () => {
    theObjectFactory = before;
  };
}

/**
 * The object that a record is read into: the one already standing at its place in the object table (supplied from
 * outside, or made for a reference that was read first), else a new one.
 */
export function objectFactory({ json, args }: Pick<Context, 'json' | 'args'>): Persistable {
  const { _typeId_: typeId, objIdx, version } = json;
  if (!typeId) {
    throw new Error(
      "Deserializing object failed because it's schema includes a serialized objectOrRef() member but the serialized " +
        'object is missing necessary type information.',
    );
  }
  const existing = args?.getObject(objIdx as number | undefined) as Persistable | undefined;
  if (existing) {
    if (existing._typeId_ === typeId || existing.legacyTypeIds?.includes(typeId as string)) return existing;
    throw new Error(
      'Deserializing object failed because getObject(id) returned an existing instance of the wrong type, got: ' +
        `${existing._typeId_}, expected: ${typeId}`,
    );
  }
  const usedVersion = typeof version === 'number' ? version : -1;
  const make = theObjectFactory.getClazz(typeId as string, usedVersion) ?? args?.makeUndeclared;
  if (!make) throw new Error(`Unable to find clazz for typeId: ${typeId}, version: ${usedVersion}`);
  return make();
}
