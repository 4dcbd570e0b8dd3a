import type { LoadedRecording } from 'engine/protocol/file-messages';
import type { RecordedBlock, StoredAnnotation } from 'engine/protocol/records';
import type { UnitValues } from 'engine/protocol/types';
import { z } from 'zod';
import { UnitSysImpl } from '../units/unit';
import type { BlockSource } from './block';
import type { Removed } from './block-list';
import type { DatasetCore } from './dataset-core';

const unit = z.custom<UnitValues>(value => typeof value === 'object' && value !== null);
const units = z.record(z.string(), unit);

/**
 * What a recording file keeps of the page's half of a dataset, beside the blocks themselves. Files hold it as it stands
 * here: add members, never change one.
 */
const structureSchema = z.object({
  version: z.literal(1),
  slots: z.number(),
  channels: z.array(
    z.object({
      id: z.string(),
      wantedName: z.string(),
      name: z.string(),
      defaultName: z.string(),
      subject: z.string(),
      unit: unit.optional(),
    }),
  ),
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
  nextCalculated: z.number(),
  /** Units of data to come of calculated channels, which are made anew after loading. */
  calculatedUnits: units.optional(),
});
export type Structure = z.infer<typeof structureSchema>;

export function writeStructure(dataset: DatasetCore, withData = true): Structure {
  const { blocks, channels, annotations } = dataset;
  const recorded = withData ? blocks.all.filter(({ recorded: { number } }) => number > 0) : [];
  return {
    version: 1,
    slots: channels.slotCount,
    channels: [...channels.all]
      .filter(({ calculated }) => !calculated)
      .map(({ id, wantedName, name, defaultName, subject, unit: toCome }) => ({
        id,
        wantedName,
        name,
        defaultName,
        subject,
        unit: toCome?.getTwoPointConversionValues(),
      })),
    blocks: recorded.map(source => ({
      number: source.recorded.number,
      removed: blocks.removed
        .filter(removed => removed.source === source)
        .map(({ from, to, deletionId, units: kept }) => ({ from, to, deletionId, units: toValues(kept) })),
      units: blocks.blocks
        .filter(block => block.source === source)
        .map(({ first, units: shown }) => ({ first, units: toValues(shown) })),
    })),
    lastBlock: withData ? dataset.lastBlock : 0,
    annotations: withData ? annotations.store().map(({ stored }) => stored) : [],
    nextAnnotation: annotations.next,
    lastComment: withData ? dataset.lastComment : 0,
    nextCalculated: dataset.nextCalculated,
    calculatedUnits: toValues(dataset.calculations.unitsToCome()),
  };
}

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
  dataset.channels.keepSlots(structure?.slots ?? 0);
  for (const channel of structure?.channels ?? []) {
    dataset.channels.restore({ ...channel, unit: channel.unit && UnitSysImpl.from(channel.unit) });
  }
  dataset.blocks.restore(sources, removed, (source, first) => {
    const kept = stored.get(source.recorded.number)?.units.find(one => one.first === first);
    return kept ? toUnits(kept.units) : dataset.unitsAtRecording(source);
  });
  dataset.lastBlock = Math.max(structure?.lastBlock ?? 0, ...loaded.blocks.map(({ number }) => number));
  const { filling } = loaded;
  // It is not among the blocks yet, so a structure written now must not say that it is gone.
  if (filling && filling.number > 0) dataset.lastBlock = Math.min(dataset.lastBlock, filling.number - 1);
  dataset.setFilling(filling && withUnits(filling, stored.get(filling.number)?.units[0]?.units));
  nameNumbered(dataset, filling ?? shown.at(-1));
  dataset.nextCalculated = structure?.nextCalculated ?? 1;
  dataset.lastComment = structure?.lastComment ?? 0;
  dataset.calculations.storedUnits = toUnits(structure?.calculatedUnits ?? {});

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

/**
 * A recording that was saved before its hardware was found has numbers for the names of its inputs. What was recorded since
 * knows better.
 */
function nameNumbered({ channels }: DatasetCore, latest: RecordedBlock | undefined): void {
  for (const { id, defaultName } of latest?.channels ?? []) {
    const channel = channels.find(id);
    if (!channel || channel.defaultName !== `Input ${Number(id) + 1}`) continue;
    channel.defaultName = defaultName;
    channels.rename(channel, channel.wantedName);
  }
}

/** What the page before had set for the block. */
function withUnits(block: RecordedBlock, units: Record<string, UnitValues> = {}): RecordedBlock {
  const channels = block.channels.map(channel => ({ ...channel, unit: units[channel.id] ?? channel.unit }));
  return { ...block, channels };
}

function toValues(map: ReadonlyMap<string, UnitSysImpl>): Record<string, UnitValues> {
  return Object.fromEntries([...map].map(([id, one]) => [id, one.getTwoPointConversionValues()]));
}

function toUnits(values: Record<string, UnitValues>): Map<string, UnitSysImpl> {
  return new Map(Object.entries(values).map(([id, one]) => [id, UnitSysImpl.from(one)]));
}
