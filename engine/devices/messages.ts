/** What page and service tell each other about units and sampling runs. `store` is the number of the dataset sampled into. */
import type { DeviceMessage, SysDeviceEvent } from 'engine/protocol/event-data';
import { z } from 'zod';
import { answers, defineCall, defineEvent, definePost, defineRequest } from '../protocol/message';
import type { HubEntry, SamplingAnswer } from '../protocol/types';
import { zeroRecord } from './read-settings';
import type { SamplingPlan } from './sampling-plan';
import type { OutputStates, PlannedOutput } from './stimulus-messages';
import type { UnitState } from './unit-state';

const store = z.number().int();
const serial = z.string();
export const proxyId = z.object({ classGuid: z.string(), className: z.string(), indexInClass: z.number() });
const signalSettings = z.looseObject({ samplesPerSec: z.number() });
const channelSetup = z.object({
  id: z.string(),
  defaultName: z.string(),
  samplesPerTick: z.number().positive(),
  fullScale: z.number().positive(),
  baseUnit: z.string(),
  basePrefix: z.number(),
  settings: signalSettings,
});
const plan: z.ZodType<SamplingPlan> = z.object({
  samplesPerSec: z.number().positive(),
  devices: z.array(
    z.object({ serial, deviceName: z.string(), deviceProxyId: proxyId, missingInputs: z.array(z.string()) }),
  ),
  inputs: z.array(
    z.object({
      serial,
      input: z.number().int(),
      samplesPerSec: z.number().positive(),
      perVolt: z.number(),
      values: z.record(z.string(), z.number()),
      zero: zeroRecord,
      setup: channelSetup,
    }),
  ),
});

// Units

export interface FoundUnits {
  units: UnitState[];
  /** Classes whose units could be found, there or not. */
  classNames: string[];
  tree: HubEntry[] | null;
}
export const kSearchUnits = defineRequest(
  'devices.search',
  z.object({ classNames: z.array(z.string()) }),
  answers<FoundUnits>(),
);

export interface UnitsChange {
  units: UnitState[];
  /** How the change looks to whoever uses the unit. */
  what: 'state' | 'plugged' | 'unplugged' | 'front end';
  /** Datasets that were told already, in their order among the events of their run. */
  toldStores: number[];
}
export const kUnitsChanged = defineEvent('devices.changed', answers<UnitsChange>());

/** An event of a unit that nobody samples with; the page passes it on to the recordings that use the unit. */
export const kUnitMessage = defineEvent('devices.message', answers<{ serial: string; data: DeviceMessage }>());

/** `level` is what the input reads at that moment, in volts, before gain and offset. */
export const kStreamAction = defineRequest(
  'devices.action',
  z.object({ serial, input: z.number().int(), type: z.string() }),
  answers<{ unit: UnitState; level: number }>(),
);

export const kCallUnitFunction = defineRequest(
  'devices.function',
  z.object({ serial, name: z.string(), json: z.string(), checkExistsOnly: z.boolean() }),
  answers<string>(),
);

export const kSetTestingFlags = definePost('devices.testing', z.object({ toSet: z.number(), toReset: z.number() }));
/** Answered when the plug-in runs, or cannot, with what its author should know. */
export const kAddDeviceFile = defineRequest(
  'devices.addFile',
  z.object({ path: z.string() }),
  answers<{ problems: readonly string[] }>(),
);
export const kCheckDeviceFile = defineRequest(
  'devices.checkFile',
  z.object({ path: z.string() }),
  answers<{ resultOfCheck: 0 | 1 | 2 | 3 }>(),
);

// Runs

const start = z.object({
  store,
  /** Device managers cloned from one another share the hardware; the origin goes first. */
  group: z.number().int(),
  isPreview: z.boolean(),
  recordMode: z.number(),
  /** A device manager tells the page of every failure, a recording only of those of its devices. */
  tellsAllFailures: z.boolean(),
  plan,
});
export type SamplingStart = z.infer<typeof start>;
export const kStartSampling = defineRequest('sampling.start', start, answers<SamplingAnswer>());
export const kStopSampling = defineRequest('sampling.stop', z.object({ store }), answers<SamplingAnswer>());

/** Sent behind event 13, so the page answers it when that event was handled. */
export const kPreparing = defineEvent('sampling.preparing', answers<{ store: number }>());
export const kPrepared = definePost('sampling.prepared', z.object({ store }));

