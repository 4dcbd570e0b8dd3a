import type { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { createAtom } from 'mobx';
import { BlockPixelMapMode } from './block-pixel-map-mode';

export type BlockHeaderWidthFunc = (headerType: BlockHeaderType) => number;
type HeaderTypes = readonly BlockHeaderType[] | undefined;

interface LaidOutBlocks {
  readonly blockTicks: readonly number[];
  readonly blockHeaderTypes: HeaderTypes;
  readonly ticksPerPixel: number;
}

/** A width that is whole but for the error of its division must not become a pixel wider. */
const kDivisionError = 1e-6;

/**
 * Where each block begins on the axis of virtual pixels. A plain list with one mark for observers: it is read many times a
 * frame. It is never empty, since a recording without blocks still has a place for the first one.
 */
export class BlockStartPixels {
  private readonly starts: number[] = [0];
  private readonly atom = createAtom('starts of blocks');

  constructor(
    readonly mode: BlockPixelMapMode,
    readonly blockHeaderWidthFunc: BlockHeaderWidthFunc,
    ticksPerPixel: number,
    blockTicks: readonly number[],
    blockHeaderTypes: HeaderTypes,
  ) {
    this.dataChanged(ticksPerPixel, blockTicks, blockHeaderTypes);
  }

  get values(): readonly number[] {
    this.atom.reportObserved();
    return this.starts;
  }

  dataChanged(ticksPerPixel: number, blockTicks: readonly number[], blockHeaderTypes: HeaderTypes): void {
    const { starts } = this;
    // Copied at once: item by item, an observable list is read a hundred times slower.
    const ticks = blockTicks.slice();
    const headerTypes = blockHeaderTypes?.slice();
    const count = ticks.length;
    let start = 0;
    for (let i = 0; i < count; i++) {
      starts[i] = start;
      start += this.headerWidth(i, headerTypes) + this.dataWidth(ticks[i] ?? 0, ticksPerPixel);
    }
    starts.length = Math.max(count, 1);
    this.atom.reportChanged();
  }

  ticksPerPixelChanged(ticksPerPixel: number, blockTicks: readonly number[], blockHeaderTypes: HeaderTypes): void {
    this.dataChanged(ticksPerPixel, blockTicks, blockHeaderTypes);
  }

  /**
   * Adds the starts of blocks that have begun, and drops those of blocks that are gone. Tells nobody: who reads the starts also
   * observes how many blocks there are.
   */
  setCount(count: number, { blockTicks, blockHeaderTypes, ticksPerPixel }: LaidOutBlocks): void {
    const { starts } = this;
    while (starts.length < count) {
      const previous = starts.length - 1;
      const width =
        this.headerWidth(previous, blockHeaderTypes) + this.dataWidth(blockTicks[previous] ?? 0, ticksPerPixel);
      starts.push((starts[previous] ?? 0) + width);
    }
    if (starts.length > count) starts.length = Math.max(count, 1);
  }

  /** Nothing lies left of the first block, and nothing begins after the last one. */
  headerWidth(blockIndex: number, blockHeaderTypes: HeaderTypes): number {
    if (blockIndex <= 0 || !blockHeaderTypes || blockIndex >= blockHeaderTypes.length) return 0;
    return this.blockHeaderWidthFunc(blockHeaderTypes[blockIndex] as BlockHeaderType);
  }

  /** The room that the data of a block take. */
  dataWidth(ticks: number, ticksPerPixel: number): number {
    const width = ticks / ticksPerPixel;
    return this.mode & BlockPixelMapMode.RoundDataPixelsUp ? Math.ceil(width - kDivisionError) : width;
  }
}
