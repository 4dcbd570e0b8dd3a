/** What the main window and the windows of readouts say to each other. Both sides, and nothing else, import it. */
import type { SysTimeMode } from 'engine/protocol/enums/time';
import type { RGB } from 'libs/color/utility';
import { localise } from 'libs/localisation/localise';
import { z } from 'zod';

export const kReadoutDataKey = 'readout-data';
/** The font may grow again. */
export const kReadoutResetFontSizeKey = 'readout-reset-font-size';
/** From the window: the user has changed its settings. */
export const kReadoutSettingsKey = 'readout-settings';
export const kTimeReadoutDataKey = 'time-readout-data';
/** From the window: whether its help is to be shown. */
export const kTimeReadoutHintKey = 'time-readout-hint';

export const kReadoutDecimalPlaces: readonly number[] = [0, 1, 2, 3, 4, 5, 6];
export const kReadoutPeriodsMs: Readonly<Record<string, number>> = {
  '0.1 s': 100,
  '0.2 s': 200,
  '0.5 s': 500,
  '1 s': 1000,
  '2 s': 2000,
  '5 s': 5000,
  '10 s': 10_000,
  '30 s': 30_000,
};

export const kDefaultDecimalPlaces = 2;
export const kDefaultAveragingTimeMs = 500;
export const kDefaultTrendUpdateFastMode = false;

/** Stands where there is no time to show. */
export const kNoTime = localise('time-readout.no-time', 'No time');

export const ReadoutSettingsSchema = z.object({
  decimalPlaces: z.number().int().min(0).max(20),
  averagingTimeMs: z.number().positive(),
  trendUpdateFastMode: z.boolean(),
  signalNameVisible: z.boolean(),
  unitVisible: z.boolean(),
  trendVisible: z.boolean(),
});
export type ReadoutSettings = z.infer<typeof ReadoutSettingsSchema>;

export interface ReadoutData extends ReadoutSettings {
  /** As it is shown. */
  value: string;
  signalName: string;
  color: RGB;
  isTrendingUp: boolean;
  unit: string;
}

export interface TimeReadoutData {
  /** Of the window. */
  title: string;
  time: string;
  timeDisplayMode: SysTimeMode;
}
