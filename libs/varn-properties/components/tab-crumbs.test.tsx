// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { afterEach, expect, test, vi } from 'vitest';
import { TabCrumbs } from './tab-crumbs';

afterEach(cleanup);

test('the last view of a path can be closed, but not the only one', () => {
  const selectTab = vi.fn();
  // The last tab given is the selected one, as on a path.
  const draw = (...tabs: string[]) => <TabCrumbs tabs={tabs} selectedIndex={tabs.length - 1} selectTab={selectTab} />;
  const { rerender } = renderInTheme(draw('Lane'));
  expect(screen.queryByRole('button', { name: 'Close tab' })).toBeNull();
  rerender(draw('Lane', 'Signal', 'Units'));
  fireEvent.click(screen.getByRole('button', { name: 'Close tab' }));
  // Of three tabs the last has index 2, so closing selects 3 - 2 = 1, "Signals" neighbour on the
  // way back, and does so once.
  expect(selectTab.mock.calls).toEqual([[1]]);
});
