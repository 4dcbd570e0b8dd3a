/** Records that this program cannot read are written back as they were read, among others that are written anew. */
import type { PersistenceContext } from 'libs/persistence/persistence-context';

/**
 * Keeps the object numbers inside such a record free of other objects, which a later version would mistake for its own. To
 * be called before anything is written through the context.
 */
export function reserveObjectNumbers(record: unknown, context: PersistenceContext): void {
  if (typeof record !== 'object' || record === null) return;
  const { objIdx } = record as { objIdx?: unknown };
  if (typeof objIdx === 'number' && objIdx >= 0) context.setExternal(objIdx, record);
  for (const member of Object.values(record)) reserveObjectNumbers(member, context);
}
