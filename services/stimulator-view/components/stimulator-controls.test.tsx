// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { LimitType, TOutputType, UnitPrefix } from 'engine/protocol/enums';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { DiagramNode } from 'libs/diagram/diagram-node';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { observable, runInAction } from 'mobx';
import { afterEach, expect, test, vi } from 'vitest';
import { makeWaveformCalculation } from '../stimulator-calculation';
import type { StimulatorDevices } from '../stimulator-devices';
import { OutputMode } from '../stimulator-enums';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { loadShippedWaveformsHere } from '../testing/load-waveforms';
import { kRepeatInfiniteValue } from '../util/stimulator-types-and-utilities';
import { type TabArea, TabAreaContext } from './contexts';
import * as states from './disabled-states';
import type { EditedNumber } from './edited-number';
import { CurrentLimitControls, getDropdownDisabledState } from './output-dropdowns';
import { getError } from './parameter-settings';
import { DuplicateProtocolButton } from './protocol-buttons';
import { ProtocolVariableList } from './protocol-variables';
import { ProtocolGlobalControls } from './sampling-control/global-controls';
import { getNameLists } from './sampling-control/stage-names';
import { StimulatorFunctionNodeContent } from './segments/function-node-content';
import { StimulateButton } from './stimulator-protocol-stimulation-controls';
import { StimulatorWaveformInput } from './waveform-input';

preparePageForPopups();
// Some tests switch to fake timers; left on, they would stop the clock for the tests that follow.
afterEach(() => void vi.useRealTimers());

/**
 * A number as the input field sees it, together with the list of values set through it. Tests read
 * that list to tell how often a value was committed, which the displayed value alone would not
 * show.
 */
function makeNumber(displayValue: number, range: EditedNumber['displayRange'] = {}) {
  const changes: number[] = [];
  const number = observable({
    name: 'width',
    displayValue,
    displayPrefixedUnit: 'mV',
    displayRange: range,
    // True for the value that was set last. Before any change the list is empty and this is false,
    // even for the value on display.
    isSetTo: (value: number) => value === changes.at(-1),
    amountToIncrementBy: undefined,
    // Changes the observable itself, so the rendered field follows as it would with a real
    // parameter.
    uaSetValue(value: number) {
      number.displayValue = value;
      changes.push(value);
    },
    // Does nothing by default; a test that clicks the step buttons and expects a step has to
    // replace it.
    incrementCurrentValue() {},
  });
  return { number, changes };
}

test('a burst of typing becomes one change, and what is out of range none', () => {
  vi.useFakeTimers();
  const { number, changes } = makeNumber(5, { rangeMin: 0, rangeMax: 50 });
  renderInTheme(<StimulatorWaveformInput waveformParameter={number} />);
  // The number starts at 5, and 5 is typed. That still counts as a change, since it has not been
  // set by the user before.
  const field = screen.getByRole('textbox') as HTMLInputElement;
  const type = (value: string) => fireEvent.input(field, { target: { value } });
  type('5'); // a default may change by itself, a number of the user's does not
  fireEvent.blur(field);
  // splice returns the changes so far and also empties the list, so the counts below begin at
  // zero.
  expect(changes.splice(0)).toEqual([5]);
  // Two inputs without time passing between them: after the wait there is one change, 12, and none
  // for the 1 on the way.
  type('1');
  type('12');
  act(() => void vi.advanceTimersByTime(1000));
  expect(changes).toEqual([12]);

  // Refused text stays in the field with its reason in the tooltip, and the count stays at 1, for
  // the 12 from before. The group comma in "1,500" is refused, whereas "1,5" further down is read
  // as 1.5.
  for (const [text, reason] of [
    ['120', 'Enter a number that is not greater than 50'],
    ['5 V', 'Enter a number in mV'],
    ['5e-', 'Enter a number in mV'],
    ['1,500', 'Enter a number in mV'],
  ] as const) {
    type(text);
    fireEvent.blur(field);
    expect([field.value, screen.getByRole('tooltip').textContent, changes.length]).toEqual([
      text,
      expect.stringContaining(reason),
      1,
    ]);
  }
  // Escape drops the typed text and brings back the number. That 12 does not occur twice in the
  // last list shows that it was not committed again.
  type('12 mV');
  fireEvent.keyDown(field, { key: 'Escape' });
  expect(field.value).toBe('12');

  // Arrow keys go on from the typed text, not from the last committed number: 1.5 goes to 2.5, 3.5
  // and back to 2.5, and just the last of these is committed after the wait.
  type('1,5');
  for (const key of ['ArrowUp', 'ArrowUp', 'ArrowDown']) fireEvent.keyDown(field, { key });
  act(() => void vi.advanceTimersByTime(1000));
  type('20');
  // The field is removed before the time for 20 has passed. The 20 must still arrive, or leaving
  // the view soon after typing would lose the input.
  cleanup();
  expect(changes).toEqual([12, 2.5, 20]);
});

