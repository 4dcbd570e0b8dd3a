import type { LoadedRecording } from 'engine/protocol/file-messages';
import type { RecordedBlock, StoredAnnotation } from 'engine/protocol/records';
import {
  type StoredChannel,
  type StoredChannels,
  storedChannelsSchema,
  unitSchema,
} from 'engine/protocol/stored-channels';
import type { UnitValues } from 'engine/protocol/types';
import { z } from 'zod';
import { UnitSysImpl } from '../units/unit';
import type { BlockSource } from './block';
import type { Removed } from './block-list';
import type { KeptChannel, KeptChannels } from './channels';
import type { DatasetCore } from './dataset-core';

const units = z.record(z.string(), unitSchema);

/**
 * What a recording file keeps of the page's half of a dataset, beside the blocks themselves. Files hold it as it stands
 * here: add members, never change one.
 */
const structureSchema = storedChannelsSchema.extend({
  version: z.literal(1),
  /** Recorded blocks that are shown or can be brought back. Others up to `lastBlock` are gone, later ones are new. */
  blocks: z.array(
    z.object({
      number: z.number(),
      removed: z.array(z.object({ from: z.number(), to: z.number(), deletionId: z.string().optional(), units })),
      /** Of each block shown, by its first tick. */
      units: z.array(z.object({ first: z.number(), units })),
    }),
  ),
  lastBlock: z.number(),
  annotations: z.array(z.custom<StoredAnnotation>(value => typeof value === 'object' && value !== null)),
  nextAnnotation: z.number(),
  /** The last comment of a device that the page had taken over. */
  lastComment: z.number(),
  /** Units of data to come of calculated channels, from before these were stored. */
  calculatedUnits: units.optional(),
});
export type Structure = z.infer<typeof structureSchema>;

export function writeStructure(dataset: DatasetCore, withData = true): Structure {
  const { blocks, annotations } = dataset;
  const hidden = dataset.hidden && { recorded: dataset.hidden };
  const stored = blocks.all.filter(isKept).map(source => ({
    number: source.recorded.number,
    removed: blocks.removed
      .filter(removed => removed.source === source)
      .map(({ from, to, deletionId, units: shown }) => ({ from, to, deletionId, units: toValues(shown) })),
    units: blocks.blocks
      .filter(block => block.source === source)
      .map(({ first, units: shown }) => ({ first, units: toValues(shown) })),
  }));
  if (hidden && isKept(hidden)) {
    const units = toValues(dataset.unitsAtRecording(hidden));
    stored.push({ number: hidden.recorded.number, removed: [], units: [{ first: 0, units }] });
  }
  return {
    version: 1,
    ...writeChannels(dataset),
    blocks: withData ? stored : [],
    lastBlock: withData ? dataset.lastBlock : 0,
    annotations: withData ? annotations.store().flatMap(({ stored, source }) => (isKept(source) ? stored : [])) : [],
    nextAnnotation: annotations.next,
    lastComment: withData ? dataset.lastComment : 0,
  };
}

export function writeChannels({ channels, nextCalculated }: DatasetCore): StoredChannels {
  const { slots, recorded, former, calculated } = channels.kept;
  return {
    slots,
    channels: recorded.map(writeChannel),
    formerChannels: former.map(writeChannel),
    calculatedChannels: calculated.map(writeChannel),
    nextCalculated,
  };
}

/** What is only monitored has no number of its own, and leaves nothing. */
const isKept = (source: Pick<BlockSource, 'recorded'> | undefined): boolean => !source || source.recorded.number > 0;

/** Builds a dataset from its file. Blocks and comments recorded since the structure was written come behind the others. */
export function readStructure(dataset: DatasetCore, loaded: LoadedRecording): void {
  const structure = loaded.structure === undefined ? undefined : structureSchema.parse(JSON.parse(loaded.structure));
  const stored = new Map(structure?.blocks.map(block => [block.number, block]));
  const shown = loaded.blocks.filter(({ number }) => number > (structure?.lastBlock ?? 0) || stored.has(number));
  const sources = shown.map((recorded): BlockSource => ({ store: dataset.store, recorded, newest: undefined }));
  const removed = sources.flatMap(source =>
    (stored.get(source.recorded.number)?.removed ?? []).map(
      ({ from, to, deletionId, units: kept }): Removed => ({ source, from, to, deletionId, units: toUnits(kept) }),
    ),
  );
  if (structure) {
    dataset.channels.restore(readChannels(structure));
    for (const { number, channels } of loaded.blocks) {
      if (number > structure.lastBlock) dataset.channels.recordingBegins(channels);
    }
  }
  dataset.blocks.restore(sources, removed, (source, first) => {
    const kept = stored.get(source.recorded.number)?.units.find(one => one.first === first);
    return kept ? toUnits(kept.units) : dataset.unitsAtRecording(source);
  });
  // The file has a row for every block there ever was. A greater number, once stored, would hide those that are still to come.
  dataset.lastBlock = Math.max(0, ...loaded.blocks.map(({ number }) => number));
  const { filling } = loaded;
  // It is not among the blocks yet, so a structure written now must not say that it is gone.
  if (filling && filling.number > 0) dataset.lastBlock = Math.min(dataset.lastBlock, filling.number - 1);
  dataset.setFilling(filling && withUnits(filling, stored.get(filling.number)?.units[0]?.units));
  dataset.channels.settleNames();
  dataset.nextCalculated = structure?.nextCalculated ?? 1;
  dataset.lastComment = structure?.lastComment ?? 0;

  const sourceOf = (number: number | undefined) => sources.find(({ recorded }) => recorded.number === number);
  dataset.annotations.next = structure?.nextAnnotation ?? 2;
  for (const annotation of structure?.annotations ?? []) {
    dataset.annotations.restore(annotation, sourceOf(annotation.block));
  }
  for (const comment of loaded.comments) {
    const source = sourceOf(comment.block);
    const isShown = source !== undefined || comment.block === filling?.number;
    if (comment.id > dataset.lastComment && isShown) dataset.annotations.restore(comment, source);
  }
  dataset.lastComment = Math.max(dataset.lastComment, ...loaded.comments.map(({ id }) => id));
}

