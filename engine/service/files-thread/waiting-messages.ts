import { type MessagePort, receiveMessageOnPort } from 'node:worker_threads';
import { kCommitFiles, kResizeStream, kWriteStream } from 'engine/protocol/file-messages';
import { decodeFrame, type ToService, titleOf } from 'engine/protocol/frames';
import { kReadItems } from 'engine/protocol/sample-messages';
import type { ToFiles } from './messages';

/** For these it makes no difference whether a commit comes before or behind them. */
const kIndifferent = new Set([kWriteStream, kResizeStream, kReadItems].map(({ name }) => name));

/**
 * What has been handed over, in its order. Only a commit that is followed by another one of the same files waits for that, which
 * writes what both would have written: what has piled up behind a slow drive is written once.
 */
export class WaitingMessages {
  private readonly waiting: ToFiles[] = [];
  /** Commits that the next one stands for. */
  private covered: ToFiles[] = [];
  /** Those whose turn has come, since that one was given out. */
  private written: ToFiles[] = [];

  constructor(private readonly port: MessagePort) {}

  add(message: ToFiles): void {
    this.waiting.push(message);
  }

  next(): ToFiles | undefined {
    const written = this.written.shift();
    if (written) return written;
    for (let next = this.waiting.shift(); next; next = this.waiting.shift()) {
      const files = committedBy(next);
      if (!files) return next;
      if (!this.isCommittedAgain(files)) {
        this.written = this.covered;
        this.covered = [];
        return next;
      }
      this.covered.push(next);
    }
    return undefined;
  }

  private isCommittedAgain(files: readonly number[]): boolean {
    for (let more = receiveMessageOnPort(this.port); more; more = receiveMessageOnPort(this.port))
      this.add(more.message);
    for (const message of this.waiting) {
      const others = committedBy(message);
      if (others) return files.every(file => others.includes(file));
      const isIndifferent =
        message.kind === 'frame' ? kIndifferent.has(titleOf(message.frame).name) : message.kind === 'samples';
      if (!isIndifferent) return false;
    }
    return false;
  }
}

function committedBy(message: ToFiles): readonly number[] | undefined {
  if (message.kind !== 'frame' || titleOf(message.frame).name !== kCommitFiles.name) return undefined;
  return (decodeFrame<ToService>(message.frame).body as { files: number[] }).files;
}
