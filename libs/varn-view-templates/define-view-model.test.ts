// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { Notebook, SetTitleAction } from 'libs/undohistory/testing/notebook';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { getUndoHistory, setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { createElement } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { defineViewModel, type ViewModelBase } from './define-view-model';
import { useViewModel } from './use-view-model';

let projectHistory: UndoHistory;
let notebook: Notebook;
/**
 * Goes to whichever history is current at the time of the call, which shows where an action done
 * in a view ends up.
 */
const setTitle = (title: string) => getUndoHistory().execute(new SetTitleAction(notebook, { title }));

beforeEach(() => {
  projectHistory = new UndoHistory();
  setProjectUndoHistory(projectHistory);
  notebook = new Notebook();
});

const container = () => ({ navigateTo: vi.fn(), closeActiveTab: vi.fn() });

it('closes the tab of a default view model once, though the tab disposes it again', () => {
  const { viewModel } = defineViewModel()
    .default((name: string) => ({ name }))
    .build({ name: 'a' });
  const panels = container();
  // Stands in for a tab that disposes its content while it closes. The second dispose comes in the
  // middle of the first, so a view model that did not guard against it would go round in circles.
  panels.closeActiveTab.mockImplementation(() => viewModel.dispose());
  const extension = { dispose: vi.fn(), onDidFirstShow: vi.fn() };
  viewModel.addExtension('part', extension);
  // The view model learns its container here, and closes the tab through it later.
  viewModel.onDidFirstShow(panels);
  viewModel.dispose();
  expect(extension.onDidFirstShow).toHaveBeenCalledWith(panels);
  expect(extension.dispose).toHaveBeenCalledOnce();
  expect(panels.closeActiveTab).toHaveBeenCalledOnce();
});

it.each(['apply', 'applyAsync'] as const)(
  '%s leaves one action, made of all that was done in the view',
  async apply => {
    const onDidApply = vi.fn();
    const Editor = defineViewModel().cancellable({
      type: 'app modal',
      makeState: (prefix: string) => ({ prefix }),
      // Gets what was done in the view and answers with the one action for the project: two drafts
      // give the title "steps: 2", none give no action.
      makeApplyAction: ({ prefix }, { actions }) =>
        actions.length ? new SetTitleAction(notebook, { title: `${prefix} ${actions.length}` }) : undefined,
      onDidApply,
    });
    // The order matters: the first round leaves one action in the project, and the second, with
    // nothing done, must not add another.
    for (const steps of [2, 0]) {
      const editor = new Editor.Type('steps:');
      const extension = { dispose: vi.fn() };
      editor.addExtension('part', extension);
      // Makes the editor the active modal by hand, so that the test can see it cleared after
      // applying.
      getAppModalAccess().setActiveModal(editor, () => null);
      const panels = container();
      editor.onDidFirstShow(panels);
      for (let step = 0; step < steps; step++) notebook.uaDraftTitle(`draft ${step}`);
      // The drafts are not in the project's history while the view is open. The 1 in the second
      // round is the action left by the first.
      expect(projectHistory.actions).toHaveLength(steps ? 0 : 1);
      // The await serves both forms, as it does no harm to a result that is not a promise.
      await editor[apply]();
      expect(getUndoHistory()).toBe(projectHistory);
      expect(extension.dispose).toHaveBeenCalledOnce();
      expect(panels.closeActiveTab).toHaveBeenCalledOnce();
      expect(getAppModalAccess().active).toBeUndefined();
    }
    expect(projectHistory.actions).toHaveLength(1);
    expect(notebook.title).toBe('steps: 2');
    // Called in both rounds, so also where there was no action to make.
    expect(onDidApply).toHaveBeenCalledTimes(2);
  },
);

it('keeps the actions of a view that is cancelled or closed out of the project', async () => {
  const onDidCancel = vi.fn();
  const Editor = defineViewModel().cancellable({ onDidCancel });
  // Three ways to end without applying. Each round opens a new editor and must hand the current
  // history back to the project before the next.
  for (const end of ['cancel', 'cancelAsync', 'dispose'] as const) {
    const editor = new Editor.Type();
    editor.onDidFirstShow(container());
    notebook.uaDraftTitle('draft');
    await editor[end]();
    expect(getUndoHistory()).toBe(projectHistory);
  }
  expect(projectHistory.actions).toHaveLength(0);
  // Two calls for three endings: closing by dispose is not reported as a cancel.
  expect(onDidCancel).toHaveBeenCalledTimes(2);
});

function EditorView({ model }: { model: ViewModelBase }) {
  // The test that draws this view never calls onDidFirstShow itself, so the editor's history has
  // to begin through this hook.
  useViewModel(model);
  return null;
}

it('ends the history of a dialog that another one takes the place of', () => {
  const editor = new (defineViewModel().cancellable({ type: 'app modal' }).Type)();
  const { rerender } = render(createElement(EditorView, { model: editor }));
  expect(getUndoHistory()).not.toBe(projectHistory);
  // A different root takes the place of EditorView and unmounts it. Nobody applies, cancels or
  // disposes the editor, so the unmounting alone has to bring the project's history back.
  rerender('another dialog');
  expect(getUndoHistory()).toBe(projectHistory);
});

it('lets a view on a dialog act on the project', async () => {
  const dialog = new (defineViewModel().cancellable({}).Type)();
  dialog.onDidFirstShow();
  const dialogHistory = getUndoHistory();
  // Opened on top of the dialog, this view works on the project's history instead of one of its
  // own.
  const popup = new (defineViewModel().cancellable({ useProjectHistory: true }).Type)();
  popup.onDidFirstShow();
  // Done while the popup is open, so it lands in the project at once and not among the actions of
  // the dialog.
  await setTitle('kept');
  popup.apply();
  expect(projectHistory.actions).toHaveLength(1);
  // The popup gives back the history that it found, which is the dialog's and not the project's.
  expect(getUndoHistory()).toBe(dialogHistory);
  dialog.dispose();
});
