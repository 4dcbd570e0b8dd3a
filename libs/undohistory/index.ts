/**
 * How to write a user action
 *
 *     interface Inputs { laneId: string; name: string }
 *
 *     @userActionClass('5b1e7a0c-…', 'Rename lane')                 // a new UUID, and a name for those who read streams
 *     export class RenameLaneAction extends RecordingUserActionV2<Recording, Inputs> {
 *       static schema = z.object({ laneId: z.string(), name: z.string(), originalName: z.string() });
 *       laneId = '';                                                // stored, since `schema` names them
 *       name = '';
 *       originalName = '';
 *
 *       override storeInputs(inputs: Inputs) {                      // only where the inputs are not all there is to store
 *         super.storeInputs(inputs);
 *         this.originalName = this.lane.name;
 *       }
 *       getActionType() { return ActionType.Data; }
 *       getDescriptions() { return { short: 'Rename lane', long: `to ${this.name}` }; }
 *       do() { this.lane.setName(this.name); }
 *       undo() { this.lane.setName(this.originalName); }
 *
 *       private get lane() { return this.getRecording().lanes.getOrThrow(this.laneId); }
 *     }
 *
 *     @userAction uaRename(name: string) {                          // in the model; calling it does the action
 *       return new RenameLaneAction({ recording: this.recording, inputs: { laneId: this.id, name } });
 *     }
 *
 * - An undo never takes away or spoils what was recorded since: `getStoredHistory().mustLeaveData(this)` says whether there is any.
 * - A step that the program does by itself sets `leavesUndone`, so that the user can still redo what he had undone.
 * - Keep ids and plain values, never objects of the model: the action may run again in another session, on other objects.
 * - `undo` restores exactly what `do` changed. Check everything before the first change; a `do` that fails after one takes
 *   it back itself.
 * - `do` and `undo` may be asynchronous. Callers await the `ua` method; a failure was shown to the user by then.
 * - A stored record is read for ever. To store something else, write a new class with a new id beside the old one.
 * - Stored objects of persistable classes: override `write(serialize)` and `read(data, deserialize)`, each calling `super`.
 * - For typing, dragging and the like, override `collapseRepeatedActions`, so that quick repeats are one step:
 *
 *       override get collapseRepeatedActions() {
 *         return {
 *           actionCanBeCollapsed: (newer: RenameLaneAction) => newer.laneId === this.laneId,
 *           updateToLatestState: (newer: RenameLaneAction) => { this.name = newer.name; },
 *         };
 *       }
 *
 * - On the project, but changing recordings: call `noteChange` of their storages, since their files get no line of it.
 * - A step that would change what came since, if a crash had it done again, saves the project when it is done, as
 *   `SetSignalSubjectAction` does.
 * - What changes the outputs of stimulators: `services/stimulator-view/util/stimulator-action.ts`.
 * - To refuse undo and redo for now, let `blockUndoRedo` give the reason. `recording` may be absent there.
 * - What stands at one place of the data tells it by `changedPlace`: the step leaves the history when a service dies before it has
 *   written these data.
 * - On the project: `ProjectUserActionV2`, made with `{ project, inputs }`, and `getProject()`.
 * - For a single method of a model, the declaration of `recordingAction` or `projectAction` is shorter.
 *   `testing/notebook.ts` has an action of each kind.
 */

export { persistableUserAction, userActionClass } from './action-class';
export { projectAction, recordingAction, recordingActionAsync } from './declared-actions';
export { freezeActionInput } from './freeze-action-input';
export {
  ProjectUserAction,
  ProjectUserActionV2,
  RecordingUserAction,
  RecordingUserActionV2,
} from './owned-actions';
export { getUndoHistory, invokeAsyncUserAction } from './undo-history-access';
export { ActionType } from './undohistory-interfaces';
export { runUntrackedUserAction, UntrackedUserAction, untrackedUserAction } from './untracked-user-action';
export { UserAction } from './user-action';
export { runUserAction, userAction } from './user-action-markers';
