// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { getHost, setHost } from 'shell/host/current-host';
import { afterEach, expect, it, vi } from 'vitest';
import { VarnTaskManager } from '../varn-task-manager';
import type { TaskSource } from '../varn-task-manager-interfaces';
import { TaskOverview } from './status-bar-task-overview';

afterEach(cleanup);

/**
 * The progress of 0.995 would round to 100 percent. The test expects 99, so unfinished work must
 * not look complete.
 */
const source = (state: Partial<TaskSource>): TaskSource => ({
  isFinished: false,
  progress: 0.995,
  progressIsIndeterminate: false,
  finishedCancelling: 'unknown',
  tryCancel: () => true,
  ...state,
});

it('shows a single task in line, then the number of tasks', () => {
  const reveal = vi.fn(async () => {});
  setHost({ ...getHost(), reveal });
  // A manager of its own, not the window's, so that the list starts empty.
  const manager = new VarnTaskManager();
  const { container } = renderInTheme(<TaskOverview model={manager} />);
  expect(container.textContent).toBe('');
  // The source would agree to cancel, but a blocking task refuses by itself, which is why its
  // button is expected to be disabled.
  const task = manager.addTask('Export', () => source({ isBlocking: true }));
  // The mounted view observes the manager too. Left in place, it would show the same task, and
  // getByText would find two labels.
  cleanup();
  renderInTheme(<TaskOverview model={manager} />);
  expect(screen.getByText('Export:').title).toBe('Export');
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('99');
  expect(screen.getByLabelText('Cancel Export').hasAttribute('disabled')).toBe(true);
  manager.removeTask(task);
  cleanup();

  // A task reads its source when it is made, so this one is complete at once, with no wait for a
  // poll.
  manager.addTask('Export', () => source({ isFinished: true }), { file: '/a.zip' });
  renderInTheme(<TaskOverview model={manager} />);
  expect(screen.queryByLabelText('Cancel Export')).toBeNull();
  fireEvent.click(screen.getByTitle('Click to show in folder'));
  expect(reveal).toHaveBeenCalledWith('/a.zip');
  cleanup();

  // Adding this drops the finished Export, which was alone in the list. With Old that makes two
  // tasks, one of them running.
  const second = manager.addTask('Import', () => source({}));
  manager.addTask('Old', () => source({ isFinished: true }));
  renderInTheme(<TaskOverview model={manager} />);
  expect(screen.getByText('Busy (2 tasks)')).toBeTruthy();
  manager.removeTask(second);
});
