/** Cuts a list where the test of an element and the one before it fails. Nothing is left out or moved. */
export function partitionRange<T>(list: readonly T[], belongsTogether: (current: T, previous: T) => boolean): T[][] {
  const parts: T[][] = [];
  list.forEach((current, index) => {
    const part = parts.at(-1);
    if (part && belongsTogether(current, list[index - 1] as T)) part.push(current);
    else parts.push([current]);
  });
  return parts;
}
