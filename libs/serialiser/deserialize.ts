import type { PersistenceContext } from 'libs/persistence/persistence-context';
import type { Completion } from './completion';
import { Context } from './context';
import { invariant } from './invariant';
import { propNameFromStringOrLookup } from './member-keys';
import {
  type AnyClass,
  getDefaultModelSchema,
  isModelSchema,
  type JsonObject,
  type ModelSchema,
  SKIP,
} from './model-schema';
import { _defaultPrimitiveProp } from './primitive';
import { markSerialized } from './serialization-status';

export interface ReadOptions {
  /** Gets the root object, or the first error. Without it an error is raised as an exception. */
  callback?: Completion;
  customArgs?: PersistenceContext;
  /** Objects that the record refers to but does not hold do not fail the read. */
  allowUnresolvedExternals?: boolean;
}

/** A new object from its stored form, complete on return unless a member's type completes later. */
export function deserialize(schemaOf: unknown, json: unknown, options: ReadOptions = {}): unknown {
  const schema = getDefaultModelSchema(schemaOf);
  invariant(isModelSchema(schema), 'first argument should be model schema');
  const object = deserializeObjectWithSchema(undefined, schema, json, options);
  const { customArgs } = options;
  if (!customArgs) return object;

  customArgs.onUnresolvedExternalReferencesFound();
  if (options.allowUnresolvedExternals) return object;
  const externals = customArgs
    .getExternals()
    .map(
      ({ obj }) =>
        `_typeId_: ${obj._typeId_}, referencingObjectTypeId: ${obj.referencingObjectTypeId}, ` +
        `referencingObjectIndex: ${obj.referencingObjectIndex}\n`,
    );
  invariant(
    externals.length === 0,
    'deserialize error: unresolved external Persistables found. ' +
      `Use PersistenceContext.setExternal() to resolve these: \n\n${externals}`,
  );
  return object;
}

/** Reads one object. A nested one reaches its owner as soon as all its members have been started. */
export function deserializeObjectWithSchema(
  parent: Context | undefined,
  schema: ModelSchema,
  json: unknown,
  options: ReadOptions,
): unknown {
  if (json === null || json === undefined) {
    throw new Error(`deserializeObjectWithSchema was given no JSON value to read (${json})`);
  }
  const context = new Context(parent, schema, json as JsonObject, options.callback, options.customArgs);
  const object = schema.factory(context);
  invariant(typeof object === 'object' && object, 'No object returned from factory');
  let used = schema;
  if (schema.isPolymorphic && context.args) {
    used = context.args.getSchema(object, context) ?? schema;
    markSerialized(object);
  }
  context.target = object;
  const release = context.createCallback(() => {});
  deserializePropsWithSchema(context, used, context.json, object);
  release();
  return object;
}

/** Fills the members of one level after those of its base levels. Members whose key is missing keep their value. */
export function deserializePropsWithSchema(
  context: Context,
  schema: ModelSchema,
  json: JsonObject,
  target: object,
): void {
  if (schema.extends) deserializePropsWithSchema(context, schema.extends, json, target);
  const members = target as JsonObject;
  for (const [key, entry] of Object.entries(schema.props)) {
    if (entry === false) continue;
    const prop = entry === true ? _defaultPrimitiveProp : entry;
    const { serializedName, newName } = propNameFromStringOrLookup(key);
    const jsonKey = prop.jsonname ?? serializedName;
    if (!Object.hasOwn(json, jsonKey)) continue;
    const done = context.rootContext.createCallback(value => {
      if (value !== SKIP) members[newName] = value;
    });
    prop.deserializer(json[jsonKey], done, context, members[newName], prop, target, jsonKey);
  }
}

/** Reads the members that the record holds into an existing object; all others keep their values. */
export function update(
  schemaOf: ModelSchema | AnyClass | null | undefined,
  target: object,
  json: unknown,
  callback?: Completion,
  customArgs?: PersistenceContext,
): void;
export function update(target: object, json: unknown, callback?: Completion, customArgs?: PersistenceContext): void;
export function update(...args: unknown[]): void {
  const withoutSchema = args.length === 2 || typeof args[2] === 'function';
  const [schemaOf, target, json, callback, customArgs] = withoutSchema ? [args[0], ...args] : args;
  const schema = getDefaultModelSchema(schemaOf ?? target);
  invariant(isModelSchema(schema), 'update failed to determine schema');
  invariant(typeof target === 'object' && target && !Array.isArray(target), 'update needs an object');
  const context = new Context(
    undefined,
    schema,
    json as JsonObject,
    callback as Completion | undefined,
    customArgs as PersistenceContext | undefined,
  );
  context.target = target;
  const release = context.createCallback(() => {});
  deserializePropsWithSchema(context, schema, context.json, target);
  release();
}
