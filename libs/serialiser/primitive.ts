import { invariant } from './invariant';
import type { PropSchema } from './model-schema';

export type Primitive = string | number | boolean | null | undefined;

export function isPrimitive(value: unknown): value is Primitive {
  return value === null || (typeof value !== 'object' && typeof value !== 'function');
}

/** A text, number, boolean, null or absent value, stored as it is. */
export function primitive(): PropSchema {
  return {
    serializer(value) {
      invariant(isPrimitive(value), `this value is not primitive: ${value}`);
      return value;
    },
    deserializer(json, done) {
      if (isPrimitive(json)) done(undefined, json);
      else done(`[serialiser] this value is not primitive: ${json}`);
    },
  };
}

/** As `primitive`, also written by saves that keep only settings. */
export function settingPrimitive(): PropSchema {
  return { ...primitive(), dataType: 'setting' };
}

/** Stands for every member declared with `true`, and for every inner type left out. */
export const _defaultPrimitiveProp: PropSchema = primitive();
