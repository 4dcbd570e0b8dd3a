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
import { readSimpleUserAction } from './user-action-read';

/** An action that was done, or the record of an undo or redo. */
export type StoredAction = AnyUserAction | MetaActionBase;

export function readUserAction(data: unknown, persistenceContext?: PersistenceContext): StoredAction {
  const action = readSimpleUserAction(data, persistenceContext);
  return isLegacyMetaAction(action)
    ? upgradeMetaAction(action as LegacySerialiserMetaActionBase)
    : (action as StoredAction);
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
      'They were stored by a later version of the program, or are damaged. All other changes are there. The log names each one.',
    ),
    actions: [],
    onceOnly: 'undo-history/unreadable-actions',
  });
}
