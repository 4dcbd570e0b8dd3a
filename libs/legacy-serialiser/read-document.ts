import { type LoadOptions, varnDeserialize } from 'libs/persistence/load';
import { Persistable } from 'libs/persistence/persistable';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { objectNoRefs } from 'libs/persistence/references';
import type { Completion } from 'libs/serialiser/completion';
import type { Context } from 'libs/serialiser/context';
import { type AnyClass, getDefaultModelSchema, type JsonObject, type PropSchema } from 'libs/serialiser/model-schema';
import { serializeWithSchema } from 'libs/serialiser/serialize';

/**
 * Reads a document of an earlier version, to be written in the current form. Much in it, such as signals and regions, is of
 * classes that are gone: their current readers take the old records as they are, but for references to other records.
 */
export function readLegacyDocument<T>(
  clazz: AnyClass<T>,
  json: unknown,
  { persistenceContext = new PersistenceContextImpl(), ...options }: LoadOptions = {},
): T {
  persistenceContext.makeUndeclared = () => new UndeclaredRecord();
  try {
    return varnDeserialize(clazz, json, { ...options, persistenceContext });
  } finally {
    persistenceContext.makeUndeclared = undefined;
  }
}

/**
 * Of a class that is not declared: holds what its record did, and gives it back. Like the signals, groups, regions and region types of
 * former versions it says what it is called, for actions that speak of it.
 */
class UndeclaredRecord extends Persistable {
  override onBeforeDeserialize({ objIdx, _typeId_, version, ...members }: JsonObject): void {
    for (const [name, answer] of Object.entries(kAnswers)) {
      if (!(name in members)) Object.defineProperty(this, name, { get: () => answer(this as Persistable & Holder) });
    }
    this.serializeInfo = {
      factory: () => this,
      extends: getDefaultModelSchema(Persistable) ?? undefined,
      props: Object.fromEntries(Object.keys(members).map(key => [key, asItIs])),
    };
  }
}

/** Most records keep their members in a state, signals their names in an id. */
interface Holder {
  state?: { displayName?: string; name?: string; type?: string; tags?: unknown };
  id?: { _userName?: string; _calcName?: string; id?: string };
}

const firstText = (...texts: unknown[]) => texts.find(text => typeof text === 'string' && text !== '');
const nameOf = ({ state, id }: Holder) =>
  firstText(state?.displayName, state?.name, id?._userName, id?._calcName, id?.id);

const kAnswers: { readonly [member: string]: (holder: Holder) => unknown } = {
  displayName: nameOf,
  name: nameOf,
  type: ({ state }) => firstText(state?.type),
  tags: ({ state }) => state?.tags ?? [],
};

const record = objectNoRefs();

const asItIs: PropSchema = {
  dataType: 'all',
  serializer: value => writeInFull(value),
  deserializer: (json, done, context, ...rest) => {
    if (isRecord(json)) return record.deserializer(json, done, context, ...rest);
    done(
      undefined,
      mapMembers(json, member => readNow(member, context)),
    );
  },
};

/** Without a context: an object that several others share is written in each of them. */
const writeInFull = (value: unknown): unknown =>
  value instanceof Persistable
    ? serializeWithSchema(getDefaultModelSchema(value), value)
    : mapMembers(value, writeInFull);

function readNow(json: unknown, context: Context): unknown {
  let value: unknown;
  const take: Completion = (error, read) => {
    if (error) throw error;
    value = read;
  };
  asItIs.deserializer(json, take, context, undefined, asItIs, undefined, '');
  return value;
}

const isRecord = (json: unknown): boolean => typeof json === 'object' && json !== null && '_typeId_' in json;

/** Of lists and plain objects; anything else stays. */
function mapMembers(value: unknown, map: (member: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(member => map(member));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, map(member)]));
}
