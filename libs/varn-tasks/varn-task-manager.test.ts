/*
 * Checks the life of a task through the manager's public methods: how it mirrors its source, ends,
 * is cancelled and is forgotten. Sources are plain objects that a test changes by hand; the task
 * notices at its next poll, so the fake clock has to be moved on before the result is read. The
 * times in the tests add up from the poll of 10 ms, the minimum of 1000 ms and the 20,000 ms for
 * which an ended task stays. Several tests also count the timers, to show that no poll outlives
 * its task.
 */
import { BusyChecker } from 'libs/busy';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createIndeterminateTask, getTaskManager, VarnTaskManager } from './varn-task-manager';
import { type TaskSource, TaskState } from './varn-task-manager-interfaces';

let manager: VarnTaskManager;
beforeEach(() => {
  // Comes before any task is made, since a task takes its intervals and its starting time from the
  // clock in its constructor.
  vi.useFakeTimers();
  manager = new VarnTaskManager();
});
afterEach(() => void vi.useRealTimers());

const source = (state: Partial<TaskSource> = {}): TaskSource => ({
  isFinished: false,
  progress: 0,
  progressIsIndeterminate: false,
  finishedCancelling: 'unknown',
  tryCancel: () => true,
  ...state,
});
/**
 * Looks up the manager at each call, so it follows a test that puts a new one in its place.
 */
const add = (name: string, state?: Partial<TaskSource>) => manager.addTask(name, () => source(state));

it('mirrors its source, ends after a second and is forgotten after twenty', () => {
  const onFinish = vi.fn();
  const work = source({ progress: 0.25, extraData: { files: 1 } });
  const task = manager.addTask('Copy', () => work, { onFinish });
  expect([task.state, task.progress, task.extraData]).toEqual(['running', 0.25, { files: 1 }]);
  // The undefined extraData does not wipe out what was told before: the task keeps the last value
  // it was given.
  Object.assign(work, { progress: 0.9, isFinished: true, extraData: undefined });
  vi.advanceTimersByTime(10);
  expect([task.state, task.progress, task.extraData]).toEqual(['complete', 0.9, { files: 1 }]);
  expect(onFinish).not.toHaveBeenCalled();
  // The clock is now at 1110 ms. The first poll later than 1000 ms comes at 1010 and calls
  // onFinish, and the polling stops there.
  vi.advanceTimersByTime(1100);
  expect(onFinish.mock.calls).toEqual([[undefined, task]]);
  // The end was seen at 10 ms, so the task goes at 20,010. At 19,110 it is still listed, at 20,110
  // it is not.
  vi.advanceTimersByTime(18_000);
  expect(manager.tasks).toEqual([task]);
  vi.advanceTimersByTime(1000);
  expect(manager.tasks).toEqual([]);
  expect(vi.getTimerCount()).toBe(0);
});

it('ends at once by the word of the engine, and keeps a failure until it is dismissed', () => {
  const onFinish = vi.fn();
  // The source never sets isFinished, and that is what starts the forgetting. The engine's state
  // is enough to call onFinish at the first poll, without the minimum time.
  const task = manager.addTask('Engine', () => source({ zorbelTaskState: TaskState.kError, error: 'full' }), {
    onFinish,
  });
  vi.advanceTimersByTime(10);
  expect(onFinish).toHaveBeenCalledExactlyOnceWith('full', task);
  vi.advanceTimersByTime(60_000);
  expect(manager.tasks).toEqual([task]);
  // No text belongs to the number 6, so the state falls back to an error.
  expect(add('Unknown', { zorbelTaskState: 6 as TaskState }).state).toBe('error');
});

it('gives tasks ids of their own, and shows a new one alone where the last one has ended', () => {
  expect(['Copy', 'Copy', 'Copy'].map(name => add(name).id)).toEqual(['Copy', 'Copy (1)', 'Copy (2)']);
  manager = new VarnTaskManager();
  add('Copy', { isFinished: true });
  // The finished task is still listed while the new id is chosen, hence "Copy (1)", and is removed
  // right after.
  const task = add('Copy');
  expect([manager.singleTask, task.id]).toEqual([task, 'Copy (1)']);
});

