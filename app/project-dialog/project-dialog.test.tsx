// @vitest-environment jsdom
import { cleanup, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { confirmEndOfOtherRuns } from 'app/projects/other-runs';
import type { ProjectManager } from 'app/projects/project-manager';
import { RecentProjects } from 'app/projects/recent-projects';
import { AppErrorScreen } from 'app/window/error-screens';
import { type FoundRuns, kStopUnshownStimuli } from 'engine/devices/messages';
import type { Connection } from 'engine/objects/connection';
import { setConnection } from 'engine/objects/current-connection';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { act } from 'react';
import { getHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { MessageBox, Shell } from 'shell/page/shell';
import { expect, test, vi } from 'vitest';
import { ProjectDialog } from './project-dialog';
import { ProjectDialogModel } from './project-dialog-model';

preparePageForPopups();

/**
 * The request below answers with this same object, so a test changes runs before it renders and
 * needs no new connection.
 */
const found: FoundRuns = { runs: [], wokeAt: null };
/**
 * Calls back at once, before request returns, so no test has to wait for an engine. The type
 * parameters let the tests read the message and body of the last call.
 */
const request = vi.fn((_message: unknown, _body: unknown, done: (error: null, found: FoundRuns) => void) =>
  done(null, found),
);
// Set for the whole file before anything is rendered. The listeners do nothing, so what the notice
// learns comes from request alone.
setConnection(
  partialImpl<Connection>({
    on() {},
    onReopened() {},
    onClosed() {},
    request: request as unknown as Connection['request'],
  }),
);

test('without a project there is no way out but a project; one that is gone can be forgotten', async () => {
  const uiStore = new UIStore({ getProjectManager: () => undefined, getWindowManager: () => ({}) });
  setUIStore(uiStore);
  uiStore.setAppStatus(AppStatus.Ready);
  const there = `${getHost().facts.documents}/Rat.vtxproj`;
  // An empty file will do: the dialog only checks that it exists, and loadProject is a mock. Lost
  // has no file, which makes it the missing project.
  getHost().writeText(there, '');
  const recentProjects = RecentProjects._initialise({ version: 2, paths: ['/gone/Lost.vtxproj', there] });
  const loadProject = vi.fn(async () => undefined);
  const model = new ProjectDialogModel(partialImpl<ProjectManager>({ recentProjects, loadProject }));
  renderInTheme(<ProjectDialog show model={model} />);
  expect(screen.getByRole('button', { name: 'Close' })).toBeTruthy();
  // act lets React finish the update that the new status causes, so that the next query sees the
  // header without its Close button.
  act(() => uiStore.setAppStatus(AppStatus.NoProject));
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();

  await userEvent.dblClick(screen.getByRole('listitem', { name: 'Lost' }));
  // A double click inside the popover must neither close it nor act on the row beneath, as the
  // Forget button in it is clicked next.
  await userEvent.dblClick(screen.getByText('Cannot locate project'));
  await userEvent.click(screen.getByRole('button', { name: 'Forget' }));
  expect([model.allProjects, screen.queryByText('Cannot locate project')]).toEqual([[there], null]);
  const rat = screen.getByRole('listitem', { name: 'Rat' });
  // The button lies in the row, and a double click on it must not count as one on the row. The
  // check that follows shows that nothing was loaded.
  await userEvent.dblClick(within(rat).getByRole('button', { name: 'Show the project in its folder' }));
  expect(loadProject).not.toHaveBeenCalled();
  // The same gesture on the row itself does load the project, so the earlier check did not pass
  // merely because double clicks were ignored.
  await userEvent.dblClick(rat);
  expect(loadProject).toHaveBeenCalledWith(there);
});

test('a recording that goes on in another project is named in the list, its stimuli can be stopped, and the program asks before it ends it', async () => {
  const path = '/rats/Class/Rats.vtxproj';
  const recentProjects = RecentProjects._initialise({ version: 2, paths: [path] });
  const manager = partialImpl<ProjectManager>({ recentProjects });
  // The run names only the file of the recording. The name “Rats” has to come from the listed
  // project, in whose folder /rats/Class the recording lies.
  found.runs = [{ file: '/rats/Class/Recordings/Night.vtxrec', endUtc: null, isStimulating: true }];
  renderInTheme(<ProjectDialog show model={new ProjectDialogModel(manager)} />);
  expect(
    screen.getByText('“Night” of the project “Rats” is being recorded. It stimulates until another project is opened.'),
  ).toBeTruthy();
  await userEvent.click(screen.getByRole('button', { name: 'Stop stimulus output' }));
  // Only the message and its body are compared; the third argument is the callback.
  expect(request.mock.lastCall?.slice(0, 2)).toEqual([kStopUnshownStimuli, { shown: [] }]);

  // Answers 0 to each question, which confirmEndOfOtherRuns takes as a no: the next check expects
  // false.
  const messageBox = vi.fn(async (_box: MessageBox) => 0);
  setShell(partialImpl<Shell>({ dialogs: { messageBox } }));
  expect(await confirmEndOfOtherRuns(manager)).toBe(false);
  expect(messageBox.mock.lastCall?.[0].message).toContain('“Night”');
  // Now the project of the recording is itself the open one, so the function answers true without
  // asking. The single call counted below is the one from before.
  const openProjectInfo = { fullPath: path, name: 'Rats' };
  expect(await confirmEndOfOtherRuns({ recentProjects, openProjectInfo }), 'its own project has asked').toBe(true);
  expect(messageBox).toHaveBeenCalledOnce();

  // An error that fills the window hides the open project as well.
  cleanup();
  // The error screen is given no model or manager, so it is set for the whole program here and
  // removed at the end of the test.
  setProjectManager(partialImpl<ProjectManager>({ recentProjects, openProjectInfo }));
  renderInTheme(<AppErrorScreen error={new Error('Broken')} />);
  // getByText throws when several elements match, so the dialog with the same notice had to be
  // unmounted before this screen was rendered.
  expect(screen.getByText(/“Night” of the project “Rats” is being recorded/)).toBeTruthy();
  setProjectManager(undefined);
});
