/** The stored form of a protocol's tie to an output. */
import { UnitPrefix } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { DeviceProxyIdSchema } from 'libs/varn-devices/devices-types';
import type { OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';

/** Stored: never change a number. */
export enum OutputProxyVersions {
  UnitPerRange = 1,
  /**
   * The same number as the entry above, so a record written with either name passes the schema.
   * When this moves on, records with a 1 no longer parse unless the schema accepts them too.
   */
  Latest = 1,
}

const quantity = z.object({ value: z.number(), units: z.string() });
/** JSON has no infinity. */
const kInfinity = 'Infinity';

/**
 * `satisfies` makes the compiler compare the schema with `OutputRange` while its own exact type is
 * kept for inference.
 */
export const OutputRangeSchema = z.object({
  min: z.number(),
  max: z.number(),
  resolution: z.number(),
  units: z.string(),
  suggestedPrefix: z.enum(UnitPrefix),
  secondaryMax: z.number().optional(),
  secondaryMin: z.number().optional(),
  secondaryResolution: z.number().optional(),
  secondarySuggestedPrefix: z.enum(UnitPrefix).optional(),
  secondaryUnits: z.string().optional(),
}) satisfies z.ZodType<OutputRange>;

/**
 * Zod drops keys that are not listed here, which is how the state of the hardware stays out of a
 * record. A field that should be stored must therefore be added. A record without `attributes`
 * reads as 0, and one without any range is refused.
 */
const DescriptorSchema = z.object({
  type: z.number(),
  attributes: z.number().default(0),
  outputIndex: z.number().int().nonnegative(),
  internalIsoStim: z.boolean(),
  outputRanges: z.array(OutputRangeSchema).min(1),
  maximumFrequency: quantity,
  maximumPulseRate: quantity,
  pulseWidthRange: z.object({ min: z.number(), max: z.union([z.number(), z.literal(kInfinity)]), units: z.string() }),
  outputSamplesPerSecond: z.number(),
  numberOfDacSteps: z.number(),
  id: z.string(),
  modelName: z.string(),
  serial: z.string(),
  displayName: z.string(),
  numAnalogInputs: z.number(),
  numDigitalInputs: z.number(),
  numAnalogOutputs: z.number(),
  numDigitalOutputs: z.number(),
});

export const OutputProxySchema = z.object({
  deviceProxyId: DeviceProxyIdSchema,
  lastUsedPhysicalOutputDescriptor: DescriptorSchema,
  version: z.literal(OutputProxyVersions.Latest),
});
export type StoredOutputProxy = z.infer<typeof OutputProxySchema>;

/** The state of hardware is not stored: it says nothing about the next time. */
const kNoState = {
  deviceError: '',
  isPrimary: false,
  isSupported: true,
  needsRestart: false,
  isSampling: false,
  connectionError: false,
  inUseByCompatibleApplication: false,
  kvrError: false,
};

export function writeInfo(info: OutputProxyInfo): StoredOutputProxy {
  const { deviceProxyId, lastUsedPhysicalOutputDescriptor: descriptor, outputIndex, internalIsoStim } = info;
  const { min, max, units } = descriptor.pulseWidthRange;
  // `JSON.stringify` would turn an infinite maximum into null, so it is stored as a word.
  const pulseWidthRange = { min, max: max === Number.POSITIVE_INFINITY ? kInfinity : max, units };
  // The index and the stimulator flag come after the spread, so those of the tie win over any in
  // the descriptor. They are stored only there. Parsing throws if the result does not fit the
  // schema.
  return OutputProxySchema.parse({
    deviceProxyId,
    lastUsedPhysicalOutputDescriptor: { ...descriptor, pulseWidthRange, outputIndex, internalIsoStim },
    version: OutputProxyVersions.UnitPerRange,
  });
}

/**
 * The reverse of `writeInfo`; it throws on a record that does not fit the schema.
 */
export function readInfo(record: unknown): OutputProxyInfo {
  const { deviceProxyId, lastUsedPhysicalOutputDescriptor: descriptor } = OutputProxySchema.parse(record);
  const { outputIndex, internalIsoStim, pulseWidthRange } = descriptor;
  // The index and the flag are lifted back out of the descriptor. The neutral hardware state fills
  // the fields that were not stored, and `Number` turns 'Infinity' back into infinity and leaves a
  // number as it is.
  return {
    deviceProxyId,
    lastUsedPhysicalOutputDescriptor: {
      ...kNoState,
      ...descriptor,
      pulseWidthRange: { ...pulseWidthRange, max: Number(pulseWidthRange.max) },
    },
    outputIndex,
    internalIsoStim,
  };
}