it('lets one task at a time write a file, also while it is being started', async () => {
  const start = vi.fn(() => source());
  let begin = (_source?: TaskSource) => {};
  // Runs up to its first await before it returns, so the file is reserved and begin is set when
  // the next tasks are added.
  const started = manager.addAsyncTask('First', () => new Promise(resolve => (begin = resolve)), { file: '/a' });
  for (const task of [
    manager.addTask('Second', start, { file: '/a' }),
    await manager.addAsyncTask('Third', async () => start(), { file: '/a' }),
  ]) {
    expect([task?.state, task?.error]).toEqual(['error', 'Already writing to file']);
  }
  // Resolves with no source: nothing is listed, and the reservation is given up all the same.
  begin();
  expect(await started).toBeUndefined();
  expect(start).not.toHaveBeenCalled();
  // Second and Third name the same file, but their state is an error and not running, so they do
  // not hold it.
  expect(manager.addTask('Fourth', start, { file: '/a' }).state).toBe('running');
});

// In the last row the work came to its end before the cancelling took effect, and the end counts
// for more.
it.each([
  [{ finishedCancelling: 'success' }, 'cancelled'],
  [{ finishedCancelling: 'fail' }, 'failed cancel'],
  [{ finishedCancelling: 'success', isFinished: true }, 'complete'],
] as const)('a cancelled task whose source says %j is "%s"', (outcome, state) => {
  const work = source();
  const task = manager.addTask('Copy', () => work);
  expect([task.tryCancel(), task.state, manager.isBusy()?.blocks]).toEqual([true, 'cancelling', false]);
  Object.assign(work, outcome);
  vi.advanceTimersByTime(10);
  expect(task.state).toBe(state);
  vi.advanceTimersByTime(20_010);
  expect([manager.tasks.length, vi.getTimerCount()]).toEqual([0, 0]);
});

it('refuses to cancel what is finished or blocks', () => {
  // Both sources would answer true, so the refusal comes from the task itself.
  expect([add('a', { isFinished: true }), add('b', { isBlocking: true })].map(task => task.tryCancel())).toEqual([
    false,
    false,
  ]);
});

it('work without progress goes on to its end when it is cancelled, and holds nothing up', async () => {
  let end = () => {};
  const task = manager.addTask('Job', () =>
    createIndeterminateTask(() => new Promise<void>(resolve => (end = resolve))),
  );
  // The job starts from a timeout, so the clock must move before end is the function that resolves
  // it.
  vi.advanceTimersByTime(10);
  expect([manager.isBusy()?.interrupt?.(), task.state]).toEqual([true, 'cancelling']);
  // By now the progress poll has stopped, at 1010 ms, because a cancelled task no longer counts as
  // running. The end is noticed by the cancel poll.
  vi.advanceTimersByTime(2000);
  end();
  // The asynchronous form lets the promise of the job settle before the poll at 2020 ms looks at
  // the source.
  await vi.advanceTimersByTimeAsync(10);
  expect(task.state).toBe('complete');
  vi.advanceTimersByTime(20_000);
  expect([manager.tasks.length, vi.getTimerCount()]).toEqual([0, 0]);
});

it('says what it is busy with', () => {
  expect(manager.isBusy()).toBeUndefined();
  add('a');
  expect(manager.isBusy()).toMatchObject({
    blocks: false,
    message: 'You currently have 1 task running.',
    detail: 'Would you like to keep working or close Varnel Tarvix anyway?',
  });
  const [refuses, notAsked] = [vi.fn(() => false), vi.fn(() => true)];
  add('b', { tryCancel: refuses });
  add('c', { tryCancel: notAsked });
  // The tasks are asked in order up to the first refusal: a has been cancelled by then, c is not
  // reached.
  expect(manager.isBusy()?.interrupt?.()).toBe(false);
  expect(notAsked).not.toHaveBeenCalled();
  expect(manager.tasks[0].state).toBe('cancelling');
  add('d', { isBlocking: true });
  // The four include a, which is still being cancelled.
  expect(manager.isBusy()).toMatchObject({
    blocks: true,
    message: 'You currently have 4 tasks running.',
    detail: 'Waiting for 1 blocking task to complete.',
  });
  // The window's manager has a list of its own, so the tasks above do not count here.
  getTaskManager().addTask('Copy', () => source());
  expect(new BusyChecker().anyBusy()?.message).toContain('1 task running');
});