/** Sampling lasts from the first event 1 to event 12; over is a run, or an attempt at one, after its event 14. */
export type SamplingState = 'sampling' | 'stopped' | 'over';
export const kSamplingState = defineEvent('sampling.state', answers<{ store: number; state: SamplingState }>());

/** A device asks the user before it starts. */
export const kSuspended = defineEvent(
  'sampling.suspended',
  answers<{ store: number; suspender: number; data: SysDeviceEvent }>(),
);
export const kReleaseSuspender = definePost(
  'sampling.release',
  z.object({ store, suspender: z.number(), allowSampling: z.boolean() }),
);

export const kSetRecordMode = definePost('sampling.mode', z.object({ store, recordMode: z.number() }));
/** Taken at once by runs that are not recorded; a recorded block keeps the settings that it began with. */
export const kChangePlan = definePost('sampling.plan', z.object({ store, plan }));

/** Is this dataset being sampled into? Asked when it is connected, since a run that is recorded outlives its page. */
export const kFindRun = defineCall(
  'sampling.find',
  z.object({ store }),
  answers<{ isSampling: boolean; outputs: OutputStates; planned: PlannedOutput[] } | null>(),
);

/** Where the samples of this date stand, also when the page has not heard of them yet; null while nothing is sampled. */
export const kFindPlace = defineCall(
  'sampling.place',
  z.object({ store, date: z.number() }),
  answers<{ block: number; tick: number } | null>(),
);

const scheduledBlock = z.object({ store, endUtc: z.number() });
export type ScheduledBlock = z.infer<typeof scheduledBlock>;
/** What the page's schedule records, told anew with each change; null between its blocks. A block ends also without the page. */
export const kSetScheduledBlock = definePost('sampling.scheduledBlock', scheduledBlock.nullable());

/** One into a recording. All but those of the present page are kept: monitoring ends with its page. */
export interface FoundRun {
  /** The recording's. */
  file: string;
  /** When a schedule ends it; null when a user has to. */
  endUtc: number | null;
  isStimulating: boolean;
}
export interface FoundRuns {
  runs: FoundRun[];
  /** When the computer woke from its last sleep, or its date was set forward: a page that was busy for long cannot tell. */
  wokeAt: number | null;
}
/** What is going on, whoever began it: for a page that was not there. */
export const kFindRuns = defineCall('sampling.runs', z.object({}), answers<FoundRuns>());

/** All other recordings go on without stimuli: the page has nothing that shows them. Answers the files of those that had some. */
export const kStopUnshownStimuli = defineCall(
  'sampling.stopStimuli',
  z.object({ shown: z.array(store) }),
  answers<{ files: string[] }>(),
);

/** Tries the hardware. */
export const kCanSample = defineCall(
  'sampling.canStart',
  z.object({ group: z.number().int(), serials: z.array(serial) }),
  answers<boolean>(),
);
export const kReconnect = defineRequest(
  'devices.reconnect',
  z.object({ serials: z.array(serial), rescan: z.boolean() }),
  answers<{ units: UnitState[] }>(),
);

// What tests and the developer menu make happen

export const kSimulate = defineCall(
  'devices.simulate',
  z.discriminatedUnion('do', [
    z.object({ do: z.literal('attach'), model: z.unknown() }),
    /** The log of the outputs is answered as JSON. */
    z.object({ do: z.enum(['detach', 'unplug', 'replug', 'stimulator log']), serial }),
    z.object({ do: z.literal('front end'), serial, input: z.number().int(), type: z.number().optional() }),
    z.object({ do: z.literal('fail'), serial, what: z.string().optional(), text: z.string().optional() }),
    z.object({ do: z.literal('alert'), serial, flags: z.number(), outputIndex: z.number().optional() }),
    z.object({ do: z.literal('suspend next start'), serial, message: z.string() }),
    z.object({ do: z.literal('message'), serial, data: z.record(z.string(), z.unknown()) }),
    z.object({ do: z.literal('new block'), store, recordFlags: z.number() }),
    /** Without a speed it only asks for the present one. */
    z.object({ do: z.literal('speed'), speed: z.number().optional() }),
    z.object({ do: z.literal('start time'), utc: z.number() }),
  ]),
  answers<string>(),
);
export type Simulation = z.infer<typeof kSimulate.schema>;
export const kAdvanceClock = defineRequest('clock.advance', z.object({ seconds: z.number() }), answers<null>());

/** Answered after this time by the engine's clock, which tests move. */
export const kWait = defineRequest('devices.wait', z.object({ milliseconds: z.number() }), answers<null>());
