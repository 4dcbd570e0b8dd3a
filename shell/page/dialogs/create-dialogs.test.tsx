// @vitest-environment jsdom
import fs from 'node:fs';
import path from 'node:path';
import { screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { getHost } from 'shell/host/current-host';
import type { Dialogs } from 'shell/page/shell';
import { beforeEach, expect, it } from 'vitest';
import { createDialogs } from './create-dialogs';

let dialogs: Dialogs;
/**
 * Each call of `keepFolder` adds one line: the purpose, a space and the folder.
 */
let kept: string[];
const user = userEvent.setup();

beforeEach(() => {
  // The test's page knows no modal dialogs, and gives elements no size.
  HTMLDialogElement.prototype.showModal = function () {
    this.open = true;
  };
  HTMLDialogElement.prototype.close = function () {
    this.open = false;
  };
  Object.defineProperty(HTMLElement.prototype, 'clientHeight', { configurable: true, value: 400 });
  Object.defineProperty(HTMLElement.prototype, 'clientWidth', { configurable: true, value: 400 });
  HTMLElement.prototype.scrollTo = () => {};
  // A new element for each test, because `createDialogs` makes its own React root on it.
  document.body.innerHTML = '<div id="shell-dialogs"></div>';
  kept = [];
  dialogs = createDialogs({
    element: document.getElementById('shell-dialogs')!,
    host: getHost(),
    comeToFront: () => {},
    keepFolder: (purpose, folder) => kept.push(`${purpose} ${folder}`),
  });
});

const box = { type: 'warning' as const, message: 'Sure?', buttons: ['Cancel', 'OK', 'More'] };

it('shows one box at a time and answers with its button', async () => {
  // All four are asked before one is answered, so three wait in the queue behind the first.
  const answers = Promise.all([
    dialogs.messageBox({ ...box, title: 'First', defaultId: 1 }),
    dialogs.messageBox({ ...box, title: 'Second', defaultId: 1, cancelId: 2 }),
    dialogs.messageBox({ ...box, title: 'Third' }),
    dialogs.errorBox('Fourth', 'It failed.'),
  ]);
  await screen.findByRole('alertdialog', { name: 'First' });
  expect(screen.getAllByRole('alertdialog')).toHaveLength(1);
  // Enter takes the `defaultId`, 1. In the second box Escape must take the `cancelId`, 2, although
  // the default is 1 there too.
  await user.keyboard('{Enter}');
  await screen.findByRole('alertdialog', { name: 'Second' });
  await user.keyboard('{Escape}');
  await screen.findByRole('alertdialog', { name: 'Third' });
  // Without a `defaultId`, one step to the left must end on the last of the three buttons, so the
  // answer is 2.
  await user.keyboard('{ArrowLeft}{Enter}');
  await user.click(await screen.findByRole('button', { name: 'OK' }));
  // `errorBox` waits for its button but drops the number, hence the `undefined`.
  expect(await answers).toEqual([1, 2, 2, undefined]);
  expect([dialogs.isOpen, screen.queryByRole('alertdialog')]).toEqual([false, null]);
});

it('opens the file that was typed for, and begins there the next time', async () => {
  const { documents } = getHost().facts;
  fs.mkdirSync(path.join(documents, 'Runs'), { recursive: true });
  const file = path.join(documents, 'Runs', 'Run 2.txt');
  fs.writeFileSync(file, '');
  // Not awaited here: the promise settles only when the dialog is answered further down.
  const choice = dialogs.openFile({ buttonLabel: 'Import' });
  await screen.findByRole('option', { name: 'Runs' });
  // Typed keys go to the focused element, so the list must have the focus before "run" is typed.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('listbox', { name: 'Files' })));
  await user.keyboard('run{Enter}');
  await user.dblClick(await screen.findByRole('option', { name: 'Run 2.txt' }));
  expect(await choice).toEqual({ filePaths: [file] });
  // The folder kept is the one the file was chosen in, not the one the dialog began in.
  expect(kept).toEqual([`open ${path.join(documents, 'Runs')}`]);

  // The host's facts are still the old ones; the dialogs remember the folder themselves, so the
  // file shows without a step into "Runs".
  const next = dialogs.openFile({});
  await screen.findByRole('option', { name: 'Run 2.txt' });
  await user.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(await next).toEqual({ filePaths: [] });
});
