import { kNoSamples, ZorbelError } from 'engine/protocol/error';
import type { ExportedBlock, ExportedSection } from 'engine/protocol/export-messages';
import type { SampleAccess } from '../workers/work';

type Channel = ExportedBlock['channels'][number];
type Signal = Channel['signal'];

/** What each is called in the file. */
export type Labels = ReadonlyMap<Channel, string>;

/**
 * Subjects may have signals of one name, which are told apart by their subjects, wherever in the file the recording has them:
 * a block or a region may have only one of them. A number behind a name stands for another signal of the subject.
 */
export function labelSignals(sections: readonly ExportedSection[]): Labels {
  const subjects = new Map<string, Set<string>>();
  const all = sections.flatMap(({ recording, blocks }) =>
    blocks.flatMap(({ channels }) =>
      channels.map(channel => ({ channel, key: JSON.stringify([recording, channel.name]) })),
    ),
  );
  for (const { key, channel } of all) subjects.set(key, (subjects.get(key) ?? new Set()).add(channel.subject));
  return new Map(
    all.map(({ key, channel }) => {
      const { name, subject } = channel;
      const isUnique = subject === '' || subjects.get(key)?.size === 1;
      return [channel, isUnique ? name : `${name} (${/^\d+$/.test(subject) ? `subject ${subject}` : subject})`];
    }),
  );
}

/** The samples `first … end)` of a signal that stand at the ticks that are exported. */
export function samplesOf({ from, to, secsPerTick }: ExportedBlock, { samplesPerSec, startsAt }: Signal) {
  const sampleFrom = (tick: number) => Math.ceil((tick * secsPerTick - startsAt) * samplesPerSec - 1e-6);
  const first = Math.max(0, sampleFrom(from));
  return { first, end: Math.max(first, sampleFrom(to)) };
}

export const countSamples = (block: ExportedBlock): number =>
  block.channels.reduce((sum, { signal }) => {
    const { first, end } = samplesOf(block, signal);
    return sum + end - first;
  }, 0);

/** A range may be empty, or lie between two samples: what is made of it would have headings alone. */
export function refuseWithoutRows(sections: readonly ExportedSection[]): void {
  const hasRow = (block: ExportedBlock) => block.comments.length > 0 || countSamples(block) > 0;
  if (sections.some(({ blocks }) => blocks.some(hasRow))) return;
  throw new ZorbelError('There are no samples in this range. Choose a longer one.', kNoSamples);
}

/** Reads samples in the unit in which they are exported. Those up to `end` will be read next. */
export function readExported(
  access: Pick<SampleAccess, 'read'>,
  { piece, factor, offset }: Signal,
  first: number,
  into: Float32Array,
  end = first + into.length,
): void {
  if (!piece) {
    into.fill(Number.NaN);
    return;
  }
  access.read(piece, first, into, end);
  if (factor === 1 && offset === 0) return;
  for (let i = 0; i < into.length; i++) into[i] = (into[i] as number) * factor + offset;
}

/** "2026-03-05 14:30:00.000000", by the clocks of the place where it was recorded. A millisecond may have many ticks. */
export function localTime(utc: number, zoneMinutes: number): string {
  const microseconds = Math.round(utc * 1000);
  const seconds = Math.floor(microseconds / 1e6);
  const time = new Date((seconds + zoneMinutes * 60) * 1000).toISOString().slice(0, 19).replace('T', ' ');
  return `${time}.${String(microseconds - seconds * 1e6).padStart(6, '0')}`;
}

/** "+01:00" */
export function zoneText(zoneMinutes: number): string {
  const size = Math.abs(zoneMinutes);
  const two = (number: number) => String(number).padStart(2, '0');
  return `${zoneMinutes < 0 ? '-' : '+'}${two(Math.floor(size / 60))}:${two(size % 60)}`;
}
