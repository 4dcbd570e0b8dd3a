/**
 * Members that hold other persistable objects, found again by their stored type id. All three read what any of them
 * wrote: a reference and the record that it points to give the same instance, whichever is read first.
 */
import type { Completion } from 'libs/serialiser/completion';
import type { Context } from 'libs/serialiser/context';
import { deserializeObjectWithSchema } from 'libs/serialiser/deserialize';
import { invariant } from 'libs/serialiser/invariant';
import {
  getDefaultModelSchema,
  type JsonObject,
  type ModelSchema,
  type PropSchema,
} from 'libs/serialiser/model-schema';
import { serializeWithSchema } from 'libs/serialiser/serialize';
import { objectFactory } from './object-factory';
import { ObjectRef } from './object-ref';
import { Persistable } from './persistable';
import type { PersistenceContext } from './persistence-context';

/** For objects that several members may share: written in full where first met in a save, as a reference after that. */
export function objectOrRef(): PropSchema {
  return referenceAware((value, _key, owner, context) => {
    if (!context) return writeInFull(value);
    const index = context.findObjectIdx(value);
    if (index !== undefined && index >= 0) return new ObjectRef(value._typeId_, value.version, index);
    return writeInFull(value, context, owner);
  });
}

/** For state that one member owns: writing the same object twice in a save fails. */
export function objectNoRefs(): PropSchema {
  return referenceAware((value, key, owner, context) => {
    const index = context?.findObjectIdx(value);
    invariant(
      index === undefined || index < 0,
      `"${key}" holds a ${value._typeId_} that was already written in this save. Declare it with objectOrRef() to share it.`,
    );
    return writeInFull(value, context, owner);
  });
}

/** For objects that an `objectOrRef` member of the same save writes in full. */
export function refOnly(): PropSchema {
  return referenceAware((value, key, owner, context) => {
    invariant(context, `"${key}" can only be written with a persistence context`);
    return new ObjectRef(value._typeId_, value.version, context.addRefOnly(value, owner));
  });
}

type Write = (value: Persistable, key: string | number, owner: object, context?: PersistenceContext) => unknown;

function referenceAware(write: Write): PropSchema {
  return {
    serializer: (value, key, owner, context) =>
      value === null || value === undefined ? value : write(value as Persistable, key, owner as object, context),
    deserializer: read,
  };
}

function writeInFull(value: Persistable, context?: PersistenceContext, owner?: object): JsonObject {
  return serializeWithSchema(getDefaultModelSchema(value), value, context, context?.addObject(value, owner));
}

function read(json: unknown, done: Completion, context: Context) {
  if (json === null || json === undefined) return done(undefined, json);
  const { objIdx } = json as { objIdx?: unknown };
  if (typeof objIdx === 'number' && ObjectRef.isReference(objIdx)) {
    done(undefined, resolve(json as ObjectRef, context));
  } else {
    deserializeObjectWithSchema(context, recordSchema(), json, { callback: done });
  }
}

/** The object referred to; when its record was not read yet, an instance for the record to fill. */
function resolve(reference: ObjectRef, context: Context): object {
  const { args } = context;
  invariant(args, `A reference to a ${reference._typeId_} can only be read with a persistence context`);
  const owner = context.target as object;
  const known = args.getObject(reference.objIdx);
  const object = known ?? placeholder(reference, context);
  if (!known) args.addObjectOnRead(object, reference.objIdx, true, owner);
  args.addExternalRefForTracking(reference.objIdx, owner);
  return object;
}

function placeholder(reference: ObjectRef, { args }: Context): Persistable {
  const object = objectFactory({ json: { ...reference }, args });
  object._typeId_ = reference._typeId_;
  object.version = reference.version;
  return object;
}

let schemaOfRecords: ModelSchema | undefined;

/** As the schema of `Persistable`, but the object is in the table before its members, which may refer back to it. */
function recordSchema(): ModelSchema {
  const base = getDefaultModelSchema(Persistable) as ModelSchema;
  schemaOfRecords ??= {
    ...base,
    factory: context => {
      const object = objectFactory(context);
      const { objIdx } = context.json;
      const owner = context.parentContext?.target as object | undefined;
      if (typeof objIdx === 'number') context.args?.addObjectOnRead(object, objIdx, false, owner);
      return object;
    },
  };
  return schemaOfRecords;
}
