/*
 * Scales positions and block lengths to a common tick, leaves the range arithmetic to the shared
 * functions, and scales the resulting positions back, so that only widths are in even ticks.
 */
import { getRangeWidthInTicks, getTickPositionsFromRange } from 'libs/block-pixel-map/tick-ranges';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import type { DraggingTicks } from './drag-region';

type TimedBlocks = Pick<Dataset, 'blockLengths'> & { datasetSys: Pick<Dataset['datasetSys'], 'secsPerTick'> };

/**
 * Measures a recording in ticks of its fastest block, so that the same width is the same time in all blocks. Positions are those
 * of the recording.
 */
export function makeEvenTicks({ blockLengths, datasetSys }: TimedBlocks): DraggingTicks {
  // Lengths and tick durations are read once, here: a recording that has grown since needs a new
  // object.
  const lengths = blockLengths.slice();
  const seconds = lengths.map((_, block) => datasetSys.secsPerTick(block));
  const shortest = seconds.reduce((least, tick) => Math.min(least, tick), Number.POSITIVE_INFINITY);
  // With ticks of 0.001 s and 0.004 s the factors are 1 and 4, so 100 ticks of the slower block
  // count as 400.
  const factorOf = (block: number) => (seconds[block] ?? shortest) / shortest;
  const evenLengths = lengths.map((ticks, block) => ticks * factorOf(block));
  const toEven = ({ blockIndex, offsetInBlock }: TickPositionRecord) =>
    makeTickPosition(blockIndex, offsetInBlock * factorOf(blockIndex));
  const fromEven = ({ blockIndex, offsetInBlock }: TickPositionRecord) =>
    makeTickPosition(blockIndex, offsetInBlock / factorOf(blockIndex));
  return {
    // Not scaled, unlike widths: `dragRegion` makes a position of it, which `toEven` would then
    // scale a second time.
    getBlockLengthTicks: block => lengths[block] ?? 0,
    getRangeWidthInTicks: (a, b) => getRangeWidthInTicks(toEven(a), toEven(b), evenLengths),
    getTickPositionsFromRange(anchor, side, width) {
      const range = getTickPositionsFromRange(toEven(anchor), side, width, evenLengths);
      return { leftTickPos: fromEven(range.leftTickPos), rightTickPos: fromEven(range.rightTickPos) };
    },
  };
}
