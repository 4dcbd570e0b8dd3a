/** Whatever a number comes from, outputs give what its field shows, and an undo gives back what was given before. */
import { UnitPrefix } from 'engine/protocol/enums';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProtocolVariable } from './protocol-variables';
import { StimulatorModel } from './stimulator-model';
import type { StimulatorProtocol } from './stimulator-protocol';
import { openProtocol, type TestStimulator } from './testing/protocols';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let here: TestStimulator;
let protocol: StimulatorProtocol;
beforeEach(async () => {
  ({ here, protocol } = await openProtocol());
});
afterEach(() => here.dispose());

/**
 * It looks the setting up again at each call, so after a change of waveform or stage it reads the
 * one that is active now. A name that the waveform lacks gives undefined, which fails at the first
 * use.
 */
const parameter = (name: string) => protocol.activeStage.activeWaveformSettings!.get(name)!;
/**
 * This is what the outputs get, as opposed to the `displayValue` of the field. The default is
 * taken at call time, and a test can pass another protocol, such as one read back from its stored
 * form.
 */
const given = (name: string, { waveformCalculationFunction } = protocol) => waveformCalculationFunction.getValue(name);
function makeVariable(name: string, units: string, value: number, unitPrefix = UnitPrefix.kNoPrefix): ProtocolVariable {
  protocol.variables.uaCreateVariable({ name, units, unitPrefix });
  // The new variable is taken from the end of the list, so this relies on creation appending it.
  const variable = protocol.variables.all.at(-1)!;
  variable.setValue(value);
  return variable;
}
/**
 * The rest of the state is spread in, so that only the unit changes. A prefix that is left out is
 * reset to none: `setUnits(width, 's')` makes seconds of milliseconds.
 */
const setUnits = (variable: ProtocolVariable, units: string, unitPrefix = UnitPrefix.kNoPrefix) =>
  variable.uaSetState({ ...variable.state, units, unitPrefix });
/** 5 Hz, which the variable cannot drive while they are shown as a period. */
function freeze(): ProtocolVariable {
  const rate = makeVariable('Rate', 'Hz', 5);
  parameter('frequency').uaLinkVariable('Rate');
  // The link has to come first, while Hz still fits the field. The switch to a period then leaves
  // the variable without effect, and the outputs stay at 5.
  parameter('frequency').uaSetUsePeriod(true);
  return rate;
}
async function sample(): Promise<void> {
  const started = here.recording.setSampling(true);
  // The clock is moved before the start is awaited, since a start that waits for the clock would
  // otherwise hold up the test.
  await here.engine.clock.advance(0);
  await started;
}

// Each row has a description, the parameter, a set-up that returns the change to be undone, and
// what the outputs give before and after that change.
test.each<[string, string, () => () => unknown, unknown, unknown]>([
  [
    'a variable that counts again with its units',
    'frequency',
    () => {
      const rate = freeze();
      rate.setValue(20);
      // The change of unit converts the value: 20 Hz becomes 1000 / 20 = 50 ms, which fits the
      // period again and so gives 20 Hz.
      return () => setUnits(rate, 's', UnitPrefix.kMilli);
    },
    5,
    20,
  ],
  [
    'a variable that counts again with the units of the parameter',
    'frequency',
    () => {
      freeze().setValue(20);
      return () => parameter('frequency').uaSetUsePeriod(false);
    },
    5,
    20,
  ],
  [
    'another variable in place of one that does not count',
    'frequency',
    () => {
      freeze();
      makeVariable('Width', 's', 40, UnitPrefix.kMilli);
      // 40 ms is a period that fits, and 1 / 0.04 s gives 25 Hz.
      return () => parameter('frequency').uaLinkVariable('Width');
    },
    5,
    25,
  ],
  [
    'a variable that is in range again',
    'amplitude',
    () => {
      const force = makeVariable('Force', 'V', 0.2);
      parameter('amplitude').uaLinkVariable('Force');
      // 20 is out of range, so the outputs keep the last value that was right, 0.2.
      force.setValue(20);
      return () => force.uaSetValue(8);
    },
    0.2,
    8,
  ],
  [
    'the end of a variable whose units did not fit',
    'frequency',
    () => {
      const rate = freeze();
      // The given value is 5 on both sides of this change. What undo has to bring back here is the
      // field's display and error.
      return () => protocol.variables.uaDeleteVariable(rate);
    },
    5,
    5,
  ],
])('undo takes %s back from the outputs', async (_what, name, prepare, before, after) => {
  given(name);
  const change = prepare();
  // All three are compared after the undo, as a right output could hide a field that lost its
  // display or its error.
  const look = () => [given(name), parameter(name).displayValue, parameter(name).error?.message];
  const lookBefore = look();
  expect(lookBefore[0]).toBe(before);
  change();
  expect(given(name)).toBe(after);
  await here.history.undo();
  expect(look()).toEqual(lookBefore);
  await here.history.redo();
  expect(given(name)).toBe(after);
});

