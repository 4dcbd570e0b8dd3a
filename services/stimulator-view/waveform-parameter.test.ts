/*
 * Drives waveform parameters through a real protocol in a test stimulator and checks what is
 * stored, shown, played and written in the history. Every test gets a fresh stimulator with one
 * new protocol, held in two shared variables, and disposes of it afterwards. Calls that begin with
 * `ua` leave an undoable action, while plain setters do not, so the number of undos in a test
 * depends on which was used. The last two tests check the pure rounding and default functions and
 * need no protocol.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getOutputDefaultForInput, roundAndApplyPrefix } from './parameter-values';
import type { StimulatorProtocol } from './stimulator-protocol';
import { openStimulator, type TestStimulator } from './testing/protocols';
import type { WaveformParameter } from './waveform-parameter';

// Vitest moves this above the imports, so the modules under test already load with the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let here: TestStimulator;
let protocol: StimulatorProtocol;
// The protocol has to be created before it can be picked up as the most recent one.
beforeEach(async () => {
  here = await openStimulator();
  await here.model.uaCreateNewProtocol();
  protocol = here.model.mostRecentProtocol!;
});
afterEach(() => here.dispose());

/**
 * Looks the parameter up in the active stage at each call. A misspelt name gives undefined despite
 * the `!`, and the test fails at first use.
 */
const parameter = (name: string): WaveformParameter => protocol.activeStage.activeWaveformSettings!.get(name)!;
/**
 * Names of the parameters that still follow their defaults; an empty text means that all have
 * stored values.
 */
const unset = () => protocol.activeStage.parametersToStore.map(({ name }) => name).join();
/**
 * The order counts, because it is compared with the joined names as one text.
 */
const kAll = 'amplitude,pulseWidth,frequency,delay,commonRepeats';

test('the first value that is set makes all others the user’s, until it is undone', async () => {
  const width = parameter('pulseWidth');
  expect([unset(), parameter('amplitude').displayValue]).toEqual([kAll, 1]);
  // Three quick changes merge into one action. The last is 3 ms, stored without prefix as 0.003.
  for (const value of [1.2345, 2, 3]) width.uaSetValue(value);
  expect([unset(), width.userValue, width.displayValue]).toEqual(['', 0.003, 3]);
  // Hardware that comes now changes nothing.
  await protocol.uaTieOutput(here.outputs[0]!);
  // The amplitude was fixed at 1 together with the first width, so the output's own default no
  // longer reaches it.
  expect(parameter('amplitude').displayValue).toBe(1);
  // The first undo takes back the tied output, the second all three widths at once.
  await here.history.undo();
  await here.history.undo();
  expect([unset(), width.displayValue]).toEqual([kAll, 1]);
  await protocol.uaTieOutput(here.outputs[0]!);
  // Now that the amplitude is unset again, the same output does change it, from 1 to 5, both in
  // the field and in what is played.
  expect([parameter('amplitude').displayValue, protocol.waveformCalculationFunction.getValue('amplitude')]).toEqual([
    5, 5,
  ]);
  // Neither is a value, so all parameters stay unset. The entry in the history shows the displayed
  // 1 as the new value.
  width.uaSetValue(Number.NaN);
  width.uaSetValue(Number.POSITIVE_INFINITY);
  expect([unset(), here.history.actions.at(-1)!.longDescription]).toEqual([
    kAll,
    "'Protocol', 'Pulse', 'Pulse width', changed from default to 1",
  ]);
});

