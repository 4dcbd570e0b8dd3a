/**
 * Quick changes are one step for undo. Those of a stimulus that plays are none with those from before its start: their undo would
 * make it jump to a value that it has never had.
 */
import type { Recording } from 'libs/varn-recordings/recording';
import { z } from 'zod';
import { getStimulatorModel } from './stimulator-model-access';

interface Stimulation {
  playingSince?: number | undefined;
}

/** For the inputs of an action. */
export const kStimulation = { playingSince: z.number().optional() };

export function stimulationOf(recording: Recording, protocolId: string): Stimulation {
  const { playingSince } = getStimulatorModel(recording).getProtocolOrThrow(protocolId);
  return { playingSince };
}

export const isOfSameStimulation = (newer: Stimulation, current: Stimulation): boolean =>
  newer.playingSince === current.playingSince;
