/*
 * Checks the order, merging, failure and overlap of steps in an undo history, and which history an
 * action goes to while dialogs are open. The tests act through a notebook whose methods put
 * actions into the active history, then compare the list, the position and the notebook's
 * contents. Where timing matters, a slow action is held open until the test calls its `finish`, so
 * that other steps can be placed exactly in between. A fresh history and notebook are set up
 * before each test.
 */
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { ActionType, ProjectUserActionV2, userActionClass } from '.';
import { actionExtender } from './action-extender';
import { ModalProjectUndoHistory, ModalUndoHistory } from './modal-undo-history';
import { type EditNoteAction, Notebook, SetTitleAction } from './testing/notebook';
import { UndoHistory } from './undo-history';
import {
  getUndoHistory,
  invokeAsyncUserAction,
  setProjectUndoHistory,
  setTempUndoHistory,
  tempUndoHistoryIsActive,
  undoHistoryExists,
} from './undo-history-access';
import type { AnyUserAction } from './user-action';

let history: UndoHistory;
let notebook: Notebook;
const showNotification = vi.fn();
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  showNotification.mockClear();
  setErrorDisplay({ showNotification });
  history = new UndoHistory();
  notebook = new Notebook();
  setProjectUndoHistory(history);
});
// Also drops the dialogs that a failed test left open, since setting the project's history empties
// their list.
afterEach(() => setProjectUndoHistory());

const titles = () => history.actions.map(action => action.longDescription);

/** Takes until `finish` is called. */
@userActionClass('Test-Slow')
class SlowAction extends ProjectUserActionV2<Notebook, { log: string[] }> {
  override isAsync = true;
  log: string[] = [];
  /**
   * Does nothing until a step has begun, and each step puts its own in place. Called too early it
   * is lost, and the step then waits forever.
   */
  finish = () => {};
  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Slow' };
  }
  do() {
    return this.step('do');
  }
  override undo() {
    return this.step('undo');
  }
  private async step(name: string) {
    await new Promise<void>(resolve => {
      this.finish = resolve;
    });
    this.log.push(name);
  }
}
const makeSlow = (log: string[] = []) => new SlowAction({ project: notebook, inputs: { log } });
/**
 * A timer runs after the promise callbacks already queued, so an action that starts through
 * promises has set its `finish` by then.
 */
const turn = () => new Promise(resolve => setTimeout(resolve));

test('actions are undone and redone in order, and a new one replaces those undone', () => {
  notebook.uaAdd('a');
  notebook.uaSetTitle('b');
  expect([history.undoDescription, history.redoDescription]).toEqual(['Set title', '']);
  history.undo();
  history.undo();
  // One more than there are actions: the position is -1 by now, and the call does nothing.
  history.undo();
  expect([notebook.contents, history.canUndo, history.redoDescription]).toEqual(['["",null,[]]', false, 'Add note']);
  history.redo();
  // Only 'a' is done again, at position 0. The undone title change behind it is cut off and the
  // pin takes index 1; index 2 counts as future although nothing stands there.
  notebook.uaPin(0);
  expect(titles()).toEqual(['a', 'number 0']);
  expect([history.currentPositionIndex, history.getActionState(1), history.getActionState(2)]).toEqual([
    1,
    { position: 'past' },
    { position: 'future' },
  ]);
});

test('repeats on the same thing are one step, whose undo goes back to before the first', () => {
  notebook.uaAdd('a');
  notebook.uaAdd('b');
  const described: unknown[] = [];
  // Runs once right away, which gives the 'b', and then once for each merge: the entry stays the
  // same, but its description must be seen to change.
  const stop = autorun(() => described.push(history.actions.at(-1)?.longDescription));
  for (const text of ['a1', 'a12', 'a123']) notebook.uaEdit(0, text);
  stop();
  expect(titles()).toEqual(['a', 'b', 'a to a123']);
  expect(described).toEqual(['b', 'a to a1', 'a to a12', 'a to a123']);
  // Same kind of action but another note, so it starts a fourth step. The two undos below take
  // back this one, then all three edits of note 0 together.
  notebook.uaEdit(1, 'other');
  expect(history.actions).toHaveLength(4);
  history.undo();
  history.undo();
  expect(notebook.notes).toEqual(['a', 'b']);

  // What was undone takes no part.
  notebook.uaEdit(0, 'new');
  // The last done action was the adding of 'b', so the new edit had nothing to merge into, and it
  // cut off both undone edits.
  expect(titles()).toEqual(['a', 'b', 'a to new']);

  const other = Object.assign(new Notebook(), { id: 'another recording', notes: ['x'] });
  other.uaEdit(0, 'y');
  expect(history.actions).toHaveLength(4);
});

