/** The engine's record of an annotation, and its stored forms. */
import { MetaDataColors, QelCommentFlags } from 'engine/protocol/enums';
import type { AnnotationRecord } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import { TagSchema } from 'libs/chart-dataset/tags';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { list, object } from 'libs/serialiser/prop-types';
import { z } from 'zod';

export type AnnotationProperties = AnnotationRecord['properties'];

export const kAnnotationOnAllChannels = 'ALL';

/**
 * The signal of a new annotation, or "ALL" for more than one. A calculated signal may go and come back under another id, so that it
 * counts as several.
 */
export function getChannelIdForNew(signalSet: SignalSet | undefined, { signals }: Dataset): string {
  const channelId = signalSet?.asZorbelChannelIdForAnnotation ?? kAnnotationOnAllChannels;
  return signals.findByZorbelId(channelId)?.isCalculated ? kAnnotationOnAllChannels : channelId;
}

/**
 * The subject that a new annotation names beside "ALL". An event that was marked in signals of one subject is none of the others in
 * the recording.
 */
export function getSubjectForNew(signalSet: SignalSet | undefined, dataset: Dataset): string | undefined {
  if (!signalSet || signalSet.isAll) return undefined;
  if (signalSet.subject) return signalSet.subject.name;
  if (getChannelIdForNew(signalSet, dataset) !== kAnnotationOnAllChannels) return undefined;
  const [name, ...others] = new Set(signalSet.signals.map(({ subject }) => subject.name));
  const isOnlySubject = dataset.signals.all.every(({ subject }) => subject.name === name);
  return others.length > 0 || isOnlySubject ? undefined : name || undefined;
}

const AnnotationPropertiesSys = createSimpleSchema({
  tags: list(object(TagSchema)),
  colorIndex: primitive(),
  subject: primitive(),
});

/** For the object-graph serialiser. */
export const AnnotationSysSchema = createSimpleSchema({
  id: primitive(),
  blockIndex: primitive(),
  offsetInBlock: primitive(),
  channelId: primitive(),
  name: primitive(),
  properties: object(AnnotationPropertiesSys),
});

/** In actions the properties are called metadata. Annotations made by devices may have flags of any kind, and no colour. */
export const StoredAnnotationSchema = z.object({
  id: z.number(),
  blockIndex: z.number(),
  offsetInBlock: z.number(),
  channelId: z.string(),
  name: z.string(),
  metadata: z.object({
    tags: z.array(z.object({ name: z.string(), type: z.string() })),
    colorIndex: z.number().int().default(MetaDataColors.kGray),
    subject: z.string().optional(),
  }),
  flags: z.number().int().default(QelCommentFlags.kCommentFlagDefaultForStdComment),
});

export type StoredAnnotation = z.infer<typeof StoredAnnotationSchema>;

export function writeAnnotationSys(record: AnnotationRecord): StoredAnnotation {
  const { id, blockIndex, offsetInBlock, channelId, name, flags, properties } = record;
  const { colorIndex = MetaDataColors.kGray, subject } = properties;
  const tags = properties.tags.map(tag => ({ name: tag.name, type: tag.type }));
  return { id, blockIndex, offsetInBlock, channelId, name, flags, metadata: { tags, colorIndex, subject } };
}

export function readAnnotationSys({ metadata, ...record }: StoredAnnotation): AnnotationRecord {
  const { tags, colorIndex, subject } = metadata;
  return {
    ...record,
    properties: { tags: tags.map(tag => ({ ...tag })), colorIndex, ...(subject !== undefined && { subject }) },
  };
}
