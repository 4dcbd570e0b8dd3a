/** The record of what was done to a project or recording. It outlives the undo history and only ever grows. */
import type { LegacySerialiserProjectHistory } from 'libs/legacy-serialiser/format/legacy-undo-history';
import { list, objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { isRecordingUserAction, isRenameAction } from 'libs/undohistory/persistent-action-queries';
import { RenamesMap } from 'libs/undohistory/renames-map';
import { type ActionType, UserActionFlags, UserActionKind } from 'libs/undohistory/undohistory-interfaces';
import { handleError } from 'libs/varn-errors/handle-error';

/** What a line is made from. */
export interface AuditedAction {
  readonly shortDescription?: string;
  readonly longDescription?: string;
  readonly actionType?: ActionType;
  readonly userActionKind?: UserActionKind;
  readonly user: string;
  readonly date: string;
  readonly flags: number;
  readonly isPassing?: boolean;
}

export interface AuditedUndoHistory {
  readonly actions: readonly AuditedAction[];
  getActionState(index: number): { position: 'past' | 'future' };
}

@persistableClass('AuditHistoryAction')
export class AuditHistoryAction extends Persistable {
  @varnSerializable() accessor name = '';
  @varnSerializable() accessor description = '';
  @varnSerializable() accessor actionType: ActionType | undefined;
  @varnSerializable() accessor userActionKind = UserActionKind.unknown;
  /** As it was when the action was done. */
  @varnSerializable() accessor recordingId: string | undefined;
  /** Unknown for lines that come from an old history, as is the date. */
  @varnSerializable() accessor user = '';
  @varnSerializable() accessor date = '';
  @varnSerializable() accessor flags: number = UserActionFlags.kDefault;

  static fromAction(
    action: AuditedAction,
    recordingId = isRecordingUserAction(action) ? action.recordingId : undefined,
  ): AuditHistoryAction {
    return Object.assign(new AuditHistoryAction(), {
      name: action.shortDescription,
      description: action.longDescription || '',
      actionType: action.actionType,
      userActionKind: action.userActionKind ?? UserActionKind.unknown,
      recordingId,
      user: action.user,
      date: action.date,
      flags: action.flags,
    });
  }

  /** Whatever their flags. */
  isAMatch(other: AuditHistoryAction): boolean {
    return keyOf(this) === keyOf(other);
  }
}

@persistableClass('AuditHistory')
export class AuditHistory extends Persistable {
  @varnSerializable(list(objectNoRefs())) accessor actions: AuditHistoryAction[] = [];

  constructor({ legacyHistory }: { legacyHistory?: LegacySerialiserProjectHistory } = {}) {
    super();
    if (legacyHistory) this.appendLegacyHistory(legacyHistory);
  }

  /** Lists the actions that were grouped under those of the history. One that cannot be described is left out. */
  appendLegacyHistory({ actions }: LegacySerialiserProjectHistory): void {
    for (const action of actions.flatMap(({ container }) => container?.actions ?? [])) {
      handleError(
        () => {
          if (action.hidden || !action.isDone) return;
          const { shortDescription, longDescription, actionType } = action;
          const line = { name: shortDescription, description: longDescription || '', actionType };
          this.actions.push(Object.assign(new AuditHistoryAction(), line));
        },
        {
          type: 'warn and log',
          errorMessage: error => `Could not audit action ${action._typeId_} due to error: ${error}`,
        },
      );
    }
  }

  /** What is undone at the time leaves no trace. */
  appendNewHistorySession(undoHistory: AuditedUndoHistory): void {
    this.appendActions(doneActions(undoHistory));
  }

  appendAppliedIncrementalActions(actions: readonly AuditedAction[]): void {
    this.appendActions(actions);
  }

  appendActions(actions: readonly AuditedAction[]): void {
    for (const action of actions) this.actions.push(AuditHistoryAction.fromAction(action));
  }
}

export function appendAuditHistory(base: AuditHistory, addition: AuditHistory): void {
  for (const line of addition.actions) base.actions.push(line);
}

/** What was done to each recording, by the id that the recording has now. */
export function createRecordingAuditSessions(undoHistory: AuditedUndoHistory): Map<string, AuditHistory> {
  const actions = doneActions(undoHistory);
  const renames = new RenamesMap(actions.flatMap(action => (isRenameAction(action) ? [action] : [])));
  const sessions = new Map<string, AuditHistory>();
  for (const action of actions) {
    if (isRenameAction(action)) renames.applyRename(action.originalId, action.recordingId);
    else if (!isRecordingUserAction(action)) continue;
    const latestId = renames.getLatestRecordingId(action.recordingId);
    const session = sessions.get(latestId) ?? new AuditHistory();
    sessions.set(latestId, session);
    session.actions.push(AuditHistoryAction.fromAction(action, action.recordingId));
  }
  return sessions;
}

/** Every line once, the earliest first. */
export function combineAuditHistories(histories: readonly AuditHistory[]): AuditHistory {
  const combined = new AuditHistory();
  const lines = new Map<string, AuditHistoryAction>();
  for (const line of histories.flatMap(({ actions }) => actions)) {
    const key = keyOf(line);
    if (!lines.has(key)) lines.set(key, line);
  }
  combined.actions = [...lines.values()].toSorted((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0));
  return combined;
}

const doneActions = (history: AuditedUndoHistory): AuditedAction[] =>
  history.actions.filter(({ isPassing }, index) => !isPassing && history.getActionState(index).position === 'past');

const keyOf = ({ name, actionType, userActionKind, date, description, user, recordingId }: AuditHistoryAction) =>
  JSON.stringify([name, actionType, userActionKind, date, description, user, recordingId]);
