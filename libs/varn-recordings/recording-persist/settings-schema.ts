import { DatasetSettingsSchema } from 'libs/chart-dataset/dataset-persist';
import { inAllVersions } from './common-schema';

/** What a new recording needs to be set up like the one that it was written from. */
export const RecordingSettingsSchema = inAllVersions({ dataset: DatasetSettingsSchema });
