/** The stored form of signal sets, which stands inside the records of their holders. */
import { z } from 'zod';
import { SignalIdSchema } from './signal-id';
import { SubjectDescriptorSchema } from './subject-descriptor';

/** Stored numbers: never change one. */
export enum SignalSetVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

/** An empty list stands for all signals, as it always did; a set that lost its last signal says so beside it. */
export const SignalSetSchema = z.discriminatedUnion('version', [
  z.object({
    state: z.object({ subject: SubjectDescriptorSchema.optional(), specificIds: z.array(SignalIdSchema) }),
    version: z.literal(SignalSetVersions.First),
  }),
  z.object({
    subject: SubjectDescriptorSchema.optional(),
    specificIds: z.array(SignalIdSchema).optional(),
    hasNoSignals: z.literal(true).optional(),
    version: z.literal(SignalSetVersions.UseReadWrite),
  }),
]);

export type StoredSignalSet = z.infer<typeof SignalSetSchema>;