test('another kind of unit never gives the bare number', async () => {
  const rate = freeze();
  setUnits(rate, 's', UnitPrefix.kMilli);
  // 5 Hz turns into 200 ms in both the variable and the field. Taking the bare 5 as milliseconds
  // would give 200 Hz instead.
  expect([rate.value, parameter('frequency').displayValue, given('frequency')]).toEqual([200, 200, 5]);
  const width = makeVariable('Width', 's', 40, UnitPrefix.kMilli);
  parameter('pulseWidth').uaLinkVariable('Width');
  // The detour through no unit must not lose the scale: 40 ms ends as 0.04 s, not as 40 s. The
  // field still shows 40, in its own milliseconds.
  setUnits(width, '');
  setUnits(width, 's');
  expect([width.value, parameter('pulseWidth').displayValue, given('pulseWidth')]).toEqual([0.04, 40, 0.04]);
  // One undo for each of the two changes of unit.
  await here.history.undo();
  await here.history.undo();
  expect([width.value, width.unitString, given('pulseWidth')]).toEqual([40, 'ms', 0.04]);
});

test('a frozen value is given wherever it is shown', async () => {
  freeze();
  // Making a stage and going back to the first one selects that first stage anew, which shows
  // whether a held value outlives the selection.
  const reselect = async () => {
    await protocol.uaCreateStage();
    await protocol.uaSelectActiveStage(0);
  };
  await reselect();
  expect([parameter('frequency').displayValue, given('frequency')]).toEqual([200, 5]);
  // The stored form is written and read back, and the last protocol in it must still give 5
  // although its variable does not fit.
  const [opened] = StimulatorModel.read(here.recording, here.model.write()).protocols.slice(-1);
  expect(given('frequency', opened)).toBe(5);

  // Out of range it is not what the field shows, and the field may be right again.
  const force = makeVariable('Force', 'V', 0.2);
  parameter('amplitude').uaLinkVariable('Force');
  force.setValue(20);
  expect(given('amplitude')).toBe(0.2);
  // Unlike a value held because of units, one held because of the range is gone after the stage is
  // selected again, and the outputs give 0.
  await reselect();
  expect(given('amplitude')).toBe(0);
  protocol.variables.uaDeleteVariable(force);
  parameter('amplitude').uaSetValue(0.2);
  expect([parameter('amplitude').error, given('amplitude')]).toEqual([undefined, 0.2]);
});

// Long periods are very low frequencies: 400 000 ms is 0.0025 Hz, and rounding that to 0.003 would
// give about 333 333 ms. The way back through a division is inexact, hence `closeTo`.
test.each([15_000, 60_000, 400_000, 142.857])('a period of %d ms is given as it is shown', period => {
  const frequency = parameter('frequency');
  frequency.uaSetUsePeriod(true);
  frequency.uaSetValue(period);
  expect([frequency.displayValue, 1000 / Number(given('frequency'))]).toEqual([period, expect.closeTo(period)]);
  // A step of 50 belongs to the period, so it must be cleared when the field turns to Hz.
  frequency.uaSetAmountToIncrementBy(50);
  frequency.uaSetUsePeriod(false);
  expect([given('frequency'), frequency.amountToIncrementBy]).toEqual([frequency.displayValue, undefined]);
});

test('a variable of 0 cannot drive a period', () => {
  const every = makeVariable('Every', 's', 200, UnitPrefix.kMilli);
  parameter('frequency').uaSetUsePeriod(true);
  parameter('frequency').uaLinkVariable('Every');
  // A period of 0 has no finite frequency. The field shows the 0 with its error, while the outputs
  // keep the 5 Hz of the earlier 200 ms.
  every.uaSetValue(0);
  expect([parameter('frequency').displayValue, parameter('frequency').error?.message, given('frequency')]).toEqual([
    0,
    'Value must be greater than 0.5',
    5,
  ]);
  protocol.variables.uaDeleteVariable(every);
  expect([parameter('frequency').displayValue, given('frequency')]).toEqual([200, 5]);
});

test.each([
  ['the user', () => parameter('frequency').uaSetValue(3), 5],
  [
    'a variable',
    () => {
      makeVariable('Force', 'V', 8);
      parameter('amplitude').uaLinkVariable('Force');
    },
    8,
  ],
])(
  'a waveform that is chosen for a running stimulus begins no higher, though %s has set its height',
  async (_who, set, height) => {
    await protocol.activeStage.uaSetWaveformCalculation('Sine');
    set();
    await protocol.activeStage.uaSetWaveformCalculation('Pulse');
    // Sine was set up before this, so the stage now has a low Pulse to leave and a higher Sine to
    // go to.
    parameter('amplitude').uaSetValue(0.2);
    await sample();
    await protocol.activeStage.uaSetWaveformCalculation('Sine');
    expect([parameter('amplitude').displayValue, given('amplitude')]).toEqual([0.2, 0.2]);
    await here.history.undo();
    expect([protocol.activeStage.selectedWaveformId, given('amplitude')]).toEqual(['Pulse', 0.2]);
    // The limit holds only while the stimulus runs. Once it is stopped, the same choice brings the
    // full height of the last column.
    protocol.stopStimulus();
    await protocol.activeStage.uaSetWaveformCalculation('Sine');
    expect([parameter('amplitude').displayValue, given('amplitude')]).toEqual([height, height]);
  },
);
