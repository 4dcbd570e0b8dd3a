/*
 * Joins the mode of a schedule with its two interval models, of which the mode picks the one that
 * counts, and keeps them with the project through a registered plugin. Reading checks a stored
 * record against the schema before the parts are built from it, and writing gathers the same parts
 * again. The sampler is handed the model itself, and the project's create, load and event calls
 * reach it through here. Copies of the settings leave in a snapshot and come back through one
 * update.
 */
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import type { DateTime, Duration } from 'luxon';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { RecurringIntervalModel, RecurringIntervalModelSchema } from './recurring-interval-model';
import { SchedulerSampler } from './scheduler-sampler';
import type { RecurringIntervalState } from './settings/recurring-interval-state';
import { type SchedulerMode, SchedulerState, SchedulerStateSchema } from './settings/scheduler-state';
import type { SingleIntervalState } from './settings/single-interval-state';
import { SingleIntervalModel, SingleIntervalModelSchema } from './single-interval-model';

/** Stored: never change it. */
const kTypeId = 'SchedulerModel';

/** Stored numbers: never change one. */
export enum SchedulerModelVersions {
  First = 1,
}

/**
 * Parsing throws when the version, the type or a part does not fit, so a record is either read
 * whole or not at all. A new stored field has to be added here and in write.
 */
export const SchedulerModelSchema = z.object({
  version: z.literal(SchedulerModelVersions.First),
  state: SchedulerStateSchema,
  recurringInterval: RecurringIntervalModelSchema,
  singleInterval: SingleIntervalModelSchema,
  _typeId_: z.literal(kTypeId),
});

/** Copies: what changes afterwards is not in them. */
export interface ScheduleSnapshot {
  state: SchedulerState;
  singleIntervalState: SingleIntervalState;
  recurringIntervalState: RecurringIntervalState;
}

/** The schedule of a project: its settings, which are stored, and what carries them out. A project opens with it disabled. */
export class SchedulerModel implements ProjectModel {
  readonly _typeId_ = kTypeId;
  @observableRef accessor state = new SchedulerState();
  @observableRef accessor singleInterval = new SingleIntervalModel();
  @observableRef accessor recurringInterval = new RecurringIntervalModel();
  /** The popover of the toolbar button is open. */
  @observable accessor isDisplayingOverview = false;
  project: FullProject | undefined;
  /**
   * Fields are set up in the order in which they stand. The sampler comes last, so that the model
   * it receives already has its settings.
   */
  readonly sampler = new SchedulerSampler(this);

  static read(_project: unknown, record: unknown): SchedulerModel {
    const { state, singleInterval, recurringInterval } = SchedulerModelSchema.parse(record);
    // Object.assign goes through the accessors' setters, so the defaults made by the constructor
    // are replaced and the new parts are observed. The sampler keeps its reference to this same
    // model.
    return Object.assign(new SchedulerModel(), {
      state: SchedulerState.read(state),
      singleInterval: SingleIntervalModel.read(singleInterval),
      recurringInterval: RecurringIntervalModel.read(recurringInterval),
    });
  }
  write(): z.infer<typeof SchedulerModelSchema> {
    return {
      version: SchedulerModelVersions.First,
      state: this.state.write(),
      recurringInterval: this.recurringInterval.write(),
      singleInterval: this.singleInterval.write(),
      _typeId_: kTypeId,
    };
  }

  onCreate(project: FullProject): void {
    this.project = project;
  }
  onLoad(project: FullProject): void {
    this.project = project;
  }
  onEvent({ type }: ProjectEvent, project: FullProject): void {
    if (type !== 'ProjectDidFullyCreate' && type !== 'ProjectDidFullyLoad') return;
    const [first] = project.recordings.recordingHolders;
    // A source that was stored or chosen before is kept. The first recording is taken just when
    // none is set, and a project without recordings leaves the source unset, which isErrorVisible
    // then reports if the sampler finds no recording.
    if (first && !this.state.sourceRecordingId) this.setSourceRecordingId(first.recordingId);
    // Not awaited, since event handling is synchronous. The catch keeps a failure from becoming an
    // unhandled rejection.
    this.sampler.reportLostSchedule().catch(error => console.warn('Whether a schedule was lost is not known', error));
  }
  dispose(): void {
    this.sampler.dispose();
  }

  get selectedIntervalModel(): SingleIntervalModel | RecurringIntervalModel {
    return this.state.mode === 'single' ? this.singleInterval : this.recurringInterval;
  }
  get startDate(): DateTime {
    return this.recurringInterval.start;
  }
  /** What keeps the schedule from being enabled. */
  get isErrorVisible(): boolean {
    // A schedule that is already running shows no error, even if its settings would now keep it
    // from being enabled.
    if (this.sampler.state.enabled) return false;
    return this.selectedIntervalModel.hasErrors || !this.sampler.sourceRecording;
  }
  getSamplingLength(): Duration {
    return this.selectedIntervalModel.samplingLength;
  }

  @action setDisplayingOverview(isDisplaying: boolean): void {
    this.isDisplayingOverview = isDisplaying;
  }
  @action setSchedulerMode(mode: SchedulerMode): void {
    this.state.mode = mode;
  }
  @action setSourceRecordingId(id: string): void {
    this.state.sourceRecordingId = id;
  }

  getStateSnapshot(): ScheduleSnapshot {
    return {
      state: this.state.clone(),
      singleIntervalState: this.singleInterval.cloneState(),
      recurringIntervalState: this.recurringInterval.state.clone(),
    };
  }
  /**
   * Changes the existing parts in place instead of replacing them, so references to them stay
   * valid. As one action it lets observers see all three changed together, never a new mode with
   * old intervals.
   */
  @action updateWithState(
    state: SchedulerState,
    singleIntervalState: SingleIntervalState,
    recurringIntervalState: RecurringIntervalState,
  ): void {
    this.state.update(state);
    this.singleInterval.updateState(singleIntervalState);
    this.recurringInterval.state.update(recurringIntervalState);
  }
}

registerProjectPlugin<FullProject, SchedulerModel>(kTypeId, {
  read: SchedulerModel.read,
  // Wrapped because write needs its model as this, whereas the static read names its classes and
  // can be passed as it is.
  write: model => model.write(),
});
