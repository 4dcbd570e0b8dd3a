/** Long texts travel as bytes beside their message: as JSON they would be read and written twice, letter by letter. */

const longerThan = 1 << 14;

export interface WithText {
  values: unknown[];
  /** Where the text belongs among the values. */
  textAt?: number;
}

export function takeOutText(values: readonly unknown[]): WithText & { bytes?: Uint8Array } {
  const textAt = values.findIndex(value => typeof value === 'string' && value.length > longerThan);
  if (textAt < 0) return { values: [...values] };
  const bytes = new TextEncoder().encode(values[textAt] as string);
  return { values: values.with(textAt, null), textAt, bytes };
}

export function putBackText({ values, textAt }: WithText, bytes: Uint8Array | undefined): unknown[] {
  if (textAt === undefined) return values;
  return values.with(textAt, new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes));
}
