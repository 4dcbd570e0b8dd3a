// @vitest-environment jsdom
import { makeTickPosition } from 'libs/chart-dataset/types';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { type AnyUIStore, setUIStore } from 'libs/varn-state/ui-store-access';
import { cast } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { chartMenu } from './chart-menu';

const uaDeleteSelection = vi.fn();
const chartView = {
  main: {
    selection: {
      isSinglePoint: false,
      leftTickPos: makeTickPosition(0, 100),
      rightTickPos: makeTickPosition(0, 200),
      channelsInSelection: [{ id: 'ECG' }],
    },
    lanes: [{ descriptorId: 'ECG', internalTopPixel: 0, internalDataHeight: 50 }],
    blocksView: { width: 1000, leftEdge: 0, tickPosToClientPix: vi.fn() },
  },
  recording: { uaDeleteSelection },
};
vi.mock('./models/chart-view-access', () => ({ getChartViewAccess: () => ({ chartView }) }));
vi.mock(import('libs/varn-project/project-interfaces'), async original => ({
  ...(await original()),
  queryFullProject: project => project as FullProject,
}));

const hasFocus = vi.spyOn(document, 'hasFocus');
let ui: Partial<AnyUIStore>;
let restore: () => void;
beforeEach(() => {
  ui = { lastActiveView: 'Chart', idOfActiveProperties: 'SelectionProperties' };
  restore = setUIStore(cast(ui));
  hasFocus.mockReturnValue(true);
  scrollTo(0);
  uaDeleteSelection.mockClear();
  getLightNotificationStore().clearNotification('chart/NOTHING_DELETED');
});
afterEach(() => {
  restore();
  document.body.replaceChildren();
});

const scrollTo = (leftEdge: number) =>
  chartView.main.blocksView.tickPosToClientPix.mockImplementation(({ offsetInBlock }) => offsetInBlock - leftEdge);

/** Whether it asks to take data away, and whether it says why not. */
function pressDelete(): { asks: boolean; explains: boolean } {
  chartMenu({} as FullProject)[0]?.submenu?.[0]?.click?.();
  // Not in the help panel: the pointer lies over the chart when a menu closes, and its help comes there.
  const explains = getLightNotificationStore().currentNotificationId === 'chart/NOTHING_DELETED';
  return { asks: uaDeleteSelection.mock.calls.length > 0, explains };
}

test.each([
  ['nothing', '', true],
  ['a button that was pressed', '<button></button>', true],
  ['a field', '<input>', false],
  ['a button of a list', '<div role="list"><button></button></div>', false],
  ['a button under a dialog', '<button></button><div id="portal"><div></div></div>', false],
])('while %s has the keyboard, Delete takes selected data away or not', (_, html, asks) => {
  document.body.innerHTML = html;
  document.querySelector<HTMLElement>('button, input')?.focus();
  expect(pressDelete()).toEqual({ asks, explains: false });
});

test('Delete in another window takes nothing away', () => {
  hasFocus.mockReturnValue(false);
  expect(pressDelete()).toEqual({ asks: false, explains: false });
});

test.each<[what: string, change: () => void]>([
  ['an annotation was selected since', () => Object.assign(ui, { idOfActiveProperties: 'Annotation Properties' })],
  ['a region was selected since', () => Object.assign(ui, { idOfActiveProperties: 'Region View' })],
  ['the user went on to the table', () => Object.assign(ui, { lastActiveView: 'Table View' })],
  ['the selected data are out of sight', () => scrollTo(500)],
])('Delete takes nothing away and says why when %s', (_, change) => {
  change();
  expect(pressDelete()).toEqual({ asks: false, explains: true });
});
