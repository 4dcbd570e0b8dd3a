/** An object may leave things out, and so may the objects in it and those that its functions answer. */
type Part<T> = T extends (...args: infer Args) => infer Answer
  ? { method(...args: Args): Part<Answer> }['method'] // which may ask for more than its callers know to give
  : T extends Promise<infer Value>
    ? Promise<Part<Value>>
    : T extends readonly (infer Item)[]
      ? readonly Part<Item>[]
      : T extends object
        ? { [Key in keyof T]?: Part<T[Key]> }
        : T;

/** An object that fills only the part of an interface that its user needs. What is there must fit. */
export const partialImpl = <T>(part: Part<NoInfer<T>>): T => part as T;

/** An unchecked conversion, where the caller knows the concrete kind. */
export const cast = <T>(value: unknown): T => value as T;
