/** Gives ids that are the texts of whole numbers: what `count` says at each call or, without it, 0, 1, 2 and so on. */
export function makeIdGenerator(count?: () => number): () => string {
  let next = 0;
  return () => String(count ? count() : next++);
}
