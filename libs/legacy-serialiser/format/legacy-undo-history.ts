/*
 * Keeps an undo history as one container action with a redo count, and gives out the container's
 * actions as a list.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectOrRef } from 'libs/persistence/references';
import { serializable } from 'libs/serialiser/serializable';
import type { LegacySerialiserContainerAction, LegacySerialiserUserAction } from './actions/action-bases';

@persistableClass('UndoHistory')
export class LegacySerialiserUndoHistory extends Persistable {
  @serializable(objectOrRef()) accessor mainContainer: LegacySerialiserContainerAction | undefined;
  @serializable accessor redoable = 0;

  get actions(): LegacySerialiserUserAction[] {
    // Without a container the list is empty and new on each call, so adding to it does not change
    // the history.
    return this.mainContainer?.actions ?? [];
  }
}

/** The history of a project folder, kept for its audit. */
@persistableClass('ProjectHistory')
export class LegacySerialiserProjectHistory extends LegacySerialiserUndoHistory {
  @serializable accessor projectId: string | undefined;
}
