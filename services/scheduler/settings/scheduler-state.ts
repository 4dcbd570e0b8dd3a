import { action, observable } from 'mobx';
import { z } from 'zod';
import type { SchedulerModel } from '../scheduler-model';
import { editSchedule, ScheduleEdit } from './edit-schedule';

export type SchedulerMode = 'single' | 'recurring';

export const SchedulerStateSchema = z.object({
  mode: z.enum(['single', 'recurring']),
  sourceRecordingId: z.string(),
  showSleepWarning: z.boolean().optional(),
});

/** Which of the two schedules is chosen, and for which recording. */
export class SchedulerState {
  @observable accessor mode: SchedulerMode = 'recurring';
  /** Its devices and signals are used. Empty when none is chosen. */
  @observable accessor sourceRecordingId = '';
  /** That a sleeping computer records nothing. */
  @observable accessor showSleepWarning = true;

  static read({ mode, sourceRecordingId, showSleepWarning = true }: z.infer<typeof SchedulerStateSchema>) {
    return Object.assign(new SchedulerState(), { mode, sourceRecordingId, showSleepWarning });
  }
  write(): z.infer<typeof SchedulerStateSchema> {
    const { mode, sourceRecordingId, showSleepWarning } = this;
    return { mode, sourceRecordingId, showSleepWarning };
  }

  clone(): SchedulerState {
    return SchedulerState.read(this);
  }
  /** The warning is no setting of the schedule: undoing never brings it back. */
  @action update({ mode, sourceRecordingId }: SchedulerState): void {
    this.mode = mode;
    this.sourceRecordingId = sourceRecordingId;
  }
  @action toggleSleepWarning(show = !this.showSleepWarning): void {
    this.showSleepWarning = show;
  }

  uaSetSchedulerMode(mode: SchedulerMode): void {
    editSchedule(project => new EditSchedulerModeAction(project, mode, this.mode));
  }
  uaSetSourceRecordingId(id: string): void {
    editSchedule(project => new EditSourceRecordingAction(project, id, this.sourceRecordingId));
  }
}

export class EditSchedulerModeAction extends ScheduleEdit<SchedulerMode> {
  protected apply(scheduler: SchedulerModel, value: SchedulerMode): void {
    scheduler.setSchedulerMode(value);
  }
}

export class EditSourceRecordingAction extends ScheduleEdit<string> {
  protected apply(scheduler: SchedulerModel, value: string): void {
    scheduler.setSourceRecordingId(value);
  }
}
