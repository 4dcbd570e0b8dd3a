import fs from 'node:fs';
import path from 'node:path';

/** The service's own log. Each line is in the file at once, since the last ones before a crash are those that matter. */
export class ServiceLog {
  private fileName = 'engine.log';
  private readonly lines: string[] = [];

  constructor(private readonly folder: string | undefined) {}

  /** From now on the log stands under this name, with what was logged so far. */
  rename(fileName: string): void {
    this.fileName = path.basename(fileName);
    this.append(this.lines.join(''), 'w');
  }

  readonly write = (line: string): void => {
    const text = `${new Date().toISOString()} ${line}\n`;
    // Enough to give a later name its beginning.
    if (this.lines.push(text) > 500) this.lines.shift();
    this.append(text, this.lines.length === 1 ? 'w' : 'a');
  };

  private append(text: string, flag: 'a' | 'w'): void {
    if (this.folder === undefined) return;
    try {
      fs.mkdirSync(this.folder, { recursive: true });
      fs.writeFileSync(path.join(this.folder, this.fileName), text, { flag });
    } catch {
      // A full disk must not end a recording for the sake of its log.
    }
  }
}
