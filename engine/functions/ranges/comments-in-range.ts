import type { AnnotationRecord, TickPosition } from 'engine/protocol/types';

/** Where two ranges meet, a comment is in the second. Only the end of a block belongs to the range that reaches it. */
export const isBeforeEnd = (offset: number, end: number, ticksInBlock: number): boolean =>
  offset < end || (offset === ticksInBlock && end >= ticksInBlock);

/**
 * Tells whether an annotation is on one of the signals `ids`: itself, with all of its subject, or with all there are. One whose
 * signal or subject has gone from the recording is on all, until that comes back.
 */
export function annotationsOn(
  ids: readonly string[],
  all: readonly { id: string; subject: string }[],
): (annotation: AnnotationRecord) => boolean {
  const known = new Set(all.map(({ id }) => id));
  const subjects = new Set(all.map(({ subject }) => subject));
  const own = new Set(all.flatMap(({ id, subject }) => (ids.includes(id) ? subject : [])));
  return ({ channelId, properties: { subject } }) =>
    channelId === 'ALL'
      ? !subject || own.has(subject) || !subjects.has(subject)
      : ids.includes(channelId) || !known.has(channelId);
}

/** Texts of the comments in `left … right)`. Where the range reaches the end of a block, a comment exactly there belongs to it. */
export function commentsInRange(
  annotations: readonly AnnotationRecord[],
  left: TickPosition,
  right: TickPosition,
  ticksInBlock: (block: number) => number,
): string[] {
  return annotations
    .filter(({ blockIndex, offsetInBlock }) => {
      const isBehindLeft =
        blockIndex > left.blockIndex || (blockIndex === left.blockIndex && offsetInBlock >= left.offsetInBlock);
      const isBeforeRight =
        blockIndex < right.blockIndex ||
        (blockIndex === right.blockIndex && isBeforeEnd(offsetInBlock, right.offsetInBlock, ticksInBlock(blockIndex)));
      return isBehindLeft && isBeforeRight;
    })
    .toSorted((a, b) => a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock || a.id - b.id)
    .map(({ name }) => name);
}
