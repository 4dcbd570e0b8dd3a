/**
 * Which members of a class are stored, under which keys and in which form.
 *
 * Members declared with decorators are collected in the class's metadata; the schema is made from them when it is first
 * asked for, since the class does not exist yet while its members are declared. A class without a schema of its own has
 * the one of its nearest base class.
 */
import type { PersistenceContext } from 'libs/persistence/persistence-context';
import type { Completion } from './completion';
import type { Context } from './context';
import { invariant } from './invariant';

export type DataType = 'setting' | 'data' | 'all';

export type JsonObject = Record<string, unknown>;

// biome-ignore lint/complexity/noBannedTypes: any class, whatever its constructor takes
export type AnyClass<T = unknown> = (abstract new (...args: never[]) => T) & Function;

/** How one member is stored. The marks live on the object, so one property schema serves one member. */
export interface PropSchema {
  /** The stored form of a value; `SKIP` leaves the member out. */
  serializer(value: unknown, key: string | number, owner: unknown, context?: PersistenceContext): unknown;
  /** Rebuilds a value and hands it to `done`, exactly once, now or later; `SKIP` leaves the member as it is. */
  deserializer(
    json: unknown,
    done: Completion,
    context: Context,
    currentValue: unknown,
    prop: PropSchema,
    target: unknown,
    jsonKey: string,
  ): void;
  /** The stored key, where it differs from the member's name. */
  jsonname?: string;
  /** Which saves write the member; without it only complete ones do. */
  dataType?: DataType;
  /** Keys under which earlier versions stored the member. */
  previousNames?: readonly string[];
  identifier?: boolean;
}

/** `true` stands for a plain value, `false` for a member that is not stored. */
export type Props = Record<string, PropSchema | boolean>;

export interface ModelSchema {
  targetClass?: AnyClass;
  factory(context: Context): unknown;
  /** In the order in which members are written and read. */
  props: Props;
  extends?: ModelSchema;
  /** A read takes the schema of the object that the factory made in place of this one. */
  isPolymorphic?: boolean;
  /** The base of everything persistable: its members are written by every save. */
  isPersistableBase?: boolean;
}

/** Answered by a property schema to leave a member out, or untouched. */
export const SKIP: unique symbol = Symbol('SKIP');

/** Classes with stored members, by name. Entered when their schema is first used; a module may enter its own earlier. */
export const serializableClasses = new Map<string, AnyClass>();

const schemas = new WeakMap<AnyClass, ModelSchema>();
const kDeclaredProps = Symbol('stored members');

export function createModelSchema(
  targetClass: AnyClass,
  props: Props,
  factory?: (context: Context) => unknown,
  isPolymorphic?: boolean,
): ModelSchema {
  invariant((targetClass as unknown) !== Object, 'one cannot simply put define a model schema for Object');
  invariant(isClass(targetClass), 'expected constructor function');
  const schema: ModelSchema = {
    targetClass,
    factory: factory ?? (() => Reflect.construct(targetClass, [])),
    props,
    isPolymorphic,
  };
  const inherited = schemaOfClass(Object.getPrototypeOf(targetClass));
  if (inherited) {
    schema.extends = inherited;
    schema.isPolymorphic ||= inherited.isPolymorphic;
  }
  return setDefaultModelSchema(targetClass, schema);
}

/** Describes a plain record; reading gives a new record. */
export function createSimpleSchema(props: Props): ModelSchema {
  return { factory: () => ({}), props };
}

export function setDefaultModelSchema(targetClass: AnyClass, schema: ModelSchema): ModelSchema {
  invariant(isModelSchema(schema));
  schemas.set(targetClass, schema);
  return schema;
}

/**
 * The schema of a class or an object; a schema answers itself. An object that carries a schema of its own as
 * `serializeInfo` (one read from an earlier version) is written with that.
 */
export function getDefaultModelSchema(thing: unknown): ModelSchema | null | undefined {
  if (thing === undefined || thing === null) return null;
  if (isModelSchema(thing)) return thing;
  if (isClass(thing)) return schemaOfClass(thing);
  if (typeof thing !== 'object') return undefined;
  const { serializeInfo } = thing as { serializeInfo?: unknown };
  return isModelSchema(serializeInfo) ? serializeInfo : schemaOfClass(thing.constructor);
}

/** The members that a class declares itself; its decorators add to them. */
export function declaredProps(metadata: DecoratorMetadataObject | undefined): Props {
  invariant(metadata, 'Symbol.metadata must be set before the first class with stored members is loaded');
  if (!Object.hasOwn(metadata, kDeclaredProps)) metadata[kDeclaredProps] = {};
  return metadata[kDeclaredProps] as Props;
}

export function isModelSchema(thing: unknown): thing is ModelSchema {
  const schema = thing as ModelSchema | null | undefined;
  return Boolean(typeof schema === 'object' && schema?.factory && schema.props);
}

export function isPropSchema(thing: unknown): thing is PropSchema {
  const prop = thing as PropSchema | null | undefined;
  return Boolean(typeof prop === 'object' && prop?.serializer && prop.deserializer);
}

export function isAliasedPropSchema(thing: unknown): boolean {
  return isPropSchema(thing) && Boolean(thing.jsonname);
}

export function isIdentifierPropSchema(thing: unknown): boolean {
  return isPropSchema(thing) && thing.identifier === true;
}

export function isAssignableTo(actual: ModelSchema | undefined, expected: ModelSchema): boolean {
  for (let schema = actual; schema; schema = schema.extends) if (schema === expected) return true;
  return false;
}

/** The first member that identifies an object, the class's own before inherited ones; null when there is none. */
export function getIdentifierProp(schema: ModelSchema): string | null {
  invariant(isModelSchema(schema));
  for (let level: ModelSchema | undefined = schema; level; level = level.extends) {
    for (const [name, prop] of Object.entries(level.props)) if (isIdentifierPropSchema(prop)) return name;
  }
  return null;
}

function isClass(thing: unknown): thing is AnyClass {
  return typeof thing === 'function';
}

function schemaOfClass(clazz: unknown): ModelSchema | undefined {
  for (let level = clazz; isClass(level) && level !== Function.prototype; level = Object.getPrototypeOf(level)) {
    const schema = schemas.get(level) ?? schemaFromDecorators(level);
    if (schema) return schema;
  }
  return undefined;
}

function schemaFromDecorators(clazz: AnyClass): ModelSchema | undefined {
  if (!Object.hasOwn(clazz, Symbol.metadata)) return undefined;
  const metadata = (clazz as { [Symbol.metadata]?: DecoratorMetadataObject | null })[Symbol.metadata];
  if (!metadata || !Object.hasOwn(metadata, kDeclaredProps)) return undefined;
  serializableClasses.set(clazz.name, clazz);
  return createModelSchema(clazz, declaredProps(metadata));
}
