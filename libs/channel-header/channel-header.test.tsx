// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import type { Signal } from 'libs/chart-dataset/signal';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, expect, it, vi } from 'vitest';
import {
  blockHeaderInPixels,
  getFullHeaderHeight,
  getScaleWidthPixels,
  getTotalScaleWidthPixels,
} from './channel-header-constants';
import { SignalName } from './signal-name';

// `screen` searches the whole document, so a tree left by one test could be found by the next.
afterEach(cleanup);

it('a full scale with its unit fills the gap in front of a block', () => {
  expect(getTotalScaleWidthPixels()).toBe(blockHeaderInPixels(BlockHeaderType.ScaleChanged));
  // The strip with the unit takes 18 pixels, and the numbers of the scale get the rest.
  expect(getTotalScaleWidthPixels() - getScaleWidthPixels()).toBe(18);
  // A header is 16 pixels for the buttons, 18 for each signal and 4 of padding: two signals give
  // 16 + 36 + 4 = 56. The leading 10 is the compact scale.
  expect([getScaleWidthPixels(true), ...[1, 2, 3].map(getFullHeaderHeight)]).toEqual([10, 38, 56, 74]);
});

it('renames a signal when the field is left with another text, of which blanks around it are no part', () => {
  const uaSetSignalName = vi.fn();
  // With no name of its own to edit, the signal shows its display name as the placeholder, by
  // which the field is found.
  const model = partialImpl<Signal>({ displayName: 'ECG', editableName: undefined, uaSetSignalName });
  renderInTheme(<SignalName model={model} />);
  const field = screen.getByPlaceholderText('ECG');
  fireEvent.focus(field);
  // Leaving the field untouched must not store the placeholder as a name.
  fireEvent.blur(field);
  expect(uaSetSignalName).not.toHaveBeenCalled();
  // The blank at the end is cut off before the name is handed over.
  fireEvent.change(field, { target: { value: 'Lead II ' } });
  fireEvent.blur(field);
  expect(uaSetSignalName.mock.calls).toEqual([['Lead II']]);
});
