/** What the status of a schedule says: counts, sizes and times. */

import { QelEnumDataType } from 'engine/protocol/enums';
import { localise } from 'libs/localisation/localise';
import { niceFileSize } from 'libs/utility/nice-file-size';
import { realTime } from 'libs/utility/real-time';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import { DateTime, type Duration } from 'luxon';
import type { RecurringIntervalModel } from './recurring-interval-model';
import type { SchedulerModel } from './scheduler-model';
import { kDayMs } from './util/schedule-times';

const wholeDaysSince = (start: DateTime): number => Math.max(0, Math.floor((+realTime() - +start) / kDayMs));

/** How many blocks have ended at a time. */
export function getNumberOfRecordingsAtTimePoint({ utcStart, state }: RecurringIntervalModel, time: DateTime): number {
  const passed = +time - +utcStart;
  if (passed < 0) return 0;
  const days = Math.floor(passed / kDayMs);
  const sinceFirstEnd = passed - days * kDayMs - state.samplingDuration.toMillis();
  const today = sinceFirstEnd < 0 ? 0 : Math.floor(sinceFirstEnd / state.repeat.duration.toMillis()) + 1;
  return days * state.repeat.number + Math.min(today, state.repeat.number);
}

/** Of all days. Nothing for a schedule without end. */
const getNumberOfRecordings = ({ state }: RecurringIntervalModel): number | undefined =>
  state.runForever ? undefined : Math.max(0, state.numberOfDays) * state.repeat.number;

export const getNumberRecordingsUntilScheduleEnd = (model: RecurringIntervalModel, time: DateTime): number =>
  Math.max(0, (getNumberOfRecordings(model) ?? 0) - getNumberOfRecordingsAtTimePoint(model, time));

export class OverviewPanelVm {
  constructor(private readonly scheduler: SchedulerModel) {}

  private get isSingle(): boolean {
    return this.scheduler.state.mode === 'single';
  }
  get finishingDate(): string | undefined {
    const { end } = this.scheduler.selectedIntervalModel;
    return end && getNextRecordingFormatted(end);
  }
  get daysCompleted(): number {
    return wholeDaysSince(this.scheduler.selectedIntervalModel.start);
  }
  get recordingsMade(): string {
    const { singleInterval, sampler } = this.scheduler;
    if (this.isSingle) return realTime() > singleInterval.start ? '1' : '0';
    const made = String(sampler.state.blocksCompleted);
    const total = this.recordingsDue;
    return total === undefined ? made : `${made} / ${total}`;
  }

  /** Since the schedule was enabled, when it had begun by then. */
  private get recordingsDue(): number | undefined {
    const { recurringInterval, sampler } = this.scheduler;
    const { enabled, enabledTime } = sampler.state;
    if (recurringInterval.state.runForever) return undefined;
    return enabled && enabledTime > recurringInterval.start
      ? getNumberRecordingsUntilScheduleEnd(recurringInterval, enabledTime)
      : getNumberOfRecordings(recurringInterval);
  }

  /** In bytes: all that is due, or each day's for a schedule without end. */
  getScheduleSize(): number {
    const { singleInterval, recurringInterval, sampler } = this.scheduler;
    const rate = sampler.sourceRecording?.getBytesPerSecond() ?? 0;
    if (this.isSingle) return singleInterval.samplingLength.as('seconds') * rate;
    const { repeat, samplingDuration } = recurringInterval.state;
    return (this.recordingsDue ?? repeat.number) * samplingDuration.as('seconds') * rate;
  }

  get sizeText(): { size: string; note?: string } {
    const { project, recurringInterval } = this.scheduler;
    const active = getActiveRecording(project);
    if (active?.dataset.getBlockDataType() === QelEnumDataType.kQelEnumDataTypeNone) {
      return { size: localise('overview-panel.no-size', 'File size cannot be calculated') };
    }
    const isDaily = !this.isSingle && recurringInterval.state.runForever;
    return {
      size: niceFileSize(this.getScheduleSize()),
      note: isDaily
        ? localise('overview-panel.max-space-required-daily', ' (maximum space required daily)')
        : localise('overview-panel.max-space-required', ' (maximum space required)'),
    };
  }
}

/** Today's by the time alone. */
export function getNextRecordingFormatted(time: DateTime): string {
  const local = time.toLocal();
  if (local.hasSame(realTime(), 'day')) {
    return `${localise('overview-panel.today', 'today')}, ${local.toLocaleString(DateTime.TIME_SIMPLE)}`;
  }
  return local.toLocaleString({
    weekday: 'short',
    month: 'short',
    day: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}

/** Such as "02h 03m 04s": days, and hours, only where there are any. */
export function formatCountdown(duration: Duration): string {
  const seconds = Math.max(0, Math.round(duration.as('seconds')));
  const parts: [amount: number, unit: string][] = [
    [Math.floor(seconds / 86_400), 'd'],
    [Math.floor(seconds / 3600) % 24, 'h'],
    [Math.floor(seconds / 60) % 60, 'm'],
    [seconds % 60, 's'],
  ];
  const first = parts.findIndex(([amount], i) => amount > 0 || i === 2);
  return parts
    .slice(first)
    .map(([amount, unit]) => `${String(amount).padStart(2, '0')}${unit}`)
    .join(' ');
}
