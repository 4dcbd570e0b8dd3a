/** How the actions that write their own records are read and written, by stored type id. */
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';

export interface UserActionReadWrite<Action = unknown> {
  read(data: JsonObject, deserialize: Deserialize): Action;
  write(action: Action, serialize: Serialize): JsonObject;
}

const readWrites = new Map<string, UserActionReadWrite>();

/** Replaces an earlier entry of the type id. */
export function registerUserAction<Action>(typeId: string, readWrite: UserActionReadWrite<Action>): void {
  readWrites.set(typeId, readWrite as UserActionReadWrite);
}

export const getUserActionReadWrite = (typeId: string): UserActionReadWrite | undefined => readWrites.get(typeId);
