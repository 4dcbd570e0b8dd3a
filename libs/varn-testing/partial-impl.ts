/** An object that fills only the part of an interface that its user needs. */
export const partialImpl = <T>(part: Partial<T>): T => part as T;

/** An unchecked conversion, where the caller knows the concrete kind. */
export const cast = <T>(value: unknown): T => value as T;
