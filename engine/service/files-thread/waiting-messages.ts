import { type MessagePort, receiveMessageOnPort } from 'node:worker_threads';
import {
  kCalculateRanges,
  kCancelRanges,
  kDropSeries,
  kReadEvents,
  kStartSeries,
  kWantSeries,
} from 'engine/protocol/calculation-messages';
import { kCommitFiles, kMakeRecording, kResizeStream, kWriteStream } from 'engine/protocol/file-messages';
import { decodeFrame, type ToService, titleOf } from 'engine/protocol/frames';
import {
  kCloseMemory,
  kCompleteComment,
  kFindExtremes,
  kOpenMemory,
  kReadItems,
} from 'engine/protocol/sample-messages';
import type { ToFiles } from './messages';

/**
 * For these it makes no difference whether a commit comes before or behind them: they write what the next one takes, make a file that
 * no earlier one names, or concern samples and what is computed from them.
 */
const kIndifferent = new Set(
  [
    kWriteStream,
    kResizeStream,
    kMakeRecording,
    kReadItems,
    kFindExtremes,
    kCompleteComment,
    kOpenMemory,
    kCloseMemory,
    kStartSeries,
    kWantSeries,
    kDropSeries,
    kReadEvents,
    kCalculateRanges,
    kCancelRanges,
  ].map(({ name }) => name),
);

/**
 * What has been handed over, in its order. Only a commit that would be followed by another one of the same files waits for that, which
 * takes what both would have written: what has piled up behind a slow drive is written once. One that others wait for waits for none.
 */
export class WaitingMessages {
  private readonly waiting: ToFiles[] = [];
  /** Commits that stand behind the one that does their work, and are only still to be answered. */
  private readonly answeredLater = new Set<ToFiles>();

  constructor(private readonly port: MessagePort) {}

  add(message: ToFiles): void {
    this.waiting.push(message);
  }

  next(): ToFiles | undefined {
    for (;;) {
      const next = this.waiting.shift();
      if (!next || this.answeredLater.delete(next)) return next;
      const [follower] = this.waiting;
      if (follower && this.answeredLater.has(follower)) return next; // which must find its work done, with what goes before it
      const files = next.kind === 'write samples' ? [next.store] : committedBy(next);
      const later = files ? this.findLater(files) : -1;
      if (later < 0) return next;
      this.answeredLater.add(next);
      this.waiting.splice(later + 1, 0, next);
    }
  }

  /** The place of the last one. */
  private findLater(files: readonly number[]): number {
    for (let more = receiveMessageOnPort(this.port); more; more = receiveMessageOnPort(this.port))
      this.add(more.message);
    let last = -1;
    for (const [place, message] of this.waiting.entries()) {
      if (this.answeredLater.has(message)) continue;
      const others = committedBy(message);
      if (others && isInOrder(files, others)) last = place;
      else if (!isIndifferent(message)) break;
    }
    return last;
  }
}

function isIndifferent(message: ToFiles): boolean {
  if (message.kind === 'frame') return kIndifferent.has(titleOf(message.frame).name);
  return message.kind !== 'page' && message.kind !== 'end';
}

/** One file may name what another one must have by then. */
const isInOrder = (files: readonly number[], others: readonly number[]): boolean =>
  `${others.filter(file => files.includes(file))}` === `${files}`;

function committedBy(message: ToFiles): readonly number[] | undefined {
  if (message.kind !== 'frame' || titleOf(message.frame).name !== kCommitFiles.name) return undefined;
  return (decodeFrame<ToService>(message.frame).body as { files: number[] }).files;
}
