import { createHash } from 'node:crypto';
import fs from 'node:fs';
import { ZorbelError } from 'engine/protocol/error';

const kMostDeaths = 2;

/**
 * The page asks each new engine for everything that it still wants. What ends one would so end one after the other, with all
 * that they record: therefore the engine notes on the disk what it is at work on, and work on which two engines have died is
 * refused until the program is started anew.
 */
export class WorkNotes {
  /** Engines that have died at a piece of work. */
  private readonly deaths = new Map<string, number>();
  private readonly underWay: string[] = [];
  private file: number | undefined;

  /** Without a file nothing is known of former engines. `run` names the program's run. */
  constructor(
    path?: string,
    private readonly run = 0,
  ) {
    if (path === undefined) return;
    try {
      const [line = ''] = fs.existsSync(path) ? fs.readFileSync(path, 'utf8').split('\n') : [];
      const left = line ? (JSON.parse(line) as { run: number; deaths: [string, number][] }) : undefined;
      if (left?.run === run) this.deaths = new Map(left.deaths);
    } catch {
      // Half a line, or no right to read it.
    }
    try {
      this.file = fs.openSync(path, 'w');
      this.write();
    } catch {
      // Whatever keeps the notes from being written, the engine is needed.
    }
  }

  /** Fails when two engines have died at it. The function that is returned is called when it is over, however it has ended. */
  begin(work: string): () => void {
    const key = createHash('sha1').update(work).digest('base64');
    if ((this.deaths.get(key) ?? 0) >= kMostDeaths) {
      throw new ZorbelError(
        'The recording engine has ended twice while it worked on this. Restart the program before you try it again.',
        'FATAL',
      );
    }
    this.underWay.push(key);
    this.write();
    return () => {
      this.underWay.splice(this.underWay.indexOf(key), 1);
      this.write();
    };
  }

  /** As it would stand if the engine died now. */
  private write(): void {
    if (this.file === undefined) return;
    const deaths = new Map(this.deaths);
    for (const key of new Set(this.underWay)) deaths.set(key, (deaths.get(key) ?? 0) + 1);
    try {
      fs.writeSync(this.file, `${JSON.stringify({ run: this.run, deaths: [...deaths] })}\n`, 0);
    } catch {
      this.file = undefined;
    }
  }
}
