/**
 * The markers of action classes. Besides entering a class for reading, they let an action take in its inputs only when all
 * its constructors have run: the field initialisers of a class would reset what a base constructor had set.
 */
import { type ObjectFactory, theObjectFactory } from 'libs/persistence/object-factory';
import { type PersistableVersion, persistableClass } from 'libs/persistence/persistable-class';
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { UserAction, UserActionV2 } from './user-action';
import { getUserActionReadWrite, registerUserAction } from './user-action-registry';

const markedClasses = new WeakSet<object>();
const unfinished = new WeakMap<object, () => void>();

/** For base constructors: runs the work when the action is made. */
export function whenMade(action: object, madeClass: { name: string }, work: () => void): void {
  if (!markedClasses.has(madeClass)) {
    throw new Error(`${madeClass.name} needs @userActionClass(…), or @persistableUserAction(…) for the older form`);
  }
  unfinished.set(action, work);
}

/** Gives an action class its stored type id, for good; `actionName` is stored beside an id that says nothing. */
export function userActionClass(typeId: string, actionName?: string) {
  return <Class extends Constructor<UserActionV2>>(clazz: Class, _context?: ClassDecoratorContext): Class => {
    if (getUserActionReadWrite(typeId))
      throw new Error(`"${typeId}" is the id of another action: ${clazz.name} needs its own`);
    const marked = finishedWhenMade(clazz);
    Object.assign(marked, { _typeId_: typeId, actionName });
    registerUserAction<UserActionV2>(typeId, {
      read: (data, deserialize) => new marked({ type: 'read', data, deserialize }),
      write: (action, serialize) => action.doWrite(serialize),
    });
    return marked;
  };
}

/** The same for actions that the object-graph serialiser writes. The name is stored: never change it. */
export function persistableUserAction(
  name: string,
  legacyIds: readonly string[] = [],
  versions: readonly PersistableVersion[] = [],
  objectFactory: ObjectFactory = theObjectFactory,
) {
  return <Class extends Constructor<UserAction>>(clazz: Class, _context?: ClassDecoratorContext): Class => {
    const marked = finishedWhenMade(clazz);
    persistableClass(`UserAction-${name}`, legacyIds, versions, objectFactory)(marked);
    return marked;
  };
}

function finishedWhenMade<Class extends Constructor>(clazz: Class): Class {
  const marked = class extends clazz {
    // biome-ignore lint/suspicious/noExplicitAny: as the language demands of mixins
    constructor(...args: any[]) {
      super(...args);
      if (new.target !== marked) return;
      unfinished.get(this)?.();
      unfinished.delete(this);
    }
  };
  Object.defineProperty(marked, 'name', { value: clazz.name });
  markedClasses.add(marked);
  return marked;
}
