/**
 * Looks for a newer version of the program. There is no address to ask yet; the form for trials reads "version.json" in
 * the data folder and "downloads" the installer that it names. What was downloaded is never started, only shown.
 */
import fs from 'node:fs';
import path from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

export interface UpdatesOptions {
  version: string;
  dataFolder: Path;
  downloads: Path;
  send(name: string, ...args: unknown[]): void;
}

const newVersion = z.object({ version: z.string(), installer: z.string() });

export class Updates {
  private download: AbortController | undefined;

  constructor(private readonly options: UpdatesOptions) {}

  async check(localFile: boolean): Promise<void> {
    // "send" is taken off the options and called on its own, so it must not depend on "this".
    const { dataFolder, downloads, send, version } = this.options;
    const found = localFile ? readVersionFile(path.join(dataFolder, 'version.json')) : undefined;
    if (!found || !isNewer(found.version, version)) return send('update-not-found');
    // A check during a download is dropped without a message. As this comes after the comparison
    // of versions, a check that finds nothing newer still gets its answer.
    if (this.download) return;
    const source = path.resolve(dataFolder, found.installer);
    // Whatever folder the version file names for the installer, only the last part of its path
    // counts here, so the copy lies directly in the downloads folder.
    const file = path.join(downloads, path.basename(source));
    if (fs.existsSync(file)) return send('update-installer-exists');
    this.download = new AbortController();
    send('update-download-started', { version: found.version, file });
    try {
      await this.copy(source, file, this.download.signal);
      send('update-download-complete');
    } catch (error) {
      // After a cancel the pipeline rejects too, but neither an error nor a completion is sent.
      // The controller must still be in place here, which is why it is cleared only afterwards.
      if (!this.download.signal.aborted)
        send('update-download-error', error instanceof Error ? error.message : String(error));
    }
    this.download = undefined;
  }

  cancel(): void {
    this.download?.abort();
  }

  /** Under another name until it is whole, so that nobody installs half of it. */
  private async copy(source: Path, file: Path, signal: AbortSignal): Promise<void> {
    const begun = `${file}.part`;
    try {
      // Asked before the folder is made, so a missing source fails without leaving an empty
      // downloads folder.
      const { size } = await fs.promises.stat(source);
      await fs.promises.mkdir(path.dirname(file), { recursive: true });
      const progress = reportProgress(size, share => this.options.send('update-download-progress', share));
      await pipeline(fs.createReadStream(source), progress, fs.createWriteStream(begun), { signal });
      await fs.promises.rename(begun, file);
    } catch (error) {
      // With "force", a failure before the first byte, when there is no partial file yet, does not
      // hide the real error.
      await fs.promises.rm(begun, { force: true });
      throw error;
    }
  }
}

function readVersionFile(file: Path): z.infer<typeof newVersion> | undefined {
  try {
    return newVersion.parse(JSON.parse(fs.readFileSync(file, 'utf8')));
  } catch {
    return undefined;
  }
}

export function isNewer(version: string, than: string): boolean {
  // Numeric order compares runs of digits as numbers: "1.10.0" is above "1.9.0", though letter by
  // letter it would be below.
  return version.localeCompare(than, 'en', { numeric: true }) > 0;
}

function reportProgress(size: number, report: (share: number) => void): Transform {
  let done = 0;
  let reportedAt = 0;
  return new Transform({
    transform(part: Buffer, _, next) {
      done += part.length;
      // The first part is reported at once, as the last report counts as 1970; later ones follow
      // at least 250 ms apart. The last share sent can thus be below 1, and the end is told by the
      // completion message.
      if (Date.now() - reportedAt > 250) {
        reportedAt = Date.now();
        report(size ? done / size : 1);
      }
      next(null, part);
    },
  });
}
