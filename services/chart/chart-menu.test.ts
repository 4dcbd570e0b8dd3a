// @vitest-environment jsdom
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { afterEach, expect, test, vi } from 'vitest';
import { chartMenu } from './chart-menu';

const uaDeleteSelection = vi.fn();
vi.mock('./models/chart-view-access', () => ({
  getChartViewAccess: () => ({ chartView: { main: { selection: {} }, recording: { uaDeleteSelection } } }),
}));
vi.mock(import('libs/varn-project/project-interfaces'), async original => ({
  ...(await original()),
  queryFullProject: project => project as FullProject,
}));

afterEach(() => document.body.replaceChildren());

test.each([
  ['nothing', '', true],
  ['a button that was pressed', '<button></button>', true],
  ['a field', '<input>', false],
  ['a button of a list', '<div role="list"><button></button></div>', false],
  ['a button under a dialog', '<button></button><div id="portal"><div></div></div>', false],
])('while %s has the keyboard, Delete takes selected data away or not', (_, html, isDeleted) => {
  document.body.innerHTML = html;
  document.querySelector<HTMLElement>('button, input')?.focus();
  uaDeleteSelection.mockClear();
  chartMenu({} as FullProject)[0]?.submenu?.[0]?.click?.();
  expect(uaDeleteSelection).toHaveBeenCalledTimes(isDeleted ? 1 : 0);
});
