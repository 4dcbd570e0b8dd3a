/** Maps stored as JSON objects, in the map's order; keys that are whole numbers come back first. */

// Object.fromEntries defines its keys: one named "__proto__" stays an entry like any other.
export function serializeMap<Value, Stored>(
  serialize: (value: Value) => Stored,
  map: ReadonlyMap<unknown, Value>,
): Record<string, Stored> {
  return Object.fromEntries([...map].map(([key, value]) => [String(key), serialize(value)]));
}

export function deserializeMap<Stored, Value>(
  deserialize: (stored: Stored) => Value,
  json: Readonly<Record<string, Stored>>,
): Map<string, Value> {
  return new Map(Object.entries(json).map(([key, stored]) => [key, deserialize(stored)]));
}
