import { type AnyClass, createModelSchema } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';

/**
 * Lets persistable classes hold a small value object with `object(…)`. Its numbers stay plain members, so that it can be
 * copied and written like any record, which members declared with decorators cannot. The holder decides which saves have it.
 */
export function declareStoredNumbers<T>(valueClass: AnyClass<T>, ...names: (keyof T & string)[]): void {
  createModelSchema(
    valueClass,
    Object.fromEntries(names.map(name => [name, { ...primitive(), dataType: 'all' as const }])),
  );
}
