/**
 * Values that outlive the objects they name. An object with an id is held as a reference, which can also be stored, and
 * found again through its class: `static fromId(id, project, source)`.
 */
import { theObjectFactory } from 'libs/persistence/object-factory';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { getVarnApi } from 'libs/varn-api/varn-api';

interface ClassWithIds {
  readonly name: string;
  fromId(id: unknown, project: unknown, source: unknown): unknown;
}

interface Identifiable {
  readonly id: unknown;
  readonly _typeId_?: string;
}

/** `type` is the type id of a persistable class, else the name of the class. */
interface Reference {
  readonly type: string;
  readonly id: unknown;
}

/** A reference among other values, which may have members `type` and `id` of their own. */
interface HeldReference {
  _heldType_: string;
  id: unknown;
}

const classesSeen = new Map<string, ClassWithIds>();

/** Fails for an object with an id that could not be found again. */
export function isIdentifiable(value: unknown): value is Identifiable {
  if (typeof value !== 'object' || (value as Identifiable | null)?.id === undefined) return false;
  if (typeof classOf(value as object).fromId === 'function') return true;
  throw new Error('Action target or argument has an id without corresponding static fromId method');
}

export function assign(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(assign);
  if (isPlainRecord(value)) return mapRecord(value, assign);
  if (!isIdentifiable(value)) return value;
  const { type, id } = referTo(value);
  return { _heldType_: type, id } satisfies HeldReference;
}

/** `source` is the recording or project that the action belongs to. */
export function fetch(held: unknown, source: unknown): unknown {
  if (Array.isArray(held)) return held.map(element => fetch(element, source));
  if (!isPlainRecord(held)) return held;
  if (!('_heldType_' in held)) return mapRecord(held, member => fetch(member, source));
  const { _heldType_: type, id } = held as unknown as HeldReference;
  return find({ type, id }, source);
}

/** For the object that an action is about. One without an id stays as it is, and is not found after a restart. */
export const assignTarget = (target: object): object => (isIdentifiable(target) ? referTo(target) : target);

export const fetchTarget = (held: unknown, source: unknown): unknown =>
  isPlainRecord(held) && 'id' in held ? find(held as unknown as Reference, source) : held;

function referTo(value: Identifiable): Reference {
  const clazz = classOf(value);
  const type = value._typeId_ ?? clazz.name;
  classesSeen.set(type, clazz);
  return { type, id: value.id };
}

function find({ type, id }: Reference, source: unknown): unknown {
  const found = findClass(type).fromId(id, isProject(source) ? source : getCurrentProject(), source);
  if (found === undefined || found === null) throw new Error(`Could not retrieve argument of type ${type} by id`);
  return found;
}

/** After a restart only persistable classes are known. */
function findClass(type: string): ClassWithIds {
  const clazz = classesSeen.get(type) ?? theObjectFactory.getClazz(type, -1)?.().constructor;
  if (!clazz) throw new Error(`No class is known for the type ${type}`);
  return clazz as unknown as ClassWithIds;
}

const classOf = (value: object) => value.constructor as unknown as ClassWithIds;

const isProject = (value: unknown): boolean =>
  typeof (value as { createSession?: unknown } | undefined)?.createSession === 'function';

function getCurrentProject(): unknown {
  const project = getVarnApi('project');
  if (project) return project;
  throw new Error(
    "getProjectOrThrow called before there is an active project. Try moving this call until after the service's kProjectReady event",
  );
}

function isPlainRecord(value: unknown): value is JsonObject {
  if (typeof value !== 'object' || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

const mapRecord = (record: JsonObject, change: (member: unknown) => unknown): JsonObject =>
  Object.fromEntries(Object.entries(record).map(([key, member]) => [key, change(member)]));