test('values out of range are kept and said to be wrong, and are not played', () => {
  const frequency = parameter('frequency');
  const played = () => protocol.waveformCalculationFunction.getValue('frequency');
  frequency.setValue(50);
  expect(played()).toBe(50);
  frequency.setValue(20_000);
  // The field keeps the 20,000 with its error, while the waveform goes on with 50, the last value
  // in range.
  expect([frequency.error?.message, played(), protocol.stagesContainingErrors]).toEqual([
    'Value must be less than 10000',
    50,
    ['Stage'],
  ]);
  frequency.uaSetUsePeriod(true);
  // The limits are turned round with the mode: 10,000 Hz is a period of 0.1 ms, which becomes the
  // minimum.
  expect([frequency.description, frequency.displayRange, frequency.displayPrefixedUnit]).toEqual([
    'Period',
    { rangeMin: 0.1, rangeMax: 1_000_000 },
    'ms',
  ]);
  // The refused 20,000 Hz is still the user's value and is now a period of 0.05 ms, so the error
  // names the other limit.
  expect(frequency.error?.message).toBe('Value must be greater than 0.1');
  // A period of 0 has no finite frequency, and the parameter has to recover from it. The 20 ms
  // that follow are stored and played as 50 Hz.
  frequency.setValue(0);
  frequency.uaSetValue(20);
  expect([frequency.userValue, played(), frequency.displayValue, frequency.error]).toEqual([50, 50, 20, undefined]);
});

test('a parameter follows its variable, exactly, while the units fit', async () => {
  const { variables } = protocol;
  const { history } = here;
  // The spaces around the name are there to be trimmed; the link below uses 'Width'.
  variables.uaCreateVariable({ name: ' Width ', units: 's', unitPrefix: UnitPrefix.kMicro });
  const [variable] = variables.all;
  variable!.uaSetValue(1200.12345);
  const width = parameter('pulseWidth');
  width.uaLinkVariable('Width');
  // 1200.12345 µs is rounded to 1200.123 in the variable and shown as 1.2 ms in the parameter.
  // Linking has also fixed all other parameters.
  expect([variable!.value, width.displayValue, width.linkedVariableName, unset()]).toEqual([
    1200.123,
    1.2,
    'Width',
    '',
  ]);
  expect(history.actions.at(-1)!.longDescription).toBe("'Protocol', 'Pulse', 'Pulse width' linked to variable 'Width'");
  variable!.uaSetState({ ...variable!.state, units: 'V' });
  // A plain setter, so it adds no action, and the one undo below takes back the change of unit.
  // The 7 V must not reach a width in seconds.
  variable!.setValue(7);
  expect([width.error?.message, width.displayValue]).toEqual([
    'The parameter units no longer match the units of the linked protocol variable "Width"',
    1.2,
  ]);
  await history.undo();
  variables.uaDeleteVariable(variable!);
  expect([width.linkedVariable, variables.all]).toEqual([undefined, []]);
  // Brings back the deleted variable and the link to it; the next undo removes the link itself and
  // with it the stored values.
  await history.undo();
  expect(width.linkedVariable).toBe(variables.all[0]);
  await history.undo();
  expect([width.linkedVariable, unset()]).toEqual([undefined, kAll]);
  width.incrementCurrentValue(true);
  expect(width.displayValue).toBe(2);
  // The first step used the default increment, from 1 to 2. Now 0.1 ms is stored as 0.0001, and
  // one step down gives 1.9.
  width.uaSetAmountToIncrementBy(0.1);
  width.incrementCurrentValue(false);
  expect([width._incrementAmount, width.displayValue]).toEqual([0.0001, 1.9]);
});

test('a variable that has changed while its unit did not fit counts again when it does', () => {
  const { variables } = protocol;
  const frequency = parameter('frequency');
  const played = () => protocol.waveformCalculationFunction.getValue('frequency');
  variables.uaCreateVariable({ name: 'Rate', units: 'Hz', unitPrefix: UnitPrefix.kNoPrefix });
  const [rate] = variables.all;
  rate!.setValue(50);
  frequency.uaLinkVariable('Rate');
  expect(played()).toBe(50);
  frequency.uaSetUsePeriod(true);
  rate!.setValue(20);
  // The displayed 20 is not the variable's: it is the period in ms of the 50 Hz that are still
  // played. The variable's 20 Hz count only after the mode is switched back.
  expect([frequency.displayValue, frequency.error !== undefined, played()]).toEqual([20, true, 50]);
  frequency.uaSetUsePeriod(false);
  expect([frequency.displayValue, frequency.error, played()]).toEqual([20, undefined, 20]);
  rate!.setValue(20_000);
  expect([frequency.error?.message, played()]).toEqual(['Value must be less than 10000', 20]);
});