test('steps stop at the range, and an endless number comes back as it was', () => {
  // At 9 in a range of 9 to 10, the way down is closed and one step up is left.
  const { number } = makeNumber(9, { rangeMin: 9, rangeMax: 10 });
  renderInTheme(<StimulatorWaveformInput waveformParameter={number} showIncrement infinityButton />);
  const isDisabled = (name: string) => (screen.getByLabelText(name) as HTMLButtonElement).disabled;
  expect(['decrement-parameter-width', 'increment-parameter-width'].map(isDisabled)).toEqual([true, false]);
  fireEvent.click(screen.getByLabelText('Toggle infinity'));
  // While the number is endless the step buttons are gone. Clicking the field's replacement brings
  // back 9, the value from before, not a default.
  expect(number.displayValue).toBe(kRepeatInfiniteValue);
  expect(screen.queryByLabelText('increment-parameter-width')).toBeNull();
  fireEvent.click(screen.getByTitle('Click to enter a value'));
  expect(number.displayValue).toBe(9);

  const field = screen.getByRole('textbox') as HTMLInputElement;
  // The first press goes from 9 to 10 and the second stays there because of the limit. The third
  // is a repeat of a held key and has no effect; counted as a step, it would lead back to 9.
  const press = (key: string, repeat = false) => fireEvent.keyDown(field, { key, repeat });
  press('ArrowUp');
  press('ArrowUp');
  press('ArrowDown', true); // held down
  expect(field.value).toBe('10');
});

test('who takes back a step in front of a window that hangs gets neither', () => {
  const { number } = makeNumber(5);
  // Makes the buttons really step by one, so that the displayed value tells which clicks had an
  // effect.
  number.incrementCurrentValue = (isUp?: boolean) => number.uaSetValue(number.displayValue + (isUp ? 1 : -1));
  renderInTheme(<StimulatorWaveformInput waveformParameter={number} showIncrement />);
  // The clicks carry a time one second in the past, as if they had waited in a window that did not
  // respond. An event's timeStamp cannot be assigned, hence the property defined on the object.
  const timeStamp = { value: performance.now() - 1000 };
  const press = (name: string) =>
    fireEvent(
      screen.getByLabelText(`${name}-parameter-width`),
      Object.defineProperty(new MouseEvent('click', { bubbles: true }), 'timeStamp', timeStamp),
    );
  // Carried out one by one, the clicks would give 6, 7 and 6. The expected 5 shows that late
  // clicks are not simply worked off.
  for (const name of ['increment', 'increment', 'decrement']) press(name);
  expect(number.displayValue).toBe(5);
});

test('a step that ends on the limit is allowed, whatever the fractions', () => {
  // In floating point 0.3 - 0.1 is 0.19999999999999998, a little below the minimum of 0.2. A plain
  // comparison would disable the button, although the step ends exactly on the limit.
  const { number } = makeNumber(0.3, { rangeMin: 0.2 });
  renderInTheme(<StimulatorWaveformInput waveformParameter={{ ...number, amountToIncrementBy: 0.1 }} showIncrement />);
  expect((screen.getByLabelText('decrement-parameter-width') as HTMLButtonElement).disabled).toBe(false);
});

// No increment at all is accepted, and 0 is refused even without a resolution. The last row guards
// against rounding: 0.3 % 0.1 is 0.09999999999999998 rather than 0, so a bare remainder would
// refuse a proper multiple.
test.each([
  [undefined, 0.1, undefined],
  [0, undefined, 'Increment must be larger than 0'],
  [0.25, 0.1, 'Increment must be in multiples of 0.1'],
  [0.3, 0.1, undefined],
])('an increment of %s with a resolution of %s', (increment, resolution, error) => {
  expect(getError(increment, resolution)).toBe(error);
});

test('while a number is refused, no step goes from the one that the field does not show', () => {
  const { number } = makeNumber(1, {});
  renderInTheme(<StimulatorWaveformInput waveformParameter={number} showIncrement />);
  const field = screen.getByRole('textbox') as HTMLInputElement;
  const step = screen.getByLabelText('increment-parameter-width') as HTMLButtonElement;
  fireEvent.focus(field);
  // The field keeps "3 uV" while the number behind it is still 1. A step would go from that hidden
  // 1, so the button is disabled until the text is accepted again.
  for (const [text, isDisabled] of [
    ['3 uV', true],
    ['3', false],
  ] as const) {
    fireEvent.input(field, { target: { value: text } });
    fireEvent.blur(field);
    expect([field.value, step.disabled]).toEqual([text, isDisabled]);
  }
});

