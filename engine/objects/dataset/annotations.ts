import { kUndefinedCommentNum, TTickIndexConsts } from 'engine/protocol/enums';
import type { StoredAnnotation } from 'engine/protocol/records';
import type { AnnotationRecord } from 'engine/protocol/types';
import type { Block, BlockSource } from './block';
import type { BlockList } from './block-list';

/** Where an annotation stands: against the recorded block itself, so that deletions and their undo move it along. */
interface Anchored {
  readonly record: Readonly<AnnotationRecord>;
  source: BlockSource | undefined;
  tick: number;
  isAtEnd: boolean;
  /** Number of a recorded block that is not shown yet. */
  block?: number | undefined;
}

/** An annotation that can be seen, and where. */
export interface Placed {
  readonly anchored: Anchored;
  blockIndex: number;
  offsetInBlock: number;
}

/**
 * The annotations of a dataset. Those in deleted data are kept out of sight until their deletion is undone. The page gives
 * even numbers and the service odd ones, both rising, so neither has to ask the other.
 */
export class Annotations {
  /** A caller has added, changed or deleted one. */
  onChanged: () => void = () => {};
  private readonly byId = new Map<number, Anchored>();
  /** Of devices and stimuli, as the service writes them by itself with the samples. */
  private readonly ofService = new Set<number>();
  private nextNumber = 2;
  /** By position, then number; made anew when annotations or blocks have changed. */
  private placed: { of: string; blocks: readonly Block[]; list: Placed[] } | undefined;

  constructor(private readonly blocks: BlockList) {}

  get next(): number {
    return this.nextNumber;
  }

  set next(number: number) {
    this.nextNumber = number;
  }

  /** The number is never given again. */
  takeNumber(): number {
    const number = this.nextNumber;
    this.nextNumber += 2;
    return number;
  }

  /** Stores the record under `id`, or under a new number when the record asks for one, and answers that. */
  add(record: AnnotationRecord, id: number): number | undefined {
    const isNew = record.id === kUndefinedCommentNum;
    const number = isNew ? this.takeNumber() : id;
    this.set({ ...record, id: number });
    return isNew ? number : undefined;
  }

  set(record: AnnotationRecord): void {
    this.countUpTo(record.id);
    this.ofService.delete(record.id);
    const block = this.blocks.blocks[record.blockIndex];
    const offset = block ? limited(block, block.tickAt(record.offsetInBlock)) : record.offsetInBlock;
    const anchor = this.blocks.anchor(block, offset) ?? { source: undefined, tick: offset, isAtEnd: false };
    this.keep({ record: copyOf(record), ...anchor });
    this.onChanged();
  }

  delete(id: number): void {
    if (this.forget(id)) this.onChanged();
  }

  get(id: number): AnnotationRecord | undefined {
    const anchored = this.byId.get(id);
    const placed = anchored && this.place(anchored);
    return placed && present(placed);
  }

  /** Its block is still to be announced, and it with the block. */
  isToCome(id: number): boolean {
    const { source, block } = this.byId.get(id) ?? {};
    return source === undefined && block !== undefined;
  }

  /** By position, then number. */
  all(): AnnotationRecord[] {
    return this.inOrder().map(present);
  }

