import { BlockSecondsToQelPositionSysFlags as Flags } from 'engine/protocol/enums';
import type { DatasetSys } from 'engine/protocol/types';
import { z } from 'zod';

/** Stored. */
export const kTimeUnits = ['ms', 's', 'min', 'h'] as const;
export type TimeUnit = (typeof kTimeUnits)[number];

const kSecondsPerUnit: Record<TimeUnit, number> = { ms: 0.001, s: 1, min: 60, h: 3600 };

export const DurationSchema = z.object({ duration: z.number(), unit: z.enum(kTimeUnits) });
export type DurationRecord = z.infer<typeof DurationSchema>;

export const toSeconds = ({ duration, unit }: DurationRecord): number => duration * kSecondsPerUnit[unit];

/** At the rate of the block, wherever its data ends. A negative time gives the negative of the same time after zero. */
export function secondsToTicks(
  seconds: number,
  datasetSys: Pick<DatasetSys, 'BlockSecondsToQelPositionSys'>,
  blockIndex: number,
): number {
  const flags = Flags.kNoLimiting | Flags.kNoAccountForTrigger;
  const { offsetInBlock } = datasetSys.BlockSecondsToQelPositionSys(flags, blockIndex, Math.abs(seconds));
  return seconds < 0 ? -offsetInBlock : offsetInBlock;
}
