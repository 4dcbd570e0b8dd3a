/** The forms in which a member can be stored, beyond plain values. Each call makes a schema for one member. */
import type { DateTime, DateTimeOptions, Duration, Interval } from 'luxon';
import { type Completion, parallel } from './completion';
import type { Context } from './context';
import { deserializeObjectWithSchema } from './deserialize';
import { invariant } from './invariant';
import {
  type AnyClass,
  getDefaultModelSchema,
  isAliasedPropSchema,
  isIdentifierPropSchema,
  isModelSchema,
  isPropSchema,
  type ModelSchema,
  type PropSchema,
} from './model-schema';
import { _defaultPrimitiveProp } from './primitive';
import { serializeWithSchema } from './serialize';

/** Stores a member under another key. */
export function alias(name: string, type: PropSchema | true = true): PropSchema {
  // An empty name is refused like a missing one, since it is falsy.
  invariant(name && typeof name === 'string', 'expected prop name as first argument');
  const inner = type === true ? _defaultPrimitiveProp : type;
  invariant(isPropSchema(inner), 'expected prop schema as second argument');
  // The result takes over the inner functions and the identifier flag but sets its own `jsonname`,
  // so the name of an inner alias would be lost without a word.
  invariant(!isAliasedPropSchema(inner), 'provided prop is already aliased');
  return {
    jsonname: name,
    serializer: inner.serializer,
    deserializer: inner.deserializer,
    identifier: isIdentifierPropSchema(inner),
  };
}

/** An array, or absent. Reads back in the stored order, however its elements complete. */
export function list(type: PropSchema = _defaultPrimitiveProp): PropSchema {
  // Elements have no key that could be renamed, so `alias('a', list())` is accepted and
  // `list(alias('a'))` throws.
  checkInnerType(type);
  return {
    serializer(value, key, _owner, context) {
      // Only undefined passes as absent. Null fails the next check, so a member that may be empty
      // has to hold undefined or an empty array.
      if (value === undefined) return undefined;
      invariant(isArrayLike(value), `expected array (like) object (key: ${key})`);
      return value.map((item, index) => type.serializer(item, index, value, context));
    },
    deserializer(json, done, context) {
      if (json === undefined) return done(undefined, undefined);
      if (!Array.isArray(json)) return done('[serialiser] expected JSON array');
      // The completion below puts the array that it passes to `done` in here, so a replacement
      // that comes later changes that same array in place, at the index of its record.
      let received: unknown[] = [];
      json.forEach((item, index) => {
        replaceOnceFileIsRead(item, context, object => {
          received[index] = object;
        });
      });
      readEach(type, json, context, (error, values = []) => {
        received = values;
        done(error, values);
      });
    },
  };
}

/** A map, or a plain record, with its keys as text. A member that holds a map keeps it: the map is refilled. */
export function map(type: PropSchema = _defaultPrimitiveProp): PropSchema {
  checkInnerType(type);
  return {
    // Keys become text: a map with the key 1 is written as `{"1": …}` and reads back with the key
    // "1". If a map holds both 1 and "1", the later entry wins. The inner serializer still gets
    // the key as it was.
    serializer(value, _key, _owner, context) {
      return Object.fromEntries(
        entriesOf(value).map(([key, item]) => [String(key), type.serializer(item, key as string, value, context)]),
      );
    },
    deserializer(json, done, context, currentValue) {
      if (typeof json !== 'object' || json === null) return done('[serialiser] expected JSON object');
      // Both calls go through the record in the same order, so one index finds a key and its
      // value.
      const keys = Object.keys(json);
      const items: unknown[] = Object.values(json);
      let received: unknown;
      items.forEach((item, index) => {
        replaceOnceFileIsRead(item, context, object => {
          const key = keys[index] as string;
          if (isMapLike(received)) received.set(key, object);
          else (received as Record<string, unknown>)[key] = object;
        });
      });
      // The member's map is touched only when all items have been read, so a failed read leaves it
      // with its former entries.
      readEach(type, items, context, (error, values = []) => {
        if (error) return done(error);
        received = fill(
          currentValue,
          values.map((value, index) => [keys[index], value]),
        );
        done(undefined, received);
      });
    },
  };
}

/** A map whose values carry their own key: only the values are stored. */
export function mapAsArray(type: PropSchema, keyPropertyName: string): PropSchema {
  invariant(isPropSchema(type), 'expected prop schema as first argument');
  invariant(keyPropertyName, 'expected key property name as second argument');
  return {
    // The map's own keys are dropped. A value filed under another key than its `keyPropertyName`
    // member comes back under that member's value.
    serializer(value, _key, _owner, context) {
      return entriesOf(value).map(([key, item]) => type.serializer(item, key as string, value, context));
    },
    deserializer(json, done, context, currentValue) {
      if (!Array.isArray(json)) return done('[serialiser] expected JSON array');
      readEach(type, json, context, (error, values = []) => {
        if (error) return done(error);
        // Read from the finished value, not from its record. A map gets the key in its own type,
        // such as the number 0 for a point whose x is 0, while a plain record gets "0". A null
        // value has the key undefined.
        const keyOf = (value: unknown) => (value as Record<string, unknown> | null | undefined)?.[keyPropertyName];
        done(
          undefined,
          fill(
            currentValue,
            values.map(value => [keyOf(value), value]),
          ),
        );
      });
    },
  };
}

