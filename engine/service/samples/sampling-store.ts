import type { RecordedBlock } from 'engine/protocol/records';
import { kLevels } from 'engine/samples/levels';
import { completeTicks, MemorySeries, type PutAway } from 'engine/samples/memory-series';
import type { SampleSource } from 'engine/samples/sample-source';
import type { ScratchFile } from '../calculations/scratch-file';
import type { FileBlocks, FillingBlock } from './file-blocks';
import { ShiftedLevelsMaker } from './shifted-levels';

const kSecondsKept = 600;

type WritableSeries = SampleSource & {
  append(samples: Float32Array, coarser: readonly Float32Array[]): void;
  finish(): void;
};

interface Filling {
  readonly block: RecordedBlock;
  readonly series: readonly WritableSeries[];
  readonly rates: readonly number[];
  readonly inFile: FillingBlock | undefined;
  readonly isKept: boolean;
}

/**
 * Takes what devices sample, as it is handed over, into a recording's file. Of what is not recorded only the newest minutes are
 * kept, for this run.
 */
export class Store {
  /** Called when a block has more samples, or its last ones. */
  onGrown: (block: number) => void = () => {};
  readonly shifted: ShiftedLevelsMaker;
  private readonly inMemory = new Map<number, MemorySeries[]>();
  private filling: Filling | undefined;
  private holders = 0;

  constructor(
    readonly number: number,
    private readonly scratch: ScratchFile,
    readonly blocks: FileBlocks | undefined,
    shifted?: ShiftedLevelsMaker,
    private readonly onLetGo: () => void = () => {},
  ) {
    this.shifted = shifted ?? new ShiftedLevelsMaker(undefined);
  }

  /** The block being sampled, for a page that comes while one fills. */
  get fillingBlock(): RecordedBlock | undefined {
    return this.filling?.block;
  }

  get isHeld(): boolean {
    return this.holders > 0;
  }

  close(): void {
    for (const block of [...this.inMemory.keys()]) this.drop(block);
  }

  hold(): void {
    this.holders++;
  }

  letGo(): void {
    if (--this.holders === 0) this.onLetGo();
  }

  begin(block: RecordedBlock, isRecorded: boolean): void {
    const { number, ticks: _, isFilling: __, ...setup } = block;
    const rates = setup.channels.map(({ samplesPerTick }) => samplesPerTick);
    const inFile = isRecorded ? this.blocks?.begin(setup, number) : undefined;
    const series = inFile?.series ?? rates.map(rate => this.memorySeries(setup.secsPerTick, rate));
    if (!inFile) this.inMemory.set(block.number, series as MemorySeries[]);
    this.filling = { block: inFile?.block ?? block, series, rates, inFile, isKept: isRecorded };
  }

  /** Of each channel its samples, and what they add to the coarser levels, one behind the other. */
  append(counts: readonly number[], items: Float32Array): void {
    const { filling } = this;
    if (!filling) return;
    let at = 0;
    const parts = counts.map(count => {
      at += count;
      return items.subarray(at - count, at);
    });
    for (const [channel, series] of filling.series.entries()) {
      const [samples, ...coarser] = parts.slice(channel * kLevels.length, (channel + 1) * kLevels.length);
      if (samples) series.append(samples, coarser);
    }
    const ticks = completeTicks(filling.series, filling.rates);
    if (ticks <= filling.block.ticks) return;
    filling.block.ticks = ticks;
    this.onGrown(filling.block.number);
  }

  end(): void {
    const { filling } = this;
    if (!filling) return;
    const { block, series, rates, inFile, isKept } = filling;
    if (inFile) this.blocks?.end(inFile);
    else {
      for (const one of series) one.finish();
      block.ticks = completeTicks(series, rates);
      block.isFilling = false;
    }
    this.filling = undefined;
    if (!isKept) this.drop(block.number);
    this.onGrown(block.number);
  }

  source(block: number, place: number): SampleSource | undefined {
    return block < 0 ? this.inMemory.get(block)?.[place] : this.blocks?.source(block, place);
  }

  /** Names a series among those of this store. */
  seriesId(block: number, place: number): number {
    return block < 0 ? block * 1000 - place : (this.blocks?.seriesId(block, place) ?? 0);
  }

  private memorySeries(secsPerTick: number, samplesPerTick: number): MemorySeries {
    return new MemorySeries(Math.ceil((kSecondsKept / secsPerTick) * samplesPerTick), items => this.putAway(items));
  }

  private putAway(items: Float32Array): PutAway {
    try {
      const stored = this.scratch.put(items);
      return { read: () => this.scratch.get(stored), remove: () => this.scratch.remove(stored) };
    } catch {
      // Without room it counts as older than what is kept; whoever samples goes on.
      return { read: () => undefined, remove: () => {} };
    }
  }

  private drop(block: number): void {
    for (const one of this.inMemory.get(block) ?? []) one.drop();
    this.inMemory.delete(block);
  }
}
