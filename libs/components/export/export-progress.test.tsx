// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { observable, runInAction } from 'mobx';
import { afterEach, expect, test, vi } from 'vitest';
import { renderInTheme } from '../testing/render-in-theme';
import { ExportModal } from './export-progress';
import { type ExportTask, ExportTypes, ExportViewModel, setExportTaskRemover } from './export-view-model';

// Unmounts what a test has drawn, so that the next one does not find its elements.
afterEach(cleanup);

test('follows the export to its end, which the user then leaves', async () => {
  // Refuses to cancel and leaves the task as it is, so the states below change only when the test
  // changes them.
  const tryCancel = vi.fn(() => false);
  // Observable, so that the view redraws when `go` changes the task. A progress of 0.42 must read
  // as 42%.
  const task = observable<ExportTask>({ state: 'running', progress: 0.42, onClick: () => undefined, tryCancel });
  // The two spaces in the name are deliberate: both must come out as no-break spaces in the title.
  const model = new ExportViewModel(task, 'A  study', '/missing.csv', ExportTypes.kExportSelection, 'csv');
  const remove = vi.fn();
  setExportTaskRemover(remove);
  // Makes the modal the active one, so that the last line can tell that leaving has dismissed it.
  getAppModalAccess().setActiveModal(model, ExportModal);

  renderInTheme(<ExportModal model={model} />);
  expect([screen.getByRole('progressbar').textContent, screen.getByRole('status').textContent]).toEqual([
    '42%',
    'Please wait, exporting A\u00a0\u00a0study',
  ]);
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(tryCancel).toHaveBeenCalledOnce();

  // Assigns `error` each time, if only as undefined, so that the message of one state does not
  // linger in the next.
  const go = (state: ExportTask['state'], error?: string) => runInAction(() => Object.assign(task, { state, error }));
  const title = () => screen.queryByRole('status')?.textContent;
  for (const [state, expected] of [
    ['cancelling', 'Cancelling…'],
    ['failed cancel', 'Export failed to cancel'],
    ['error', 'Export error'],
    ['complete', 'Export complete'],
  ] as const) {
    go(state, state === 'error' ? 'The disk is full.' : undefined);
    await vi.waitFor(() => expect(title()).toBe(expected));
    expect(Boolean(screen.queryByText('The disk is full.'))).toBe(state === 'error');
  }
  await userEvent.click(screen.getByRole('button', { name: 'Continue with the current project' }));
  // The remover was called once, with this very task, and no modal is active any more.
  expect([remove.mock.calls, getAppModalAccess().active]).toEqual([[[task]], undefined]);
});
