/** One stored action, whichever form it has. */
import { createDeserialize, varnDeserialize } from 'libs/persistence/load';
import { Persistable } from 'libs/persistence/persistable';
import { type PersistenceContext, PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { PluginSchema, SerialiserPluginSchema } from 'libs/persistence/read-write';
import { createSerialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { getUserActionReadWrite } from './user-action-registry';

const RecordSchema = PluginSchema.loose();

/** Leaves records of an undo or redo in the form in which they were stored; `readUserAction` gives the current one. */
export function readSimpleUserAction(
  data: unknown,
  persistenceContext: PersistenceContext = new PersistenceContextImpl(),
): object {
  const record = RecordSchema.parse(data);
  const readWrite = getUserActionReadWrite(record._typeId_);
  if (!readWrite) return varnDeserialize(Persistable, record, { persistenceContext });

  const action = readWrite.read(record, createDeserialize(persistenceContext)) as object;
  // Later records of the stream may refer to the action by its number.
  const numbered = SerialiserPluginSchema.safeParse(record);
  if (numbered.success) persistenceContext.setExternal(numbered.data.objIdx, action);
  return action;
}

/** The record of an action. The context is that of the stream it goes to. */
export function writeUserAction(action: { _typeId_: string }, persistenceContext: PersistenceContext): JsonObject {
  const serialize = createSerialize(persistenceContext);
  const readWrite = getUserActionReadWrite(action._typeId_);
  return (readWrite ? readWrite.write(action, serialize) : serialize(action)) as JsonObject;
}
