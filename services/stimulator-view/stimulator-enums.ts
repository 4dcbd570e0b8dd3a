/** The words of the stimulator. Recordings and their actions hold these values: never change one. */
import { LimitType } from 'engine/protocol/enums';
import { z } from 'zod';

/** Why an output of a device cannot be used by a protocol, or not as before. */
export enum OutputCompatibilityError {
  DeviceNotConnected = 0,
  DeviceErrorDetected = 1,
  HardwareDoesNotMatch = 2,
  NumberOfOutputsError = 3,
  OutputTypeError = 4,
  MaxAmplitudeRangeError = 5,
  MaxFrequencyError = 6,
  OutputSampleRateError = 7,
  UnitsDoNotMatch = 8,
  AmplitudeRangesDoNotIntersect = 9,
  DACStepsDoNotMatch = 10,
}

export enum OutputMode {
  Voltage = 'Voltage',
  Current = 'Current',
}

/** What an output does at its highest current, which is in amperes. */
export const CurrentLimitSchema = z.object({ type: z.enum(LimitType), amperes: z.number() });
export type CurrentLimit = z.infer<typeof CurrentLimitSchema>;

/** Which stimuli of a run get an annotation. */
export enum AddAnnotationsType {
  Off = 0,
  WithEachStimulus = 1,
  OnlyFirstStimulus = 2,
}
export const AddAnnotationsSchema = z.enum(AddAnnotationsType);

/** Why a protocol cannot be enabled now. */
export enum EnableProtocolIssue {
  ModeIncompatible = 'Output mode incompatible',
  InUse = 'Outputs already in use',
  RangeIncompatible = 'Output range incompatible',
  Unknown = 'Unknown',
}

/** What becomes of another enabled protocol that uses an output which this one needs. */
export enum DeviceOutputConflictResolutionStrategy {
  /** Nothing; the request is refused. */
  Cancel = 'Cancel',
  /** It is disabled. */
  Disable = 'Disable',
  /** It loses the output. */
  Remove = 'Remove',
}
