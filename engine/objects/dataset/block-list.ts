import type { UnitSysImpl } from '../units/unit';
import { Block, type BlockSource } from './block';
import { RecordedInputs } from './recorded-inputs';

/** Ticks of one recorded block that are not shown. Without an id the deletion cannot be undone any more. */
export interface Removed {
  source: BlockSource;
  from: number;
  to: number;
  deletionId: string | undefined;
  /** Of the block they were in: an undo that finds nothing left of it takes them from here. */
  units: Map<string, UnitSysImpl>;
}

/** A place against the recorded block itself, so that deletions and their undo move it along. */
export interface Anchor {
  source: BlockSource;
  tick: number;
  /** It stands at the end of what lies before its tick, where the tick itself was cut off. */
  isAtEnd: boolean;
}

/**
 * The blocks of a dataset: what is left of its recorded blocks when the removed stretches are taken out. So a deletion and
 * its undo copy nothing, and an undo restores exactly what its deletion took, also after others.
 */
export class BlockList {
  blocks: Block[] = [];
  removed: Removed[] = [];
  private sources: BlockSource[] = [];
  /** Also what is deleted, as long as an undo may bring it back. */
  readonly recordedInputs = new RecordedInputs(() => this.sources);
  readonly shownInputs = new RecordedInputs(() => this.blocks);

  get all(): readonly BlockSource[] {
    return this.sources;
  }

  add(source: BlockSource, units: Map<string, UnitSysImpl>): Block {
    const block = new Block(source, 0, undefined, units);
    this.sources.push(source);
    this.blocks.push(block);
    return block;
  }

  /** Puts a stored list back; `unitsAt` finds the units of the block that begins at a tick. */
  restore(
    sources: readonly BlockSource[],
    removed: Removed[],
    unitsAt: (source: BlockSource, first: number) => Map<string, UnitSysImpl>,
  ): void {
    this.sources = [...sources];
    this.removed = removed;
    this.blocks = this.runs().map(({ source, first, end }) => new Block(source, first, end, unitsAt(source, first)));
  }

  /** A monitored block has ended. */
  drop(source: BlockSource): void {
    this.sources = this.sources.filter(other => other !== source);
    this.blocks = this.blocks.filter(block => block.source !== source);
  }

  /** Removes the ticks from the left position up to, not including, the right one. */
  delete(deletionId: string, left: { block: number; tick: number }, right: { block: number; tick: number }): void {
    if (this.removed.some(removed => removed.deletionId === deletionId)) return;
    this.blocks.forEach((block, index) => {
      if (index < left.block || index > right.block) return;
      const from = index === left.block ? Math.ceil(block.tickAt(left.tick)) : 0;
      const to = index === right.block ? Math.ceil(block.tickWithin(right.tick)) : block.ticks;
      // A run that was killed in its first second leaves a block without length.
      const takesEmptyBlock = block.ticks === 0 && from === 0 && (index < right.block || right.tick > 0);
      if (to <= from && !takesEmptyBlock) return;
      const { source, first, units } = block;
      this.removed.push({ source, from: first + from, to: first + to, deletionId, units });
    });
    this.rebuild();
  }

  undo(deletionId: string): void {
    const restored = this.removed.filter(removed => removed.deletionId === deletionId);
    if (restored.length === 0) return;
    this.removed = this.removed.filter(removed => removed.deletionId !== deletionId);
    this.rebuild(restored);
  }

  /** Deletions made so far stay. */
  forgetDeletions(): void {
    for (const removed of this.removed) removed.deletionId = undefined;
    this.sources = this.sources.filter(source => this.blocks.some(block => block.source === source));
    this.removed = this.removed.filter(({ source }) => this.sources.includes(source));
  }

  /** The block that shows a place, and its index. */
  find({ source, tick, isAtEnd }: Anchor): { index: number; block: Block } | undefined {
    const index = this.blocks.findIndex(({ source: shown, first, end = Number.POSITIVE_INFINITY }) => {
      if (shown !== source) return false;
      return isAtEnd ? tick > first && tick <= end : tick >= first && tick < end;
    });
    const block = this.blocks[index];
    return block && { index, block };
  }

  /** Undefined without such a block. */
  anchor(block: Block | undefined, offset: number): Anchor | undefined {
    if (!block) return undefined;
    const { source, first, end } = block;
    return { source, tick: first + offset, isAtEnd: offset > 0 && first + offset === end };
  }

  /** Ticks of a store's recorded blocks that are shown or can be brought back. */
  needed(store: number): { block: number; first: number; end: number }[] {
    return this.sources
      .filter(source => source.store === store && source.recorded.number > 0)
      .flatMap(source => {
        const block = source.recorded.number;
        const gone = this.removed.filter(one => one.source === source && one.deletionId === undefined);
        const needed: { block: number; first: number; end: number }[] = [];
        let first = 0;
        for (const { from, to } of gone.sort((a, b) => a.from - b.from)) {
          if (from > first) needed.push({ block, first, end: from });
          first = to;
        }
        // It may have grown by the time this is read.
        if (first < source.recorded.ticks || source.recorded.isFilling) {
          needed.push({ block, first, end: Number.MAX_SAFE_INTEGER });
        }
        return needed;
      });
  }

  private rebuild(restored: readonly Removed[] = []): void {
    const former = this.blocks;
    this.blocks = this.runs().map(({ source, first, end }) => {
      const same = former.find(block => block.source === source && block.first === first && block.end === end);
      if (same) return same;
      const overlapping = (from: number, to: number) => from < (end ?? Number.POSITIVE_INFINITY) && to > first;
      const units =
        former.find(block => block.source === source && overlapping(block.first, block.end ?? Number.POSITIVE_INFINITY))
          ?.units ?? restored.find(one => one.source === source && overlapping(one.from, one.to))?.units;
      return new Block(source, first, end, new Map(units));
    });
  }

  private runs(): { source: BlockSource; first: number; end: number | undefined }[] {
    return this.sources.flatMap(source => {
      const runs: { source: BlockSource; first: number; end: number | undefined }[] = [];
      const gaps = this.removed.filter(removed => removed.source === source).sort((a, b) => a.from - b.from);
      let first = 0;
      for (const { from, to } of gaps) {
        if (from > first) runs.push({ source, first, end: from });
        first = Math.max(first, to);
      }
      if (gaps.length === 0 || first < source.recorded.ticks) runs.push({ source, first, end: undefined });
      return runs;
    });
  }
}
