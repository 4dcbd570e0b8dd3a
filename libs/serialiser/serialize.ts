import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { assert } from 'libs/utility/assert';
import { invariant } from './invariant';
import { isEncodedPropNameLookup } from './member-keys';
import {
  type AnyClass,
  getDefaultModelSchema,
  type JsonObject,
  type ModelSchema,
  type PropSchema,
  SKIP,
} from './model-schema';
import { _defaultPrimitiveProp } from './primitive';
import { markSerialized } from './serialization-status';

/**
 * The stored form of an object, or of a list whose elements all have the first one's schema. With a context the object
 * takes its place in the object table, and the objects that were only referred to so far are listed as `externals`.
 */
export function serialize(
  schema: ModelSchema | AnyClass | null | undefined,
  thing: unknown,
  context?: PersistenceContext,
): unknown {
  if (Array.isArray(thing) && thing.length === 0) return [];
  const used = getDefaultModelSchema(schema ?? (Array.isArray(thing) ? thing[0] : thing));
  invariant(used, `Failed to find default schema for ${schema}`);
  if (Array.isArray(thing)) return thing.map(item => serializeWithSchema(used, item, context));

  invariant(isObject(thing), 'Expected object');
  const json = serializeWithSchema(used, thing, context, context?.addObject(thing));
  const externals = context?.getExternals() ?? [];
  if (externals.length > 0) json.externals = externals;
  return json;
}

/** One level of the schema on top of its base levels. */
export function serializeWithSchema(
  schema: ModelSchema | null | undefined,
  thing: unknown,
  context?: PersistenceContext,
  objIdx?: number,
): JsonObject {
  invariant(typeof schema === 'object' && schema, 'Expected schema');
  invariant(isObject(thing), 'Expected object');
  const object = thing as JsonObject & { onBeforeSerialize?: unknown };
  if (typeof object.onBeforeSerialize === 'function') object.onBeforeSerialize();

  const json = schema.extends ? serializeWithSchema(schema.extends, object, context, objIdx) : start(objIdx);
  if (schema.isPersistableBase) markSerialized(object);

  for (const [key, entry] of Object.entries(schema.props)) {
    assert(key !== '_serializationStatus_', '_serializationStatus_ must not be stored');
    if (entry === false || isEncodedPropNameLookup(key)) continue;
    const prop = entry === true ? _defaultPrimitiveProp : entry;
    if (!schema.isPersistableBase && !isWrittenBy(context, prop)) continue;
    const value = prop.serializer(object[key], key, object, context);
    if (value !== SKIP) json[prop.jsonname ?? key] = value;
  }
  return json;
}

function start(objIdx: number | undefined): JsonObject {
  return objIdx === undefined ? {} : { objIdx };
}

function isWrittenBy(context: PersistenceContext | undefined, { dataType }: PropSchema): boolean {
  return !context || context.filter === 'all' || dataType === 'all' || dataType === context.filter;
}

function isObject(thing: unknown): thing is object {
  return typeof thing === 'object' && thing !== null;
}
