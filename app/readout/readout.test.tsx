// @vitest-environment jsdom
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { expect, test } from 'vitest';
import { Readout } from './readout';
import { ReadoutModel } from './readout-model';

// The hyphen becomes a true minus sign, also behind a symbol such as "Δ ". A text without digits
// does not match the view's pattern and is shown as it is.
test.each([
  ['-0.51', '−0.51'],
  ['Δ -0.51', 'Δ −0.51'],
  ['Δ 12', 'Δ 12'],
  ['No data', 'No data'],
])('the value %s is shown with its sign', (value, text) => {
  const model = new ReadoutModel(() => {});
  model.set({ value });
  const { getByTestId, unmount } = renderInTheme(<Readout model={model} />);
  expect(getByTestId('readout-data').textContent).toBe(text);
  unmount();
});
