/**
 * Writes and reads archives beside the files. Entries are stored uncompressed, so the final size is known before the
 * first byte. A cancelled run leaves nothing behind and is no failure; a failed unpacking leaves nothing behind either.
 */
import { createWriteStream } from 'node:fs';
import fs from 'node:fs/promises';
import path from 'node:path';
import type { Writable } from 'node:stream';
import zlib from 'node:zlib';
import { openPromise } from 'yauzl';
import { ZipFile } from 'yazl';
import type { LongRun, Path } from './host';
import { HostError } from './host-error';

/** The first releases of Node.js 20 lack it. */
const crc32: typeof zlib.crc32 | undefined = zlib.crc32;

const neverPacked = ['.lock', '.tmp'];
const reportEvery = 250; // milliseconds

type ZipEntry = { path: Path; name: string };

/** The path of an entry may be a folder: all files below it go in, under names that begin with the entry's. */
export async function writeZip(file: Path, entries: readonly ZipEntry[], run: LongRun = {}): Promise<void> {
  const output = createWriteStream(file);
  await opened(output);
  const zip = new ZipFile();
  const failed = new Promise<never>((_, reject) => zip.once('error', reject));
  try {
    for (const entry of entries) await addEntry(zip, entry);
    // The writer gives its final size, which its types do not mention.
    const size = new Promise<number>(resolve => zip.end({} as never, resolve as () => void));
    const total = await Promise.race([size, failed]);
    const report = throttled(share => run.progress?.(share, entries.length, entries.length));
    await Promise.race([copy(zip.outputStream as NodeJS.ReadableStream, output, total, report, run), failed]);
  } finally {
    failed.catch(() => {});
    await closed(output);
  }
  if (run.cancelled?.()) await fs.rm(file);
}

async function addEntry(zip: ZipFile, entry: ZipEntry): Promise<void> {
  if (!(await fs.lstat(entry.path)).isDirectory()) {
    if (!neverPacked.some(ending => entry.path.endsWith(ending))) {
      zip.addFile(entry.path, entry.name, { compress: false });
    }
    return;
  }
  for (const name of await fs.readdir(entry.path)) {
    await addEntry(zip, { path: path.join(entry.path, name), name: entry.name ? `${entry.name}/${name}` : name });
  }
}

export async function readZip(file: Path, into: Path, run: LongRun = {}): Promise<void> {
  await fs.mkdir(into, { recursive: true });
  // A failure removes the folder, and nothing may go with it that was there before.
  if ((await fs.readdir(into)).length > 0) {
    throw new HostError(`ENOTEMPTY: directory not empty, unzip '${into}'`, 'ENOTEMPTY', into);
  }
  try {
    const zip = await openPromise(file, { lazyEntries: true });
    let begun = 0;
    // Names that are absolute or lead out with ".." fail here, as the reader words it.
    for await (const entry of zip.eachEntry()) {
      if (run.cancelled?.()) break;
      begun++;
      const target = path.join(into, entry.fileName);
      if (path.relative(into, target).split(path.sep)[0] === '..') throw new Error(`Invalid name: ${entry.fileName}`);
      if (entry.fileName.endsWith('/')) {
        await fs.mkdir(target);
        continue;
      }
      await fs.mkdir(path.dirname(target), { recursive: true });
      const data = await zip.openReadStreamPromise(entry);
      const output = createWriteStream(target);
      try {
        await opened(output);
        const report = throttled(share => run.progress?.(share, zip.entryCount, begun));
        const checksum = await copy(data, output, entry.uncompressedSize, report, run);
        if (crc32 && checksum !== entry.crc32 && !run.cancelled?.()) throw new Error(`Damaged: ${entry.fileName}`);
      } finally {
        data.destroy();
        await closed(output);
      }
    }
    zip.close();
    if (run.cancelled?.()) await fs.rm(into, { recursive: true, force: true });
  } catch (error) {
    await fs.rm(into, { recursive: true, force: true });
    throw error;
  }
}

/**
 * One piece after another, so that memory does not grow with the file. Ends early when the run is cancelled. Answers the
 * checksum.
 */
async function copy(
  from: NodeJS.ReadableStream,
  to: Writable,
  total: number,
  report: (share: number) => void,
  run: LongRun,
): Promise<number> {
  let written = 0;
  let checksum = 0;
  for await (const piece of from) {
    await new Promise<void>((resolve, reject) => to.write(piece, error => (error ? reject(error) : resolve())));
    written += piece.length;
    checksum = crc32?.(piece, checksum) ?? 0;
    report(written / total);
    if (run.cancelled?.()) break;
  }
  return checksum;
}

function throttled(report: (share: number) => void): (share: number) => void {
  let next = 0;
  return share => {
    if (performance.now() < next) return;
    next = performance.now() + reportEvery;
    report(share);
  };
}

const opened = (output: Writable) =>
  new Promise<void>((resolve, reject) => output.once('open', () => resolve()).once('error', reject));

const closed = (output: Writable) =>
  new Promise<void>(resolve => {
    if (output.closed) resolve();
    else output.once('close', () => resolve()).end();
  });
