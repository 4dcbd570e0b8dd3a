/** The stored form of a protocol, and how earlier ones become it. */
import { LimitType } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { makeUpgrade } from 'libs/persistence/persistable-class';
import { z } from 'zod';
import { OutputRangeSchema } from './output-proxy-record';
import { ProtocolStageVersions } from './protocol-stage';
import { VariablesSchema } from './protocol-variable-records';
import { AddAnnotationsSchema, AddAnnotationsType, CurrentLimitSchema, OutputMode } from './stimulator-enums';
import { getScriptWaveform } from './util/stimulator-script-accessors';
import { kDefaultStageName, rangeIncludesSecondary } from './util/stimulator-types-and-utilities';
import { WaveformParameterVersions } from './waveform-parameter';

/** Stored: never change a number. */
export enum StimulatorProtocolVersions {
  HideControlPanelTile = 4,
  /**
   * A record of this version has stages but neither variables nor a current limit. When a version
   * is added, Latest has to move with it, since the schema accepts that number alone.
   */
  AddStages = 5,
  AddVariablesAndLimits = 6,
  Latest = 6,
}

export const kDefaultCurrentLimit = { type: LimitType.kOverCurrentLimit, amperes: 1 };

export const StimulatorProtocolSchema = z.object({
  version: z.literal(StimulatorProtocolVersions.Latest),
  id: z.string(),
  isEnabled: z.boolean(),
  name: z.string(),
  outputProxies: z.array(z.unknown()),
  panelTileIsExpanded: z.boolean().default(true),
  stages: z.array(z.unknown()).min(1),
  selectedStageIndex: z.number(),
  currentLimit: CurrentLimitSchema,
  selectedOutputRange: OutputRangeSchema.nullish().transform(range => range ?? undefined),
  selectedOutputMode: z.enum(OutputMode).optional(),
  stageIdCounter: z.number(),
  variables: VariablesSchema,
  addAnnotations: AddAnnotationsSchema,
  /** Stored before the new recording had its devices, whose outputs it gets by itself. */
  awaitsDevices: z.boolean().optional(),
  /** Absent when it is heard. */
  isMuted: z.boolean().optional(),
});
/**
 * The form before parsing: fields with a default may be absent, and the output range may be null.
 */
export type StoredStimulatorProtocol = z.input<typeof StimulatorProtocolSchema>;

/**
 * Copies the fields by name, so anything else that the range object carries is not stored. The
 * secondary fields are written only for a range that has them.
 */
export function writeRange(range: OutputRange): OutputRange {
  const { min, max, resolution, units, suggestedPrefix } = range;
  const primary = { min, max, resolution, units, suggestedPrefix };
  if (!rangeIncludesSecondary(range)) return primary;
  const { secondaryMax, secondaryMin, secondaryResolution, secondarySuggestedPrefix, secondaryUnits } = range;
  return { ...primary, secondaryMax, secondaryMin, secondaryResolution, secondarySuggestedPrefix, secondaryUnits };
}

type Parameters = Record<string, unknown>;
type Record4 = { selectedWaveform: string; userWaveformSettings?: Record<string, Parameters> };
type Versioned = { version: number };

/**
 * Wraps an upgrade so that it touches only records of the version it starts from and returns
 * others as they are. A record of version 4 passes through both steps to 6, one of version 5 skips
 * the first, and one of version 6 comes out unchanged.
 */
const step =
  (from: StimulatorProtocolVersions, upgrade: (record: Versioned) => object) =>
  (record: unknown): unknown =>
    (record as Versioned).version === from ? upgrade(record as Versioned) : record;

/** There was one waveform, and only the parameters that the user had set were stored. */
function addStages(record: Versioned): object {
  const { selectedWaveform, userWaveformSettings = {} } = record as Versioned & Record4;
  const unset = {
    userValue: undefined,
    hiddenOnStimControlPanel: false,
    incrementAmount: undefined,
    version: WaveformParameterVersions.RemoveStringUserValue,
  };
  const waveformSettings = Object.entries(userWaveformSettings).map(([waveformId, stored]) => {
    // A waveform whose script is not found has no inputs here, and keeps just the parameters that
    // were stored.
    const inputs = getScriptWaveform(waveformId)?.inputs ?? [];
    // The stored values come last and win: with inputs a and b and only b stored, a becomes unset
    // and b keeps its value. Each unset parameter gets an object of its own.
    return [waveformId, { ...Object.fromEntries(inputs.map(({ name }) => [name, { ...unset }])), ...stored }];
  });
  const stage = {
    id: '0',
    name: kDefaultStageName,
    waveformSettings: Object.fromEntries(waveformSettings),
    selectedWaveformId: selectedWaveform,
    version: ProtocolStageVersions.First,
  };
  // The counter starts at 1 because the id "0" is taken by the stage made above.
  return {
    ...record,
    stages: [stage],
    selectedStageIndex: 0,
    stageIdCounter: 1,
    version: StimulatorProtocolVersions.AddStages,
  };
}

/**
 * The defaults stand before the record, so values it already has win; the version stands after it,
 * or the old number would remain.
 */
const addVariablesAndLimits = (record: Versioned): object => ({
  variables: { all: [], variableIdCounter: 0 },
  currentLimit: kDefaultCurrentLimit,
  addAnnotations: AddAnnotationsType.Off,
  ...record,
  version: StimulatorProtocolVersions.AddVariablesAndLimits,
});

/**
 * The order matters: the second step takes what the first one produces.
 */
export const upgradeProtocol: (record: unknown) => unknown = makeUpgrade(
  step(StimulatorProtocolVersions.HideControlPanelTile, addStages),
  step(StimulatorProtocolVersions.AddStages, addVariablesAndLimits),
);
