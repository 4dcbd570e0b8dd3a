import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import type { BlockSetup, ChannelSetup } from 'engine/protocol/records';
import type { DatasetSys } from 'engine/protocol/types';
import { samplesBeforeTick } from 'engine/samples/levels';
import type { BlockWriter } from 'engine/service/samples/block-writer';
import type { TestEngine } from './start-engine';

export interface TestChannel {
  samplesPerTick?: number;
  value: (sample: number) => number;
  setup?: Partial<ChannelSetup>;
}

/** A block as devices begin it. */
export const blockSetup = (
  channels: readonly Omit<TestChannel, 'value'>[],
  { secsPerTick = 0.001, startUtc = 0, zoneMinutes = 0, flags = 0 } = {},
): BlockSetup => ({
  secsPerTick,
  startUtc,
  zoneMinutes,
  flags,
  channels: channels.map(({ samplesPerTick = 1, setup }, i) => ({
    id: String(i),
    defaultName: `Input ${i + 1}`,
    samplesPerTick,
    fullScale: 10,
    baseUnit: 'V',
    basePrefix: 1,
    settings: { samplesPerSec: samplesPerTick / secsPerTick },
    ...setup,
  })),
});

/** Begins a block in a dataset without any device. */
export function beginBlock(
  engine: TestEngine,
  dataset: DatasetSys,
  channels: readonly TestChannel[],
  options?: Parameters<typeof blockSetup>[1],
): BlockWriter {
  const store = engine.parts.stores.get(sampledDatasetOf(dataset)?.store ?? 0);
  return store.begin(blockSetup(channels, options));
}

/** Adds the samples up to a tick, as the channels define them. */
export function appendUpTo(writer: BlockWriter, channels: readonly TestChannel[], tick: number): void {
  channels.forEach(({ samplesPerTick = 1, value }, i) => {
    const from = samplesBeforeTick(writer.block.ticks, samplesPerTick);
    const to = samplesBeforeTick(tick, samplesPerTick);
    writer.append(
      i,
      Float32Array.from({ length: to - from }, (_, k) => value(from + k)),
    );
  });
  writer.publish();
}

/** A whole block of the given length. */
export async function recordBlock(
  engine: TestEngine,
  dataset: DatasetSys,
  channels: readonly TestChannel[],
  ticks: number,
  setup?: Parameters<typeof beginBlock>[3],
): Promise<void> {
  const writer = beginBlock(engine, dataset, channels, setup);
  appendUpTo(writer, channels, ticks);
  writer.end();
  await engine.settle();
}

/** Far enough from the end that no memory of the newest samples has it. */
const kTicksBeforeEnd = 200_000;

/** Called before something is measured: a recording that is short, or repeats its last value, would be very quick. */
export function needRecorded(dataset: DatasetSys, ticks: number, valueAt: (tick: number) => number | undefined): void {
  const length = dataset.getBlockLengthTicks(0);
  const tick = ticks - kTicksBeforeEnd;
  const value = dataset.getSignalValue(0, '0', 0, tick);
  if (length === ticks && value === valueAt(tick)) return;
  throw new Error(`The recording has ${length} of ${ticks} ticks, and ${value} at tick ${tick}.`);
}
