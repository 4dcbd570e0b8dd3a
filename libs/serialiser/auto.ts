import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { refOnly } from 'libs/persistence/references';
import type { Completion } from './completion';
import type { Context } from './context';
import { getDefaultModelSchema, type JsonObject, type PropSchema, serializableClasses } from './model-schema';
import { isPrimitive } from './primitive';
import { object } from './prop-types';

/**
 * Stores a value of any kind: plain values, lists and plain records member by member, and objects of classes with stored
 * members, marked with the name under which the class stands in `serializableClasses`. A class that may have to be read
 * before one of its objects was written enters itself there.
 */
export const auto: PropSchema = { serializer: writeAny, deserializer: readAny };

const kClassMarker = '_autoObjId_';

function writeAny(value: unknown, key: string | number, owner: unknown, context?: PersistenceContext): unknown {
  if (isPrimitive(value)) return value;
  if ((value as JsonObject)._typeId_)
    throw new Error('Auto serialisation does not support classes with custom schemas');
  if (Array.isArray(value)) return value.map((item, index) => writeAny(item, index, value, context));
  const schema = getDefaultModelSchema(value);
  if (!schema?.targetClass) {
    const entries = Object.entries(value as object);
    return Object.fromEntries(entries.map(([name, item]) => [name, writeAny(item, name, value, context)]));
  }
  const json = object(schema).serializer(value, key, owner, context) as JsonObject;
  json[kClassMarker] = registeredName(value as object);
  return json;
}

function registeredName(value: object): string {
  for (const [name, clazz] of serializableClasses) if (clazz === value.constructor) return name;
  return value.constructor.name;
}

function readAny(json: unknown, done: Completion, context: Context, _current: unknown, prop: PropSchema) {
  if (isPrimitive(json)) return done(undefined, json);
  if (Array.isArray(json)) {
    return done(
      undefined,
      json.map(item => readNow(item, context, prop, json)),
    );
  }
  const record = json as JsonObject;
  if (record._typeId_ || record[kClassMarker]) return done(undefined, readNow(record, context, prop, record));

  const target: JsonObject = {};
  for (const [key, item] of Object.entries(record)) {
    try {
      read(item, (_error, value) => define(target, key, value), context, prop, target);
    } catch (error) {
      console.warn(`"${key}" could not be read and is left out`, error);
    }
  }
  done(undefined, target);
}

/** What the reader reports before it returns; a later report is lost. */
function readNow(json: unknown, context: Context, prop: PropSchema, target: unknown): unknown {
  let result: unknown;
  read(
    json,
    (_error, value) => {
      result = value;
    },
    context,
    prop,
    target,
  );
  return result;
}

function read(json: unknown, done: Completion, context: Context, prop: PropSchema, target: unknown): void {
  readerFor(json).deserializer(json, done, context, undefined, prop, target, '');
}

function readerFor(json: unknown): PropSchema {
  if (isPrimitive(json)) return auto;
  const record = json as JsonObject;
  if (record._typeId_) return refOnly();
  const className = record[kClassMarker];
  if (!className) return auto;
  delete record[kClassMarker];
  return object(serializableClasses.get(String(className)) as never);
}

/** Assigning would lose a key named "__proto__". */
function define(target: JsonObject, key: string, value: unknown): void {
  Object.defineProperty(target, key, { value, writable: true, enumerable: true, configurable: true });
}
