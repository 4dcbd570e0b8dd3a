// @vitest-environment jsdom
import 'libs/varn-recordings/all-recording-parts';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { newRecording, type RecordingWithDevices } from 'libs/device-manager/testing/recording-with-devices';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { RecordingUserAction } from 'libs/undohistory/index';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { cast, partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getDisabledStates } from './disabled-states';
import {
  checkConflictedRateDetected,
  getDisabledRateOptions,
  getSortedGroupRates,
  getWarningTitle,
  partition,
  showConflictRateWarning,
} from './rates';
import { RecordedSignalSettings } from './recorded-signal-settings';
import { SamplingErrorPopupButton } from './sampling-error-popup-button';

let ends: (() => unknown)[];
beforeEach(() => {
  document.body.innerHTML = '<div id="portal"></div>';
  ends = [fakeLayout()];
});
afterEach(async () => {
  cleanup();
  for (const end of ends.reverse()) await end();
});

const offering = (...lists: number[][]) => lists.map(rateNumberOptions => ({ rateNumberOptions }));

it.each([
  [
    'the same in another order',
    [
      [1, 2],
      [2, 1],
    ],
    1,
    false,
    false,
  ],
  ['fewer', [[1, 2], [1]], 2, true, true],
  ['fewer, but the chosen one', [[1, 2], [1]], 1, true, false],
  [
    'another one',
    [
      [1, 2],
      [1, 3],
    ],
    2,
    true,
    true,
  ],
  ['one more', [[1], [1, 2]], 2, true, true],
  ['fewer, while none is chosen', [[1, 2], [1]], 0, true, false],
  ['none at all', [], 1, false, false],
])('inputs that offer %s', (_what, lists, chosen, isConflict, isWarned) => {
  const streams = offering(...lists);
  expect(checkConflictedRateDetected(streams)).toBe(isConflict);
  expect(showConflictRateWarning(streams, chosen, isConflict)).toBe(isWarned);
});

it('rates are grouped from slow to fast, and those that not all can take say so', () => {
  expect(getSortedGroupRates([1, 20_000, 0.5, 400, 10_000])).toEqual([
    { title: 'Slow', values: [0.5] },
    { title: 'Medium', values: [400, 1] },
    { title: 'Fast', values: [20_000, 10_000] },
  ]);
  expect(partition([3, 1, 5, 2], item => item % 2)).toEqual([
    { title: 1, values: [3, 1, 5] },
    { title: 0, values: [2] },
  ]);
  const disabled = getDisabledRateOptions(
    [1, 2],
    [
      [1, 2],
      [2, 3],
    ],
  );
  const titles = [1, 2, 3].map(rate => getWarningTitle(rate, [2], disabled));
  expect(titles).toEqual([
    expect.stringContaining('not compatible'),
    undefined,
    expect.stringContaining('not available'),
  ]);
});

it.each([
  ['while sampling', { isSampling: true }, {}, 14, ['Stop', 'Stop', 'Stop']],
  ['on a disabled device', {}, { enabled: false }, 0, ['Enable', 'Enable', 'Enable']],
  ['on a device that is not ready', {}, { canSample: false }, 0, ['Check', 'Check', 'Check']],
  ['that would not sample', { willStreamSampleIfEnabled: () => false }, {}, 0, ['Check', 'Check', 'Check']],
  ['that is off', { isStreamEnabled: () => false }, {}, 14, ['', 'Switch', 'Switch']],
  ['that reads a stimulator back', {}, {}, 14, ['', '', 'Readback']],
  ['in use', {}, {}, 0, ['', '', '']],
])('a signal %s says why it cannot be set', (_what, manager, device, inputHWType, reasons) => {
  const deviceManager = partialImpl<Parameters<typeof getDisabledStates>[3]>({
    isSampling: false,
    isStreamEnabled: () => true,
    willStreamSampleIfEnabled: () => true,
    ...manager,
  });
  const holder = cast<Parameters<typeof getDisabledStates>[1]>({
    device: { enabled: true, canSample: true, ...device },
  });
  const { toggleInfo, signalInfo, rangeInfo } = getDisabledStates('0', holder, { inputHWType }, deviceManager);
  const states = [toggleInfo, signalInfo, rangeInfo];
  expect(states.map(({ disabledReason }) => disabledReason.split(' ')[0])).toEqual(reasons);
  expect(states.map(({ disabled }) => disabled)).toEqual(reasons.map(Boolean));
});

