/** Reads settings documents, which come from project files and undo actions. */
import { kMostSlots } from 'engine/protocol/records';
import { z } from 'zod';
import type { DeviceRecord, SettingsTree, ZeroRecord } from './settings-tree';

const option = z.object({ value: z.number(), display: z.string(), metadata: z.string().optional() });
/**
 * Keys that are not named in these objects are dropped in reading, so a new member of a setting
 * must be added here too or it is lost without an error.
 */
const setting = z.object({
  settingName: z.string(),
  controlType: z.number(),
  value: z.union([z.number(), z.boolean()]),
  display: z.string().optional(),
  hwSupport: z.boolean().optional(),
  staticFlags: z.number().optional(),
  options: z.array(option).optional(),
  kvSettingId: z.number().optional(),
});
/**
 * Also checks the zeros of a sampling plan in `messages.ts`. Its declared type ties it to
 * `ZeroRecord`, so the compiler reports when the two differ.
 */
export const zeroRecord: z.ZodType<ZeroRecord> = z.object({
  offset: z.number(),
  lowLimit: z.number().optional(),
  rangeOfOffset: z.number().positive().optional(),
  rangeOfLowLimit: z.number().positive().optional(),
  zeroing: z.enum(['needed', 'open circuit done', 'done']),
});
/**
 * Within `inputSettings` unknown keys are kept, but each must hold a setting, a number or a
 * string; `inputHWName` gets through in this way. A null or a bare boolean there makes the whole
 * document fail.
 */
const stream = z.object({
  streamName: z.string(),
  isNamed: z.boolean().optional(),
  streamInDevice: z.number().int().nonnegative(),
  signalName: z.string().optional(),
  /** −1 asks for the next free channel. */
  recordedSignal: z.number().int().lt(kMostSlots).default(-1),
  enabled: setting,
  samplesPerSec: setting,
  inputSettings: z
    .object({ inputHWType: z.number(), range: setting })
    .catchall(z.union([setting, z.number(), z.string()])),
  setAside: z.record(z.string(), z.number()).optional(),
  otherInputs: z.record(z.string(), z.record(z.string(), z.number())).optional(),
  zeros: z.record(z.string(), zeroRecord).optional(),
});
export const outputSettings = z.object({
  outputIndex: z.number().int(),
  mode: z.number(),
  rangeIndex: z.number().int(),
  startMode: z.number(),
  limit: z.object({ type: z.number(), amperes: z.number() }).optional(),
});
/**
 * Members with a default may be absent from the text. A device without `order` gets the largest
 * safe integer and so sorts behind those that have a place.
 */
const device = z.object({
  deviceName: z.string(),
  enabled: z.boolean().default(true),
  isPrimary: z.boolean().default(false),
  hardware: z.object({
    id: z.string(),
    modelName: z.string(),
    serial: z.string(),
    numAnalogInputs: z.number(),
    numDigitalInputs: z.number(),
    numAnalogOutputs: z.number(),
    numDigitalOutputs: z.number(),
  }),
  outputs: z.array(outputSettings).default([]),
  streams: z.array(stream),
  order: z.number().default(Number.MAX_SAFE_INTEGER),
});
/**
 * Devices are keyed by index in class, digits only: "0" and "12" pass, "-1" does not.
 * `deviceClasses` has no default but may be empty.
 */
const tree = z.object({
  secsPerTick: z.number().positive().default(0.001),
  deviceClasses: z.record(
    z.string(),
    z.object({ classGuid: z.string(), devices: z.record(z.string().regex(/^\d+$/), device) }),
  ),
});

/** Throws with what is wrong; the message is for developers, since no user writes these texts. */
export function readSettingsTree(text: string): SettingsTree {
  // Text that is not JSON throws in the inner call, a wrong shape in the outer one; there is no
  // partial result. The cast hides differences between schema and `SettingsTree`, so change both
  // together.
  return tree.parse(JSON.parse(text)) as SettingsTree;
}

/**
 * Takes a value that is parsed already, not text. It applies the same defaults as for a device
 * within a tree, and throws likewise.
 */
export function readDeviceRecord(settings: unknown): DeviceRecord {
  return device.parse(settings) as DeviceRecord;
}
