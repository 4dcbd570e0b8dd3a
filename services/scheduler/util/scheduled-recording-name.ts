import type { DateTime } from 'luxon';

const kStamp = /\d{8}T\d{6}(?:\.\d{3})?/;

/** The name of the one before, with the new start in place of the old: "20240315T093000 Rat 3". */
export function incrementScheduleName(previousName: string, start: DateTime): string {
  const local = start.toLocal();
  const stamp = local.toFormat(local.millisecond === 0 ? "yyyyMMdd'T'HHmmss" : "yyyyMMdd'T'HHmmss.SSS");
  return kStamp.test(previousName) ? previousName.replace(kStamp, stamp) : `${stamp} ${previousName}`;
}
