import { rankOfBits } from './float-order';
import type { Samples } from './samples';

/**
 * Writes the medians of the windows `k - half … k + half` for `k` from `from` to `to`. The samples of a few windows are
 * sorted once; the window then is a set of places in that order, and its middle moves by a step or two for each sample.
 */
export function writeMedians(
  samples: Samples,
  half: number,
  from: number,
  to: number,
  results: Float64Array,
  at: number,
): void {
  const batch = 8 * half + 256;
  for (let start = from; start < to; start += batch) {
    writeBatch(samples, half, start, Math.min(to, start + batch), results, at + start - from);
  }
}

function writeBatch(samples: Samples, half: number, from: number, to: number, results: Float64Array, at: number) {
  const { data } = samples;
  const begin = Math.max(samples.first, from - half);
  const end = Math.min(samples.end, to + half);
  const offset = begin - samples.first;
  const { placeOf, sorted } = sort(data, offset, end - begin);
  const isInside = new Uint8Array(sorted.length + 1);

  let count = 0;
  // `middle` is a place in the order, `below` the number of places inside the window before it.
  let middle = 0;
  let below = 0;
  let left = begin;
  let right = begin;
  for (let k = from; k < to; k++) {
    const newRight = Math.min(end, k + half + 1);
    for (; right < newRight; right++) {
      const place = placeOf[right - begin];
      if (place < 0) continue;
      isInside[place] = 1;
      count++;
      if (place < middle) below++;
    }
    for (const newLeft = Math.max(begin, k - half); left < newLeft; left++) {
      const place = placeOf[left - begin];
      if (place < 0) continue;
      isInside[place] = 0;
      count--;
      if (place < middle) below--;
    }
    if (Number.isNaN(data[k - samples.first])) {
      results[at + k - from] = Number.NaN;
      continue;
    }
    const wanted = (count - 1) >> 1;
    while (below > wanted) below -= isInside[--middle];
    while (below < wanted || isInside[middle] === 0) below += isInside[middle++];
    let upper = middle;
    if (count % 2 === 0)
      do upper++;
      while (isInside[upper] === 0);
    results[at + k - from] = (sorted[middle] + sorted[upper]) / 2;
  }
}

/**
 * The order of `data[from … from + count)`: for each the place it takes when sorted, −1 for a gap. A value and its number
 * are packed into one double, so that the language's own sort of numbers does the work.
 */
function sort(data: Float64Array, from: number, count: number): { placeOf: Int32Array; sorted: Float64Array } {
  const single = new Float32Array(count);
  const bits = new Uint32Array(single.buffer);
  const keys = new Float64Array(count);
  let valid = 0;
  for (let i = 0; i < count; i++) {
    const value = data[from + i];
    if (Number.isNaN(value)) continue;
    single[i] = value;
    keys[valid++] = rankOfBits(bits[i]) * 0x200000 + i;
  }
  const order = keys.subarray(0, valid).sort();
  const placeOf = new Int32Array(count).fill(-1);
  const sorted = new Float64Array(valid);
  for (let place = 0; place < valid; place++) {
    const i = order[place] % 0x200000;
    placeOf[i] = place;
    sorted[place] = data[from + i];
  }
  return { placeOf, sorted };
}
