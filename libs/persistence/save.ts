/** Writing object graphs. One fresh context serves all pieces of a document. */
import type { AnyClass, ModelSchema } from 'libs/serialiser/model-schema';
import { serialize } from 'libs/serialiser/serialize';
import type { Persistable } from './persistable';
import { type PersistenceContext, PersistenceContextImpl } from './persistence-context';

/** Writes a persistable object, or each element of a list; an absent value stays absent. */
export type Serialize = (value: unknown, schema?: ModelSchema | AnyClass | number) => unknown;

export function varnSerialize(
  schema: ModelSchema | AnyClass | null | undefined,
  object: unknown,
  context: PersistenceContext,
  expectedExternals?: readonly object[],
): unknown {
  const json = serialize(schema, object, context);
  context.reportExternals(expectedExternals);
  return json;
}

export function createSerialize(context: PersistenceContext): Serialize {
  return function write(value, schema): unknown {
    if (value === undefined) return undefined;
    // An element-wise mapping passes the element's position as second argument.
    const used = typeof schema === 'number' ? undefined : schema;
    return Array.isArray(value) ? value.map(item => write(item, used)) : varnSerialize(used, value, context);
  };
}

/** Lets every object that a save would write fetch its state first, one after the other. */
export async function varnPreSerialize(root: object): Promise<void> {
  const context = new PreSerializeContext();
  serialize(null, root, context);
  for (const { obj } of context.getExternals()) {
    console.warn(`A ${obj.referencingObjectTypeId} refers to a ${obj._typeId_} that is not saved with it`);
  }
  for (const object of [...context.visitedObjects]) await (object as Persistable).onBeforeSerializeAsync?.();
}

/** Remembers the objects that a trial write reaches. */
class PreSerializeContext extends PersistenceContextImpl {
  readonly visitedObjects = new Set<object>();

  override addObject(object: object, referencingObject?: object): number {
    this.visitedObjects.add(object);
    return super.addObject(object, referencingObject);
  }

  override clear(): void {
    this.visitedObjects.clear();
    super.clear();
  }
}