test('a variable in another unit never drives more than before', async () => {
  const { variables } = protocol;
  variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
  const [height] = variables.all;
  height!.uaSetState({ ...height!.state, increment: 0.1 });
  height!.uaSetValue(0.7);
  height!.incrementCurrentValue(true);
  // In binary floating point 0.7 + 0.1 is 0.7999999999999999, so this fails if the sum is not
  // rounded.
  expect(here.history.actions.at(-1)!.longDescription).toMatch(/to 0\.8$/);
  height!.uaSetValue(50);
  parameter('amplitude').uaLinkVariable('Height');
  const look = () => [height!.value, parameter('amplitude').displayValue];
  height!.uaSetState({ ...height!.state, unitPrefix: UnitPrefix.kNoPrefix });
  // 50 mV turn into 0.05 V. Keeping the number 50 would have made the output a thousand times
  // stronger.
  expect(look()).toEqual([0.05, 0.05]);
  height!.uaSetState({ ...height!.state, units: 'A' });
  // Volts cannot be converted to amperes, so the variable falls to 0, and the parameter holds its
  // last fitting value.
  expect(look()).toEqual([0, 0.05]);
  await here.history.undo();
  await here.history.undo();
  expect(look()).toEqual([50, 0.05]);
});

// The value goes to a multiple of the resolution before the prefix applies: 0.00012 at steps of
// 0.00005 is 2.4 steps, so 2 steps or 0.0001, shown as 0.1 with milli. toBe allows no floating
// point remainder.
test.each([
  [0.0012345, 0.0001, UnitPrefix.kNoPrefix, 0.0012],
  [0.0012345, 0.0001, UnitPrefix.kMilli, 1.2],
  [0.3, 0.25, UnitPrefix.kNoPrefix, 0.25],
  [0.00012, 0.00005, UnitPrefix.kMilli, 0.1],
])('%d at steps of %d with prefix %d is shown as %d', (value, resolution, prefix, shown) => {
  expect(roundAndApplyPrefix(value, resolution, prefix)).toBe(shown);
});

test('values that nobody has set suit the hardware', () => {
  const activeOutputRange = { min: -10, max: 10, units: 'V', suggestedPrefix: 0, resolution: 0.001 };
  // Just the members that the defaults depend on; `as never` lets the incomplete capabilities past
  // the type check.
  const outputs = (hardwareType: 'legacyIso' | 'KV_DAC') => ({
    activeOutputRange,
    collectiveOutputCapabilities: { hardwareType, maximumPulseWidth: { min: 0, max: 0.0023, units: 's' } } as never,
  });
  const input = (property: string, value = 2) => ({ name: 'a', default: value, properties: [property] });
  const amplitude = input('stimulatorAmplitude');
  // The input's own default is 2, yet the hardware type decides between 1 and 5. A default of 0 is
  // left alone, as is any input while the capabilities are unknown: both answer undefined. The
  // pulse width of 0.001 stays below the maximum of 0.0023.
  expect([
    getOutputDefaultForInput(amplitude, outputs('legacyIso')),
    getOutputDefaultForInput(amplitude, outputs('KV_DAC')),
    getOutputDefaultForInput(input('stimulatorAmplitude', 0), outputs('KV_DAC')),
    getOutputDefaultForInput(input('stimulatorPulseWidth'), outputs('legacyIso')),
    getOutputDefaultForInput(amplitude, { activeOutputRange, collectiveOutputCapabilities: undefined }),
  ]).toEqual([1, 5, undefined, 0.001, undefined]);
});
