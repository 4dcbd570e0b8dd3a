/*
 * An action of the project that swaps the whole schedule between two snapshots, one from before
 * the edits and one from after. Doing and undoing take the same path and differ in the snapshot
 * they hand to the scheduler model. For storage the two snapshots are flattened into six records,
 * three for each, and reading checks these before it builds the snapshots again.
 */
import { localise } from 'libs/localisation/localise';
import type { Deserialize } from 'libs/persistence/load';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import { getSchedulerModel } from '../scheduler-interfaces';
import type { ScheduleSnapshot } from '../scheduler-model';
import { RecurringIntervalState, RecurringIntervalStateSchema } from './recurring-interval-state';
import { SchedulerState, SchedulerStateSchema } from './scheduler-state';
import { SingleIntervalState, SingleIntervalStateSchema } from './single-interval-state';

/**
 * All six parts are required, so parsing throws when one is absent. The keys have to match those
 * that write gives.
 */
const CompositeSchema = z.object({
  originalSchedulerState: SchedulerStateSchema,
  originalSingleIntervalState: SingleIntervalStateSchema,
  originalRecurringIntervalState: RecurringIntervalStateSchema,
  newSchedulerState: SchedulerStateSchema,
  newSingleIntervalState: SingleIntervalStateSchema,
  newRecurringIntervalState: RecurringIntervalStateSchema,
});

interface Inputs {
  originalState: ScheduleSnapshot;
  newState: ScheduleSnapshot;
}

/** All that was changed while the settings dialog was open. A schedule that is running keeps its settings. */
@userActionClass('7a1f0c52-93d4-4e0b-8a35-6d2b1e9c4f70', 'Set schedule settings')
export class SchedulerCompositeAction extends ProjectUserActionV2<FullProject, Inputs> {
  originalState: ScheduleSnapshot | undefined;
  newState: ScheduleSnapshot | undefined;

  getActionType() {
    return ActionType.Setting;
  }
  getDescriptions() {
    return { short: 'Set schedule settings', long: '' };
  }
  /**
   * Undefined means that undo and redo are free to go ahead, which is also the answer when the
   * project has no scheduler model.
   */
  override get blockUndoRedo() {
    if (!getSchedulerModel(this.project)?.sampler.state.enabled) return undefined;
    return localise(
      'schedule.action.composite.warning',
      'Cannot undo edits to schedule settings while schedule is enabled',
    );
  }

  do() {
    this.apply(this.newState);
  }
  undo() {
    this.apply(this.originalState);
  }
  /**
   * Does nothing while the snapshot is not set or when the project has no scheduler model. The
   * three parts go over in one call, so that mode, source and both intervals come from the same
   * moment.
   */
  private apply(snapshot: ScheduleSnapshot | undefined): void {
    if (!snapshot) return;
    const { state, singleIntervalState, recurringIntervalState } = snapshot;
    getSchedulerModel(this.project)?.updateWithState(state, singleIntervalState, recurringIntervalState);
  }

  override write(): JsonObject {
    const { originalState, newState } = this;
    return {
      originalSchedulerState: originalState?.state.write(),
      originalSingleIntervalState: originalState?.singleIntervalState.write(),
      originalRecurringIntervalState: originalState?.recurringIntervalState.write(),
      newSchedulerState: newState?.state.write(),
      newSingleIntervalState: newState?.singleIntervalState.write(),
      newRecurringIntervalState: newState?.recurringIntervalState.write(),
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    // Parsed before either field is set, so a record that fails leaves both snapshots as they
    // were.
    const record = CompositeSchema.parse(data);
    this.originalState = {
      state: SchedulerState.read(record.originalSchedulerState),
      singleIntervalState: SingleIntervalState.read(record.originalSingleIntervalState),
      recurringIntervalState: RecurringIntervalState.read(record.originalRecurringIntervalState),
    };
    this.newState = {
      state: SchedulerState.read(record.newSchedulerState),
      singleIntervalState: SingleIntervalState.read(record.newSingleIntervalState),
      recurringIntervalState: RecurringIntervalState.read(record.newRecurringIntervalState),
    };
  }
}
