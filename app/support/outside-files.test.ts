/*
 * Checks that files from outside wait for their turn and that a repeated request joins the one
 * still running. The wait is driven through two shared states, the project manager and the app
 * status, which are reset before each test to a program that is ready.
 */
import { openMainWindow } from 'app/projects/testing/main-window';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { beforeEach, expect, test } from 'vitest';
import { openInTurn } from './outside-files';

const { uiStore } = openMainWindow();
const startManager = () => setProjectManager({ showProjectDialog() {} });
beforeEach(() => {
  startManager();
  uiStore.setAppStatus(AppStatus.Ready);
});

test('a file that comes while the program starts has its turn when the last project is open', async () => {
  setProjectManager(undefined);
  uiStore.setAppStatus(AppStatus.Initialize);
  const opened: string[] = [];
  const opening = openInTurn('a', async () => void opened.push('a'));
  // Each pause of 150 ms outlasts the 100 ms between two looks, so the queue has looked again and
  // still found one condition unmet.
  for (const step of [startManager, () => uiStore.setAppStatus(AppStatus.Ready)]) {
    await new Promise(resolve => setTimeout(resolve, 150));
    expect(opened).toEqual([]);
    step();
  }
  await opening;
  expect(opened).toEqual(['a']);
});

test('a file that is opened twice, since nothing seemed to happen, asks its question once', async () => {
  const opened: string[] = [];
  const answers: (() => void)[] = [];
  const open = (file: string) =>
    openInTurn(file, () => {
      opened.push(file);
      return new Promise(answer => answers.push(answer));
    });
  const first = [open('a'), open('a')];
  answers[0]?.();
  await Promise.all(first);
  // Only the newest file is remembered: by the second "a" that is "b", so all three ask.
  const others = [open('a'), open('b'), open('a')];
  for (const number of [1, 2, 3]) {
    await expect.poll(() => opened.length).toBe(number + 1);
    answers[number]?.();
  }
  await Promise.all(others);
  expect(opened).toEqual(['a', 'a', 'b', 'a']);
});
