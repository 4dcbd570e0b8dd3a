import os from 'node:os';
import type { ZorbelError } from 'engine/protocol/error';
import type { FromFiles } from '../files-thread/messages';
import type { FileBlocks } from '../samples/file-blocks';
import type { DatabaseFile } from './database-file';
import { bytesToGrow, goOnInNew } from './may-write';

/** Milliseconds that a commit takes on a drive that is not slow. */
const kQuickCommit = 100;
const kLongestRest = 5000;
/** Seconds for which a file may be held up, as by a backup, before the user hears of it. */
const kSecondsUntilTold = 3;
/** The more waits, the longer takes a try. */
const kMostSecondsBetweenTries = 10;
/** Of samples of one recording that wait for their file: those of hours, as a rule. */
const kMostBytesWaiting = os.totalmem() / 8;
/** Bytes of a file that can have no more than so many, for the end of a run and for what its page has still to save. */
const kLeastRoom = 50e6;
/** In the file samples take a little more room than in memory. */
const kShareInFile = 1.3;
const kWrittenLater = 'What is recorded waits in memory until it can be written. Do not end the program before.';
const kNeverWritten =
  'What is recorded stays in memory alone. Export this recording as HDF5 before you end the program, and go on in a new one.';

/**
 * Gets what is recorded into one file, and alone knows what of it still waits. What cannot be written waits in memory; the user hears
 * of that, and of its end.
 */
export class SampleCommits {
  /** Seconds for which samples have been waiting by now, and those until the next try. */
  private waitsFor = 0;
  private untilNextTry = 0;
  /** Since the last commit took long. */
  private restsUntil = 0;
  /** By how much the file could still grow after the last commit. */
  private room = Number.POSITIVE_INFINITY;
  /** What the user heard last. */
  private told: string | undefined;

  constructor(
    private readonly store: number,
    private readonly file: DatabaseFile,
    private readonly blocks: FileBlocks,
    private readonly tell: (message: FromFiles) => void,
  ) {}

  /** Nothing waits, and the drive is not slow. */
  get keepUp(): boolean {
    return this.waitsFor === 0 && performance.now() >= this.restsUntil;
  }

  /** Told again with each block: whoever starts a run takes the messages of the former one from the user. */
  get lastingWarning(): string | undefined {
    return this.waitsFor >= kSecondsUntilTold ? this.told : undefined;
  }

  /** Called every second; true when the file has everything. */
  writeIfDue(isUnneeded: boolean): boolean {
    // What is open without need could not be closed.
    const isDue = this.blocks.isChanged || isUnneeded;
    return isDue && --this.untilNextTry < 0 && this.write();
  }

  write(): boolean {
    if (performance.now() < this.restsUntil) return false;
    try {
      this.writeAtOnce();
    } catch (error) {
      this.keepWaiting(error as ZorbelError);
      return false;
    }
    return true;
  }

  /** Fails when that cannot be: then everything waits as before. `write` may write something else with them. */
  writeAtOnce(write = () => this.blocks.write()): void {
    if (!this.blocks.isChanged) return;
    const begun = performance.now();
    write();
    // A slow drive has as much time for those who read as for what is recorded. One that stood still is quick again, as a rule.
    const took = performance.now() - begun;
    this.restsUntil = took > kQuickCommit ? performance.now() + Math.min(took, kLongestRest) : 0;
    if (this.waitsFor >= kSecondsUntilTold) {
      this.warn(`${this.file.path} can be written again. Everything that was recorded meanwhile is in it.`);
    }
    this.waitsFor = 0;
    this.untilNextTry = 0;
    this.room = bytesToGrow(this.file.path);
    this.endInTime();
  }

  private keepWaiting({ message, code }: ZorbelError): void {
    const waitedFor = this.waitsFor;
    this.untilNextTry = Math.min(Math.floor(waitedFor / 10), kMostSecondsBetweenTries - 1);
    this.waitsFor += 1 + this.untilNextTry;
    if (code === 'EFBIG') this.endRun(goOnInNew(this.file.path));
    else if (this.blocks.unwrittenBytes > kMostBytesWaiting) this.endRun(message);
    else if (waitedFor < kSecondsUntilTold && this.waitsFor >= kSecondsUntilTold) {
      this.warn(`${message} ${code === 'DAMAGED' ? kNeverWritten : kWrittenLater}`);
    }
    this.endInTime();
  }

  /** While all that was recorded still fits into the file. */
  private endInTime(): void {
    const needed = kLeastRoom + kShareInFile * this.blocks.unwrittenBytes;
    if (this.room < needed) this.endRun(goOnInNew(this.file.path));
  }

  private endRun(message: string): void {
    this.tell({ kind: 'not written', store: this.store, message });
  }

  private warn(message: string): void {
    this.tell({ kind: 'warning', store: this.store, message, takesBack: this.told });
    this.told = message;
  }
}
