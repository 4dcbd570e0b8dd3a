/** What page and service tell each other about stimulator outputs. */
import { z } from 'zod';
import { expression } from '../protocol/calculation-messages';
import { TStimAction } from '../protocol/enums';
import { answers, defineCall, defineEvent } from '../protocol/message';
import { proxyId } from './messages';
import { outputSettings } from './read-settings';

/** Beside the actions that callers know: outputs take new settings, or work again after they have shut down. */
export const kAdopt = 'adopt';
export const kReEnable = 're-enable';

const plannedOutput = z.object({
  serial: z.string(),
  outputIndex: z.number().int(),
  deviceProxyId: proxyId,
  /** What its device is set to, of which the rest follows: for a page that comes back. */
  settings: outputSettings,
  /** Nothing was set yet: it stays at 0. */
  waveform: expression.optional(),
  scaling: z.number(),
  range: z.object({
    min: z.number(),
    max: z.number(),
    /** Volts that an output of amperes can give, and the other way round. */
    otherMax: z.number().optional(),
    steps: z.number(),
    isCurrent: z.boolean(),
  }),
  /** Amperes at which the current is held. */
  mostAmperes: z.number().optional(),
  /** Amperes at which it shuts down. */
  shutsDownAt: z.number().optional(),
  /** Which stimuli of a start get a comment. */
  comments: z.enum(['none', 'first', 'all']),
  /** Of the comments. */
  properties: z.looseObject({}),
});
/** All that the service needs for playing one output. It is sent with every action, so a new service knows it too. */
export type PlannedOutput = z.infer<typeof plannedOutput>;

export interface PlayingOutput {
  isMuted: boolean;
  /** Milliseconds since 1970. Another waveform that takes its place is no new start. */
  startedAt: number;
}

export interface ShutDownOutput {
  /** Its stimulus begins anew as soon as the output is enabled again. */
  waits: boolean;
}

/** By `outputKey`; an output that does not play is absent. */
export interface OutputStates {
  /** Rises with every change in a run: a later state may overtake an earlier one. */
  change: number;
  playing: Record<string, PlayingOutput>;
  /** Those that have shut down, until they are enabled again. */
  shutDown: Record<string, ShutDownOutput>;
}

export function outputKey({ serial, outputIndex }: { serial: string; outputIndex: number }): string {
  return `${serial}/${outputIndex}`;
}

/** Takes effect for all outputs in one tick, or for none. */
export const kStimulate = defineCall(
  'stimulator.act',
  z.object({
    store: z.number().int().optional(),
    action: z.union([z.enum(TStimAction), z.literal(kAdopt), z.literal(kReEnable)]),
    outputs: z.array(plannedOutput),
    /**
     * Of a start that comes with a run, not from the user. A run that has ended meanwhile starts nothing. After an interruption
     * outputs go on where they were cut off.
     */
    withRun: z.enum(['new', 'interrupted']).optional(),
    /** Of a stop that makes room for another waveform: the pulse that has begun is given to its end. */
    finishesPulse: z.boolean().optional(),
  }),
  answers<OutputStates>(),
);
export type Stimulation = z.infer<typeof kStimulate.schema>;

/** Outputs have come to their end, or shut down, by themselves. */
export const kOutputsChanged = defineEvent('stimulator.changed', answers<{ store: number; states: OutputStates }>());
