/**
 * Ids of generated regions: the names of the generator and the recording, and the region's own id within them. The same region
 * gets the same id whenever it is made. Regions that the user made have UUIDs, which never look like this.
 */
const kForm = /^generated:([^:]*):([^:]*?)-(.*)$/s;

/** Names may hold any character; the first hyphen after them begins the region's own id. */
const encode = (name: string): string => encodeURIComponent(name.toWellFormed()).replaceAll('-', '%2D');

export const makeSyntheticRegionId = (generatorName: string, recordingId: string, localId: string): string =>
  `generated:${encode(generatorName)}:${encode(recordingId)}-${localId}`;

export const isSyntheticRegionId = (id: string): boolean => kForm.test(id);

export const getGeneratorName = (id: string): string | undefined => {
  const name = kForm.exec(id)?.[1];
  return name === undefined ? undefined : decodeURIComponent(name);
};

/** Within its generator and recording. */
export const getGeneratedRegionId = (id: string): string | undefined => kForm.exec(id)?.[3];
