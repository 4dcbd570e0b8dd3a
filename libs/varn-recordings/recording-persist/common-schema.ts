/** What the records of a recording and of its settings have in common. */
import { ExtensionsSchema } from 'libs/service-api/extension-records';
import { z } from 'zod';

/** Stored numbers: never change one. Below the first, the object-graph serialiser read the records of older programs. */
export enum RecordingVersions {
  MultiDeviceSupport = 3,
  UseReadWrite = 4,
  PluginsSupport = 5,
  Latest = 5,
}

const commonState = z.object({ deviceManager: z.unknown().optional(), awaitsDevices: z.boolean().optional() });
const common = <Version extends RecordingVersions>(version: Version) =>
  ExtensionsSchema.extend({ state: commonState, version: z.literal(version) });

export const RecordingCommonSchemaV1 = common(RecordingVersions.MultiDeviceSupport);
export const RecordingCommonSchemaV2 = common(RecordingVersions.UseReadWrite);
export const RecordingCommonSchemaV3 = common(RecordingVersions.PluginsSupport);
export const RecordingCommonSchemaLatest = RecordingCommonSchemaV3;

/** Each version with further members of the state. */
export const inAllVersions = <Shape extends z.ZodRawShape>(shape: Shape) => {
  const state = commonState.extend(shape);
  return z.discriminatedUnion('version', [
    RecordingCommonSchemaV1.extend({ state }),
    RecordingCommonSchemaV2.extend({ state }),
    RecordingCommonSchemaV3.extend({ state }),
  ]);
};
