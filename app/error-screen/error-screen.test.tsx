// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { act } from 'react';
import { expect, test } from 'vitest';
import { openProjectsDialog } from './error-actions';
import { ErrorScreen } from './error-screen';

preparePageForPopups();

test.each([
  [['/a', '/b'], 'Errors associated with projects: ‘/a’, ‘/b’'],
  ['/a', 'Error associated with project: ‘/a’'],
])('names the projects %j', (projectPaths, text) => {
  renderInTheme(<ErrorScreen title="Trouble" details={[]} projectPaths={projectPaths} />);
  expect([screen.getByText(text), screen.getByText('Unknown error')]).toHaveLength(2);
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
    'Contact support',
    'Export logs',
  ]);
});

test('given actions take the place of the usual ones; projects can be listed once there is a manager', () => {
  renderInTheme(<ErrorScreen title="Trouble" details={['Line']} actions={[openProjectsDialog()]} />);
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'View projects list' });
  expect([button.disabled, screen.queryByText(/Attach exported logs/)]).toEqual([true, null]);
  act(() => setProjectManager({ showProjectDialog() {} }));
  expect(button.disabled).toBe(false);
});
