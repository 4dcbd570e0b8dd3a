/** "Name", "Name (1)", "Name (2)": the first that nobody else has. */
export function uniqueName(wanted: string, isTaken: (name: string) => boolean): string {
  if (!isTaken(wanted)) return wanted;
  let number = 1;
  while (isTaken(`${wanted} (${number})`)) number++;
  return `${wanted} (${number})`;
}
