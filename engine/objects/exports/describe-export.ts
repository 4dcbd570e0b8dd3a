import { isBeforeEnd } from 'engine/functions/ranges/comments-in-range';
import type { ExportedBlock, ExportedSection } from 'engine/protocol/export-messages';
import type { TickPosition } from 'engine/protocol/types';
import { describeSignal } from '../calculations/describe-signal';
import { type Block, unitIn } from '../dataset/block';
import type { DatasetCore } from '../dataset/dataset-core';

/** A moment that was only marked, as the list of annotations calls it. */
const kUntitled = 'Untitled annotation';

type ExportedChannel = ExportedBlock['channels'][number];

/** What an export writes of a recording: these channels between two positions, in the units shown. */
export function describeExport(
  dataset: DatasetCore,
  /** Without one, the recording gives its own. */
  regionName: string,
  ids: readonly string[],
  start: TickPosition,
  end: TickPosition,
): ExportedSection {
  const blocks = dataset.blocks.blocks.flatMap((block, index) => {
    if (index < start.blockIndex || index > end.blockIndex) return [];
    const from = index === start.blockIndex ? block.tickWithin(start.offsetInBlock) : 0;
    const to = index === end.blockIndex ? block.tickWithin(end.offsetInBlock) : block.ticks;
    const described = to > from ? describeBlock(dataset, block, index, ids, from, to) : undefined;
    return described && described.channels.length > 0 ? [described] : [];
  });
  const recording = nameOf(dataset.id);
  return { recording, name: regionName || recording, blocks };
}

/** "Recordings/Rat 2.vtxrec" is "Rat 2". */
function nameOf(recordingId: string): string {
  return recordingId.replace(/^.*\//, '').replace(/\.[^.]*$/, '');
}

function describeBlock(
  dataset: DatasetCore,
  block: Block,
  index: number,
  ids: readonly string[],
  from: number,
  to: number,
): ExportedBlock {
  const { startUtc, zoneMinutes, secsPerTick } = block;
  const withData = new Map<string, ExportedChannel>();
  for (const id of ids) {
    const channel = dataset.channels.find(id);
    const data = channel && dataset.data(block, id);
    if (!channel || !data) continue;
    const unit = unitIn(block, data);
    // The prefix is part of the unit shown.
    const signal = { ...describeSignal(block, data, channel), ...unit.line() };
    withData.set(id, {
      name: channel.name,
      subject: dataset.channels.subjectOf(channel),
      unit: unit.shownName,
      signal,
    });
  }
  const [example] = withData.values();
  const channels = ids.flatMap(id => withData.get(id) ?? (example && withoutData(dataset, id, example)) ?? []);
  return {
    index,
    startUtc,
    zoneMinutes,
    secsPerTick,
    from,
    to,
    channels,
    comments: commentsIn(dataset, block, index, ids, from, to),
  };
}

/** Who reads columns by their numbers finds them also while a calculation lacks its plug-in. This one brings no rows of its own. */
function withoutData(dataset: DatasetCore, id: string, { signal }: ExportedChannel): ExportedChannel | undefined {
  const channel = dataset.channels.findAwaited(id);
  if (!channel) return undefined;
  const { name, subject } = channel;
  return { name, subject, unit: '', signal: { ...signal, piece: undefined, hasEvents: false } };
}

function commentsIn(
  dataset: DatasetCore,
  block: Block,
  blockIndex: number,
  ids: readonly string[],
  from: number,
  to: number,
): ExportedBlock['comments'] {
  const isOnThem = dataset.annotationsOn(ids);
  return dataset.annotations
    .inRange(blockIndex, from, blockIndex, to)
    .filter(({ offsetInBlock }) => isBeforeEnd(offsetInBlock, to, block.ticks))
    .filter(({ anchored }) => isOnThem(anchored.record))
    .map(({ anchored, offsetInBlock }) => ({ tick: offsetInBlock, text: anchored.record.name || kUntitled }));
}