test('the current limit that is shown is in force: the range of the output may allow less than the protocol', () => {
  const uaSetCurrentLimit = vi.fn();
  // The protocol allows 1 A, but the active range has a secondary maximum of 0.1 A. The smaller
  // one applies, which is why the field shows 100 mA.
  const protocol = partialImpl<StimulatorProtocol>({
    currentLimit: { type: LimitType.kOverCurrentLimit, amperes: 1 },
    allOutputProxies: [partialImpl({ lastUsedPhysicalOutputDescriptor: partialImpl({ type: TOutputType.RSSv1 }) })],
    connectedOutputProxies: [partialImpl({})],
    activeOutputRange: partialImpl({ max: 10, secondaryMax: 0.1 }),
    protocolOutputs: partialImpl({ activeOutputMode: OutputMode.Voltage }),
    uaSetCurrentLimit,
  });
  const devices = { recordingIsSampling: false, unitSamplesElsewhere: false };
  const { rerender } = renderInTheme(<CurrentLimitControls protocol={protocol} devices={partialImpl(devices)} />);
  const field = screen.getByLabelText('Current limit in mA') as HTMLInputElement;
  expect(field.value).toBe('100 mA');
  // Entering the 100 that is already shown sets nothing; 20 is taken as mA and arrives as 0.02 A.
  // The single recorded call proves both.
  for (const text of ['100', '20']) {
    fireEvent.focus(field);
    fireEvent.change(field, { target: { value: text } });
    fireEvent.blur(field);
  }
  expect(uaSetCurrentLimit.mock.calls).toEqual([[{ type: LimitType.kOverCurrentLimit, amperes: 0.02 }]]);

  // A unit typed along with the number is accepted and stays as typed.
  fireEvent.change(field, { target: { value: '50 µA' } });
  fireEvent.blur(field);
  expect(field.value).toBe('50 µA');
  // The mock stores nothing, so the limit in force is still 100 mA. Once sampling begins the field
  // must show that one and not the text left in it.
  const whileSampling = partialImpl<StimulatorDevices>({ ...devices, recordingIsSampling: true });
  rerender(<CurrentLimitControls protocol={protocol} devices={whileSampling} />);
  expect((screen.getByLabelText('Current limit in mA') as HTMLInputElement).value).toBe('100 mA');
});

test.each([
  [{ recordingIsSampling: true, unitSamplesElsewhere: false }, 'while sampling'],
  [{ recordingIsSampling: false, unitSamplesElsewhere: true }, 'Another recording is sampling'],
  [{ recordingIsSampling: false, unitSamplesElsewhere: false }, undefined],
])('outputs are set up only while nothing samples with them: %o', (devices, reason) => {
  // A connected output is given so that the reason can come from the devices.
  const protocol = partialImpl<StimulatorProtocol>({ connectedOutputProxies: [partialImpl({})] });
  // Without a reason the title is the name that was passed in, so the last row looks for "Output
  // range" there and expects the control to be enabled.
  const { title, disabled } = getDropdownDisabledState(protocol, partialImpl(devices), 'Output range');
  expect([title, disabled]).toEqual([expect.stringContaining(reason ?? 'Output range'), reason !== undefined]);
});

test('the first reason that keeps stimulation from starting is given', () => {
  // All obstacles but one are there from the start, and the test removes them in the order in
  // which they should be reported. The protocol is left out throughout, yet that is named last.
  const protocol = { isActive: false, isLeftOut: true };
  const devices = {
    otherSamplingRecording: { name: 'Night' } as { name: string } | undefined,
    recordingIsSampling: false,
  };
  // Both objects are handed over afresh on each call, so the assignments between the expectations
  // take effect. The stop button's state can be asked for in place of the default.
  const reason = (getState = states.getStartStopButtonDisabledState) =>
    getState(partialImpl<StimulatorProtocol>(protocol), partialImpl<StimulatorDevices>(devices)).disabledReason;
  expect(reason()).toBe(states.kDisabledReasonProtocolInactive);
  protocol.isActive = true;
  expect(reason()).toMatch('"Night" is sampling');
  expect(reason(states.getStopButtonDisabledState)).toMatch('"Night" is sampling');
  // Now both recordings sample. Starting is still refused, with a different text, while the stop
  // button no longer minds the other recording and says that nothing is being stimulated.
  devices.recordingIsSampling = true;
  expect(reason()).toMatch('"Night" is sampling too');
  expect(reason(states.getStopButtonDisabledState)).toBe(states.kDisabledReasonNotStimulating);
  // With neither recording sampling, the missing sampling comes first; when it is on, being left
  // out remains, and after that no reason at all.
  devices.recordingIsSampling = false;
  devices.otherSamplingRecording = undefined;
  expect(reason()).toBe(states.kDisabledReasonNotSampling);
  devices.recordingIsSampling = true;
  expect(reason()).toBe(states.kDisabledReasonLeftOut);
  protocol.isLeftOut = false;
  expect(reason()).toBeUndefined();
});

