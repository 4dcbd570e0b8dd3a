import type { ExportedBlock, ExportedSection } from 'engine/protocol/export-messages';
import type { CopiedResults } from './copied-results';
import { type Labels, localTime, readExported, samplesOf, zoneText } from './export-samples';
import { TextBuffer } from './text-buffer';

const kRowsAtOnce = 8192;
const kTab = 9;
const kLineEnd = 10;

/** Takes the text piece by piece, at once, since its bytes change afterwards; between two pieces others may run. */
export type WritePiece = (text: Buffer, rows: number) => Promise<void>;

/**
 * Tab-separated: for each block its name, start and units, then a row for each tick at which some channel has a sample or a
 * comment stands. A slower channel has its values in the rows of its samples and nothing between them; a sample between two
 * ticks has a row of its own.
 */
export async function writeText(
  section: ExportedSection,
  labels: Labels,
  access: CopiedResults,
  write: WritePiece,
): Promise<void> {
  for (const block of section.blocks) {
    await access.copy(block.channels.map(({ signal }) => ({ piece: signal.piece, ...samplesOf(block, signal) })));
    await write(Buffer.from(header(section.name, block, labels)), 0);
    await writeRows(block, access, write);
  }
}

function header(name: string, { index, startUtc, zoneMinutes, channels }: ExportedBlock, labels: Labels): string {
  const lines = [
    ['Name', name, `Block ${index + 1}`],
    // Of the block, from which the times of the rows count.
    ['Start', `${localTime(startUtc, zoneMinutes)} ${zoneText(zoneMinutes)}`],
    ['Units', ...channels.map(({ unit }) => unit)],
    ['Time (s)', ...channels.map(channel => labels.get(channel) ?? channel.name), 'Comments'],
  ];
  return lines.map(line => `${line.map(cell).join('\t')}\n`).join('');
}

type Channel = ExportedBlock['channels'][number];

async function writeRows(block: ExportedBlock, access: CopiedResults, write: WritePiece): Promise<void> {
  const { secsPerTick, channels } = block;
  const [from, to] = [Math.ceil(block.from), Math.ceil(block.to)];
  const comments = commentsByRow(block, from);
  // One at the end of the block stands behind all samples.
  const end = comments.has(to) ? to + 1 : to;
  const text = new TextBuffer();
  for (let first = from; first < end; first += kRowsAtOnce) {
    const rows = Math.min(kRowsAtOnce, end - first);
    const isTaken = new Uint8Array(rows);
    const columns = channels.map(({ signal }) => column(block, signal, access, first, isTaken));
    const between = [...new Set(columns.flatMap(column => [...column.between.keys()]))].sort((a, b) => b - a);
    const addTime = (place: number) => text.addText(String(Number(((first + place) * secsPerTick).toPrecision(12))));
    const addRowsBefore = (row: number) => {
      for (let place = between.at(-1); place !== undefined && place < row; place = between.at(-1)) {
        addTime(place);
        for (const column of columns) {
          text.addCode(kTab);
          text.addNumber(column.between.get(place) ?? Number.NaN);
        }
        text.addCode(kLineEnd);
        between.pop();
      }
    };
    for (let row = 0; row < rows; row++) {
      addRowsBefore(row);
      const comment = comments.get(first + row);
      if (!isTaken[row] && !comment) continue;
      addTime(row);
      for (const { atTicks } of columns) {
        text.addCode(kTab);
        text.addNumber(atTicks[row] as number);
      }
      if (comment) text.addText(`\t${cell(comment)}`);
      text.addCode(kLineEnd);
    }
    addRowsBefore(rows);
    await write(text.content, rows);
    text.clear();
  }
}

interface Column {
  /** A value for each row: the sample that stands at its tick, else a gap. */
  atTicks: Float32Array;
  /** The other samples, by their place among the rows. */
  between: ReadonlyMap<number, number>;
}
const kNone: ReadonlyMap<number, number> = new Map();

/**
 * Marks the rows in which the signal has a sample, be it a gap. Only samples of the range count. The first may lie before the
 * first row, which is the first whole tick.
 */
function column(
  block: ExportedBlock,
  signal: Channel['signal'],
  access: CopiedResults,
  firstRow: number,
  isTaken: Uint8Array,
): Column {
  const rows = isTaken.length;
  const from = firstRow - block.from < 1 ? block.from : firstRow;
  const { first, end } = samplesOf({ ...block, from, to: Math.min(block.to, firstRow + rows) }, signal);
  const samples = new Float32Array(end - first);
  readExported(access, signal, first, samples);
  const ticksPerSample = 1 / (signal.samplesPerSec * block.secsPerTick);
  if (samples.length === rows && Math.abs(ticksPerSample - 1) < 1e-9) {
    isTaken.fill(1);
    return { atTicks: samples, between: kNone };
  }
  const atTicks = new Float32Array(rows).fill(Number.NaN);
  const between = new Map<number, number>();
  const start = signal.startsAt / block.secsPerTick;
  samples.forEach((value, i) => {
    const place = Number(((first + i) * ticksPerSample + start - firstRow).toFixed(6));
    if (Number.isInteger(place)) {
      atTicks[place] = value;
      isTaken[place] = 1;
    } else between.set(place, value);
  });
  return { atTicks, between };
}

function commentsByRow({ comments }: ExportedBlock, from: number): Map<number, string> {
  const byRow = new Map<number, string>();
  for (const { tick, text } of comments) {
    const row = Math.max(from, Math.floor(tick + 1e-6));
    const before = byRow.get(row);
    byRow.set(row, before ? `${before}; ${text}` : text);
  }
  return byRow;
}

/**
 * A tab or line break would begin another cell. Where a quotation mark stands, others take what follows for quoted, up to the next
 * one in whatever row, unless the cell is quoted as a whole.
 */
function cell(text: string): string {
  const line = text.replace(/[\t\r\n]+/g, ' ');
  return line.includes('"') ? `"${line.replaceAll('"', '""')}"` : line;
}
