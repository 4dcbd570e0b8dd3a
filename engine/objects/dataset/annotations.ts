import { kUndefinedCommentNum } from 'engine/protocol/enums';
import type { StoredAnnotation } from 'engine/protocol/records';
import type { AnnotationRecord } from 'engine/protocol/types';
import type { BlockSource } from './block';
import type { BlockList } from './block-list';

/** Where an annotation stands: against the recorded block itself, so that deletions and their undo move it along. */
interface Anchored {
  record: AnnotationRecord;
  source: BlockSource | undefined;
  tick: number;
  /** Number of a recorded block that is not shown yet. */
  block?: number | undefined;
}

/**
 * The annotations of a dataset. Those in deleted data are kept out of sight until their deletion is undone. The page gives
 * even numbers and the service odd ones, both rising, so neither has to ask the other.
 */
export class Annotations {
  /** A caller has added, changed or deleted one. */
  onChanged: () => void = () => {};
  private readonly byId = new Map<number, Anchored>();
  private nextNumber = 2;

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
    const block = this.blocks.blocks[record.blockIndex];
    const offset = block ? clampOffset(record.offsetInBlock, block.ticks, block.isFilling) : record.offsetInBlock;
    this.byId.set(record.id, {
      record: copyOf(record),
      source: block?.source,
      tick: (block?.first ?? 0) + offset,
    });
    this.onChanged();
  }

  delete(id: number): void {
    if (this.byId.delete(id)) this.onChanged();
  }

  get(id: number): AnnotationRecord | undefined {
    const anchored = this.byId.get(id);
    return anchored && this.present(anchored);
  }

  /** By position, then number. */
  all(): AnnotationRecord[] {
    const records: AnnotationRecord[] = [];
    for (const anchored of this.byId.values()) {
      const record = this.present(anchored);
      if (record) records.push(record);
    }
    return records.sort((a, b) => a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock || a.id - b.id);
  }

  /** Both ends included. */
  inRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): AnnotationRecord[] {
    return this.all().filter(
      ({ blockIndex, offsetInBlock }) =>
        (blockIndex > startBlock || (blockIndex === startBlock && offsetInBlock >= startOffset)) &&
        (blockIndex < endBlock || (blockIndex === endBlock && offsetInBlock <= endOffset)),
    );
  }

  /** A monitored block has ended. */
  dropIn(source: BlockSource): void {
    for (const [id, anchored] of this.byId) if (anchored.source === source) this.byId.delete(id);
  }

  /** Deletions can no longer be undone. */
  forgetHidden(): void {
    for (const [id, anchored] of this.byId) if (anchored.source && !this.present(anchored)) this.byId.delete(id);
  }

  stored(id: number): StoredAnnotation | undefined {
    const anchored = this.byId.get(id);
    if (!anchored) return undefined;
    return { ...copyOf(anchored.record), tick: anchored.tick, block: anchored.source?.recorded.number };
  }

  store(): { stored: StoredAnnotation; source: BlockSource | undefined }[] {
    return [...this.byId.values()].map(({ record, source, tick, block }) => ({
      stored: { ...copyOf(record), tick, block: source?.recorded.number ?? block },
      source,
    }));
  }

  /** Without its block it stays out of sight until `adopt` brings that. */
  restore({ block, tick, ...record }: StoredAnnotation, source: BlockSource | undefined): void {
    this.countUpTo(record.id);
    this.byId.set(record.id, { record, source, tick, block });
  }

  /** A block has come: what was made for it earlier belongs to it. Answers the numbers of those that can be seen now. */
  adopt(source: BlockSource, index: number): number[] {
    const shown: number[] = [];
    for (const [id, anchored] of this.byId) {
      const { block, record } = anchored;
      const isForIt = block === undefined ? record.blockIndex === index : block === source.recorded.number;
      if (anchored.source || !isForIt) continue;
      anchored.source = source;
      if (block !== undefined) shown.push(id);
    }
    return shown;
  }

  private countUpTo(id: number): void {
    if (id >= this.nextNumber) this.nextNumber = id + (id % 2 === 0 ? 2 : 1);
  }

  private present({ record, source, tick, block: awaited }: Anchored): AnnotationRecord | undefined {
    if (!source) return awaited === undefined ? copyOf(record) : undefined;
    const found = this.blocks.find(source, tick);
    if (!found) return undefined;
    const { block, index } = found;
    // The samples beside it may have been lost with the service.
    const offset = clampOffset(tick - block.first, block.ticks, block.isFilling);
    return { ...copyOf(record), blockIndex: index, offsetInBlock: offset };
  }
}

/** Samples may already be there that the page has not heard of, so a filling block has no end to clamp to. */
function clampOffset(offset: number, ticks: number, isFilling: boolean): number {
  const isEnd = offset >= 0x7fffffff;
  return Math.max(0, isFilling && !isEnd ? offset : Math.min(offset, ticks));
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
