/**
 * Reading object graphs: first all records, then every object's upgrade, then every object's completion. A document in
 * one piece goes through `varnDeserialize`; for one in pieces, read each with the same `createDeserialize` function and
 * then call `callOnDeserializeCompleteOnNewObjects` once.
 */
import type { Completion } from 'libs/serialiser/completion';
import { deserialize } from 'libs/serialiser/deserialize';
import { type AnyClass, isModelSchema, type JsonObject, type ModelSchema } from 'libs/serialiser/model-schema';
import { Persistable } from './persistable';
import { type PersistenceContext, PersistenceContextImpl } from './persistence-context';

/** Reads a stored record, or each element of a list; an absent value stays absent. The caller vouches for the type. */
export type Deserialize = <T = unknown>(json: unknown, schema?: ModelSchema | AnyClass | number) => T;

export interface StoredFile {
  persistenceFileId: string;
  /** JSON text. */
  content: string;
}

export interface LoadOptions {
  persistenceContext?: PersistenceContext;
  /** No upgrades and completions: the caller runs them once the whole document is read. */
  suppressDeserializeCallback?: boolean;
  allowUnresolvedExternals?: boolean;
  callback?: Completion;
  fileReferences?: readonly StoredFile[];
}

export function varnDeserialize<T>(schema: ModelSchema | AnyClass<T>, json: unknown, options: LoadOptions = {}): T {
  const { persistenceContext: context, fileReferences } = options;
  const mark = context?.getLoadMark() ?? 0;
  const root = deserialize(schemaForRecord(schema, json), json, {
    callback: options.callback,
    customArgs: context,
    allowUnresolvedExternals: options.allowUnresolvedExternals,
  });
  if (context && fileReferences) {
    const missing = context.resolveFileReferences(fileReferences.map(readFile));
    if (missing.length > 0) throw new Error(`Unresolved file references in project: ${missing.join(', ')}`);
  }
  if (context && !options.suppressDeserializeCallback) complete(context.getObjectsLoadedSince(mark), context);
  return root as T;
}

export function createDeserialize(persistenceContext: PersistenceContext): Deserialize {
  const options = { persistenceContext, allowUnresolvedExternals: true, suppressDeserializeCallback: true };
  function read(json: unknown, schema?: ModelSchema | AnyClass | number): unknown {
    if (json === undefined) return undefined;
    const used = schema === undefined || typeof schema === 'number' ? Persistable : schema;
    return Array.isArray(json) ? json.map(item => read(item, used)) : varnDeserialize(used, json, options);
  }
  return read as Deserialize;
}

/** Upgrades and then completes every object of the context but those seen before, the root last. */
export function callOnDeserializeCompleteOnNewObjects(
  context: PersistenceContext,
  seen: ReadonlySet<object | undefined> = new Set(),
): void {
  const added = context.getObjectsLoadedSince(0).filter(object => !seen.has(object));
  complete(added, context);
}

function complete(objects: readonly object[], context: PersistenceContext): void {
  const rootLast = [...objects].reverse() as Persistable[];
  for (const object of rootLast) object.upgrade?.(object);
  for (const object of rootLast) {
    try {
      object.onDeserializeComplete?.(context);
    } catch (error) {
      console.warn('Object onDeserializeComplete() failed with error:', error);
    }
  }
}

/**
 * A record with a type id is read by that and its version even when its class is named: the class alone would read an
 * old record in the newest layout and never upgrade it.
 */
function schemaForRecord(schema: ModelSchema | AnyClass, json: unknown): ModelSchema | AnyClass {
  const isPersistableType = !isModelSchema(schema) && schema.prototype instanceof Persistable;
  return isPersistableType && (json as JsonObject | null | undefined)?._typeId_ ? Persistable : schema;
}

function readFile({ persistenceFileId, content }: StoredFile) {
  const obj = varnDeserialize(Persistable, JSON.parse(content), { persistenceContext: new PersistenceContextImpl() });
  return { persistenceFileId, obj };
}
