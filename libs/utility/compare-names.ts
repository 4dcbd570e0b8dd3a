/** The order in which names are listed: "Recording 10" comes after "Recording 9". */
export const compareNames: (a: string, b: string) => number = new Intl.Collator(undefined, { numeric: true }).compare;
