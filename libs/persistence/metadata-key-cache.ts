/**
 * The metadata keys in use in a recording, so that they can be offered as choices without a look at every annotation.
 * Keys are counted for each kind of entity ("annotation", "region"); a key without references is gone.
 */
import { all, register } from 'libs/factory/index';
import { NDimensionalSet } from 'libs/utility/set';
import { action, observable } from 'mobx';
import { z } from 'zod';
import { deserializeMap, serializeMap } from './maps';

export const kMetadataCategoryStimulator = 'stimulator';

export interface MetadataKeyEntry {
  name: string;
  category: string;
}

/** Implemented by classes that contribute keys. */
export interface MetadataKeySource {
  getMetadataKeys(entity: string): MetadataKeyEntry[];
}

export const IMetadataKeyCache = register<unknown, MetadataKeySource>('IMetadataKeyCache');

export const MetadataKeyCacheVersion = { First: 1 } as const;

const RefsSchema = z.object({ refs: z.number() });

export const MetadataKeyCacheSchema = z.object({
  version: z.literal(MetadataKeyCacheVersion.First),
  cache: z.record(z.string(), z.record(z.string(), z.record(z.string(), RefsSchema))),
});

export const MetadataKeyEntrySchema = z.object({
  name: z.string(),
  category: z.literal(kMetadataCategoryStimulator),
});

type KeyMap = Map<string, { refs: number }>;
type CategoryMap = Map<string, KeyMap>;

export class MetadataKeyCache {
  /** Entity, then category, then key name; none of the maps is kept empty. */
  readonly cache = observable.map<string, CategoryMap>();

  static read(stored: unknown): MetadataKeyCache {
    const { cache } = MetadataKeyCacheSchema.parse(stored);
    const read = new MetadataKeyCache();
    read.cache.replace(
      deserializeMap(
        categories => deserializeMap(keys => deserializeMap(({ refs }) => ({ refs }), keys), categories),
        cache,
      ),
    );
    return read;
  }

  write(): z.infer<typeof MetadataKeyCacheSchema> {
    const writeKeys = (keys: KeyMap) => serializeMap(({ refs }) => ({ refs }), keys);
    return {
      version: MetadataKeyCacheVersion.First,
      cache: serializeMap((categories: CategoryMap) => serializeMap(writeKeys, categories), this.cache),
    };
  }

  getKeys(entity: string): MetadataKeyEntry[] {
    const categories = [...(this.cache.get(entity) ?? [])];
    return categories.flatMap(([category, keys]) => [...keys.keys()].map(name => ({ name, category })));
  }

  @action addKey(entity: string, { category, name }: MetadataKeyEntry): void {
    const categories = getOrInsert(this.cache, entity, (): CategoryMap => new Map());
    const keys = getOrInsert(categories, category, (): KeyMap => new Map());
    getOrInsert(keys, name, () => ({ refs: 0 })).refs++;
  }

  @action removeKey(entity: string, { category, name }: MetadataKeyEntry): void {
    const categories = this.cache.get(entity);
    const keys = categories?.get(category);
    const key = keys?.get(name);
    if (!categories || !keys || !key) return;
    key.refs--;
    if (key.refs <= 0) keys.delete(name);
    if (keys.size === 0) categories.delete(category);
    if (categories.size === 0) this.cache.delete(entity);
  }
}

/** The distinct keys of all modules that contribute some, then of the recordings given. */
export function getMetadataKeys(entity: string, caches: readonly MetadataKeySource[]): MetadataKeyEntry[] {
  const sources = [...all(IMetadataKeyCache), ...caches];
  return new NDimensionalSet(
    sources.flatMap(source => source.getMetadataKeys(entity)),
    ['name', 'category'],
  ).toArray();
}

/** Category to key name to value, as an annotation carries it. */
export type Metadata = Readonly<Record<string, Readonly<Record<string, unknown>>>>;

export function flattenMetadata(metadata: Metadata): MetadataKeyEntry[] {
  return Object.entries(metadata).flatMap(([category, keys]) => Object.keys(keys).map(name => ({ category, name })));
}

export function hasKey(metadata: Metadata, key: string): boolean {
  return Object.values(metadata).some(keys => Object.hasOwn(keys, key));
}

export function isMetadataCategory(category: string): boolean {
  return category === kMetadataCategoryStimulator;
}

/** Answers the value as the map holds it: an observable map makes what it is given observable. */
function getOrInsert<Key, Value>(map: Map<Key, Value>, key: Key, make: () => Value): Value {
  if (!map.has(key)) map.set(key, make());
  return map.get(key) as Value;
}
