/** What the status of a schedule says: counts, sizes and times. */

import { QelEnumDataType } from 'engine/protocol/enums';
import { localise } from 'libs/localisation/localise';
import { niceFileSize } from 'libs/utility/nice-file-size';
import { realTime } from 'libs/utility/real-time';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import { DateTime, type Duration } from 'luxon';
import type { SchedulerModel } from './scheduler-model';
import { kDayMs, toClockText } from './util/schedule-times';

/**
 * Elapsed days of fixed length, not calendar dates: 47 hours after the start give 1. A start that
 * is still ahead gives 0 rather than a negative count.
 */
const wholeDaysSince = (start: DateTime): number => Math.max(0, Math.floor((+realTime() - +start) / kDayMs));

/**
 * Keeps no copies: each getter reads the scheduler when it is asked, so an observer that uses one
 * follows the model.
 */
export class OverviewPanelVm {
  constructor(private readonly scheduler: SchedulerModel) {}

  private get isSingle(): boolean {
    return this.scheduler.state.mode === 'single';
  }
  get finishingDate(): string | undefined {
    const { end } = this.scheduler.sampler.blocks;
    return end && getNextRecordingFormatted(end);
  }
  get daysCompleted(): number {
    return wholeDaysSince(this.scheduler.sampler.blocks.start);
  }
  get recordingsMade(): string {
    const { sampler } = this.scheduler;
    // A single schedule has one block, which counts from the moment its start has passed, also
    // while it is still being recorded.
    if (this.isSingle) return realTime() > sampler.blocks.start ? '1' : '0';
    const made = String(sampler.state.blocksCompleted);
    // Reads like "3 / 15", or "3" alone for a schedule without end.
    const total = this.recordingsDue;
    return total === undefined ? made : `${made} / ${total}`;
  }

  /** Since the schedule was enabled. Nothing for one without end. */
  private get recordingsDue(): number | undefined {
    const { blocks, state } = this.scheduler.sampler;
    if (!blocks.end) return undefined;
    // Blocks that were over before the schedule was enabled are not due. Of ten hourly blocks,
    // five a day from 09:00, enabling at 11:40 on the first day leaves 7.
    return state.enabled ? blocks.getNumberRecordingsUntilScheduleEnd(state.enabledTime) : blocks.total;
  }

  /** In bytes: all that is due, or each day's for a schedule without end. */
  getScheduleSize(): number {
    const { singleInterval, recurringInterval, sampler } = this.scheduler;
    // Without a source recording the rate, and so the size, is 0.
    const rate = sampler.sourceRecording?.getBytesPerSecond() ?? 0;
    if (this.isSingle) return singleInterval.samplingLength.as('seconds') * rate;
    const { repeat, samplingDuration } = recurringInterval.state;
    // Five blocks of 30 minutes a day without end give 5 * 1800 = 9000 seconds of data, times the
    // rate.
    return (this.recordingsDue ?? repeat.number) * samplingDuration.as('seconds') * rate;
  }

  get sizeText(): { size: string; note?: string } {
    const { project, recurringInterval } = this.scheduler;
    const active = getActiveRecording(project);
    if (active?.dataset.getBlockDataType() === QelEnumDataType.kQelEnumDataTypeNone) {
      return { size: localise('overview-panel.no-size', 'File size cannot be calculated') };
    }
    // In single mode the recurring settings still exist but do not apply, so their `runForever`
    // must not decide the note.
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
  // The date is compared by the local clock; a time in UTC could otherwise fall on the
  // neighbouring day.
  if (time.toLocal().hasSame(realTime(), 'day')) {
    return `${localise('overview-panel.today', 'today')}, ${toClockText(time, DateTime.TIME_SIMPLE)}`;
  }
  return toClockText(time, {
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
  // Rounded before it is split, so that 59.6 seconds become "01m 00s" and not "00m 60s".
  const seconds = Math.max(0, Math.round(duration.as('seconds')));
  const parts: [amount: number, unit: string][] = [
    [Math.floor(seconds / 86_400), 'd'],
    [Math.floor(seconds / 3600) % 24, 'h'],
    [Math.floor(seconds / 60) % 60, 'm'],
    [seconds % 60, 's'],
  ];
  // Minutes stop the search at the latest, so they and the seconds are always shown: 184 seconds
  // give "03m 04s". Zeros after the first unit stay, as in "02h 00m 00s".
  const first = parts.findIndex(([amount], i) => amount > 0 || i === 2);
  return parts
    .slice(first)
    .map(([amount, unit]) => `${String(amount).padStart(2, '0')}${unit}`)
    .join(' ');
}
