/**
 * The date at which somebody pressed, in milliseconds since 1970, however late a busy window handles the event. It may come from any
 * window of the program.
 * `placeSampledAt` of a dataset says where that moment stands in the data.
 */
export function pressedAt({ timeStamp, view }: { timeStamp: number; view: object | null }): number {
  // Each window counts from its own beginning.
  const { performance } = (view ?? window) as Window;
  return Date.now() - (performance.now() - timeStamp);
}
