/** Undo and Redo on the application toolbar. They always act on the project. */
import { BorderlessButton } from 'libs/components/standard-buttons';
import { invokeAsyncUserAction } from 'libs/undohistory/undo-history-access';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { getWorkspaceProject } from './project-history';

/**
 * Both help contents are built once, outside the component, which redraws whenever the history
 * changes.
 */
const kUndoHelpContent = (
  <HelpContent title="Undo" content={[{ icon: 'click', content: 'Single click to take back the last action' }]} />
);
const kRedoHelpContent = (
  <HelpContent title="Redo" content={[{ icon: 'click', content: 'Single click to do again what was taken back' }]} />
);

/**
 * As an observer it redraws when something it reads from the history changes, so descriptions,
 * icons and disabled states follow each step. Without a project it draws nothing.
 */
export const HistoryControls = observer(function HistoryControls() {
  // Taken from the project and not through getUndoHistory(), which gives the history of a dialog
  // while one has its own.
  const history = getWorkspaceProject()?.actionsHistory;
  if (!history) return null;
  const { canUndo, canRedo, isNextUndoBlocking, isNextRedoBlocking, undoDescription, redoDescription } = history;
  // The reasons have an order: a running action comes first, then the blockUndoRedo text of the
  // candidate, then the general reason. A candidate blocked with "Open the notes first" shows just
  // that, but while another action runs, the button speaks of that one.
  const { nextUndoCandidate, nextRedoCandidate, actionInProgress } = history;
  // The action may know what the user can do about it.
  const getReason = (reason: string, action: typeof nextUndoCandidate) =>
    actionInProgress ? 'another action is not finished yet' : (action?.blockUndoRedo ?? reason);
  // canUndo and canRedo are not enough to enable a button: while an action runs, the last finished
  // one may still be offered, so actionInProgress is tested too. undo and redo are passed on
  // without their object, so they must work when called on their own.
  return (
    <Buttons>
      <BorderlessButton
        {...hoverHelp(kUndoHelpContent)}
        size="toolbar"
        icon={isNextUndoBlocking ? 'vki-forbidden' : 'vki-undo'}
        disabled={!canUndo || actionInProgress}
        disabledReason={getReason(
          'there is nothing to undo or the last action cannot be redone while sampling',
          nextUndoCandidate,
        )}
        title={`Undo ${undoDescription}`}
        aria-label={`undo button.undo ${undoDescription}`}
        id="history-view-undo-button"
        onClick={() => invokeAsyncUserAction(history.undo)}
      />
      <BorderlessButton
        {...hoverHelp(kRedoHelpContent)}
        size="toolbar"
        icon={isNextRedoBlocking ? 'vki-forbidden' : 'vki-redo'}
        disabled={!canRedo || actionInProgress}
        disabledReason={getReason(
          ' there is nothing to redo or the next action cannot be redone while sampling',
          nextRedoCandidate,
        )}
        title={`Redo ${redoDescription}`}
        aria-label={`redo button.redo ${redoDescription}`}
        id="history-view-redo-button"
        onClick={() => invokeAsyncUserAction(history.redo)}
      />
    </Buttons>
  );
});

const Buttons = styled.div`
  display: flex;
  flex-direction: column;
  gap: 4px;
  margin: 2px;
`;