test('a failing action changes nothing, and the user is told', () => {
  notebook.uaAdd('a');
  notebook.uaEdit(0, 'b');
  const [, edit] = history.actions as EditNoteAction[];
  const date = edit?.date;
  // A merge copies text and date into the earlier edit before the work is done. With a date of its
  // own for the refused edit, a copy that was not put back would show.
  vi.spyOn(Date.prototype, 'toISOString').mockReturnValueOnce('later');
  expect(() => notebook.uaEdit(0, 'refused')).toThrow('This text is refused');
  expect([notebook.notes[0], edit?.text, edit?.date, titles()]).toEqual(['b', 'b', date, ['a', 'a to b']]);
  expect(showNotification).toHaveBeenCalledExactlyOnceWith(
    'project-errors-service/PROJECT_ERROR',
    expect.objectContaining({
      details: 'Error executing action:\n Edit note b to refused\n  for recording: notes\n This text is refused',
    }),
  );
});

test('a change that could not be written can still be undone', () => {
  history.postExecute = () => {
    throw new Error('disk full');
  };
  expect(() => notebook.uaAdd('a')).toThrow('disk full');
  // The action was put into the list although the hook threw, and is no longer counted as in
  // progress; otherwise this undo would do nothing.
  history.undo();
  expect([notebook.notes, history.actionInProgress]).toEqual([[], false]);
});

test('undo waits its turn while an action is under way, whatever else ends meanwhile', async () => {
  notebook.uaAdd('a');
  const slow = makeSlow();
  // Given as a promise, the action begins only in a later turn. The test waits for that, so that
  // the slow one counts as begun before the edit.
  const done = history.execute(Promise.resolve(slow));
  await turn();
  notebook.uaEdit(0, 'b');
  expect(history.undo()).toBeUndefined();
  expect(notebook.notes).toEqual(['b']);
  slow.finish();
  await done;
  expect(history.actionInProgress).toBe(false);
  // The slow action ended last but began first, so it was put between 'a' and the edit.
  expect(history.nextUndo?.longDescription).toBe('a to b');
  history.undo();

  // An action done while the slow one is being undone stays, and cannot be undone in its place.
  const undone = history.undo();
  // The list is 'a', slow, 'c' with position 2 now. When the undo ends, the slow one is taken out
  // from the middle and the position drops to 1, which is 'c'.
  notebook.uaAdd('c');
  slow.finish();
  await undone;
  expect(titles()).toEqual(['a', 'c']);
  expect(history.currentPositionIndex).toBe(1);
});

test('what is done while another action is undone or redone has its own place in the history', async () => {
  await notebook.uaFetchTitle('title');
  const undone = history.undo();
  notebook.uaAdd('a');
  await undone;
  expect([titles(), history.currentPositionIndex]).toEqual([['a'], 0]);

  await notebook.uaFetchTitle('title');
  await history.undo();
  const redone = history.redo();
  notebook.uaAdd('b');
  // 'b' cut the title off the list while it was being redone. It is put back by when its redo
  // began: after 'a', before 'b'.
  await redone;
  expect([titles(), history.currentPositionIndex]).toEqual([['a', 'title', 'b'], 2]);

  // Nothing merges into an action that is on its way out: its change could not be undone.
  const edit = makeSlow();
  // Makes both slow actions repeatable and willing to merge, so that only the undo under way can
  // keep them apart.
  const merging = vi.spyOn(SlowAction.prototype, 'collapseRepeatedActions', 'get').mockReturnValue({
    actionCanBeCollapsed: () => true,
    updateToLatestState: () => {},
  });
  const done = history.execute(edit);
  await turn();
  edit.finish();
  await done;
  const editUndone = history.undo();
  const next = makeSlow();
  const nextDone = history.execute(next);
  await turn();
  edit.finish();
  next.finish();
  await Promise.all([editUndone, nextDone]);
  expect(history.nextUndo).toBe(next);
  merging.mockRestore();
});

test('a later failure reaches those who wait, and only the console otherwise', async () => {
  const failing = Promise.reject(new Error('lost'));
  // The promise fails before there is an action, so the notice comes from the waiting alone, and
  // is shown once.
  await expect(history.execute(failing)).rejects.toThrow('lost');
  expect(showNotification).toHaveBeenCalledOnce();
  await invokeAsyncUserAction(() => history.execute(failing));
  expect(console.error).toHaveBeenCalledWith(new Error('lost'));
});

test('a blocked action stops undo, redo and walks', async () => {
  for (const text of ['a', 'b', 'c']) notebook.uaAdd(text);
  // Targets are kept within the list: -5 becomes 0, which leaves the first action done, and 99
  // becomes 2.
  await history.doTo(-5);
  expect(history.currentPositionIndex).toBe(0);
  await history.doTo(99);
  const block = vi.spyOn(history.actions[1] as AnyUserAction, 'blockUndoRedo', 'get').mockReturnValue('sampling');
  // 'c' is undone, then 'b' refuses. The position stays at 1 after that step, which ends the walk
  // instead of repeating it forever.
  await history.doTo(0);
  expect([history.currentPositionIndex, notebook.notes.length]).toEqual([1, 2]);
  expect([history.canUndo, history.isNextUndoBlocking, history.undoDescription]).toEqual([false, true, '']);
  block.mockRestore();
});

