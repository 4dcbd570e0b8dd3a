/**
 * One change of a setting of the schedule. The settings dialog keeps these in a history of its own and leaves a single action
 * in the project's when it closes, so they are never stored.
 */
import { ActionType, runUserAction } from 'libs/undohistory';
import { UserAction } from 'libs/undohistory/user-action';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getSchedulerModel } from '../scheduler-interfaces';
import type { SchedulerModel } from '../scheduler-model';

/** Finds the schedule anew each time: undoing may have to do with other objects than doing. */
export abstract class ScheduleEdit<Value> extends UserAction {
  constructor(
    readonly project: FullProject,
    private readonly value: Value,
    private readonly previous: Value,
  ) {
    super();
    this.actionType = ActionType.Setting;
    this.updateDescriptions();
  }

  protected abstract apply(scheduler: SchedulerModel, value: Value): void;

  getDescriptions() {
    return { short: '', long: '' };
  }
  do() {
    this.set(this.value);
  }
  undo() {
    this.set(this.previous);
  }

  private set(value: Value): void {
    const scheduler = getSchedulerModel(this.project);
    if (scheduler) this.apply(scheduler, value);
  }
}

/** Does nothing without a project. */
export function editSchedule(makeEdit: (project: FullProject) => UserAction): void {
  const project = getProject();
  if (project) void runUserAction(() => makeEdit(project));
}
