import type { SignalReader } from 'engine/functions/run/signal-reader';
import type { DescribedSignal } from 'engine/protocol/calculation-messages';
import { type Block, type ChannelData, type Range, unitIn } from '../dataset/block';
import type { Channel } from '../dataset/channels';
import type { UnitSysImpl } from '../units/unit';

/** A channel of one block, as the service needs to know it for computing from it: its values are those that the user sees. */
export function describeSignal(block: Block, data: ChannelData, channel: Channel | undefined): DescribedSignal {
  const samplesPerSec = rate(data.samplesPerTick, block.secsPerTick);
  return {
    // What the page computes itself is out of the service's reach.
    piece: data.local ? undefined : data.piece,
    samplesPerSec,
    startsAt: data.sampleAtTickZero === 0 ? 0 : -data.sampleAtTickZero / samplesPerSec,
    ...lookOf(unitIn(block, data), data.range),
    hasEvents: channel?.calculated?.hasEvents ?? false,
  };
}

/** The same of a channel in the next block. */
export function describeToCome(
  unit: UnitSysImpl,
  range: Range,
  samplesPerTick: number,
  secsPerTick: number,
  hasEvents: boolean,
): DescribedSignal {
  return { samplesPerSec: rate(samplesPerTick, secsPerTick), startsAt: 0, ...lookOf(unit, range), hasEvents };
}

/** Enough of a signal to find out what a calculation makes of it; nobody reads its samples. */
export function asReader(signal: DescribedSignal): SignalReader {
  const reader: SignalReader = { ...signal, samples: 0, isFinished: false, read: () => {} };
  if (signal.hasEvents) reader.readMarks = () => {};
  return reader;
}

function lookOf(unit: UnitSysImpl, { min, max, noise }: Range) {
  const { factor, offset } = unit.unprefixedLine();
  const ends = [min * factor + offset, max * factor + offset];
  return {
    factor,
    offset,
    unit: unit.unprefixedName,
    prefix: unit.shownPrefix,
    min: Math.min(...ends),
    max: Math.max(...ends),
    noise,
  };
}

/** 0.1 a tick at 0.001 s a tick are 100 a second, not 100.00000000000001. */
function rate(samplesPerTick: number, secsPerTick: number): number {
  return Number((samplesPerTick / secsPerTick).toPrecision(14));
}