test('a stage can be chosen for all protocols again after one of them went to another', () => {
  const stages = [{ name: 'Rest' }, { name: 'Stim' }];
  // Observables, because the control has to notice a stage that changes without its doing.
  const enabledProtocols = ['A', 'B'].map(name => observable({ name, stages, activeStage: { name: 'Rest' } }));
  const chosen: string[] = [];
  const model = {
    enabledProtocols,
    devices: { activeProtocols: [], anyProtocolsAreStimulating: false },
    uaSelectStageOnEnabledProtocols(name: string) {
      chosen.push(name);
      for (const protocol of enabledProtocols) protocol.activeStage = { name };
    },
  };
  renderInTheme(<ProtocolGlobalControls model={model as object as StimulatorModel} />);
  const select = screen.getByLabelText('Stage') as HTMLSelectElement;
  // After the choice both protocols are on "Stim", so the list can show it as their common stage.
  fireEvent.change(select, { target: { value: 'Stim' } });
  expect([chosen, select.value]).toEqual([['Stim'], 'Stim']);
  act(() =>
    runInAction(() => {
      // Just B goes back to "Rest", so the two no longer agree.
      for (const protocol of enabledProtocols.slice(1)) protocol.activeStage = { name: 'Rest' };
    }),
  );
  // The list must fall back to no choice. If it still stood on "Stim", picking "Stim" would be no
  // change to a browser, no event would follow, and B could not be brought along.
  expect(select.value).toBe('');
});

test('stages that all protocols have can be chosen for all', () => {
  const protocol = (name: string, ...stages: string[]) => ({ name, stages: stages.map(stage => ({ name: stage })) });
  // "Stim" and "stim" count as one name, and the spelling of the first protocol is kept. A name
  // that is not in all protocols is listed with those that lack it: "Rest" is missing in B and
  // "Recover" in A.
  expect(getNameLists([protocol('A', 'Rest', 'Stim'), protocol('B', 'stim', 'Recover')])).toEqual({
    namesSharedByAll: ['Stim'],
    namesPartiallySharedWithMissingProtocolList: [
      { name: 'Rest', missingProtocolNames: ['B'] },
      { name: 'Recover', missingProtocolNames: ['A'] },
    ],
  });
});

test('a step of a variable does the same after another prefix was chosen for it', async () => {
  const uaSetState = vi.fn();
  // An increment of 5 with the milli prefix stands for 5 mV.
  const state = { name: 'Force', units: 'V', unitPrefix: UnitPrefix.kMilli, increment: 5 };
  const variable = { ...state, state, id: '0', value: 200, unitString: 'mV', consumers: [], uaSetState };
  const variables = { all: [variable], validatePotentialVariableName: () => ({ success: true }) };
  renderInTheme(
    <ProtocolVariableList protocol={{ name: 'A', stages: [], variables } as object as StimulatorProtocol} />,
  );
  fireEvent.click(screen.getByTitle('Edit variable'));
  // The first "V" chosen is the unit, after which another "V" is on offer, the one without a
  // prefix. Both have the same name, so the last one found is taken.
  fireEvent.mouseDown(screen.getByLabelText('Units'));
  fireEvent.click(await screen.findByRole('menuitem', { name: 'V' }));
  fireEvent.click((await screen.findAllByRole('menuitem', { name: 'V' })).at(-1)!);
  // 5 mV is 0.005 V: the number is converted with the prefix, so that a step stays the same size.
  // If it were kept at 5, a step would become a thousand times larger.
  expect((screen.getByLabelText('Increment') as HTMLInputElement).value).toBe('0.005');
  fireEvent.click(screen.getByText('Apply'));
  // The whole state is handed over, with the prefix and the increment changed together and the
  // rest as it was.
  expect(uaSetState).toHaveBeenCalledWith({ ...state, unitPrefix: UnitPrefix.kNoPrefix, increment: 0.005 });
});

