/** What the rows of the history show, and what their menus offer. */
import type { Theme } from 'app/theme/theme-interfaces';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import type { UndoHistory } from 'libs/undohistory/undo-history';
import { ActionType } from 'libs/undohistory/undohistory-interfaces';

/**
 * className is the name of an icon, handed to ListIconCell as its iconID.
 */
export interface IconDisplayInfo {
  color: string;
  className: string;
}

/**
 * Not complete on purpose of its type: an action type without an entry gets the "data" icon. Four
 * types share the recording icon.
 */
const kIconNames: { readonly [Type in ActionType]?: string } = {
  [ActionType.Setting]: 'setting',
  [ActionType.Metadata]: 'metadata',
  [ActionType.View]: 'view',
  [ActionType.Region]: 'region',
  [ActionType.Annotation]: 'annotation',
  [ActionType.Table]: 'table',
  [ActionType.Group]: 'group',
  [ActionType.Recording]: 'recording',
  [ActionType.SetRecordingName]: 'recording',
  [ActionType.CreateRecording]: 'recording',
  [ActionType.DeleteRecording]: 'recording',
};

/**
 * Stimulator stands apart because its icon lacks the "historyaction" part of the name. undefined
 * is tested for by itself, so that a type with the value 0 would still be looked up. Group gives
 * vki-historyaction-group; no type at all gives vki-historyaction-data.
 */
export const actionTypeClassName = (actionType?: ActionType): string =>
  actionType === ActionType.Stimulator
    ? 'vki-stimulator'
    : `vki-historyaction-${(actionType !== undefined && kIconNames[actionType]) || 'data'}`;

/** An action that cannot be undone or redone now is marked, wherever it stands. */
export function actionIconDisplayInfo(
  action: { readonly blockUndoRedo?: string; readonly actionType?: ActionType },
  isDone: boolean,
  theme: Theme,
): IconDisplayInfo {
  // Comes before the rest because a block outweighs both the state and the type: even a done
  // action loses its own icon and the accent colour.
  if (action.blockUndoRedo) return { color: theme.otherColor('warning'), className: 'vki-forbidden' };
  const color = isDone ? theme.otherColor('accentHigh') : theme.textColor(0);
  return { color, className: actionTypeClassName(action.actionType) };
}

/** Of earlier sessions: nothing can be done about them any more. */
export const auditActionIconDisplayInfo = (
  { actionType }: { readonly actionType?: ActionType },
  theme: Theme,
): IconDisplayInfo => ({ color: theme.textColor(1), className: actionTypeClassName(actionType) });

/**
 * position decides the wording alone, since doTo walks in both directions. With actionRowHasButton
 * the item is still listed but disabled: "future" with true gives a disabled "Restore to here".
 */
export const getContextMenu = (
  history: Pick<UndoHistory, 'doTo'>,
  position: 'past' | 'future',
  index: number,
  actionRowHasButton: boolean,
): ContextMenuItem[] => [
  {
    label: position === 'past' ? 'Revert to here' : 'Restore to here',
    ariaLabel: 'Redo to this user action',
    enabled: !actionRowHasButton,
    // The action at index is itself still done afterwards: with the notes a, b and c, doTo(1)
    // leaves a and b. The promise is dropped, so the menu does not wait for the walk.
    callback: () => void history.doTo(index),
  },
];
