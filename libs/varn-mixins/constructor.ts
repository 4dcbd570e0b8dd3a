/** A class that a mixin can derive from. */
// biome-ignore lint/suspicious/noExplicitAny: the language lets mixins derive only from constructors that take any[]
export type Constructor<T extends object = object> = new (...args: any[]) => T;