test('a dialog has steps of its own and leaves one action, or none', () => {
  const before = notebook.title;
  const dialog = new ModalUndoHistory(({ actions }) =>
    actions.length > 0
      ? Object.assign(new SetTitleAction(notebook, { title: notebook.title }), { original: before })
      : undefined,
  );
  dialog.start();
  notebook.uaDraftTitle('a');
  notebook.uaDraftTitle('b');
  // Goes to the dialog's history and takes the title back to 'a', which is what the commit then
  // hands to the project.
  getUndoHistory().undo();
  const popup = new ModalProjectUndoHistory();
  // Puts the project's history before that of the dialog until the popup ends.
  popup.start();
  expect(getUndoHistory()).toBe(history);
  popup.discard();
  expect(getUndoHistory()).toBe(dialog);
  dialog.commit();
  expect(history.actions).toHaveLength(1);
  history.undo();
  expect(notebook.title).toBe('');

  const idle = new ModalUndoHistory(() => undefined);
  idle.start();
  idle.commit();
  expect(history.actions).toHaveLength(1);
});

test('what is done to the project while a dialog is open is in its own history', async () => {
  const dialog = new ModalUndoHistory(() => undefined);
  dialog.start();
  notebook.uaAdd('from the menu bar');
  await notebook.uaFetchTitle('from another window');
  notebook.uaDraftTitle('in the dialog');
  // The note and the fetched title went to the project although the dialog was open; only the
  // draft went to the dialog.
  expect([history, dialog].map(({ actions }) => actions.length)).toEqual([2, 1]);
  dialog.discard();
});

test('dialogs may end in any order and twice; the innermost open one has the history', () => {
  const [a, b, c] = [new UndoHistory(), new UndoHistory(), new UndoHistory()];
  const endA = setTempUndoHistory(a);
  const endB = setTempUndoHistory(b);
  endB();
  expect(getUndoHistory()).toBe(a);
  const endC = setTempUndoHistory(c);
  // The second call finds its entry gone. It must not take away `c`, which was opened since.
  endB();
  endA();
  expect(getUndoHistory()).toBe(c);
  endC();
  expect(tempUndoHistoryIsActive()).toBe(false);

  setProjectUndoHistory();
  expect(undoHistoryExists()).toBe(false);
  expect(() => notebook.uaAdd('a')).toThrow('No undo history has not been set');
});

test('those who follow an asynchronous action get their state back; one that cannot be read holds nobody up', async () => {
  const heard: unknown[] = [];
  const follow = (persistenceKey: string, state: unknown, schema: z.ZodType = z.string()) =>
    actionExtender.registerSubscriber(notebook, {
      actionUuid: 'Test-Slow',
      persistenceKey,
      schema,
      provideStateBeforeDo: async () => state,
      postDo: given => heard.push(['do', given]),
      postUndo: given => heard.push(['undo', given]),
    });
  const run = async (step: () => unknown, action: SlowAction) => {
    const done = step();
    // Subscribers may provide their state asynchronously before the action is done, so `finish` is
    // not there at once.
    await turn();
    action.finish();
    await done;
  };
  follow('first', 'one');
  const stop = follow('absent', undefined);
  // The number does not fit the string schema. It is still stored with the action, but this
  // subscriber is not called, and the one after it is.
  follow('unreadable', 5);
  follow('last', 'two');
  const slow = makeSlow();
  await run(() => history.execute(slow), slow);
  expect(slow.extensionData).toEqual({ first: 'one', unreadable: 5, last: 'two' });
  await run(history.undo, slow);
  expect(heard).toEqual([
    ['do', 'one'],
    ['do', 'two'],
    ['undo', 'one'],
    ['undo', 'two'],
  ]);
  stop();
  // Ending twice must leave the others subscribed: 'first' and 'last' are heard again below.
  stop();

  // When one fails, the action is taken back as a whole.
  const log: string[] = [];
  const stopFailing = actionExtender.registerSubscriber(notebook, {
    actionUuid: 'Test-Slow',
    persistenceKey: 'failing',
    schema: z.unknown(),
    provideStateBeforeDo: () => 1,
    postDo: () => Promise.reject(new Error('cannot follow')),
  });
  const refused = makeSlow(log);
  heard.length = 0;
  const done = history.execute(refused);
  await turn();
  refused.finish();
  await turn();
  // The first `finish` ended the doing. The subscriber then failed, which began an undo that waits
  // for a `finish` of its own.
  refused.finish();
  await expect(done).rejects.toThrow('cannot follow');
  expect([log, history.canUndo]).toEqual([['do', 'undo'], false]);
  // Those who had already followed the action are told of its undo as well, so they do not keep a
  // change that was taken back.
  expect(heard).toEqual([
    ['do', 'one'],
    ['do', 'two'],
    ['undo', 'one'],
    ['undo', 'two'],
  ]);
  stopFailing();
});
