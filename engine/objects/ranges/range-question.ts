import { commentsInRange } from 'engine/functions/ranges/comments-in-range';
import type { RangeClass } from 'engine/functions/ranges/range-classes';
import {
  type AskedPart,
  type DescribedSignal,
  packRanges,
  type RangeQuestion,
} from 'engine/protocol/calculation-messages';
import { UnitPrefix } from 'engine/protocol/enums';
import type { TickPosition } from 'engine/protocol/types';
import { describeSignal } from '../calculations/describe-signal';
import type { Block } from '../dataset/block';
import type { Channel } from '../dataset/channels';
import type { DatasetCore } from '../dataset/dataset-core';

/** As callers give it: −1 is the last block, offsets may lie outside their blocks. */
export interface TickRange {
  startBlock: number;
  startOffset: number;
  endBlock: number;
  endOffset: number;
}

export interface CycleSettings {
  preset: string;
  value: number;
}

/** What is to be worked out of ranges, as things are now. */
export interface RangeTopic {
  kind: RangeClass;
  dataset: DatasetCore;
  /** Absent while there is none of that name. */
  channel: Channel | undefined;
  usesDelta: boolean;
  /** For cycles only. */
  cycles: CycleSettings | undefined;
  /** The place of the block that fills, −1 for none. */
  fillingBlock: number;
}

/** What is quickly worked out shares no question with what takes longer. */
export function isSameSignal(a: RangeTopic, b: RangeTopic): boolean {
  return (
    a.channel === b.channel &&
    a.dataset === b.dataset &&
    a.usesDelta === b.usesDelta &&
    a.cycles?.preset === b.cycles?.preset &&
    a.cycles?.value === b.cycles?.value &&
    a.kind.isQuick === b.kind.isQuick
  );
}

export function isSameRange(a: TickRange, b: TickRange): boolean {
  return (
    a.startOffset === b.startOffset &&
    a.endOffset === b.endOffset &&
    a.startBlock === b.startBlock &&
    a.endBlock === b.endBlock
  );
}

/** What the service needs to know for working some things out of each of some ranges. */
export function makeRangeQuestion(
  { dataset, channel, usesDelta, cycles }: RangeTopic,
  kinds: readonly RangeClass[],
  ranges: readonly TickRange[],
): Omit<RangeQuestion, 'id'> {
  if (!channel) throw new Error('The signal does not exist yet.');
  const { blocks } = dataset.blocks;
  const signals = new Map<Block, { place: number; signal: DescribedSignal }>();
  const placeIn = (block: Block) => {
    const known = signals.get(block) ?? { place: signals.size, signal: signalIn(dataset, block, channel) };
    signals.set(block, known);
    return known.place;
  };
  const lastOf = ({ endBlock }: TickRange) => (endBlock === -1 ? blocks.length - 1 : endBlock);
  const partsOf = (range: TickRange): AskedPart[] => {
    const parts: { block: Block; left: number; right: number }[] = [];
    const last = lastOf(range);
    for (let index = Math.max(0, range.startBlock); index <= last && index < blocks.length; index++) {
      const block = blocks[index] as Block;
      const left = index === range.startBlock ? block.tickWithin(range.startOffset) : 0;
      const right = index === last ? endWithin(block, range.endOffset) : block.ticks;
      parts.push({ block, left, right });
    }
    // An end on the line between two blocks takes no part of the block that it only touches.
    const withTicks = parts.filter(({ left, right }) => Math.ceil(left) < Math.ceil(right));
    return (withTicks.length > 0 ? withTicks : parts.slice(-1)).map(({ block, left, right }) => ({
      signal: placeIn(block),
      left: left * block.secsPerTick,
      right: right * block.secsPerTick,
    }));
  };
  const needsComments = kinds.some(({ source }) => source === 'comments');
  const annotations = needsComments ? dataset.annotations.all().filter(dataset.annotationsOn([channel.id])) : [];
  const commentsOf = (range: TickRange): string[] =>
    commentsInRange(
      annotations,
      positionIn(blocks, range.startBlock, range.startOffset),
      positionIn(blocks, lastOf(range), range.endOffset),
      block => blocks[block]?.ticks ?? 0,
    );
  const reference = usesDelta && kinds.some(({ isRelative }) => isRelative) ? dataset.deltaOf(channel.id) : undefined;
  // Both note the signals that they name.
  const parts = ranges.map(partsOf);
  const delta = reference && {
    signal: placeIn(reference.block),
    at: reference.offset * reference.block.secsPerTick,
  };
  return {
    classNames: kinds.map(({ className }) => className),
    ranges: packRanges(parts),
    signals: Array.from(signals.values(), ({ signal }) => signal),
    comments: needsComments ? ranges.map(commentsOf) : undefined,
    delta,
    preset: cycles?.preset ?? '',
    detectionValue: cycles?.value,
  };
}

/** One that fills may still get there: cut to what it has by now, the range would seem to be complete. */
function endWithin(block: Block, offset: number): number {
  return block.isFilling ? Math.max(0, block.tickAt(offset)) : block.tickWithin(offset);
}

function positionIn(blocks: readonly Block[], blockIndex: number, offset: number): TickPosition {
  return { blockIndex, offsetInBlock: blocks[blockIndex]?.tickAt(offset) ?? offset };
}

function signalIn(dataset: DatasetCore, block: Block, channel: Channel): DescribedSignal {
  const data = dataset.data(block, channel.id);
  if (data) return describeSignal(block, data, channel);
  // The block counts for its length all the same.
  const samplesPerSec = 1 / block.secsPerTick;
  const look = { factor: 1, offset: 0, unit: '', prefix: UnitPrefix.kNoPrefix, min: -1, max: 1, noise: 0 };
  return { samplesPerSec, startsAt: 0, ...look, hasEvents: false };
}
