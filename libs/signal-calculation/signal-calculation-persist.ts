/** How the calculations of a dataset are stored, with the dataset. */
import { z } from 'zod';
import type { OutputSignalMetadata } from './calc-outputs-parser';

export enum SignalCalculationVersions {
  /** The names that users gave were kept on the ids of the signals. */
  NamesOnSignals = 1,
  RequestedNames = 2,
  Latest = 2,
}
export enum SignalCalculationsVersions {
  UseReadWrite = 1,
}

const MetadataSchema: z.ZodType<OutputSignalMetadata> = z.object({
  typescriptId: z.string(),
  defaultCalcName: z.string().optional(),
  requestedName: z.string().optional(),
  uniqueCalcName: z.string().optional(),
  uniqueUserName: z.string().optional(),
});

export const SignalCalculationSchema = z.object({
  definition: z.unknown(),
  /** By the names of the outputs. */
  outputsToSignalMetadata: z.record(z.string(), MetadataSchema),
  id: z.string(),
  version: z.number().max(SignalCalculationVersions.Latest),
});

export const SignalCalculationsSchema = z.object({
  all: z.array(SignalCalculationSchema),
  savedCalculations: z.array(z.unknown()),
  version: z.literal(SignalCalculationsVersions.UseReadWrite),
});

export type StoredSignalCalculation = z.infer<typeof SignalCalculationSchema>;
export type StoredSignalCalculations = z.infer<typeof SignalCalculationsSchema>;
