/** Short labels by which recordings, and the parts of them, are found again. */
import { getActiveTheme } from 'app/theme/active-theme';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { settingPrimitive } from 'libs/serialiser/primitive';
import { z } from 'zod';

const kTagTypes = ['GENERAL', 'RECORDING', 'SUBJECT', 'CHANNEL', 'REGION', 'ANNOTATION', 'GROUP'] as const;
export type TagType = (typeof kTagTypes)[number];

export const TagZodSchema = z.object({
  name: z.string(),
  type: z.enum(kTagTypes),
  channelId: z.string().optional(),
});

export type Tag = z.infer<typeof TagZodSchema>;

/** For persistable classes that hold tags. */
export const TagSchema = createSimpleSchema({
  name: settingPrimitive(),
  type: settingPrimitive(),
  channelId: settingPrimitive(),
});

/** A tag as editors and suggestion lists show it. */
export interface UITag {
  id: string;
  name: string;
  type: TagType;
}

/** Any type that is none gives a general tag. */
export function makeTag(name: string, type: string = 'GENERAL', id?: string): Tag {
  const tag: Tag = { name, type: kTagTypes.find(known => known === type) ?? 'GENERAL' };
  return id ? { ...tag, channelId: id } : tag;
}

export const tagsAreEqual = (a: Tag, b: Tag, matchOnChannel = false): boolean =>
  a.name === b.name && a.type === b.type && (!matchOnChannel || a.channelId === b.channelId);

/** Each once, in the order in which they come. There may be thousands, since names of annotations are tags, too. */
export function distinctTags(tags: Iterable<Tag>): Tag[] {
  const found = new Map<string, Tag>();
  for (const tag of tags) {
    const key = `${tag.type} ${tag.name}`;
    if (!found.has(key)) found.set(key, tag);
  }
  return [...found.values()];
}

/** The same tags, each as often, in any order. */
export function tagSetsMatch(tagsA: readonly Tag[], tagsB: readonly Tag[]): boolean {
  const count = (tags: readonly Tag[], wanted: Tag) => tags.filter(tag => tagsAreEqual(tag, wanted)).length;
  return tagsA.length === tagsB.length && tagsA.every(tag => count(tagsA, tag) === count(tagsB, tag));
}

/** False for a subset with more entries than there are tags, even when it repeats some. */
export const tagsContainSubset = (tags: readonly Tag[], subset: readonly Tag[]): boolean =>
  tags.length >= subset.length && subset.every(wanted => tags.some(tag => tagsAreEqual(tag, wanted)));

export const getTagsOfType = (tags: readonly Tag[], type: string): Tag[] => tags.filter(tag => tag.type === type);

/** The same for every tag. */
export const computeTagColor = (_tag: Tag): string => getActiveTheme().uiColor(0);

const kIconClassNames: Record<TagType, string> = {
  GENERAL: 'vki-tag-tag',
  RECORDING: 'vki-tag-recording',
  SUBJECT: 'vki-tag-subject',
  CHANNEL: 'vki-tag-recording',
  REGION: 'vki-tag-region',
  ANNOTATION: 'vki-tag-annotation',
  GROUP: 'vki-tag-group',
};

export const getTagIconClassName = ({ type }: Pick<Tag, 'type'>): string | undefined => kIconClassNames[type];

/** `id` is for tags that have none, such as the tag's place in the list shown. */
export const convertToUITag = ({ channelId, name, type }: Tag, id: string): UITag => ({
  id: channelId ?? id,
  name,
  type,
});

/**
 * For a field that offers them. Shorter ones come first: the one that is just what was typed then stands before those that only contain
 * it, and Enter takes the first.
 */
export const offerTags = (tags: readonly Tag[]): UITag[] =>
  shorterFirst(tags).map((tag, index) => convertToUITag(tag, String(index)));

export const shorterFirst = <T extends { name: string }>(items: readonly T[]): T[] =>
  items.toSorted((a, b) => a.name.length - b.name.length);

export const convertFromUITag = ({ id, name, type }: UITag): Tag => ({ channelId: id, name, type });
