/**
 * Changes that follow one another are one step for undo. Those of a stimulus that plays are none with those from before its start:
 * their undo would make it jump to a value that it has never had. Nor with those that somebody may have felt for a while.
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

/** An action is written down after such a time, too. */
const kQuickMs = 1500;

export const isOfSameStimulation = (newer: Stimulation, current: Stimulation, msBetween: number): boolean =>
  newer.playingSince === current.playingSince && (newer.playingSince === undefined || msBetween < kQuickMs);
