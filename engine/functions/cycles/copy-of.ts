/** A copy of whatever holds numbers, with everything that belongs to it. Functions are shared. */
export function copyOf<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Float64Array || value instanceof Uint32Array) return value.slice() as T;
  if (Array.isArray(value)) return value.map(copyOf) as T;
  if (value instanceof Map) return new Map([...value].map(copyOf)) as T;
  const members = Object.entries(value).map(([name, member]) => [name, copyOf(member)]);
  return Object.assign(Object.create(Object.getPrototypeOf(value)), Object.fromEntries(members));
}
