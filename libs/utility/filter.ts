/** Guards that narrow a type, ready for `filter`. */
export const exists = <T>(value: T): value is NonNullable<T> => value !== undefined && value !== null;
export const isNumber = (value: unknown): value is number => typeof value === 'number';
export const isString = (value: unknown): value is string => typeof value === 'string';
