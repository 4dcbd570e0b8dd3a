import { bitsOfRank, rankOfBits } from '../signals/float-order';
import type { RangeSamples } from './range-samples';

/** Sorting fewer is quicker than counting them. */
const kFewSamples = 20_000;
/** So many are kept while they are counted; more are read again each time. */
const kMostKept = 2_000_000;
const kHalfBits = 0x10000;
const counts = new Uint32Array(kHalfBits);

/** Some samples, gaps among them. */
type Pieces = () => Iterable<{ values: Float64Array; count: number }>;

/**
 * The middle value; of an even number the mean of the middle two. A long range is counted twice instead of being sorted:
 * once by the upper halves of its values' bits, once by the lower halves of those where the middle lies.
 */
export function median(samples: RangeSamples): number | undefined {
  const length = samples.parts.reduce((sum, { first, end }) => sum + end - first, 0);
  if (length > kMostKept) return middleByCounting(() => samples.pieces());
  const values = validSamples(samples, length);
  if (values.length === 0) return undefined;
  if (values.length > kFewSamples) return middleByCounting(() => [{ values, count: values.length }]);
  values.sort();
  return (values[(values.length - 1) >> 1] + values[values.length >> 1]) / 2;
}

function validSamples(samples: RangeSamples, length: number): Float64Array {
  const valid = new Float64Array(length);
  let total = 0;
  for (const { values, count: read } of samples.pieces()) {
    for (let i = 0; i < read; i++) if (!Number.isNaN(values[i])) valid[total++] = values[i];
  }
  return valid.subarray(0, total);
}

function middleByCounting(pieces: Pieces): number | undefined {
  let total = 0;
  count(pieces, rank => {
    counts[rank >>> 16]++;
    total++;
  });
  if (total === 0) return undefined;
  const places = [(total - 1) >> 1, total >> 1].map(place => findPlace(place));
  const [lower, upper] = places.map(({ index, before }, i) => {
    count(pieces, rank => {
      if (rank >>> 16 === index) counts[rank & 0xffff]++;
    });
    return index * kHalfBits + findPlace(((total - 1 + i) >> 1) - before).index;
  });
  return (valueOfRank(lower) + valueOfRank(upper)) / 2;
}

const single = new Float32Array(1);
const bits = new Uint32Array(single.buffer);

/** Ranks are whole numbers in the order of the values. */
function count(pieces: Pieces, take: (rank: number) => void): void {
  counts.fill(0);
  for (const { values, count: length } of pieces()) {
    for (let i = 0; i < length; i++) {
      if (Number.isNaN(values[i])) continue;
      single[0] = values[i];
      take(rankOfBits(bits[0]));
    }
  }
}

/** Where the count reaches a place in the order, and what lies before. */
function findPlace(place: number): { index: number; before: number } {
  let before = 0;
  let index = 0;
  while (before + counts[index] <= place) before += counts[index++];
  return { index, before };
}

function valueOfRank(rank: number): number {
  bits[0] = bitsOfRank(rank);
  return single[0];
}
