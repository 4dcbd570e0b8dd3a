/**
 * Names that are one to people, and to the disks of most computers: capitals do not count, nor whether an accent is a character
 * of its own.
 */

/** The same text for names that are alike. */
export const normaliseName = (name: string): string => name.normalize('NFC').toLowerCase();

/** The one that is spelled so, or else one that is alike, as such a disk finds its files. */
export const findAlike = (names: readonly string[], name: string): string | undefined =>
  names.includes(name) ? name : names.find(other => normaliseName(other) === normaliseName(name));
