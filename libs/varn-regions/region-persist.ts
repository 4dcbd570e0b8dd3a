/** The stored form of regions, which stands inside the records of their holders. */
import { SignalSetSchema } from 'libs/chart-dataset/signal-set-persist';
import { TagZodSchema } from 'libs/chart-dataset/tags';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';
import type { RegionState } from './readonly-region';

/** Stored numbers: never change one. */
export enum RegionVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

/**
 * Both versions below are built from this one list, so a change here also alters how records of
 * version 1 are read. The `satisfies` fails type checking when a member of RegionState has no
 * schema.
 */
const fields = {
  id: z.string(),
  typeId: z.string().optional(),
  leftTickPos: TickPositionSchema,
  rightTickPos: TickPositionSchema,
  tags: z.array(TagZodSchema),
  signalSet: SignalSetSchema,
  annotationId: z.string().optional(),
} satisfies Record<keyof RegionState, z.ZodType>;

/**
 * Version 1 keeps the members under `state`, version 2 beside `version`; `Region.read` tells them
 * apart by that key.
 */
export const RegionSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object(fields), version: z.literal(RegionVersions.First) }),
  z.object({ ...fields, version: z.literal(RegionVersions.UseReadWrite) }),
]);

export type StoredRegion = z.infer<typeof RegionSchema>;
