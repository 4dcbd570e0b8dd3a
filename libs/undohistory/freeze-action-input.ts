import { isCloneable } from 'libs/varn-interfaces/cloneable';
import { toJS } from 'mobx';

/**
 * For state that an action keeps to restore it later, such as a position: a copy that the model's later changes do not
 * reach.
 */
export function freezeActionInput<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (isCloneable(value)) return Object.freeze(value.clone(undefined)) as T;
  return Object.freeze(structuredClone(toJS(value)));
}
