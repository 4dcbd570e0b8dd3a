/** For tests that walk at random. Repeats itself for the same seed. */
export function makeRandom(seed: number) {
  let state = seed * 7919;
  const below = (count: number): number => {
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return Math.floor((state / 2 ** 32) * count);
  };
  return { below, pick: <T>(list: readonly T[]): T => list[below(list.length)] as T };
}
