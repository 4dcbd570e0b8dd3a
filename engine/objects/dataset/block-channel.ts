/*
 * Answers for one channel of one block: its sample count, its line from ticks to samples, its unit
 * and its first y range. The block index decides who answers: for the prototype index an object
 * that reads the channel's settings to come, otherwise one that reads the channel's data in the
 * block found. Both work out their answers at each call, so they follow a block that fills or a
 * unit that is replaced.
 */
import { TRecordIndexConsts } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { BlockChannelSys, DatasetSys, UnitSys, YRange } from 'engine/protocol/types';
import { UnitSysImpl } from '../units/unit';
import { type Block, type ChannelData, defaultYRange, rangeOf, unitIn } from './block';
import type { Channel } from './channels';
import type { DatasetCore } from './dataset-core';

/** A channel in a block. It goes on answering when its block is gone, as that of a monitored one is at its end. */
export class BlockChannel implements BlockChannelSys {
  constructor(
    private readonly block: Block,
    private readonly data: ChannelData,
  ) {}

  numberOfSamples(): number {
    return this.data.samples;
  }

  /**
   * The sample at a tick is sampleAtTickZero + tick * samplesPerTick. A block cut to begin at
   * recorded tick 5, with 0.5 samples per tick, begins with sample 2, so its tick 0 lies at 0.5.
   */
  getTickToSample(): { samplesPerTick: number; sampleAtTickZero: number } {
    const { samplesPerTick, sampleAtTickZero } = this.data;
    return { samplesPerTick, sampleAtTickZero };
  }

  getUnit(): UnitSys {
    return copyOf(unitIn(this.block, this.data));
  }

  getDefaultYRange(): YRange {
    return defaultYRange(unitIn(this.block, this.data), this.data.range);
  }

  hasDataSys(): boolean {
    return this.data.hasData;
  }

  release(): void {}
}

/** Stands for a channel in the next block: its settings, without data. */
export class PrototypeChannel implements BlockChannelSys {
  constructor(
    private readonly dataset: DatasetCore,
    private readonly channel: Channel,
  ) {}

  numberOfSamples(): number {
    return 0;
  }

  getTickToSample(): { samplesPerTick: number; sampleAtTickZero: number } {
    const { input, calculated } = this.channel;
    return { samplesPerTick: (calculated?.toCome ?? input)?.samplesPerTick ?? 1, sampleAtTickZero: 0 };
  }

  getUnit(): UnitSys {
    return copyOf(this.dataset.channels.unitToCome(this.channel));
  }

  /**
   * The range of a calculation goes before that of the input, and without either the full scale is
   * 10. A unit with factor 2 and offset 1 turns -10 to 10 into -19 to 21.
   */
  getDefaultYRange(): YRange {
    const { input, calculated } = this.channel;
    const range = calculated?.toCome?.range ?? rangeOf(input?.fullScale ?? 10);
    return defaultYRange(this.dataset.channels.unitToCome(this.channel), range);
  }

  hasDataSys(): boolean {
    return false;
  }

  release(): void {}
}

export function blockChannelOf(dataset: DatasetCore, block: number, id: string): BlockChannelSys | undefined {
  if (block === TRecordIndexConsts.kPrototypeRecord) {
    const channel = dataset.channels.find(id);
    return channel && new PrototypeChannel(dataset, channel);
  }
  // An index outside the list finds no block, and the answer is undefined as for an unknown
  // channel.
  const found = dataset.blocks.blocks[block];
  const data = found && dataset.data(found, id);
  return data && new BlockChannel(found, data);
}

/**
 * What a caller does to its copy leaves the unit kept for the block as it is.
 */
function copyOf(unit: UnitSysImpl): UnitSysImpl {
  return UnitSysImpl.from(unit.getTwoPointConversionValues());
}

/** The same object as `getBlockChannelSys` gives, for callers that construct it. */
export const BlockChannelSysImpl = class {
  /**
   * Throws where the dataset answers undefined. The object returned takes the place of the new
   * instance, so instanceof with this class is false for it.
   */
  constructor(dataset: DatasetSys, blockIndex: number, channelId: string) {
    const found = dataset.getBlockChannelSys(blockIndex, channelId);
    if (!found) throw new ZorbelError(`Block ${blockIndex} has no channel "${channelId}".`, 'CHANNEL');
    // biome-ignore lint/correctness/noConstructorReturn: both roads lead to the same kind of object
    return found;
  }
} as unknown as new (
  dataset: DatasetSys,
  blockIndex: number,
  channelId: string,
) => BlockChannelSys;
