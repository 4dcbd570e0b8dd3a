import fs from 'node:fs';
import path from 'node:path';
import { type ExportedSection, ExportFormat } from 'engine/protocol/export-messages';
import { writeDecimalCommas } from 'libs/utility/decimal-comma';
import { freeBytes } from '../storage/may-write';
import type { SampleAccess } from '../workers/work';
import { CopiedResults } from './copied-results';
import { countSamples, labelSignals } from './export-samples';
import { type Wrote, writeHdf5 } from './write-hdf5';
import { type WritePiece, writeText } from './write-text';

export interface ExportJob {
  /** Absent: the text is the answer. */
  path?: string;
  format: ExportFormat;
  sections: ExportedSection[];
  /** In the answer; files have points. */
  hasDecimalComma?: boolean;
}

interface Writer {
  write(file: string, sections: readonly ExportedSection[], access: SampleAccess, wrote: Wrote): Promise<void>;
  /** What it tells `wrote` of. */
  counts: 'samples' | 'rows';
  /** At least. */
  bytesPerSample: number;
}

const kWriters: Readonly<Record<ExportFormat, Writer>> = {
  [ExportFormat.kHdf5]: { write: writeHdf5, counts: 'samples', bytesPerSample: 4 },
  // A tab and a digit; a gap has the tab alone.
  [ExportFormat.kText]: { write: writeTextFile, counts: 'rows', bytesPerSample: 1 },
};

/**
 * Writes samples into a file that others can read. It stands under its name only when it is whole; whatever ends the export
 * early leaves nothing behind.
 */
export async function runExport(
  { path: target, format, sections, hasDecimalComma = false }: ExportJob,
  access: SampleAccess,
  tellProgress: (progress: number) => void,
): Promise<string> {
  const all = sections.flatMap(({ blocks }) => blocks);
  const samples = all.reduce((sum, block) => sum + countSamples(block), 0);
  const rows = all.reduce((sum, { from, to }) => sum + to - from, 0);
  const writer = kWriters[format];
  const total = Math.max(1, writer.counts === 'samples' ? samples : rows);
  let done = 0;
  let told = 0;
  const wrote = (count: number) => {
    done += count;
    if (done / total - told > 0.01) {
      told = done / total;
      tellProgress(Math.min(1, told));
    }
    return new Promise<void>(resolve => setImmediate(resolve));
  };

  if (target === undefined) {
    const pieces: string[] = [];
    await writeSections(undefined, sections, access, (text, count) => {
      const piece = text.toString();
      pieces.push(hasDecimalComma ? writeDecimalCommas(piece) : piece);
      return wrote(count);
    });
    return pieces.join('');
  }
  const unfinished = `${target}.tmp`;
  try {
    // Found out here, since the library for HDF5 does not say why it cannot write.
    fs.writeFileSync(unfinished, '');
    needRoom(target, writer.bytesPerSample * samples);
    await writer.write(unfinished, sections, access, wrote);
    fs.renameSync(unfinished, target);
    return '';
  } catch (error) {
    fs.rmSync(unfinished, { force: true });
    throw toReadable(error as NodeJS.ErrnoException, target);
  }
}

async function writeTextFile(
  file: string,
  sections: readonly ExportedSection[],
  access: SampleAccess,
  wrote: Wrote,
): Promise<void> {
  const descriptor = fs.openSync(file, 'w');
  try {
    await writeSections(file, sections, access, (text, count) => {
      // `writeSync` may write a part only, as on a drive that has just become full, and not fail.
      fs.writeFileSync(descriptor, text);
      return wrote(count);
    });
  } finally {
    fs.closeSync(descriptor);
  }
}

async function writeSections(
  file: string | undefined,
  sections: readonly ExportedSection[],
  access: SampleAccess,
  write: WritePiece,
): Promise<void> {
  const labels = labelSignals(sections);
  const copied = new CopiedResults(access, file);
  try {
    for (const section of sections) await writeText(section, labels, copied, write);
  } finally {
    copied.close();
  }
}

function toReadable(error: NodeJS.ErrnoException, file: string): Error {
  if (error.code === 'ENOSPC') return new Error(`The drive of ${file} is full.`);
  if (error.syscall === undefined) return error;
  return new Error(`${file} cannot be written. Check that its folder is there and can be changed.`);
}

function needRoom(file: string, bytes: number): void {
  if (freeBytes(path.dirname(file)) < bytes) {
    throw new Error(`There is not enough room on the drive of ${file}: ${Math.ceil(bytes / 1e6)} MB are needed.`);
  }
}
