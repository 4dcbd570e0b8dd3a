/** Which recording a block of a schedule goes into: the present one or, where the schedule wants that, a new one like it. */
import { localise } from 'libs/localisation/localise';
import type { Recording } from 'libs/varn-recordings/recording';
import type { DateTime } from 'luxon';
import type { BlockSeries } from './block-series';
import { report } from './schedule-reports';
import { RecordingCreationPolicy } from './scheduler-interfaces';
import type { Schedule } from './scheduler-sampler';
import { kDayMs } from './util/schedule-times';
import { incrementScheduleName } from './util/scheduled-recording-name';

const policyOf = ({ state, recurringInterval }: Schedule): RecordingCreationPolicy =>
  state.mode === 'single' ? RecordingCreationPolicy.useExisting : recurringInterval.state.recordingCreationPolicy;

export const makesRecordings = (schedule: Schedule): boolean =>
  policyOf(schedule) !== RecordingCreationPolicy.useExisting;

/** Of the recording that was made last. Where another one has the name, it gets a number, which the next one need not have. */
export interface NameOfNew {
  readonly wished: string;
  readonly given: string;
}

interface PresentChoice {
  readonly blocks?: BlockSeries;
  /** Of the block, or the day, for which the present recording was chosen. */
  startOfSamplingForCurrentRecording: DateTime | undefined;
  newestName: NameOfNew | undefined;
}

export async function getNextRecording(
  schedule: Schedule,
  choice: PresentChoice,
  source: Recording,
  start: DateTime,
): Promise<Recording> {
  const chosenFor = choice.startOfSamplingForCurrentRecording;
  const policy = policyOf(schedule);
  let startOfRecording: DateTime | undefined = start;
  if (policy === RecordingCreationPolicy.every24Hrs) {
    const isNewDay = !chosenFor || +start - +chosenFor >= kDayMs;
    startOfRecording = isNewDay ? choice.blocks?.getStartOfDay(start) : undefined;
  }
  if (!startOfRecording) return source;
  choice.startOfSamplingForCurrentRecording = startOfRecording;
  // After a sleep, a block goes on where it was.
  const isChosen = chosenFor !== undefined && +chosenFor === +startOfRecording;
  if (policy === RecordingCreationPolicy.useExisting || isChosen) return source;
  const { newestName } = choice;
  const formerName = newestName?.given === source.name ? newestName.wished : source.name;
  const wished = incrementScheduleName(formerName, startOfRecording);
  const recording = await createRecording(schedule, source, wished);
  if (!recording) return source;
  choice.newestName = { wished, given: recording.name };
  return recording;
}

/** Nothing when it fails: then the block goes into the recording that there is, rather than nowhere. */
async function createRecording({ project }: Schedule, source: Recording, name: string): Promise<Recording | undefined> {
  const result = await project?.createSessionFromRecordingAsync(source, { name, leavesUndone: true });
  if (result?.isOk) return result.value as Recording;
  report(
    localise('scheduler-sampler.no-new-recording', 'The schedule could not make a new recording'),
    localise('scheduler-sampler.no-new-recording.details', 'It records into "${0}" instead.', source.name),
  );
  return undefined;
}
