/** A check of the serialiser: stops the declaration, the write or the read at hand in every build. */
export function invariant(condition: unknown, message = 'Illegal State'): asserts condition {
  if (!condition) throw new Error(`[serialiser] ${message}`);
}
