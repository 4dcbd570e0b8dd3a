import fs from 'node:fs/promises';
import path from 'node:path';

/** Lines that are kept to give a later name its beginning. */
const kMostLinesKept = 500;

/** No reason to end a recording: what fails within a run ends that run with a message. Each thread calls it for itself. */
export function surviveFailures(log: (line: string) => void): void {
  for (const event of ['unhandledRejection', 'uncaughtException'] as const) {
    process.on(event, error => log(error instanceof Error ? (error.stack ?? error.message) : String(error)));
  }
}

/** The service's own log. Each line goes to its file at once, but nobody waits for that. */
export class ServiceLog {
  private fileName = 'engine.log';
  private readonly lines: string[] = [];
  private unwritten = '';
  private isNew = true;
  private writing: Promise<void> | undefined;

  constructor(private readonly folder: string | undefined) {}

  /** From now on the log stands under this name, with what was logged so far. */
  rename(fileName: string): void {
    this.fileName = path.basename(fileName);
    this.unwritten = this.lines.join('');
    this.isNew = true;
    this.flush();
  }

  readonly write = (line: string): void => {
    const text = `${new Date().toISOString()} ${line}\n`;
    if (this.lines.push(text) > kMostLinesKept) this.lines.shift();
    this.unwritten += text;
    this.flush();
  };

  /** Resolves when all lines are in the file, or cannot get there. */
  flush(): Promise<void> {
    this.writing ??= this.writeAll().finally(() => {
      this.writing = undefined;
    });
    return this.writing;
  }

  private async writeAll(): Promise<void> {
    while (this.folder !== undefined && this.unwritten) {
      const { unwritten: text, isNew } = this;
      this.unwritten = '';
      this.isNew = false;
      try {
        await fs.mkdir(this.folder, { recursive: true });
        await fs.writeFile(path.join(this.folder, this.fileName), text, { flag: isNew ? 'w' : 'a' });
      } catch {
        // A full disk must not end a recording for the sake of its log.
      }
    }
  }
}
