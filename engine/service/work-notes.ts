import { createHash } from 'node:crypto';
import fs from 'node:fs';
import { ZorbelError } from 'engine/protocol/error';

const kMostDeaths = 2;

/**
 * The page asks each new engine for everything that it still wants. What ends one would so end one after the other, with all
 * that they record: therefore the engine notes, where it outlives the engine, what it is at work on, and work on which two
 * engines have died is refused until the program is started anew.
 */
export class WorkNotes {
  /** Engines that have died at a piece of work. */
  private readonly deaths: ReadonlyMap<string, number>;
  private readonly underWay: string[] = [];

  /** `former` is what an engine before this one has kept last. Without both nothing is known of others. */
  constructor(
    former: string | undefined = undefined,
    private readonly keep: (notes: string) => void = () => {},
  ) {
    this.deaths = read(former);
    this.write();
  }

  /** In a file, for a thread that may wait for it. Notes of another `run` of the program count no more. */
  static inFile(path: string, run = 0): WorkNotes {
    let former: string | undefined;
    let file: number | undefined;
    try {
      const [first, notes] = fs.existsSync(path) ? fs.readFileSync(path, 'utf8').split('\n') : [];
      if (first === String(run)) former = notes;
      file = fs.openSync(path, 'w');
    } catch {
      // Whatever keeps the notes from being written, the engine is needed.
    }
    return new WorkNotes(former, notes => {
      try {
        if (file !== undefined) fs.writeSync(file, `${run}\n${notes}\n`, 0);
      } catch {
        file = undefined;
      }
    });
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
    const deaths = new Map(this.deaths);
    for (const key of new Set(this.underWay)) deaths.set(key, (deaths.get(key) ?? 0) + 1);
    this.keep(JSON.stringify([...deaths]));
  }
}

function read(notes: string | undefined): Map<string, number> {
  try {
    return new Map(notes ? JSON.parse(notes) : []);
  } catch {
    return new Map(); // half a line
  }
}
