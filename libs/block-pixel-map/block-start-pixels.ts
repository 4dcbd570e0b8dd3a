import type { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { createAtom } from 'mobx';
import { BlockPixelMapMode } from './block-pixel-map-mode';

export type BlockHeaderWidthFunc = (headerType: BlockHeaderType) => number;
type HeaderTypes = readonly BlockHeaderType[] | undefined;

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

  get lastBlockStartPix(): number {
    return this.values.at(-1) ?? 0;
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

  /** The previous block is the last one in the list. */
  blockAppended(
    ticksPerPixel: number,
    previousBlockLength: number,
    previousBlockHeaderType: BlockHeaderType | undefined,
  ): void {
    const hasHeader = this.starts.length > 1 && previousBlockHeaderType !== undefined;
    const headerWidth = hasHeader ? this.blockHeaderWidthFunc(previousBlockHeaderType) : 0;
    this.starts.push(this.lastBlockStartPix + headerWidth + this.dataWidth(previousBlockLength, ticksPerPixel));
    this.atom.reportChanged();
  }

  /** For blocks that are gone. */
  keepOnly(count: number): void {
    if (this.starts.length <= Math.max(count, 1)) return;
    this.starts.length = Math.max(count, 1);
    this.atom.reportChanged();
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