  /** Both ends included. The chart asks with every frame, so what lies outside costs nothing, and nothing is copied. */
  inRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): readonly Placed[] {
    const { blocks } = this.blocks;
    const first = blocks[startBlock]?.tickAt(startOffset) ?? startOffset;
    // Some may stand behind what the page knows of a filling block.
    const last = endOffset === TTickIndexConsts.kRecordEndOffset ? Number.POSITIVE_INFINITY : endOffset;
    const list = this.inOrder();
    const from = countWhile(
      list,
      at => at.blockIndex < startBlock || (at.blockIndex === startBlock && at.offsetInBlock < first),
    );
    const to = countWhile(
      list,
      at => at.blockIndex < endBlock || (at.blockIndex === endBlock && at.offsetInBlock <= last),
    );
    return list.slice(from, to);
  }

  /** A monitored block has ended. */
  dropIn(source: BlockSource): void {
    for (const [id, anchored] of this.byId) if (anchored.source === source) this.forget(id);
  }

  /** The service has made it, or has been told how it goes on. */
  noteOfService(id: number): void {
    this.ofService.add(id);
  }

  /** The samples from this tick on are lost, and what the service had marked in them. What the user has written or changed stays. */
  dropMarksFrom(source: BlockSource, tick: number): void {
    for (const id of this.ofService) {
      const anchored = this.byId.get(id);
      if (anchored?.source === source && anchored.tick >= tick) this.forget(id);
    }
  }

  /** Deletions can no longer be undone. */
  forgetHidden(): void {
    for (const [id, anchored] of this.byId) if (anchored.source && !this.place(anchored)) this.forget(id);
  }

  stored(id: number): StoredAnnotation | undefined {
    const anchored = this.byId.get(id);
    if (!anchored) return undefined;
    return storedForm(anchored);
  }

  store(): { stored: StoredAnnotation; source: BlockSource | undefined }[] {
    return [...this.byId.values()].map(anchored => ({ stored: storedForm(anchored), source: anchored.source }));
  }

  /** Without its block it stays out of sight until `adopt` brings that. */
  restore({ block, tick, isAtEnd = false, ...record }: StoredAnnotation, source: BlockSource | undefined): void {
    this.countUpTo(record.id);
    this.keep({ record, source, tick, isAtEnd, block });
  }

  /** A block has come: what was made for it earlier belongs to it. Answers the numbers of those that can be seen now. */
  adopt(source: BlockSource, index: number): number[] {
    const shown: number[] = [];
    for (const [id, anchored] of this.byId) {
      const { block, record } = anchored;
      const isForIt = block === undefined ? record.blockIndex === index : block === source.recorded.number;
      if (anchored.source || !isForIt) continue;
      this.keep({ ...anchored, source });
      if (block !== undefined) shown.push(id);
    }
    return shown;
  }

  private countUpTo(id: number): void {
    if (id >= this.nextNumber) this.nextNumber = id + (id % 2 === 0 ? 2 : 1);
  }

  private keep(anchored: Anchored): void {
    const { id } = anchored.record;
    const list = this.byId.has(id) ? undefined : this.placed?.list;
    this.byId.set(id, anchored);
    const placed = this.place(anchored);
    // One after the other comes while somebody records: the order of all others stays.
    if (!list) this.placed = undefined;
    else if (placed)
      list.splice(
        countWhile(list, other => compare(other, placed) < 0),
        0,
        placed,
      );
  }

  private forget(id: number): boolean {
    this.placed = undefined;
    this.ofService.delete(id);
    return this.byId.delete(id);
  }

  private inOrder(): readonly Placed[] {
    const { blocks } = this.blocks;
    const last = blocks.at(-1);
    const of = `${blocks.length} ${last?.isFilling ? 'filling' : last?.ticks}`;
    if (this.placed?.blocks !== blocks || this.placed.of !== of) {
      const list = [...this.byId.values()].flatMap(anchored => this.place(anchored) ?? []);
      list.sort(compare);
      this.placed = { of, blocks, list };
    }
    return this.placed.list;
  }

  private place(anchored: Anchored): Placed | undefined {
    const { record, source, tick, isAtEnd, block: awaited } = anchored;
    const { blockIndex, offsetInBlock } = record;
    if (!source) return awaited === undefined ? { anchored, blockIndex, offsetInBlock } : undefined;
    const found = this.blocks.find({ source, tick, isAtEnd });
    if (!found) return undefined;
    // The samples beside it may have been lost with the service.
    const offset = limited(found.block, tick - found.block.first);
    return { anchored, blockIndex: found.index, offsetInBlock: offset };
  }
}

/** A kept record never changes, so nothing of it is copied: each recorded block begins with a save of all. */
function storedForm({ record, source, tick, isAtEnd, block }: Anchored): StoredAnnotation {
  const stored = { ...record, tick, block: source?.recorded.number ?? block };
  return isAtEnd ? { ...stored, isAtEnd } : stored;
}

/** Samples may already be there that the page has not heard of, so a filling block has no end yet. */
function limited(block: Block, tick: number): number {
  return Math.max(0, block.isFilling ? tick : Math.min(tick, block.ticks));
}

function present({ anchored, blockIndex, offsetInBlock }: Placed): AnnotationRecord {
  return { ...copyOf(anchored.record), blockIndex, offsetInBlock };
}

function compare(a: Placed, b: Placed): number {
  return (
    a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock || a.anchored.record.id - b.anchored.record.id
  );
}

/** How many at the beginning of a list fulfil what none behind them does. */
function countWhile(list: readonly Placed[], isBefore: (placed: Placed) => boolean): number {
  let [low, high] = [0, list.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isBefore(list[middle] as Placed)) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Callers keep and change what they are given. */
function copyOf(record: AnnotationRecord): AnnotationRecord {
  const { properties } = record;
  // Some callers hand the properties over as JSON text, others as observable objects.
  const plain = JSON.parse(typeof properties === 'string' ? properties : JSON.stringify(properties ?? {}));
  return {
    id: record.id,
    blockIndex: record.blockIndex,
    offsetInBlock: record.offsetInBlock,
    channelId: record.channelId,
    name: record.name,
    flags: record.flags,
    properties: plain,
  };
}
