import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { inOrder, RedoMetaAction, UndoMetaAction } from '../meta-actions';
import type { StoredAction } from '../stored-actions';
import { UndoHistory } from '../undo-history';
import type { AnyUserAction } from '../user-action';
import { writeUserAction } from '../user-action-read';

/**
 * A history that writes a line for each step, as that of a project does, for tests and benchmarks. Repeatable actions are
 * written when the next step is another one, and merge no more from then on.
 */
export class RecordedHistory extends UndoHistory {
  private readonly context = new PersistenceContextImpl();
  private unwritten: AnyUserAction | undefined;

  constructor(private readonly append: (line: string) => void) {
    super();
  }

  override getPreviousCollapsibleAction(action: AnyUserAction): AnyUserAction | undefined {
    return this.unwritten && super.getPreviousCollapsibleAction(action);
  }

  override preExecute(): void {
    this.writeUnwritten();
  }
  override postExecute(action: AnyUserAction): void {
    if (action.collapseRepeatedActions) this.unwritten ??= action;
    else this.write(action, this.listDoneSince(action));
  }
  override preUndo(): void {
    this.writeUnwritten();
  }
  override postUndo(action: AnyUserAction): void {
    this.write(new UndoMetaAction(action));
  }
  override postRedo(action: AnyUserAction): void {
    this.write(new RedoMetaAction(action), this.listDoneSince(action));
  }

  get hasUnwritten(): boolean {
    return this.unwritten !== undefined;
  }

  writeUnwritten(): void {
    const action = this.unwritten;
    this.unwritten = undefined;
    if (action) this.write(action);
  }

  /** An edit that is still unwritten was done before, also when it was done while this action was under way. */
  private write(action: StoredAction, doneSince: readonly AnyUserAction[] = []): void {
    this.writeUnwritten();
    for (const line of inOrder(action, doneSince)) this.append(JSON.stringify(writeUserAction(line, this.context)));
  }
}
