import { SamplingRecordFlags, SysEventType } from 'engine/protocol/enums';
import type { RecordedChannel } from 'engine/protocol/records';
import type { ISetDatasetSamplingFakeSys } from 'engine/protocol/types';
import { MemorySeries } from 'engine/samples/memory-series';
import { SamplePiece } from 'engine/samples/sample-piece';
import { type BlockSource, rangeOf } from './block';
import type { DatasetCore } from './dataset-core';

const kMostTicksAtOnce = 65_536;

/** What fills a channel of a dataset without devices: one sample for each tick, computed on demand. */
export interface SampleGenerator {
  /** Fewer samples than asked for, even none, when it has come to its end. */
  next(count: number, samplesPerSec: number): Float32Array;
  rewind(): void;
}

/** Sampling without devices, as waveform previews do it: time passes only when the caller says so. */
export class FakeSampling implements ISetDatasetSamplingFakeSys {
  readonly generators = new Map<string, SampleGenerator>();
  private filling: { source: BlockSource; series: MemorySeries[] } | undefined;
  private samplesPerSec = 0;

  constructor(private readonly dataset: DatasetCore) {}

  startSampling(samplesPerSec: number): boolean {
    if (this.filling || !(samplesPerSec > 0)) return false;
    this.samplesPerSec = samplesPerSec;
    const series = [...this.generators].map(() => new MemorySeries());
    const recorded = {
      number: -1 - this.dataset.blocks.all.length,
      secsPerTick: Number((1 / samplesPerSec).toPrecision(15)),
      startUtc: Date.now(),
      zoneMinutes: -new Date().getTimezoneOffset(),
      flags: SamplingRecordFlags.kFirstRecordAfterDevicesStartSampling,
      channels: [...this.generators.keys()].map(id => this.setupOf(id)),
      ticks: 0,
      isFilling: true,
    };
    const source: BlockSource = {
      store: 0,
      recorded,
      newest: undefined,
      local: (place, first, end) => new SamplePiece(series[place] ?? new MemorySeries(), first, end),
    };
    this.filling = { source, series };
    this.dataset.blocks.add(source, this.dataset.channels.conversionsToCome());
    this.dataset.raise(SysEventType.kOnRecordStart, {
      recordFlags: recorded.flags,
      blockIndex: this.dataset.blocks.blocks.length - 1,
      blockLengthTicks: 0,
      blockSecsPerTick: recorded.secsPerTick,
    });
    return true;
  }

  stopSampling(): boolean {
    if (!this.filling) return false;
    const { source, series } = this.filling;
    this.filling = undefined;
    for (const one of series) one.finish();
    source.recorded.isFilling = false;
    this.dataset.raise(SysEventType.kOnRecordEnd);
    this.dataset.raise(SysEventType.kOnSamplingStopped);
    return true;
  }

  isSampling(): boolean {
    return this.filling !== undefined;
  }

  fakeSamplingUpdate(ticks: number): { samplingTicks: number; result: number } {
    if (!this.filling) return { samplingTicks: this.dataset.blocks.blocks[0]?.ticks ?? 0, result: 1 };
    const { source, series } = this.filling;
    const wanted = Math.min(Math.ceil(ticks), kMostTicksAtOnce);
    const computed = [...this.generators.values()].map(generator => generator.next(wanted, this.samplesPerSec));
    // The channels of a block are equally long.
    const added = computed.length === 0 ? 0 : Math.min(...computed.map(({ length }) => length));
    computed.forEach((samples, i) => {
      series[i]?.append(samples.subarray(0, added));
    });
    if (added > 0) {
      source.recorded.ticks += added;
      this.dataset.raise(SysEventType.kOnSamplingUpdate);
    }
    return { samplingTicks: this.dataset.blocks.blocks[0]?.ticks ?? 0, result: added === Math.ceil(ticks) ? 0 : 1 };
  }

  /** The data is gone; channels, calculations and units stay, and the next data begins anew. */
  clear(): void {
    const samplesPerSec = this.samplesPerSec;
    const wasSampling = this.filling !== undefined;
    this.filling = undefined;
    for (const generator of this.generators.values()) generator.rewind();
    for (const source of [...this.dataset.blocks.all]) this.dataset.blocks.drop(source);
    this.dataset.values.forget();
    if (wasSampling) this.startSampling(samplesPerSec);
  }

  private setupOf(id: string): RecordedChannel {
    const { samplesPerSec } = this;
    const { defaultName, calculated } = this.dataset.requireChannel(id);
    const { baseUnit, basePrefix, range } = calculated?.toCome ?? { baseUnit: 'V', basePrefix: 1, range: rangeOf(10) };
    const fullScale = Math.max(Math.abs(range.min), Math.abs(range.max));
    return { id, defaultName, samplesPerTick: 1, fullScale, baseUnit, basePrefix, settings: { samplesPerSec } };
  }
}
