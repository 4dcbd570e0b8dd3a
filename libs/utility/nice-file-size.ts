const kUnits: [size: number, unit: string][] = [
  [1e3, 'kB'],
  [1e6, 'MB'],
  [1e9, 'GB'],
  [1e12, 'TB'],
];

/** A file size in decimal units, such as "1.54kB". From a thousand terabytes on the plain number. */
export function niceFileSize(bytes: number): string {
  if (bytes < 1e3) return `${bytes.toFixed(0)} bytes`;
  for (const [size, unit] of kUnits) if (bytes < size * 1e3) return `${(bytes / size).toFixed(2)}${unit}`;
  return String(bytes);
}
