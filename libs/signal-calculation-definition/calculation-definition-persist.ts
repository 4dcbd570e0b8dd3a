/** How a definition is stored: the text, and what feeds its inputs. */
import { SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { z } from 'zod';

/** Stored in recordings. */
export enum CalculationDefinitionVersions {
  UseReadWrite = 2,
  /** The text has the peak heights of heart beats as they are counted since then. */
  PresentHeights = 3,
  Latest = 3,
}

export const CalculationDefinitionSchema = z.object({
  functionJs: z.string().optional(),
  inputParameters: z.array(z.union([z.number(), z.string(), z.null()])).default([]),
  autoLayout: z.boolean().default(true),
  inputSources: z.array(SignalIdSchema.nullable()).default([]),
  _persisted: z.record(z.string(), z.unknown()).default({}),
  /** Absent in older recordings, which have one list for all calculations. */
  madeWith: z.array(z.unknown()).optional(),
  /** Where older recordings have what is now among the extensions. */
  customFunction: z.unknown().optional(),
  version: z.number().max(CalculationDefinitionVersions.Latest),
});

export type StoredCalculationDefinition = z.output<typeof CalculationDefinitionSchema>;
