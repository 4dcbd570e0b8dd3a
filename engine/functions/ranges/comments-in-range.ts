import type { AnnotationRecord, TickPosition } from 'engine/protocol/types';

/** Where two ranges meet, a comment is in the second. Only the end of a block belongs to the range that reaches it. */
export const isBeforeEnd = (offset: number, end: number, ticksInBlock: number): boolean =>
  offset < end || (offset === ticksInBlock && end >= ticksInBlock);

/** Those on all signals, on the signal itself, and on all of its subject. */
export const concernsSignal = (
  { channelId, properties: { subject } }: AnnotationRecord,
  signal: { id: string; subject: string },
): boolean => channelId === signal.id || (channelId === 'ALL' && (!subject || subject === signal.subject));

/**
 * Texts of the comments in `left … right)` that concern a signal. Where the range reaches the end of a block, a comment exactly there belongs to it.
 */
export function commentsInRange(
  annotations: readonly AnnotationRecord[],
  signal: { id: string; subject: string },
  left: TickPosition,
  right: TickPosition,
  ticksInBlock: (block: number) => number,
): string[] {
  return annotations
    .filter(annotation => {
      const { blockIndex, offsetInBlock } = annotation;
      const isBehindLeft =
        blockIndex > left.blockIndex || (blockIndex === left.blockIndex && offsetInBlock >= left.offsetInBlock);
      const isBeforeRight =
        blockIndex < right.blockIndex ||
        (blockIndex === right.blockIndex && isBeforeEnd(offsetInBlock, right.offsetInBlock, ticksInBlock(blockIndex)));
      return isBehindLeft && isBeforeRight && concernsSignal(annotation, signal);
    })
    .toSorted((a, b) => a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock || a.id - b.id)
    .map(({ name }) => name);
}
