import fs from 'node:fs';
import { damaged } from 'engine/protocol/error';
import {
  type BlockSetup,
  kMostSlots,
  type RecordedBlock,
  type RecordedChannel,
  type StoredAnnotation,
} from 'engine/protocol/records';
import type { DatabaseFile } from '../storage/database-file';
import { kLeastBytesOfSample } from './chunk-cache';

/**
 * What a file tells of its blocks. One wrong number here would have the engine and the window busy with samples that were
 * never recorded, so whatever cannot be means that the file is damaged.
 */

/** The latest moment that a date can name, in milliseconds since 1970. */
const kLastMoment = 8.64e15;
const kMinutesPerDay = 1440;
const kRoundingError = 1e-9;

interface BlockRow {
  number: number;
  setup: string;
  ticks: number;
  finished: number;
}
type StoredSetup = BlockSetup & { channels: RecordedChannel[] };

// Plain tests instead of a schema, which would take longer than all else: some recordings have thousands of blocks.

const isNumber = (value: unknown, least: number, most = Number.MAX_VALUE): boolean =>
  typeof value === 'number' && value >= least && value <= most;
const isPositive = (value: unknown, most?: number): boolean => isNumber(value, Number.MIN_VALUE, most);

const isPossibleSetup = ({ secsPerTick, startUtc, zoneMinutes, flags, channels }: StoredSetup): boolean =>
  isPositive(secsPerTick) &&
  isNumber(startUtc, -kLastMoment, kLastMoment) &&
  isNumber(zoneMinutes, -kMinutesPerDay, kMinutesPerDay) &&
  typeof flags === 'number' &&
  channels.every(isPossibleChannel);

const isPossibleChannel = (channel: RecordedChannel): boolean =>
  typeof channel.id === 'string' &&
  !(Number(channel.id) >= kMostSlots) &&
  typeof channel.defaultName === 'string' &&
  // Rates come out a little wrong.
  isPositive(channel.samplesPerTick, 1 + kRoundingError) &&
  isPositive(channel.fullScale) &&
  typeof channel.baseUnit === 'string' &&
  typeof channel.basePrefix === 'number' &&
  typeof channel.settings.samplesPerSec === 'number';

const isPossibleRow = ({ number, ticks }: BlockRow): boolean =>
  Number.isSafeInteger(number) && number > 0 && Number.isSafeInteger(ticks) && ticks >= 0;

const isPossibleComment = ({ id, tick, name }: StoredAnnotation): boolean =>
  Number.isSafeInteger(id) && typeof tick === 'number' && typeof name === 'string';

/** `left` are those whose recorder died: they have no length yet. */
export function readBlocks(file: DatabaseFile): { finished: RecordedBlock[]; left: RecordedBlock[] } {
  const rows = file.read(() => file.prepare('select * from block order by number').all()) as BlockRow[];
  const found = rows.map(row => {
    if (!isPossibleRow(row)) throw damaged(file.path);
    const { number, setup, ticks, finished } = row;
    const block: RecordedBlock = { ...parse(file, setup, isPossibleSetup), number, ticks, isFilling: false };
    return { block, isFinished: finished !== 0 };
  });
  const finished = found.filter(({ isFinished }) => isFinished).map(({ block }) => block);
  checkLengths(file, finished);
  return { finished, left: found.filter(({ isFinished }) => !isFinished).map(({ block }) => block) };
}

export function readComments(file: DatabaseFile): StoredAnnotation[] {
  const records = file.read(() => file.prepare('select record from comment order by id').pluck().all()) as string[];
  return records.map(record => parse(file, record, isPossibleComment));
}

/** Blocks are no longer than what the file has of them. */
function checkLengths(file: DatabaseFile, blocks: readonly RecordedBlock[]): void {
  if (blocks.length === 0) return;
  const all = file.read(() => file.prepare('select id, block, place, samples from series').all()) as SeriesRow[];
  const channels = new Map(blocks.map(block => [block.number, block.channels]));
  const longest = new Map<number, number>();
  for (const { block, place, samples } of all) {
    const ticks = samples / (channels.get(block)?.[place]?.samplesPerTick ?? 1);
    longest.set(block, Math.max(longest.get(block) ?? 0, ticks));
  }
  for (const { number, ticks, startUtc, secsPerTick } of blocks) {
    const isThere = ticks <= (longest.get(number) ?? 0) * (1 + kRoundingError);
    if (!isThere || startUtc + ticks * secsPerTick * 1000 > kLastMoment) throw damaged(file.path);
  }
  const samples = all.reduce((sum, series) => sum + series.samples, 0);
  if (hasRoomFor(file, samples)) return;
  // Deleted samples are gone from the file, but not from its coarsest level.
  for (const series of all) if (series.samples > samplesAtCoarsestLevel(file, series.id)) throw damaged(file.path);
}

/** Whether the file is long enough for so many samples. */
export const hasRoomFor = (file: DatabaseFile, samples: number): boolean =>
  samples * kLeastBytesOfSample <= fs.statSync(file.path).size;

interface SeriesRow {
  id: number;
  block: number;
  place: number;
  samples: number;
}

function samplesAtCoarsestLevel(file: DatabaseFile, series: number): number {
  const sql = 'select coalesce(sum(length(items)), 0) from chunk where series = ? and level = 8000';
  const bytes = file.read(() => file.prepare(sql).pluck().get(series)) as number;
  return (bytes / Float32Array.BYTES_PER_ELEMENT) * 8000;
}

function parse<T>(file: DatabaseFile, text: string, isPossible: (record: T) => boolean): T {
  try {
    const record: T = JSON.parse(text);
    if (isPossible(record)) return record;
  } catch (error) {
    throw damaged(file.path, error);
  }
  throw damaged(file.path);
}
