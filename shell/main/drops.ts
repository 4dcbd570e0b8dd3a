import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Path } from 'shell/host/host';

/** Gives a place on the disk to what was dropped without having one, as from a mail or a web page. Lasts as long as the run. */
export class Drops {
  private folder: Path | undefined;
  private count = 0;

  async take(name: string, content: Readable): Promise<Path> {
    this.folder ??= path.join(fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-tarvix-')), 'Drops');
    // Two files of one drop may have the same name.
    const folder = path.join(this.folder, String(++this.count));
    const file = path.join(folder, path.basename(name.replaceAll('\\', '/')) || 'Untitled');
    await fs.promises.mkdir(folder, { recursive: true });
    await pipeline(content, fs.createWriteStream(file));
    return file;
  }

  clear(): void {
    if (this.folder) fs.rmSync(path.dirname(this.folder), { recursive: true, force: true });
  }
}
