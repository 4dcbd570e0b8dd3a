import { kCalculatedStore } from 'engine/protocol/calculation-messages';
import type { ExportedBlock, ExportedSection } from 'engine/protocol/export-messages';
import type { Dataset, Group, File as Hdf5File } from 'h5wasm/node';
import type { SampleAccess } from '../workers/work';
import { type Labels, labelSignals, localTime, readExported, samplesOf, zoneText } from './export-samples';

/** Most datasets are written in one piece, which the library does fastest. */
const kMostAtOnce = 1_048_576;

/** Between two pieces others may run. */
export type Wrote = (count: number) => Promise<void>;

/**
 * A group for each recording or region, called after both when there are regions of several recordings, in it one for each block, in it a dataset for each channel, written piece by piece:
 * a recording may be larger than memory.
 */
export async function writeHdf5(
  path: string,
  sections: readonly ExportedSection[],
  access: SampleAccess,
  wrote: Wrote,
): Promise<void> {
  const hdf5 = await import('h5wasm/node');
  await hdf5.ready;
  const file: Hdf5File = new hdf5.File(path, 'w', { track_order: true });
  let status: number;
  try {
    const names = new Names();
    const room = new Float32Array(kMostAtOnce);
    const labels = labelSignals(sections);
    const isOfOneRecording = new Set(sections.map(({ recording }) => recording)).size === 1;
    for (const section of sections) {
      const { recording, name } = section;
      const wanted = isOfOneRecording || name === recording ? name : `${recording} - ${name}`;
      const group = file.create_group(names.take(wanted || 'Recording'), true);
      const [first] = section.blocks;
      describe(group, { name: section.name, ...(first && timeOf(first, first.from)) });
      for (const block of section.blocks) await writeBlock(group, block, labels, access, room, wrote);
    }
  } finally {
    status = file.close();
  }
  // The library only prints what it could not write on the way.
  if (status < 0) throw new Error('Not all data could be written. Check that its drive is there and has enough room.');
}

async function writeBlock(
  section: Group,
  block: ExportedBlock,
  labels: Labels,
  access: SampleAccess,
  room: Float32Array,
  wrote: Wrote,
): Promise<void> {
  const group = section.create_group(`Block ${block.index + 1}`, true);
  const comments = block.comments.map(
    ({ tick, text }) => `${Number((tick * block.secsPerTick).toPrecision(12))} s: ${text}`,
  );
  // First ticks and the times of comments count from the start of the block, wherever the selection begins.
  const ticksPerSecond = Number((1 / block.secsPerTick).toPrecision(14));
  describe(group, { ...timeOf(block, 0), 'ticks per second': ticksPerSecond, comments: comments.join('\n') });
  const names = new Names();
  for (const channel of block.channels) {
    const { name, subject, unit, signal } = channel;
    if (signal.piece?.store === kCalculatedStore) await access.need(signal.piece);
    const { first, end } = samplesOf(block, signal);
    const pieces = Math.max(1, Math.ceil((end - first) / kMostAtOnce));
    const size = Math.ceil((end - first) / pieces);
    const read = (from: number) => {
      const samples = room.subarray(0, Math.min(size, end - from));
      readExported(access, signal, from, samples, end);
      return samples;
    };
    const growing = pieces > 1 && { maxshape: [null], chunks: [size] };
    const dataset: Dataset = group.create_dataset({
      name: names.take(labels.get(channel) ?? name),
      data: read(first),
      ...growing,
    });
    // Behind deleted data the place of a sample has been rounded.
    const firstTick = Number(((first / signal.samplesPerSec + signal.startsAt) / block.secsPerTick).toFixed(6));
    describe(dataset, { name, subject, unit, rate: signal.samplesPerSec, 'first tick': firstTick });
    await wrote(size);
    if (pieces > 1) dataset.resize([end - first]);
    for (let at = first + size; at < end; at += size) {
      const samples = read(at);
      dataset.write_slice([[at - first, at - first + samples.length]], samples);
      await wrote(samples.length);
    }
  }
}

function timeOf({ startUtc, zoneMinutes, secsPerTick }: ExportedBlock, tick: number): Record<string, string> {
  return { start: localTime(startUtc + tick * secsPerTick * 1000, zoneMinutes), zone: zoneText(zoneMinutes) };
}

function describe(object: Group | Dataset, attributes: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(attributes)) {
    // The library cannot write a text without characters.
    if (value === '') continue;
    // It would make 32 bits of a whole number, which a long recording has more ticks than.
    if (typeof value === 'number') object.create_attribute(name, value, null, '<d');
    else object.create_attribute(name, value);
  }
}

/** In a file's tree names are unique, and a slash would begin another group. */
class Names {
  private readonly taken = new Set<string>();
  /** The last number that a name got: thousands of regions may have the same one. */
  private readonly numbers = new Map<string, number>();

  take(wanted: string): string {
    const name = wanted.replaceAll('/', '∕').replace(/^\.+$/, '_') || 'Signal';
    let free = name;
    let number = this.numbers.get(name) ?? 0;
    while (this.taken.has(free)) free = `${name} (${++number})`;
    this.numbers.set(name, number);
    this.taken.add(free);
    return free;
  }
}
