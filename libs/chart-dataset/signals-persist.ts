/** The stored form of a dataset's signals. Files with settings alone hold them in the same form. */
import { z } from 'zod';
import { SignalSchema } from './signal-persist';

/** Stored numbers: never change one. */
export enum SignalsVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

const items = z.array(SignalSchema);

export const SignalsSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object({ items }), version: z.literal(SignalsVersions.First) }),
  z.object({ items, gone: items.optional(), version: z.literal(SignalsVersions.UseReadWrite) }),
]);
export const SignalsSettingsSchema = SignalsSchema;

export type StoredSignals = z.infer<typeof SignalsSchema>;
