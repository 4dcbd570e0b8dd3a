// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { darkTheme } from 'app/theme/dark-theme';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { Notebook } from 'libs/undohistory/testing/notebook';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory, setTempUndoHistory } from 'libs/undohistory/undo-history-access';
import { ActionType } from 'libs/undohistory/undohistory-interfaces';
import { getHelpPanelModel } from 'libs/varn-help/help-panel-model';
import { AuditHistory } from 'libs/varn-project/audit-history';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { HistoryControls } from './history-controls';
import { HistoryNavigation } from './history-navigation';
import { actionIconDisplayInfo, actionTypeClassName, getContextMenu } from './history-rows';
import { ServiceImpl } from './history-service';

preparePageForPopups();

let history: UndoHistory;
let notebook: Notebook;
// Each test starts with a new history, notebook and project, so no action is carried over. The
// same history is set for the menu and put into the project for the toolbar and the list.
beforeEach(() => {
  history = new UndoHistory();
  notebook = new Notebook();
  setProjectUndoHistory(history);
  const auditHistory = new AuditHistory();
  // One action of an earlier session, which gives the list its header and its last row.
  auditHistory.appendActions([
    { shortDescription: 'Earlier action', longDescription: 'of ada', user: 'ada', date: '', flags: 0 },
  ]);
  // Holds what the history code reads from a project. The empty projectModel is there because
  // getMenu returns nothing without one.
  const workspaceProject: object = { projectModel: {}, actionsHistory: history, auditHistory };
  setProjectManager({ workspaceProject, showProjectDialog() {} });
});
// Removes what was rendered, or a search by title could find the buttons of the test before.
afterEach(cleanup);

/**
 * The Edit menu comes first in the array, so [0] gives Undo and Redo as pairs of label and enabled
 * state.
 */
const editItems = () => new ServiceImpl('History').getMenu()[0].submenu?.map(({ label, enabled }) => [label, enabled]);

it('undoes and redoes from the toolbar, and the project also under a dialog', async () => {
  // Done before the temporary history is set, so that the action belongs to the project.
  await notebook.uaAdd('a');
  // Plays a dialog with its own, empty history: the menu now finds nothing to undo, while the
  // toolbar below still undoes the note of the project.
  const endDialog = setTempUndoHistory(new UndoHistory());
  expect(editItems()).toEqual([
    ['Undo ', false],
    ['Redo ', false],
  ]);
  renderInTheme(<HistoryControls />);
  fireEvent.click(screen.getByTitle('Undo Add note'));
  expect(notebook.notes).toEqual([]);
  // With nothing left to undo the description is empty, so the reason follows directly after
  // "Undo".
  const disabled = screen.getByTitle(/^Undo \(Button is disabled because: there is nothing to undo/);
  // The help has to appear for a disabled button too, which is when a user may need it.
  fireEvent.pointerEnter(disabled);
  expect(getHelpPanelModel().content.props).toMatchObject({ title: 'Undo' });
  fireEvent.click(screen.getByTitle('Redo Add note'));
  expect(notebook.notes).toEqual(['a']);
  // Ends the temporary history, so the menu shows that of the project again, with the note that
  // was just redone.
  endDialog();
  expect(editItems()).toEqual([
    ['Undo Add note', true],
    ['Redo ', false],
  ]);
  // This modal sets no history of its own. The items are still listed, but both are disabled
  // although the note could be undone.
  getAppModalAccess().setActiveModal({}, () => null); // such as the list of projects
  expect(editItems()?.map(([, isEnabled]) => isEnabled)).toEqual([false, false]);
  getAppModalAccess().dismissActiveModal();
  // Without a project manager there is no workspace project, and the menu is empty instead of
  // disabled.
  setProjectManager(undefined);
  expect(new ServiceImpl('History').getMenu()).toEqual([]);
});

it('says why the last action cannot be undone now, on the toolbar and to whoever presses the key', async () => {
  await notebook.uaAdd('a');
  // Defined on the action itself, which hides what its class says and works even if the class has
  // just a getter.
  Object.defineProperty(history.nextUndoCandidate, 'blockUndoRedo', { value: 'Open the notes first' });
  renderInTheme(<HistoryControls />);
  const button = screen.getByTitle('Undo (Button is disabled because: Open the notes first)');
  expect(button).toHaveProperty('disabled', true);
  const undo = new ServiceImpl('History').getMenu()[0].submenu?.find(({ id }) => id === 'undo');
  // The button is disabled but the menu item is not, so that the shortcut still leads to an
  // explanation.
  expect(undo?.enabled).toBe(true);
  undo?.click?.();
  // The reason of the action appears as the message, and the note checked below is still there:
  // the undo was not tried.
  expect(getLightNotificationStore().data).toMatchObject({ message: 'Open the notes first' });
  expect(notebook.notes).toEqual(['a']);
});

it('does not look ready to undo while an action goes on', async () => {
  await notebook.uaAdd('a');
  // Not awaited, so the action is still running when the buttons are drawn. The title names the
  // last finished action until then.
  const fetched = notebook.uaFetchTitle('b');
  renderInTheme(<HistoryControls />);
  expect(screen.getByTitle(/^Undo Add note .*another action is not finished yet\)$/)).toHaveProperty('disabled', true);
  await fetched;
  // The observer redraws after the action has ended, so the new title is waited for.
  expect(await screen.findByTitle('Undo Fetch title')).toHaveProperty('disabled', false);
});

