/** What the parts of the schedule, and others who ask for it, share. */
import type { IdOf } from 'libs/utility/id-of';
import { kScheduledRecordingsModelId as kScheduleId } from 'libs/varn-project/known-models';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { DateTime, Duration } from 'luxon';
import type { SchedulerModel } from './scheduler-model';

export const kScheduledRecordingsModelId = kScheduleId as IdOf<SchedulerModel>;

/** Which recording the blocks of a recurring schedule go into. Stored numbers: never change one. */
export enum RecordingCreationPolicy {
  everyBlock = 1,
  useExisting = 2,
  every24Hrs = 3,
}

/** How far a running schedule is with its present block. */
export enum SamplerPhase {
  WaitingToStart = 0,
  /** Until the recording really records. */
  Starting = 1,
  WaitingToStop = 2,
  Stopping = 3,
  /** The user stopped recording in the middle of the block. */
  ManuallyStopped = 4,
}

export interface SamplingState {
  phase: SamplerPhase;
  /** When the block starts, or started. */
  time?: DateTime;
  /** Of the block. */
  duration?: Duration;
}

export const getSchedulerModel = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): SchedulerModel | undefined => project?.getProjectModelById(kScheduledRecordingsModelId);