function writeChannel({ conversions, feeders, ...channel }: KeptChannel): StoredChannel {
  const { id, wantedName, name, defaultName, subject, lastKind, isFed, isSource } = channel;
  const { precedence, otherPrecedence, defaultPrecedence, origin } = channel;
  const [last, ...others] = [...conversions]
    .map(([madeFor, one]) => ({ ...one.getTwoPointConversionValues(), madeFor }))
    .reverse();
  const units = { unit: last, otherUnits: others.length > 0 ? others : undefined };
  const names = { wantedName, name, defaultName, subject, precedence, otherPrecedence, defaultPrecedence };
  const inputs = { lastInput: feeders.at(-1), formerInputs: feeders.slice(0, -1), lastKind, isFed, isSource };
  return { id, ...names, ...units, ...inputs, origin };
}

function readChannels({ slots, channels, ...structure }: Structure): KeptChannels {
  const calculated = structure.calculatedChannels ?? Object.entries(structure.calculatedUnits ?? {}).map(unitOnly);
  const former = structure.formerChannels ?? [];
  const waited = calculated.filter(({ defaultName }) => !kOfReadout.test(defaultName));
  // Files of former versions do not tell who had a name first: it is the one without a number.
  const byName = channels.toSorted((a, b) => Number(isNumbered(a)) - Number(isNumbered(b)));
  const precedenceOf = (stored: StoredChannel) => stored.precedence ?? byName.indexOf(stored) + 1;
  const originOf = (stored: StoredChannel) => stored.origin ?? byName.indexOf(stored) + 1;
  const read = (stored: StoredChannel): KeptChannel => ({
    ...stored,
    precedence: precedenceOf(stored),
    otherPrecedence: stored.otherPrecedence ?? (stored.wantedName ? precedenceOf : originOf)(stored),
    conversions: new Map(
      [...(stored.otherUnits ?? []), ...(stored.unit ? [stored.unit] : [])].map(({ madeFor, ...values }) => [
        madeFor ?? values.unprefixedBaseUnitName,
        UnitSysImpl.from(values),
      ]),
    ),
    feeders: stored.lastInput === undefined ? [] : [...(stored.formerInputs ?? []), stored.lastInput],
    lastKind: stored.lastKind,
    isFed: stored.isFed ?? true,
    isSource: stored.isSource ?? false,
    defaultPrecedence: stored.defaultPrecedence ?? originOf(stored),
    origin: originOf(stored),
  });
  // Each slot has its channel.
  const known = Math.min(slots, channels.length);
  return { slots: known, recorded: channels.map(read), former: former.map(read), calculated: waited.map(read) };
}

/** Former versions also stored what readouts showed, one more for each opening. No calculation makes it again. */
const kOfReadout = /^SmoothSeconds of c?\d+( \(\d+\))?$/;

const isNumbered = ({ name, wantedName, defaultName }: StoredChannel) => name !== (wantedName || defaultName);

const unitOnly = ([id, values]: [string, UnitValues]): StoredChannel => ({
  id,
  wantedName: '',
  name: '',
  defaultName: '',
  subject: '',
  unit: values,
});

/** What the page before had set for the block, which has it when it comes among the others. */
export function withUnits(block: RecordedBlock, units: Record<string, UnitValues> = {}): RecordedBlock {
  const channels = block.channels.map(channel => ({ ...channel, unit: units[channel.id] ?? channel.unit }));
  return { ...block, channels };
}

function toValues(map: ReadonlyMap<string, UnitSysImpl>): Record<string, UnitValues> {
  return Object.fromEntries([...map].map(([id, one]) => [id, one.getTwoPointConversionValues()]));
}

function toUnits(values: Record<string, UnitValues>): Map<string, UnitSysImpl> {
  return new Map(Object.entries(values).map(([id, one]) => [id, UnitSysImpl.from(one)]));
}
