import type { MetadataAccess } from 'libs/chart-dataset/dataset';
import type { MetadataKeyEntry, MetadataKeySource } from 'libs/persistence/metadata-key-cache';
import { NDimensionalSet } from 'libs/utility/set';
import type { Recording } from './recording';

/** The metadata keys in use in a recording: those counted with it, and those of regions that the user made. */
export class RecordingMetadataKeyCache implements MetadataKeySource {
  constructor(private readonly recording: Recording) {}

  getMetadataKeys(entity: string): MetadataKeyEntry[] {
    const { state, dataset } = this.recording;
    const keys = state.metadataKeyCache.getKeys(entity);
    const { metadataKeys = [] } = dataset.regions as { metadataKeys?: readonly MetadataKeyEntry[] };
    const ofRegions = entity === 'region' ? metadataKeys : [];
    return new NDimensionalSet([...keys, ...ofRegions], ['name', 'category']).toArray();
  }
}

/** For a dataset that is made before its recording. */
export const makeMetadataAccess = (getRecording: () => Recording | undefined): MetadataAccess => ({
  addKey: (entity, key) => getRecording()?.state.metadataKeyCache.addKey(entity, key),
  removeKey: (entity, key) => getRecording()?.state.metadataKeyCache.removeKey(entity, key),
});
