// @vitest-environment jsdom
import { screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ProjectManager } from 'app/projects/project-manager';
import { RecentProjects } from 'app/projects/recent-projects';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { cast } from 'libs/varn-testing/partial-impl';
import { act } from 'react';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { ProjectDialog } from './project-dialog';
import { ProjectDialogModel } from './project-dialog-model';

preparePageForPopups();

test('without a project there is no way out but a project; one that is gone can be forgotten', async () => {
  const uiStore = new UIStore({ getProjectManager: () => undefined, getWindowManager: () => ({}) });
  setUIStore(uiStore);
  uiStore.setAppStatus(AppStatus.Ready);
  const there = `${getHost().facts.documents}/Rat.vtxproj`;
  getHost().writeText(there, '');
  const recentProjects = RecentProjects._initialise({ version: 2, paths: ['/gone/Lost.vtxproj', there] });
  const loadProject = vi.fn(async () => {});
  const model = new ProjectDialogModel(cast<ProjectManager>({ recentProjects, loadProject }));
  renderInTheme(<ProjectDialog show model={model} />);
  expect(screen.getByRole('button', { name: 'Close' })).toBeTruthy();
  act(() => uiStore.setAppStatus(AppStatus.NoProject));
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();

  await userEvent.dblClick(screen.getByRole('listitem', { name: 'Lost' }));
  await userEvent.dblClick(screen.getByText('Cannot locate project'));
  await userEvent.click(screen.getByRole('button', { name: 'Forget' }));
  expect([model.allProjects, screen.queryByText('Cannot locate project')]).toEqual([[there], null]);
  const rat = screen.getByRole('listitem', { name: 'Rat' });
  await userEvent.dblClick(within(rat).getByRole('button', { name: 'Show the project in its folder' }));
  expect(loadProject).not.toHaveBeenCalled();
  await userEvent.dblClick(rat);
  expect(loadProject).toHaveBeenCalledWith(there);
});
