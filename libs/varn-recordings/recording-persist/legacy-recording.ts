import 'libs/legacy-serialiser/register';
import { LegacySerialiserRecording } from 'libs/legacy-serialiser/format/legacy-recording';
import { readLegacyDocument } from 'libs/legacy-serialiser/read-document';
import { varnSerialize } from 'libs/persistence/save';
import { z } from 'zod';
import { RecordingVersions } from './common-schema';
import { RecordingPersistenceContextImpl } from './recording-persistence-context';

const VersionSchema = z.looseObject({ version: z.enum(RecordingVersions) });

/** The snapshot in a form that can be read. Fails for one that is too old, or from a later program. */
export async function handleLegacyRecording(data: unknown, recordingId: string): Promise<unknown> {
  const known = VersionSchema.safeParse(data);
  if (!known.success) throw new Error('Invalid json');
  if (known.data.version >= RecordingVersions.UseReadWrite) return data;
  const legacy = readLegacyDocument(LegacySerialiserRecording, data, {
    persistenceContext: new RecordingPersistenceContextImpl(recordingId),
  });
  await legacy.preSerialize();
  return varnSerialize(null, legacy, new RecordingPersistenceContextImpl(recordingId));
}
