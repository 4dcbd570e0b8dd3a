/** Checks of what calculation plug-ins offer, with messages for their authors. */
import { kCatalogue } from 'engine/functions/catalogue/catalogue';

/**
 * The message for an unknown type spells out the same four by hand, so a change here needs one
 * there.
 */
const kInputTypes = ['number', 'source', 'string', 'source or number'];

export function checkInputsMember(errorPrefix: string, inputs: unknown): void {
  if (!inputs) {
    throw new Error(
      `${errorPrefix} is missing required inputs member. Add 'this.inputs = [{ name: ... }];' to plugin constructor.`,
    );
  }
  // Whatever object has a length passes, an empty array too, which then has no entries to check. A
  // string such as 'abc' has a length but is no object, and is refused.
  if (typeof inputs !== 'object' || (inputs as { length?: unknown }).length === undefined) {
    throw new Error(
      `${errorPrefix} has wrong type for inputs member. inputs must be an array. Add 'this.inputs = [{ name: ... }];' to plugin constructor.`,
    );
  }
  for (const input of Array.from(inputs as ArrayLike<unknown>)) {
    // An entry that is null or undefined, such as a hole in the array, counts as one without a
    // name, so that the author gets the message below and not a TypeError from taking it apart.
    const { name, type } = (input ?? {}) as { name?: unknown; type?: unknown };
    const incorrect = `${errorPrefix} has incorrect entry in inputs member.`;
    if (!name) throw new Error(`${incorrect} 'name' is empty or missing.`);
    if (!type) throw new Error(`${incorrect} 'type' is empty or missing.`);
    if (!kInputTypes.includes(type as string)) {
      throw new Error(
        `${incorrect} 'type' was\n   '${String(type)}' but it must be one of 'source', 'number',\n   'string', or 'source or number.`,
      );
    }
  }
}

export function checkApplyMember(errorPrefix: string, apply: unknown): void {
  if (apply === undefined) {
    throw new Error(`${errorPrefix} is missing required apply() member. Add 'apply(params) {}' to class.`);
  }
  // Only undefined counts as missing. A null ends up here, as 'Received: null'.
  if (typeof apply !== 'function') {
    throw new Error(`${errorPrefix} has incorrect signature for apply() function. Received: ${String(apply)}`);
  }
}

/** The texts of calculations call functions by their names, also those of recordings that know nothing of the plug-in. */
export function checkName(errorPrefix: string, name: string): void {
  // 'Scale2' and 'größe' pass; '2Scale', 'My Scale' and an empty name do not. '__proto__' would
  // match the pattern, so it is excluded by itself: on a plain object that key sets the prototype
  // and makes no entry.
  if (!/^[\p{ID_Start}$_][\p{ID_Continue}$]*$/u.test(name) || name === '__proto__') {
    throw new Error(
      `${errorPrefix} has a name that calculations cannot call. Use letters, digits and '_' in 'this.name', and give the name to be shown as 'this.displayName'.`,
    );
  }
  if (kCatalogue.has(name)) {
    throw new Error(`${errorPrefix} needs another name: there is a built-in function of this name.`);
  }
}
