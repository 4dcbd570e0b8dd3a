// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { openDataset, type RecordedDataset } from 'libs/chart-dataset/testing/recorded-dataset';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { Duration } from 'luxon';
import { MockSignal } from 'services/dev-checks/testing/mock-signals';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getExtraSettings, getNumericSamplingRateInHz, parseSettingsDocument } from './settings-document';
import {
  formatLength,
  getCalculatedSignalInfo,
  getCalculatedSignalSources,
  getRangeLimits,
  type SignalInfo,
} from './signal-info';
import { SignalsInfoPopover } from './signals-info-popover';
import { UITabSet } from './tab-set';

let endLayout: () => void;
beforeEach(() => {
  // Replaces the whole body, so that no markup of an earlier test remains.
  document.body.innerHTML = '<div id="portal"></div>';
  endLayout = fakeLayout();
});
// Components are unmounted first, while the fake layout is still in place.
afterEach(() => {
  cleanup();
  endLayout();
});

// Covers both ways of writing a rate: seconds per sample are inverted, so 2 gives 0.5, and k
// multiplies by 1000. An empty text means unknown, not zero.
it.each([
  ['2 s/sample', 0.5],
  ['0.5 s/sample', 2],
  ['1 k/s', 1000],
  ['1.5 k/s', 1500],
  ['100 /s', 100],
  ['100 sample/s', 100],
  ['', undefined],
])('the rate text "%s" means %s samples per second', (text, rate) => {
  expect(getNumericSamplingRateInHz(text)).toBe(rate);
});

it.each([
  ['7200', '0 : 120 : 00 .0'],
  ['90061.005', '1 : 61 : 01 .005'],
  ['3.5', '0 : 00 : 03 .5'],
])('a length of %s seconds reads %s', (seconds, text) => {
  expect(formatLength(Duration.fromObject({ seconds: Number(seconds) }))).toBe(text);
});

// A setting that is off is left out, "On" counts despite its capital, and a filter shows its value
// with the unit completed. Empty settings give an empty list and no error.
it('settings that are on are named', () => {
  const settings = '<s><lowPassFilter>1 k</lowPassFilter><invert>off</invert><acCoupled>On</acCoupled></s>';
  expect(getExtraSettings(parseSettingsDocument(settings))).toEqual(['Low Pass: 1 kHz', 'AC Coupled']);
  expect(getExtraSettings(parseSettingsDocument(''))).toEqual([]);
});

// The empty list takes the counting branch, as just a length of one is shown by name.
it.each([
  [['ECG'], 'ECG', 'ECG'],
  [['ECG', 'EMG', 'Pulse'], '3 input signals', 'ECG\nEMG\nPulse'],
  [[], '0 input signals', ''],
])('a calculation of %j says so', (calculationSources, text, title) => {
  expect(getCalculatedSignalSources(partialImpl<SignalInfo>({ calculationSources }))).toEqual({ text, title });
});

it('a range has three digits', () => {
  // getBlockChannel is the one thing getRangeLimits asks of a dataset, so the stub needs nothing
  // more.
  const dataset = { getBlockChannel: () => ({ defaultYRange: { min: -0.5, max: 1234 } }) };
  expect(getRangeLimits(0, partialImpl<Signal>({ dataset }))).toEqual({ lowerRange: '-0.500', upperRange: '1.23e+3' });
});

// The limit is the number of tabs times their maximum width: 3 * 26 = 78 fits into 80 pixels, 3 *
// 27 = 81 does not.
it('tabs without room for all show one, and the others in a list', async () => {
  const select = vi.fn();
  const tabs = ['ECG', 'EMG', 'Pulse'].map(text => ({ text }));
  const draw = (maxTabWidth: number) => (
    <UITabSet tabs={tabs} selectedIndex={1} onTabWasSelected={select} maxTabWidth={maxTabWidth} />
  );
  // Every element is 80 pixels wide here.
  const { rerender } = renderInTheme(draw(26));
  // EMG is already selected, so this click must not be reported; the one call expected below is
  // for Pulse.
  fireEvent.click(screen.getByText('EMG'));
  fireEvent.click(screen.getByText('Pulse'));
  expect(select.mock.calls).toEqual([[2]]);
  rerender(draw(27));
  expect(screen.getAllByTestId('UITabButton').map(({ textContent }) => textContent)).toEqual(['EMG']);
  fireEvent.click(screen.getByTestId('show-collapsed-content-button'));
  // The list reports the index among all the tabs, here 0. It then closes, and as selectedIndex
  // stays at 1 in this test, ECG is gone from the screen.
  fireEvent.click(await screen.findByText('ECG'));
  expect([select.mock.calls, screen.queryByText('ECG')]).toEqual([[[2], [0]], null]);
});

// Runs the popover against a real recording in the test engine: opens it on the last block, steps
// back, closes it, and then looks at a calculated signal.
it('tells of a recorded signal, block by block', async () => {
  const engine: TestEngine = startEngine();
  const { dataset, run }: RecordedDataset = await openDataset(engine);
  // Each pass starts and stops sampling once and so makes a block of its own, with lengths that
  // tell the two apart.
  for (const seconds of [2, 3]) {
    await run.sample(true);
    await engine.clock.advance(seconds);
    await run.sample(false);
  }
  const dismiss = vi.fn();
  const signals = dataset.signals.all.slice(0, 2);
  // The asynchronous act lets effects and state updates after mounting settle before the first
  // look at the screen.
  await act(async () =>
    renderInTheme(
      <SignalsInfoPopover
        signals={signals}
        blockIndex={1}
        xCoordinate={0}
        yCoordinate={0}
        popoverWasDismissed={dismiss}
      />,
    ),
  );
  // Gives undefined for a row that is not drawn, so a missing row appears as a difference in the
  // comparison instead of throwing.
  const value = (id: string) => screen.queryByTestId(`signal-info-${id}`)?.textContent;
  const shown = () =>
    ['signal-name', 'currentBlockIndex', 'numberOfBlocks', 'length', 'lengthInSamples', 'rate'].map(value);
  // Block index 1 is shown as 2 of 2, and 3000 samples at 1000 Hz make the 3 seconds.
  expect(shown()).toEqual([signals[0]?.displayName, '2', '2', '0 : 00 : 03 .0', '3,000', '1 kHz']);
  expect([value('deviceDescription'), value('range')]).toEqual([
    expect.stringContaining('Quellan'),
    expect.any(String),
  ]);

  const button = (name: string) => screen.getByLabelText<HTMLButtonElement>(name);
  expect(button('Next').disabled).toBe(true);
  fireEvent.click(button('Previous'));
  // The slice picks block number, block count and length. Back at index 0 the 2 second block
  // shows, and Previous has nowhere left to go.
  expect([shown().slice(1, 4), button('Previous').disabled]).toEqual([['1', '2', '0 : 00 : 02 .0'], true]);
  fireEvent.click(screen.getByTitle('Close this popover'));
  expect(dismiss).toHaveBeenCalledOnce();

  const calculated = new MockSignal(new SignalId(), dataset);
  // A definition without a display name leads to the n/a fallback, and the dataset has no samples
  // under the new id, so the block counts as empty.
  Object.assign(calculated, { calculation: { definition: {}, sourceSignals: signals } });
  expect(getCalculatedSignalInfo(0, calculated)).toMatchObject({ calculationName: 'n/a', hasDataForBlock: false });
  await engine.stop();
});
