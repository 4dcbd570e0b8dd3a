import fs from 'node:fs/promises';
import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';

/** Milliseconds after which a drive counts as silent. */
const kPatience = 1000;

interface Question {
  since: number;
  /** What waits for the answer, by whom. */
  readonly waiting: Map<object, () => void>;
}

/**
 * Whoever writes to a drive that does not answer stands still until it does, as a network drive or a failing one does. So it is
 * asked beside the engine's only thread, and nobody touches its files before it has answered.
 */
export class Drives {
  private readonly questions = new Map<string, Question>();

  /** Does the work as soon as the drive has answered; once for each owner, however often that asks. */
  whenReady(drive: string, file: string, owner: object, work: () => void): void {
    const question = this.questions.get(drive);
    if (question) {
      question.waiting.set(owner, work);
      return;
    }
    const asked: Question = { since: performance.now(), waiting: new Map([[owner, work]]) };
    this.questions.set(drive, asked);
    void write(path.dirname(file)).then(() => {
      this.questions.delete(drive);
      for (const waiting of asked.waiting.values()) waiting();
    });
  }

  /** Fails while the drive is silent. */
  check(drive: string, file: string): void {
    const question = this.questions.get(drive);
    if (!question || performance.now() - question.since < kPatience) return;
    throw new ZorbelError(`The drive with ${file} does not answer.`, 'BUSY');
  }
}

/** Changes no more than the commit that follows: each makes a journal in the folder. A failure is an answer too. */
async function write(folder: string): Promise<void> {
  try {
    const now = new Date();
    await fs.utimes(folder, now, now);
    const opened = await fs.open(folder);
    await opened.sync().finally(() => opened.close());
  } catch {
    // The commit tells what is wrong.
  }
}