test('a variable whose stored unit stands for none shows none', () => {
  const variable = { id: '0', name: 'Gain', value: 2, units: '[No unit]', unitString: '[No unit]', consumers: [] };
  const protocol = { name: 'A', stages: [], variables: { all: [variable] } } as object as StimulatorProtocol;
  renderInTheme(<ProtocolVariableList protocol={protocol} />);
  // "Gain" is looked for as well, to show that the row was rendered; in an empty list the unit
  // would be absent too.
  expect([screen.queryByText('Gain') === null, screen.queryByText('[No unit]')]).toEqual([false, null]);
});

test('a copy of a protocol is opened only where the button is told to', async () => {
  // One list for both kinds of event, so that their order is checked along with their number.
  const done: unknown[] = [];
  const copy = partialImpl<StimulatorProtocol>({ name: 'Copy' });
  const tabArea = partialImpl<TabArea>({
    tabs: partialImpl<TabArea['tabs']>({ selectTab: index => void done.push(index) }),
    model: partialImpl<StimulatorModel>({
      devices: partialImpl<StimulatorDevices>({ recordingIsSampling: false }),
      mostRecentProtocol: copy,
      uaDuplicateProtocol: async () => {},
    }),
  });
  const open = (...opened: unknown[]) => void done.push(opened);
  // Without a function to open it, the button selects tab 0 and leaves it at that. With one, tab 0
  // is selected and then the copy is opened with the tab area.
  for (const openConfigurationTab of [undefined, open]) {
    renderInTheme(
      <TabAreaContext value={tabArea}>
        <DuplicateProtocolButton protocol={copy} openConfigurationTab={openConfigurationTab} />
      </TabAreaContext>,
    );
    // The asynchronous act waits for the promise of the duplication, since what follows it would
    // otherwise come after the cleanup.
    await act(async () => void fireEvent.click(screen.getByText('Duplicate protocol')));
    cleanup();
  }
  expect(done).toEqual([0, 0, [copy, tabArea]]);
});

test('a function of a waveform is drawn without a diagram, too', () => {
  // The shipped waveforms are loaded before "Pulse" is made from them; the assertion on the next
  // line relies on this order.
  loadShippedWaveformsHere();
  const node = makeWaveformCalculation('Pulse')!.calcDefinition.graph.getNode('Train') as object as DiagramNode;
  // What a diagram would pass to its node is given by hand, with no diagram around it.
  const state = { isSelected: false, isHovered: false, selectable: false, dragDrop: undefined, onFocus() {} };
  renderInTheme(<StimulatorFunctionNodeContent node={node} {...state} />);
  expect(screen.getByTestId('Train').isConnected).toBe(true);
});

test('text whose owner has gone with its field is dropped', () => {
  // Keeps the expected warning out of the output and counts it.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { number } = makeNumber(5);
  // Setting the value fails, as it does when the variable behind the field has been deleted.
  const uaSetValue = () => {
    throw new Error('There is no such variable');
  };
  const { rerender } = renderInTheme(<StimulatorWaveformInput waveformParameter={{ ...number, uaSetValue }} />);
  fireEvent.input(screen.getByRole('textbox'), { target: { value: '7' } });
  // The field goes while its 7 still waits, so the text is committed on the way out and the setter
  // throws. The error must end in one warning: thrown on, it would keep the new content from being
  // shown.
  rerender(<p>The others</p>);
  expect([screen.getByText('The others').isConnected, warn.mock.calls.length]).toEqual([true, 1]);
});

test('a double click gives one stimulus, and does not begin it anew', () => {
  const given: string[] = [];
  const protocol = observable({
    isActive: true,
    isStimulating: false,
    startStimulus() {
      // Starting also changes the state, so a second click finds a running stimulus, for which the
      // button would restart.
      given.push('start');
      protocol.isStimulating = true;
    },
    restartStimulus: () => void given.push('restart'),
  });
  const devices = partialImpl<StimulatorDevices>({ otherSamplingRecording: undefined, recordingIsSampling: true });
  renderInTheme(<StimulateButton protocol={partialImpl<StimulatorProtocol>(protocol)} devices={devices} />);
  // The detail of a mouse event is the number of clicks in quick succession, so 2 marks the second
  // half of a double click. The button is looked up anew each time, as it may have been rendered
  // differently after the start.
  const click = (detail: number) => {
    const button = screen.getByRole('button');
    for (const act of [fireEvent.mouseDown, fireEvent.mouseUp, fireEvent.click]) act(button, { detail });
  };
  click(1);
  click(2);
  expect(given).toEqual(['start']);
  // A separate click, with detail 1, does restart. What is ignored is the double click, not every
  // click during a stimulus.
  click(1);
  expect(given).toEqual(['start', 'restart']);
});
