/** What a running schedule tells of its troubles. Nobody may be there to see them: each says when it was. */
import { SysTimeMode } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { localise } from 'libs/localisation/localise';
import { realTime } from 'libs/utility/real-time';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { Recording } from 'libs/varn-recordings/recording';
import { DateTime } from 'luxon';

/**
 * Local time in a fixed form with date and seconds, whatever the locale, since a report may be
 * read days later.
 */
const toText = (time: DateTime): string => time.toLocal().toFormat('yyyy-MM-dd HH:mm:ss');

/**
 * The reason that the recording's session gives goes first; the general sentence only fills in
 * where there is none.
 */
const whyIdle = ({ sessionRecording }: Recording): string =>
  sessionRecording.failure ??
  localise('scheduler-sampler.not-recording.unit', 'Its recording unit is missing or in use.');

/**
 * For a block that should be running and is not. The start that is named is that of the block, not
 * the time of the report.
 */
export function reportNotRecording(recording: Recording, start: DateTime): void {
  log('Schedule failed to record');
  report(
    localise('scheduler-sampler.not-recording', 'A scheduled recording has not started on time'),
    localise(
      'scheduler-sampler.not-recording.details',
      'Nothing is recorded into "${0}" for the block of ${1}. ${2} The schedule tries again until the block ends.',
      recording.name,
      toText(start),
      whyIdle(recording),
    ),
  );
}

/** It goes on, and what starts with a recording does not start. */
export function reportRecordingBefore({ name }: Recording, start: DateTime): void {
  log('Schedule failed to record');
  report(
    localise('scheduler-sampler.recording-before', 'The schedule has not begun a recording of its own'),
    localise(
      'scheduler-sampler.recording-before.details',
      '"${0}" was recording already when the block of ${1} was to begin. It goes on until the block ends. Stimuli that start with a recording did not start at that time.',
      name,
      toText(start),
    ),
  );
}

/**
 * The placeholders go by index, not by their place in the text: `due` is the first argument
 * although the sentence names `now` first.
 */
export function reportSleep(due: DateTime, now: DateTime): void {
  report(
    localise('scheduler-sampler.slept', 'Scheduled recordings are missing'),
    localise(
      'scheduler-sampler.slept.details',
      'The computer slept until ${1}, or its date was changed. Nothing of what was due since ${0} was recorded meanwhile.',
      toText(due),
      toText(now),
    ),
  );
}

/** A busy window hears of it late: the data tell when it was, if the block that began at `start` has any. */
export function reportInterruption(recording: Recording, start: DateTime, failure = whyIdle(recording)): void {
  // Data that end before `start` belong to an earlier block. For a block that began at 10:00, data
  // up to 09:30 say nothing about the interruption, so the present time is given instead, as it is
  // for a recording without data.
  const end = findEndOfData(recording.dataset);
  report(
    localise('scheduler-sampler.interrupted', 'A scheduled recording was interrupted'),
    localise(
      'scheduler-sampler.interrupted.details',
      '"${0}" stopped recording at ${1}. ${2} The schedule goes on with it as soon as it can, until the block ends.',
      recording.name,
      toText(end && end >= start ? end : realTime()),
      failure,
    ),
  );
}

/**
 * The end of the data is the length of the last block taken as a position within that block. A
 * dataset without blocks has no end.
 */
function findEndOfData({ blockLengths, datasetSys }: Dataset): DateTime | undefined {
  const length = blockLengths.at(-1);
  if (length === undefined) return undefined;
  // The two flags are combined to ask for an absolute time in UTC, as `fromSeconds` counts from
  // the epoch in UTC.
  const mode = SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC;
  return DateTime.fromSeconds(datasetSys.QelPositionToSeconds(blockLengths.length - 1, length, mode));
}

/**
 * Unlike an interruption this is final. The time given is that of the report, not one taken from
 * the data.
 */
export function reportDisconnection(recording: Recording | undefined): void {
  report(
    localise('scheduler-sampler.failed', 'The schedule has ended'),
    localise(
      'scheduler-sampler.disconnected',
      'A recording unit of "${0}" was disconnected at ${1}.',
      recording?.name ?? '',
      toText(realTime()),
    ),
  );
}

/** The block that was being recorded goes on to its end, which the engine knows. */
export function reportLostSchedule(endUtc: number | undefined): void {
  const restarted = localise(
    'scheduler-sampler.restarted',
    'Varnel Tarvix, or its window, was restarted. Enable the schedule again to go on with it.',
  );
  // Either the sentence about the running block or `false`, which leaves it out of the message.
  const block =
    endUtc !== undefined &&
    localise(
      'scheduler-sampler.restarted-in-block',
      'What is being recorded for it ends at ${0}.',
      toText(DateTime.fromMillis(endUtc)),
    );
  report(localise('scheduler-sampler.failed', 'The schedule has ended'), block ? `${restarted} ${block}` : restarted);
}

/**
 * The other reports here all end in this call, and so share one notification id.
 */
export function report(title: string, message: string): void {
  handleError(
    () => {
      // `handleError` takes its message from what the callback throws, so the text is wrapped in
      // an error that goes no further than that call.
      throw new Error(message);
    },
    { type: 'notify and log', id: kProjectErrorNotificationId, title },
  );
}
