/*
 * Checks the model without a page: how the digits' font reacts to a row of values, how a fit is
 * chosen, and what reaches the settings callback from the menu.
 */
import { runInAction } from 'mobx';
import { expect, test, vi } from 'vitest';
import { getFontSize } from './font-fitting';
import { ReadoutModel } from './readout-model';

function openModel(width: number, height: number) {
  const sent = vi.fn();
  const model = new ReadoutModel(sent);
  runInAction(() => {
    model.windowWidth = width;
    model.windowHeight = height;
  });
  model.set({ value: '1.23', signalName: 'ECG', unit: 'mV', signalNameVisible: true, unitVisible: true });
  return { model, sent };
}

test('digits shrink with a longer value, and grow again only when they are told to', () => {
  const { model } = openModel(260, 300);
  const fontFor = (value: string) => {
    model.set({ value });
    return model.calculateFontSize().number;
  };
  // With the badge visible and no trend, 244 px are left for the text: 5 places give 77 px and 7
  // give 55, the minus having its place in both.
  const [short, long] = [fontFor('1.23'), fontFor('-11.234')];
  expect(Number.parseFloat(long)).toBeLessThan(Number.parseFloat(short));
  expect([fontFor('1.23'), fontFor('1')]).toEqual([long, long]);
  model.clearFontSizeCache();
  expect(fontFor('1.23')).toBe(short);
});

test('the smaller of two fits counts; equal ones are given by the height', () => {
  // After padding, 200 by 100 px remain. Ten characters get 200 / 10 / 0.6 = 33.3 px by width; one
  // is held to 200 by width, so the height's 100 wins.
  const fit = (contentLength: number, options?: { minimum: number }) =>
    getFontSize({ width: 1, height: 1 }, { width: 216, height: 116 }, contentLength, options);
  expect(fit(10)).toMatchObject({ viewUnits: 'vw', pixels: expect.closeTo(200 / 6) });
  expect(fit(1)).toMatchObject({ viewUnits: 'vh', pixels: expect.closeTo(100) });
  expect(fit(1000, { minimum: 14 }).pixels).toBeCloseTo(14);
});

test('each choice in the menu is sent at once', () => {
  const { model, sent } = openModel(600, 300);
  const choose = (...labels: string[]) => {
    // Walks down one label at a time; a label that is not found calls nothing, which the count of
    // calls below would show.
    let items = model.compactModeMenuItems;
    for (const label of labels) {
      const item = items.find(other => other.label === label);
      if (item?.childrenItems) items = [...item.childrenItems];
      else item?.callback?.();
    }
  };
  choose('Show unit');
  choose('Decimal places', '4');
  choose('Averaging time', '5 s');
  expect(sent).toHaveBeenCalledTimes(3);
  expect(sent).toHaveBeenLastCalledWith(
    expect.objectContaining({ unitVisible: false, decimalPlaces: 4, averagingTimeMs: 5000 }),
  );
  expect([model.updatePeriodString, model.data.value]).toEqual(['5 s', '1.23']);
  // No period has this length, so no entry is ticked.
  model.set({ averagingTimeMs: 123 });
  expect(model.timingContextMenu.some(({ checked }) => checked)).toBe(false);
});
