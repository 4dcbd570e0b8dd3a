/*
 * Follows metadata keys from counting through storing to listing. The first two tests drive a
 * `MetadataKeyCache` and compare its written form, where the counts can be seen. The third joins
 * the keys of a registered class with those of sources passed in, and the last covers the plain
 * helpers.
 */
import { is } from 'libs/factory/index';
import { autorun } from 'mobx';
import { expect, test } from 'vitest';
import {
  flattenMetadata,
  getMetadataKeys,
  IMetadataKeyCache,
  isMetadataCategory,
  MetadataKeyCache,
} from './metadata-key-cache';

const waveform = { name: 'Waveform', category: 'stimulator' };
const stage = { name: 'Protocol stage', category: 'stimulator' };

test('keys are counted, and gone with their last reference', () => {
  const cache = new MetadataKeyCache();
  const seen: number[] = [];
  const stop = autorun(() => seen.push(cache.getKeys('annotation').length));
  for (const key of [waveform, waveform, stage]) cache.addKey('annotation', key);
  cache.removeKey('annotation', stage);
  // A key that was not counted is ignored and lowers no other count.
  cache.removeKey('annotation', { ...waveform, name: 'unknown' });
  expect(cache.write()).toEqual({ version: 1, cache: { annotation: { stimulator: { Waveform: { refs: 2 } } } } });
  cache.removeKey('annotation', waveform);
  cache.removeKey('annotation', waveform);
  stop();
  // Observers see names, not counts: the second `waveform` and the first of its two removals cause
  // no run.
  expect(seen).toEqual([0, 1, 2, 1, 0]);
  expect(cache.write()).toEqual({ version: 1, cache: {} });
});

test('a stored cache goes on counting; one of another version is refused', () => {
  const stored = { version: 1, cache: { annotation: { stimulator: { Waveform: { refs: 1 } } } } };
  const cache = MetadataKeyCache.read(stored);
  cache.addKey('annotation', waveform);
  // The stored count of 1 is carried on to 2.
  expect(cache.write().cache).toEqual({ annotation: { stimulator: { Waveform: { refs: 2 } } } });
  expect(() => MetadataKeyCache.read({ ...stored, version: 2 })).toThrow();
});

test('the keys of all modules and recordings are listed once', () => {
  class Generators {
    static getMetadataKeys = (entity: string) => (entity === 'region' ? [stage] : []);
  }
  // Registers the class itself, so its static method is the one called.
  is(IMetadataKeyCache)(Generators);
  const caches = [{ getMetadataKeys: () => [waveform] }, { getMetadataKeys: () => [stage, waveform] }];
  // Four keys come in, `stage` from the registered class first; repeats are dropped.
  expect(getMetadataKeys('region', caches)).toEqual([stage, waveform]);
  expect(getMetadataKeys('annotation', [])).toEqual([]);
});

test('metadata is flattened in its order', () => {
  expect(flattenMetadata({ stimulator: { Waveform: {}, 'Protocol stage': {} } })).toEqual([waveform, stage]);
  expect(['stimulator', 'Stimulator'].map(isMetadataCategory)).toEqual([true, false]);
});
