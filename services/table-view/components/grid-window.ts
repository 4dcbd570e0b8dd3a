/** Which part of a grid is in sight. The sizes of its rows and columns are known beforehand, so nothing is measured. */

/** Where each row or column begins, and at last where the grid ends. */
export function edgesOf(sizes: readonly number[]): readonly number[] {
  const edges = [0];
  let end = 0;
  for (const size of sizes) {
    end += size;
    edges.push(end);
  }
  return edges;
}

export interface Span {
  readonly first: number;
  /** Included. Less than the first in an empty grid. */
  readonly last: number;
}

/** With some more at both ends. They come and go in steps of half as many, so that most movements change nothing. */
export function spanInSight(edges: readonly number[], offset: number, size: number, more: number): Span {
  const count = edges.length - 1;
  const step = Math.max(1, Math.floor(more / 2));
  const first = Math.floor(indexAt(edges, offset) / step) * step - more;
  const last = Math.ceil(indexAt(edges, offset + size) / step) * step + more;
  return { first: Math.max(0, first), last: Math.min(count - 1, last) };
}

function indexAt(edges: readonly number[], offset: number): number {
  let low = 0;
  let high = edges.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((edges[middle] ?? 0) <= offset) low = middle;
    else high = middle - 1;
  }
  return low;
}
