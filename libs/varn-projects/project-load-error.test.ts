/*
 * Checks the lines shown for a project that fails to open, with the host's drive type replaced for
 * each case.
 */
import { getHost, setHost } from 'shell/host/current-host';
import type { DriveType } from 'shell/host/host';
import { expect, test } from 'vitest';
import { getProjectLoadErrorMessage } from './project-load-error';

const host = getHost();

test.each<[DriveType, string, number]>([
  ['internal', 'Internal drive', 5],
  ['network', 'Network drive', 6],
  ['unknown', 'Unknown drive', 6],
])('a project on an %s drive', (drive, name, length) => {
  setHost({ ...host, driveType: () => drive });
  const lines = getProjectLoadErrorMessage('/missing', 'No luck');
  expect(lines.slice(0, 5)).toEqual([
    "Error message: 'No luck'",
    '',
    "Project path: '/missing'",
    'Project file exists: False',
    `Project storage: ${name}`,
  ]);
  // Five lines for an internal drive; the others get the advice to move the project as a sixth.
  expect(lines).toHaveLength(length);
});
