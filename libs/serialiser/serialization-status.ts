/** Flags of a persistable object that are never stored. */
export const SerializationStatus = {
  kNullState: 0,
  /** Written or read at least once since it was made. */
  kHasBeenSerialized: 1,
} as const;

export function markSerialized(thing: unknown): void {
  const object = thing as { _serializationStatus_?: number };
  if (object._serializationStatus_ === undefined) return;
  object._serializationStatus_ |= SerializationStatus.kHasBeenSerialized;
}
