/** Reading what histories have stored: one action, or the lines of a stream. */
import type { LegacySerialiserMetaActionBase } from 'libs/legacy-serialiser/format/actions/meta-action';
import { localise } from 'libs/localisation/localise';
import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { getErrorObject, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { type MetaActionBase, upgradeMetaAction } from './meta-actions';
import { isLegacyMetaAction } from './meta-actions-queries';
import type { AnyUserAction } from './user-action';
import { readSimpleUserAction } from './user-action-record';

/** An action that was done, or the record of an undo or redo. */
export type StoredAction = AnyUserAction | MetaActionBase;

/** Fails for what nobody can do any more: the actions of the first versions can only be described. */
export function readUserAction(data: unknown, persistenceContext?: PersistenceContext): StoredAction {
  const read = readSimpleUserAction(data, persistenceContext);
  const action = isLegacyMetaAction(read)
    ? upgradeMetaAction(read as LegacySerialiserMetaActionBase)
    : (read as StoredAction);
  const changed: object = 'userActionReference' in action ? action.userActionReference : action;
  if (!('performDo' in changed)) throw new Error('It is an action of an earlier version');
  return action;
}

/**
 * The actions of a stream, each read when it is asked for. Lines that do not begin with "{" hold none. One that cannot be
 * read is left out and logged; the user is told once, however many there are.
 */
export function* readActionLines(lines: Iterable<string>, context: PersistenceContext): Generator<StoredAction> {
  for (const line of lines) {
    if (!line.startsWith('{')) continue;
    let action: StoredAction;
    try {
      action = readUserAction(JSON.parse(line), context);
    } catch (error) {
      reportUnreadable(getErrorObject(error));
      continue;
    }
    yield action;
  }
}

function reportUnreadable(error: Error): void {
  const message = `deserializing action failed: ${error}${error.cause ? ` (${error.cause})` : ''}`;
  log(message);
  console.warn(message);
  getErrorDisplay().showNotification(kProjectErrorNotificationId, {
    title: localise('undo-history.unreadable-actions.title', 'Some changes could not be restored'),
    details: localise(
      'undo-history.unreadable-actions.details',
      'They were stored by another version of the program, or are damaged. All other changes are there. The log names each one.',
    ),
    actions: [],
    onceOnly: 'undo-history/unreadable-actions',
  });
}