it('sets up what the devices record, and every change can be undone', async () => {
  const engine: TestEngine = startEngine();
  const devices = await findHardware(engine);
  const recording: RecordingWithDevices = await newRecording(engine, devices);
  ends.push(
    () => engine.stop(),
    () => recording.dispose(),
  );
  const history = new UndoHistory();
  setProjectUndoHistory(history);
  const { deviceManager, dataset } = recording;
  const settled = async () => {
    await engine.settle();
    await deviceManager.completeEffects();
    await engine.settle();
  };
  const quellan = devices.all.filter(({ info }) => info.serial === 'Q4-0001');
  await act(async () => {
    await deviceManager.uaAddDevices(quellan);
    await settled();
  });
  await act(async () => renderInTheme(<RecordedSignalSettings deviceManager={deviceManager} />));
  const doing = (work: () => unknown) =>
    act(async () => {
      await work();
      await settled();
    });
  const name = dataset.signals.recorded[0]!.displayName;
  const range = () => screen.getByLabelText<HTMLSelectElement>(`Range of ${name}`);
  const switches = () => screen.getAllByLabelText(/^Signal: /).map(element => element.getAttribute('aria-pressed'));

  const before = range().value;
  const other = [...range().options].find(({ value }) => value !== before)!;
  await doing(() => fireEvent.change(range(), { target: { value: other.value } }));
  const { shortDescription, longDescription } = history.nextUndo!;
  expect([range().value, shortDescription, longDescription]).toEqual([
    other.value,
    'Set Range',
    `to ${other.value} on Input 1`,
  ]);
  const record = JSON.parse(JSON.stringify(writeUserAction(history.nextUndo!, new PersistenceContextImpl())));
  expect(record).toMatchObject({ _typeId_: 'UserAction-UpdateDeviceSettingAction', version: 1, settingName: 'Range' });
  await doing(() => history.undo());
  expect(range().value).toBe(before);
  const read = readSimpleUserAction(record) as RecordingUserAction;
  read.setActionSubject(recording);
  await doing(() => read.do());
  expect(range().value).toBe(other.value);

  expect(switches()[0]).toBe('true');
  await doing(() => fireEvent.click(screen.getAllByLabelText(/^Signal: /)[0]!));
  expect([switches()[0], range().disabled]).toEqual(['false', true]);
  await doing(() => history.undo());
  expect([switches()[0], range().disabled]).toEqual(['true', false]);

  const rates = () => screen.getAllByRole('button').filter(({ id }) => id === 'select-rates-button');
  expect(rates().map(({ textContent }) => textContent)).toEqual(['1 kHz']);
  fireEvent.click(rates()[0]!);
  await doing(() => fireEvent.keyDown(screen.getByLabelText('400 Hz'), { key: 'Enter' }));
  expect(rates().map(({ textContent }) => textContent)).toEqual(['400 Hz']);
  fireEvent.click(rates()[0]!);
  await doing(() => fireEvent.click(screen.getByText('Individual rates')));
  expect(rates().map(({ textContent }) => textContent)).toEqual([
    'Individual rate',
    '400 Hz',
    '400 Hz',
    '400 Hz',
    '400 Hz',
  ]);
  fireEvent.click(rates()[1]!);
  await doing(() => fireEvent.click(screen.getByLabelText('1 kHz')));
  expect(rates()[1]!.textContent).toBe('1 kHz');
  fireEvent.click(rates()[0]!);
  await doing(() => fireEvent.click(screen.getByText('Individual rates')));
  const ofInput = () => deviceManager.deviceStreamSettings(deviceManager.deviceProxies[0]!.id)[0]!.samplesPerSec.value;
  expect([rates().map(({ textContent }) => textContent), ofInput()]).toEqual([['400 Hz'], 400]);
  await doing(() => history.undo());
  expect([rates()[1]!.textContent, ofInput()]).toEqual(['1 kHz', 1000]);
  await doing(() => history.undo());
  expect(rates()[1]!.textContent).toBe('400 Hz');
});

it('a failed start keeps its reasons behind a button', () => {
  const message = { title: 'Sampling failed', details: 'A cable is loose' };
  const vm = {
    blurDismissOption: { dismissFunction: vi.fn() },
    confirmOptions: [],
    dismissActionText: 'OK',
    samplingFailedReasons: [{ message }],
    setSamplingSettingsPopupOpen: vi.fn(),
    setShowSamplingFailedReason: vi.fn(),
    showSamplingFailedReason: true,
    suggestedFixMsg: [
      { message, suggestedFix: '' },
      { message, suggestedFix: '' },
    ],
  };
  const draw = (more = {}) => <SamplingErrorPopupButton vm={partialImpl({ ...vm, ...more })} canSample={() => true} />;
  const { rerender } = renderInTheme(draw());
  expect(vm.setSamplingSettingsPopupOpen.mock.calls).toEqual([[false]]);
  expect(screen.getByTitle('Multiple Errors')).toBeTruthy();
  fireEvent.click(screen.getByText('OK'));
  expect(vm.blurDismissOption.dismissFunction).toHaveBeenCalledOnce();
  expect(vm.setShowSamplingFailedReason.mock.calls).toEqual([[false]]);
  rerender(draw({ samplingFailedReasons: [] }));
  expect(screen.queryByLabelText('sampling error')).toBeNull();
});
