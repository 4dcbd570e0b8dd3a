import { commentsInRange } from 'engine/functions/ranges/comments-in-range';
import type { RangeClass } from 'engine/functions/ranges/range-classes';
import type { DescribedSignal, RangeQuestion } from 'engine/protocol/calculation-messages';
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

/** Signals as they are now, each described once for many questions. */
export class SignalDescriptions {
  private readonly byBlock = new Map<Block, Map<Channel, DescribedSignal>>();

  in(dataset: DatasetCore, block: Block, channel: Channel): DescribedSignal {
    const known = this.byBlock.get(block) ?? new Map<Channel, DescribedSignal>();
    this.byBlock.set(block, known);
    const described = known.get(channel) ?? signalIn(dataset, block, channel);
    known.set(channel, described);
    return described;
  }
}

/** What the service needs to know for working one thing out of one range. */
export function makeRangeQuestion(
  dataset: DatasetCore,
  { className, groupName, isRelative }: RangeClass,
  channel: Channel,
  range: TickRange,
  { preset, value }: CycleSettings,
  usesDelta: boolean,
  signals: SignalDescriptions,
): Omit<RangeQuestion, 'id'> {
  const { blocks } = dataset.blocks;
  const endBlock = range.endBlock === -1 ? blocks.length - 1 : range.endBlock;
  const parts = blocks.flatMap((block, index) => {
    if (index < range.startBlock || index > endBlock) return [];
    const left = index === range.startBlock ? block.tickWithin(range.startOffset) : 0;
    const right = index === endBlock ? block.tickWithin(range.endOffset) : block.ticks;
    const { secsPerTick } = block;
    return [{ signal: signals.in(dataset, block, channel), left: left * secsPerTick, right: right * secsPerTick }];
  });
  const delta = usesDelta && isRelative ? dataset.deltaOf(channel.id) : undefined;
  const comments =
    groupName === 'Comments'
      ? commentsInRange(
          dataset.annotations.all(),
          { id: channel.id, subject: dataset.channels.subjectOf(channel) },
          positionIn(blocks, range.startBlock, range.startOffset),
          positionIn(blocks, endBlock, range.endOffset),
          block => blocks[block]?.ticks ?? 0,
        )
      : [];
  return {
    className,
    parts,
    delta: delta && {
      signal: signals.in(dataset, delta.block, channel),
      at: delta.offset * delta.block.secsPerTick,
    },
    comments,
    preset,
    detectionValue: value,
  };
}

function positionIn(blocks: readonly Block[], blockIndex: number, offset: number): TickPosition {
  return { blockIndex, offsetInBlock: blocks[blockIndex]?.tickAt(offset) ?? offset };
}

function signalIn(dataset: DatasetCore, block: Block, channel: Channel): DescribedSignal {
  const data = dataset.data(block, channel.id);
  if (data) return describeSignal(block, data, channel);
  // The block counts for its length all the same.
  const samplesPerSec = 1 / block.secsPerTick;
  const look = { factor: 1, offset: 0, unit: '', prefix: UnitPrefix.kNoPrefix, min: -1, max: 1 };
  return { samplesPerSec, startsAt: 0, ...look, hasEvents: false };
}
