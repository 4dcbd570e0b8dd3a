/**
 * Writes and reads archives beside the files. Entries are stored uncompressed, so that progress is known from the first
 * byte on. A cancelled run leaves nothing behind and is no failure; a failed one leaves nothing behind either.
 */
import { createReadStream, createWriteStream, existsSync, type Stats } from 'node:fs';
import fs from 'node:fs/promises';
import path from 'node:path';
import { Readable, type Writable } from 'node:stream';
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

/**
 * Makes a copy of a file that others are writing and answers true, or answers false when nobody is. The copy is packed in its
 * place and then removed.
 */
export type CopyIfWritten = (path: Path, copy: Path) => Promise<boolean>;

/**
 * The path of an entry may be a folder: all files below it go in, under names that begin with the entry's. Of a file that
 * grows meanwhile, as a log does, what it had at the start goes in.
 */
export async function writeZip(
  file: Path,
  entries: readonly ZipEntry[],
  run: LongRun = {},
  copyIfWritten: CopyIfWritten = async () => false,
): Promise<void> {
  const files = (await Promise.all(entries.map(filesOf))).flat();
  const output = createWriteStream(file);
  await opened(output);
  const zip = new ZipFile();
  const failed = new Promise<never>((_, reject) => zip.once('error', reject));
  // One after the other: a source is opened when the one before it has ended.
  let source: Readable | undefined;
  let copyIsGone: Promise<void> | undefined;
  const open = async (from: Path, length: number): Promise<Readable> => {
    await copyIsGone;
    const instead = `${file}.copy.tmp`;
    const isCopied = await copyIfWritten(from, instead);
    source = isCopied ? createReadStream(instead) : readStart(from, length);
    if (isCopied) {
      copyIsGone = new Promise<unknown>(closed => source?.once('close', closed)).then(() =>
        fs.rm(instead, { force: true }),
      );
    }
    return source.once('error', error => zip.emit('error', error));
  };
  let isWhole = false;
  try {
    for (const { path: from, name, stats } of files) {
      const { mtime, mode, size } = stats;
      zip.addReadStreamLazy(name, { compress: false, mtime, mode }, use => {
        open(from, size).then(
          opening => use(null, opening),
          error => zip.emit('error', error),
        );
      });
    }
    zip.end();
    const total = files.reduce((sum, { stats }) => sum + stats.size, 0);
    const report = throttled(share => run.progress?.(Math.min(1, share), entries.length, entries.length));
    await Promise.race([copy(zip.outputStream, output, total, report, run), failed]);
    isWhole = !run.cancelled?.();
  } finally {
    failed.catch(() => {});
    if (source) await destroyed(source);
    await copyIsGone;
    await closed(output);
    if (!isWhole) await fs.rm(file, { force: true });
  }
}

interface FoundFile extends ZipEntry {
  stats: Stats;
}

async function filesOf(entry: ZipEntry): Promise<FoundFile[]> {
  if (!(await fs.lstat(entry.path)).isDirectory()) {
    if (neverPacked.some(ending => entry.path.endsWith(ending))) return [];
    return [{ ...entry, stats: await fs.stat(entry.path) }];
  }
  const inside = (await fs.readdir(entry.path)).map(name =>
    filesOf({ path: path.join(entry.path, name), name: entry.name ? `${entry.name}/${name}` : name }),
  );
  return (await Promise.all(inside)).flat();
}

/** The reader takes no length of 0. */
function readStart(file: Path, length: number): Readable {
  return length === 0 ? Readable.from([]) : createReadStream(file, { end: length - 1 });
}

export async function readZip(file: Path, into: Path, run: LongRun = {}): Promise<void> {
  if (existsSync(into) && (await fs.readdir(into)).length > 0) {
    throw new HostError(`ENOTEMPTY: directory not empty, unzip '${into}'`, 'ENOTEMPTY', into);
  }
  // Whoever looks after a crash finds all of it, or none.
  const unfinished = `${into}.unfinished.tmp`;
  await fs.rm(unfinished, { recursive: true, force: true });
  await fs.mkdir(unfinished, { recursive: true });
  try {
    await needRoom(file, unfinished);
    const zip = await openPromise(file, { lazyEntries: true });
    let begun = 0;
    // Names that are absolute or lead out with ".." fail here, as the reader words it.
    for await (const entry of zip.eachEntry()) {
      if (run.cancelled?.()) break;
      begun++;
      const target = path.join(unfinished, entry.fileName);
      if (path.relative(unfinished, target).split(path.sep)[0] === '..')
        throw new Error(`Invalid name: ${entry.fileName}`);
      if (entry.fileName.endsWith('/')) {
        await fs.mkdir(target);
        continue;
      }
      await fs.mkdir(path.dirname(target), { recursive: true });
      const data = await zip.openReadStreamPromise(entry);
      // Where capitals do not count, two entries may be one file.
      const output = createWriteStream(target, { flags: 'wx' });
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
    if (run.cancelled?.()) return;
    if (existsSync(into)) await fs.rmdir(into); // an empty one
    await fs.rename(unfinished, into);
  } finally {
    await fs.rm(unfinished, { recursive: true, force: true });
  }
}

/** A small archive can fill any drive. No entry gets longer than the archive lists it. */
async function needRoom(file: Path, folder: Path): Promise<void> {
  const { bavail, blocks, bsize } = await fs.statfs(folder);
  if (blocks === 0) return; // some drives tell no size
  const zip = await openPromise(file, { lazyEntries: true });
  let unpacked = 0;
  for await (const { uncompressedSize } of zip.eachEntry()) unpacked += uncompressedSize;
  zip.close();
  if (unpacked > bavail * bsize) {
    throw new HostError(`ENOSPC: no space left on device, unzip '${folder}'`, 'ENOSPC', folder);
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

const destroyed = (source: Readable) =>
  new Promise<void>(resolve => {
    if (source.closed) resolve();
    else source.once('close', () => resolve()).destroy();
  });

const closed = (output: Writable) =>
  new Promise<void>(resolve => {
    if (output.closed) resolve();
    else output.once('close', () => resolve()).end();
  });