/**
 * What the luxon classes DateTime, Interval and Duration have in common, so that the class itself
 * can be passed as the argument.
 */
interface IsoKind {
  fromISO(text: string, options?: DateTimeOptions): DateTime | Interval | Duration | null | undefined;
}

/** A date-time, interval or duration; a date-time keeps the offset that it was written with. */
export function isoDateTime(kind: IsoKind): PropSchema {
  return {
    serializer(value) {
      // Null and undefined are kept apart here and on reading, so each comes back as it was. The
      // cast stands for all three kinds, which share `toISO`.
      return value === null || value === undefined ? value : (value as DateTime).toISO();
    },
    deserializer(json, done) {
      if (json === null || json === undefined) return done(undefined, json);
      // Without `setZone` luxon would convert the time to the default zone: a text ending in
      // +11:00 would still mean the same moment but be written back with another offset.
      const value = kind.fromISO(String(json), { setZone: true });
      if (value) done(undefined, value);
      else done(`[serialiser] could not parse "${json}" as a date, interval or duration`);
    },
  };
}

/**
 * An object stored whole inside its owner, as the class given: its stored type id is not looked up, it is not shared
 * with other members and gets no upgrade.
 */
export function object(schemaOf: ModelSchema | AnyClass): PropSchema {
  invariant(
    isModelSchema(schemaOf) || typeof schemaOf === 'function',
    'No modelschema provided. If you are importing it from another file be aware of circular dependencies.',
  );
  // Looked up at the first write or read, then kept. A class without a schema can therefore be
  // declared here and fails only when used; as a failed lookup leaves this undefined, the next use
  // tries again.
  let resolved: ModelSchema | undefined;
  const schema = () => {
    resolved ??= getDefaultModelSchema(schemaOf) ?? undefined;
    invariant(resolved, `expected modelSchema, got ${resolved}`);
    return resolved;
  };
  return {
    serializer(value, _key, _owner, context) {
      const used = schema();
      return value === null || value === undefined ? value : serializeWithSchema(used, value, context);
    },
    deserializer(json, done, context) {
      // Comes before the check for null, so a missing schema is reported even if the member holds
      // nothing.
      const used = schema();
      if (json === null || json === undefined) return done(undefined, json);
      const read = deserializeObjectWithSchema(context, used, json, { callback: done });
      const { onDeserializeComplete } = read as { onDeserializeComplete?: unknown };
      // Called without arguments as soon as the object has been returned, whether or not `done`
      // has been called by then.
      if (typeof onDeserializeComplete === 'function') onDeserializeComplete.call(read);
    },
  };
}

/** True for a map, observable or not. */
export function isMapLike(value: unknown): value is Map<unknown, unknown> {
  // Goes by the tag that the object reports, not by its class, so a map type that does not extend
  // Map passes too.
  return Object.prototype.toString.call(value) === '[object Map]';
}

/**
 * Called when the member is declared, so a wrong inner type fails before anything is written or
 * read.
 */
function checkInnerType(type: PropSchema): void {
  invariant(isPropSchema(type), 'expected prop schema as first argument');
  invariant(!isAliasedPropSchema(type), 'provided prop is aliased, please put aliases first');
}

/**
 * The type of null is also 'object', hence the optional access. `map` is checked because the
 * serializer of `list` calls it.
 */
function isArrayLike(value: unknown): value is unknown[] {
  const items = value as unknown[] | null | undefined;
  return typeof items === 'object' && typeof items?.length === 'number' && typeof items.map === 'function';
}

/**
 * Null and undefined are refused: unlike a list, a map member cannot be absent when it is written.
 */
function entriesOf(value: unknown): [unknown, unknown][] {
  invariant(typeof value === 'object' && value, 'expected object or Map');
  return isMapLike(value) ? [...value] : Object.entries(value);
}

/**
 * Elements get no current value. A `map()` inside a list or another map therefore reads as a new
 * plain record, even where the outer member is refilled.
 */
function readEach(type: PropSchema, items: unknown[], context: Context, done: Completion<unknown[]>): void {
  parallel(
    items,
    (item, itemDone, index) => type.deserializer(item, itemDone, context, undefined, type, undefined, String(index)),
    done,
  );
}

function fill(currentValue: unknown, entries: [unknown, unknown][]): unknown {
  // Object.fromEntries defines its keys: one named "__proto__" stays an entry like any other.
  if (!isMapLike(currentValue)) return Object.fromEntries(entries.map(([key, value]) => [String(key), value]));
  // Clearing first removes entries that the record no longer has: a map holding "old" that reads
  // `{a: 2}` ends with "a" alone. Of entries with equal keys the last one stays.
  currentValue.clear();
  for (const [key, value] of entries) currentValue.set(key, value);
  return currentValue;
}

/**
 * Does nothing unless the context manages file references and the record has a text as its
 * `persistenceFileId`. Null and plain values pass through without a registration.
 */
function replaceOnceFileIsRead(json: unknown, { args }: Context, replace: (object: unknown) => void): void {
  if (!args?.manageFileReferences) return;
  const { persistenceFileId } = (json ?? {}) as { persistenceFileId?: unknown };
  if (typeof persistenceFileId === 'string') args.addFileReferenceOnRead(persistenceFileId, replace);
}