it('lists what was done, the latest first, and walks to a row', async () => {
  // Awaited one after the other, so the order in the history is certain: a, b, c.
  for (const note of ['a', 'b', 'c']) await notebook.uaAdd(note);
  renderInTheme(<HistoryNavigation />);
  const rows = screen.getAllByRole('listitem').map(({ textContent }) => textContent);
  // textContent joins title and subtitle without a blank, hence "Add notec" for "Add note" and
  // "c".
  expect(rows).toEqual(['Add notec', 'Add noteb', 'Add notea', 'Earlier actions', 'Earlier actionof ada']);
  fireEvent.contextMenu(screen.getByText('b'));
  fireEvent.click(screen.getByText('Revert to here'));
  // The menu drops the promise of doTo, so the result is polled for. Going back to b keeps b and
  // takes back c alone.
  await expect.poll(() => notebook.notes).toEqual(['a', 'b']);
  // Called directly because the list passes false for actionRowHasButton; the second call covers
  // true, which disables the item.
  const [back, forward] = [getContextMenu(history, 'past', 0, false)[0], getContextMenu(history, 'future', 2, true)[0]];
  expect([back.enabled, forward.label, forward.enabled]).toEqual([true, 'Restore to here', false]);
});

it('marks rows by what they changed, and those that cannot be undone now', () => {
  // History and undefined have no icon of their own and show the fallback; DeleteRecording shows
  // the shared one.
  const classes = [ActionType.Group, ActionType.DeleteRecording, ActionType.Stimulator, ActionType.History, undefined];
  expect(classes.map(actionTypeClassName)).toEqual([
    'vki-historyaction-group',
    'vki-historyaction-recording',
    'vki-stimulator',
    'vki-historyaction-data',
    'vki-historyaction-data',
  ]);
  // The type is View, so the forbidden icon expected below can come from the block alone.
  const info = (blockUndoRedo: string | undefined, isDone: boolean) =>
    actionIconDisplayInfo({ blockUndoRedo, actionType: ActionType.View }, isDone, darkTheme);
  // The action counts as done and still gets the warning colour, which shows that the block is
  // looked at first.
  expect(info('sampling', true)).toEqual({ color: darkTheme.otherColor('warning'), className: 'vki-forbidden' });
  expect(info(undefined, true).color).toBe(darkTheme.otherColor('accentHigh'));
  expect(info(undefined, false).color).toBe(darkTheme.textColor(0));
});
