/**
 * Keys of a schema's `props`. A plain key is the member's name. A lookup key, "older.current", reads a value stored
 * under an older name into the current member and is never written.
 */
import { assert } from 'libs/utility/assert';

export function encodePropNameLookupAsKey(serializedName: string, newName: string): string {
  return `${serializedName}.${newName}`;
}

export function isEncodedPropNameLookup(key: string): boolean {
  return key.indexOf('.') > 0;
}

export function propNameFromStringOrLookup(key: string): { serializedName: string; newName: string } {
  if (!isEncodedPropNameLookup(key)) return { serializedName: key, newName: key };
  const parts = key.split('.');
  assert(parts.length === 2 && parts[0] && parts[1], `Malformed lookup key of a stored member: ${key}`);
  return { serializedName: parts[0] ?? key, newName: parts[1] ?? key };
}
