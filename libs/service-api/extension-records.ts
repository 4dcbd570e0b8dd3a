/**
 * The stored form of a model's extensions: a record with one member for each. A record that this program cannot read stays
 * among the extensions as it is and is written back as it was, since a later version or another set of services wrote it.
 */
import { createDeserialize, type Deserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { getPluginReadWrite, getRecordingPluginReadWrite, type PluginReadWrite } from 'libs/persistence/read-write';
import { objectNoRefs } from 'libs/persistence/references';
import type { Serialize } from 'libs/persistence/save';
import type { PropSchema } from 'libs/serialiser/model-schema';
import { isMapLike } from 'libs/serialiser/prop-types';
import { getErrorObject, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { z } from 'zod';

/** For the schemas of hosts that write themselves. */
export const ExtensionsSchema = z.object({ _persisted: z.record(z.string(), z.unknown()) });

export type StoredExtensions = z.infer<typeof ExtensionsSchema>['_persisted'];

/**
 * Marks by identity and leaves the record itself untouched, so it is written back without an added
 * member. A copy of a marked record is not marked.
 */
const unreadRecords = new WeakSet<object>();

/** Whether it stands among the extensions as it was stored. */
export const isUnreadExtension = (extension: unknown): extension is object =>
  typeof extension === 'object' && extension !== null && unreadRecords.has(extension);
/**
 * Unread values that are no objects are not listed, since a WeakSet cannot hold them.
 */
export const getUnreadExtensions = (extensions: ReadonlyMap<string, unknown>): object[] =>
  [...extensions.values()].filter(isUnreadExtension);

export const writeExtensions = (extensions: ReadonlyMap<string, unknown>, serialize: Serialize): StoredExtensions =>
  writeEach(extensions, getPluginReadWrite, serialize);

export const writeRecordingExtensions = (
  extensions: ReadonlyMap<string, unknown>,
  serialize: Serialize,
): StoredExtensions => writeEach(extensions, getRecordingPluginReadWrite, serialize);

export const readExtensions = (stored: StoredExtensions, deserialize: Deserialize): Map<string, unknown> =>
  readEach(stored, typeId => getPluginReadWrite(typeId)?.read, deserialize);

export const readRecordingExtensions = (
  recording: object,
  stored: StoredExtensions,
  deserialize: Deserialize,
): Map<string, unknown> =>
  readEach(
    stored,
    typeId => {
      const plugin = getRecordingPluginReadWrite(typeId);
      // Fits the plugin's reader, which takes the recording first, to the two-argument form that
      // `readEach` expects. Without a plugin the result is undefined and `readEach` falls back to
      // `deserialize`.
      return plugin && ((record, read) => plugin.read(recording, record, read));
    },
    deserialize,
  );

/** For hosts that the object-graph serialiser writes: each extension in full. */
export function extensionsMember(): PropSchema {
  const whole = objectNoRefs();
  return {
    serializer: (extensions, key, owner, context) => {
      // Arrays are written item by item, nested ones too: for [[a], b], `whole` is called once for
      // a and once for b.
      const write: Serialize = value =>
        Array.isArray(value) ? value.map(item => write(item)) : whole.serializer(value, key, owner, context);
      return writeExtensions(extensions as ReadonlyMap<string, unknown>, write);
    },
    deserializer: (json, done, { args }, current) => {
      if (typeof json !== 'object' || json === null) return done('The stored extensions are no record');
      const read = readExtensions(json as StoredExtensions, createDeserialize(args ?? new PersistenceContextImpl()));
      if (!isMapLike(current)) return done(undefined, read);
      // Filled in place, so references to the existing map stay valid; what it held before is
      // dropped. Reading is finished by now, so the map is not emptied before its new content is
      // ready.
      current.clear();
      for (const [id, extension] of read) current.set(id, extension);
      done(undefined, current);
    },
  };
}

type FindWriter = (typeId: string) => Pick<PluginReadWrite, 'write'> | undefined;
type FindReader = (typeId: string) => PluginReadWrite['read'] | undefined;

function writeEach(
  extensions: ReadonlyMap<string, unknown>,
  findWriter: FindWriter,
  serialize: Serialize,
): StoredExtensions {
  const write = (extension: unknown): unknown => {
    // A writer found for the type id takes precedence and gets `serialize` to use as it needs;
    // without one the extension is serialised whole.
    const writer = findWriter(typeIdOf(extension));
    return writer ? writer.write(extension, serialize) : serialize(extension);
  };
  const entries = [...extensions].flatMap(([id, extension]): [string, unknown][] => {
    // Unread records and plain values go back as they are, before a writer is looked for: a plugin
    // that failed to read a record must not be asked to write it.
    if (typeof extension !== 'object' || extension === null || unreadRecords.has(extension)) return [[id, extension]];
    // The wrapper tells a failure from a result of undefined: a failed write gives no object at
    // all, and its entry is left out while the others are saved.
    const written = handleError(() => ({ record: write(extension) }), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: `The '${id}' feature could not be saved`,
    });
    return written ? [[id, written.record]] : [];
  });
  return Object.fromEntries(entries);
}

function readEach(stored: StoredExtensions, findReader: FindReader, deserialize: Deserialize): Map<string, unknown> {
  const read = (id: string, record: unknown): unknown => {
    // Covers the lookup, the plugin's reader and `deserialize` alike, so one bad record does not
    // stop the rest from loading.
    try {
      const reader = findReader(typeIdOf(record));
      return reader ? reader(record, deserialize) : deserialize(record);
    } catch (error) {
      log(`The extension ${id} is kept as it was stored, since it could not be read: ${getErrorObject(error).message}`);
      // Only objects can be marked. A primitive needs no mark, as `writeEach` passes it through
      // because of its type.
      if (typeof record === 'object' && record !== null) unreadRecords.add(record);
      return record;
    }
  };
  return new Map(Object.entries(stored).map(([id, record]) => [id, read(id, record)]));
}

/**
 * Takes any value, null included, because the members of a stored record can have any shape.
 */
const typeIdOf = (object: unknown): string => (object as { _typeId_?: string } | null | undefined)?._typeId_ ?? '';
