/**
 * Where the comma is the decimal sign, a spreadsheet takes "73.994" for 73 994 or for a date. What people paste or open there is
 * written with commas; files for programs keep the point, in every language.
 */

/** As the language of the window writes 1.5. The system's own settings for numbers are not known to pages. */
export const hasDecimalComma = (): boolean => (1.5).toLocaleString(globalThis.navigator?.language).includes(',');

/** Cells that are numbers, among others that tabs and line ends divide. A difference has its sign before it. */
const kNumbers = /(?<![^\t\n])((?:Δ\u00a0)?-?\d+)\.(\d+(?:e[+-]?\d+)?)(?![^\t\n])/gi;

export const writeDecimalCommas = (text: string): string => text.replace(kNumbers, '$1,$2');
