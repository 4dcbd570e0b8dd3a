import { DatasetSchema } from 'libs/chart-dataset/dataset-persist';
import { z } from 'zod';
import { inAllVersions } from './common-schema';

/** A whole recording but for its samples. */
export const RecordingSchema = inAllVersions({
  dataset: DatasetSchema,
  lastAction: z.unknown().optional(),
  lastActionType: z.enum(['do', 'undo', 'redo']).optional().catch(undefined),
  plugins: z.record(z.string(), z.unknown()).optional(),
  metadataKeyCache: z.unknown().optional(),
});
