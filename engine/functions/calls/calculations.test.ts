/*
 * Pins down what callers of the calculations can observe: which arguments are taken or refused and
 * with what words, how results are named, what unit, range and noise they announce, and how a
 * nested call is flattened into a list of nodes. A call such as `Scale(source, 2)` only builds a
 * symbol and checks its arguments; `compute`, `start` and `expressionOf` then turn that symbol
 * into samples, a look or plain data. The signals and the variable at the top are shared by the
 * tests, which build new symbols on them and leave them unchanged. The last test guards texts and
 * their order by snapshot.
 */
import { QelEnumDataType, UnitPrefix } from 'engine/protocol/enums';
import type { CalcSymbolSys } from 'engine/protocol/types';
import { describe, expect, it } from 'vitest';
import { kCyclePresets } from '../cycles/presets';
import { kRangeClasses } from '../ranges/range-classes';
import { calculations, compute, expectClose, expressionOf, RecordedSignal, start } from '../testing/recorded-signals';
import { CalcVariableSysImpl } from './calculation-variable';

const {
  Add,
  Arithmetic,
  BadResult,
  BandPass,
  Clip,
  CreateVariable,
  CyclicMeasurement,
  Derivative,
  Divide,
  EventRate,
  Integral,
  LowPass,
  MathFunction,
  MovingStatistic,
  Multiply,
  Ramp,
  Rectify,
  Scale,
  Segment,
  Shift,
  Sine,
  SmoothSeconds,
  Subtract,
  Train,
} = calculations;

/**
 * Its default name is 'ECG', from which the expected names further down are built.
 */
const source = new RecordedSignal([1, 2, 3], 10).handle;
/**
 * The default is a text on purpose of the check: the constructor turns '2.5' into the number 2.5,
 * so scaling 1, 2, 3 by it gives 2.5, 5, 7.5.
 */
const variable = new CalcVariableSysImpl({ name: 'gain', default: '2.5' });

describe('arguments', () => {
  // The inner `Scale` has its default factor of 1, so all four forms stand for the samples 1, 2, 3
  // and must double to the same result. The copy has lost its prototype, so a symbol cannot be
  // recognised by its class alone.
  it.each<[string, unknown]>([
    ['a signal', source],
    ['a symbol', Scale(source)],
    ['a copy of a symbol', { ...Scale(source) }],
    ['a record of symbols', { Waveform: Scale(source), ___node___: {} }],
  ])('take %s for a signal', (_what, argument) => {
    expect(compute(Scale(argument, 2))).toEqual([2, 4, 6]);
  });

  it('take numbers, variables and what a diagram keeps for its parameters', () => {
    expect(compute(Scale(source, variable))).toEqual([2.5, 5, 7.5]);
    expect(compute(Scale(source, { type: 'number', default: 3 }))).toEqual([3, 6, 9]);
    // The default inside a parameter record may itself be a variable, so unwrapping has to go on
    // to the variable's value.
    expect(compute(Scale(source, { type: 'number', default: variable }))).toEqual([2.5, 5, 7.5]);
    // A missing factor falls back to the input's default of 1.
    expect(compute(Scale(source, undefined))).toEqual([1, 2, 3]);
    // 'auto' sets no lower bound here, so only the 3 is cut, to 2.
    expect(compute(Clip(source, 'auto', 2))).toEqual([1, 2, 2]);
    // `BadResult` counts as 0, the default of B, where a number could stand; the signal passes
    // unchanged.
    expect(compute(Add(source, BadResult))).toEqual([1, 2, 3]);
  });

  // Without data there is still a name and a check of arguments. The display name passes through
  // `Shift` unaltered and reaches `EventRate`, which takes such a node although it refuses a plain
  // recorded signal in the table below.
  it('take the nodes of a diagram that has no data', () => {
    const node = { type: 'source', state: { displayName: 'Source 1' } };
    expect(EventRate(Shift(node, 1)).defaultOutputName).toBe('Source 1 event rate');
    expect(() => Scale(node, 'x')).toThrow("'Factor' must be a number.");
  });

  // Each call is wrapped in a function so that it throws inside its own test and not while the
  // table is built. An empty message means that the call must succeed: a minimum of 2 lies below
  // the variable's 2.5, a minimum of 3 does not. The name 'constructor' exists on ordinary
  // objects, so a lookup of functions must not find inherited members. The two expressions of
  // great length must end in the usual message, not in a stack overflow.
  it.each<[() => unknown, string]>([
    [() => Scale(), "'Source' needs a signal."],
    [() => Scale(5), "'Source' needs a signal."],
    [() => Scale({}), "'Source' has no value, because an earlier function failed."],
    [() => Scale(source, Number.NaN), "'Factor' must be a number."],
    [() => Scale(source, source), "'Factor' must be a number."],
    [() => Scale(source, 1, 2), 'Scale takes at most 2 values.'],
    [() => SmoothSeconds(source, -1), "'Length (s)' must be between 0 and 3600."],
    [() => Rectify(source, 'full wave'), "'Mode' must be one of: Full wave, Half wave."],
    [() => Clip(source, 2, variable), ''],
    [() => Clip(source, 3, variable), "'Minimum' must be less than 'Maximum'."],
    [() => BandPass(source, 30, 1), "'Low cutoff (Hz)' must be less than 'High cutoff (Hz)'."],
    [() => Add(1, 2), 'At least one input must be a signal.'],
    [() => EventRate(source), "'Events' needs a signal with events, such as a result of CyclicMeasurement."],
    [() => Arithmetic('A + * B', source), 'The expression has an error at character 5.'],
    [() => Arithmetic('constructor(A)', source), 'The expression has an error at character 1.'],
    [() => Arithmetic('('.repeat(1e5), source), 'The expression has an error at character'],
    [() => Arithmetic(Array(1e5).fill('A').join('+'), source), 'The expression has an error at character'],
    [() => Segment(source, 1), 'A stimulus waveform cannot use a recorded signal.'],
    [() => Sine(Ramp()), "'Frequency (Hz)' must be a number."],
    [() => Segment(1, -4), "'Duration (s)' must be between 0 and 1000000000."],
    [() => Train(1), "'Segment 1' needs a signal."],
    [() => Train(1, 1, 0, 0, 1, Segment(1, 1)), "'Loop start' must be between 0 and 0."],
  ])('are checked: %s', (call, message) => {
    // `toThrow` with a string looks for a part of the message, which is why some rows can leave
    // out the character's number.
    if (message) expect(call).toThrow(message);
    else expect(call).not.toThrow();
  });

  it('may be the result of a long chain, not of an endless one', () => {
    let chain: unknown = source;
    // Both operands are the same symbol, so each step doubles the values but adds only one
    // function. After 100 steps a walk that followed both operands separately would make 2 to the
    // power of 100 visits; shared parts must be handled once.
    const grow = (steps: number) => {
      for (let i = 0; i < steps; i++) chain = Add(chain, chain);
    };
    grow(100);
    // Scaling by a power of two loses no digits, so the original samples come back exactly.
    expect(compute(Multiply(chain, 2 ** -100))).toEqual([1, 2, 3]);
    const filling = new RecordedSignal([1, 2, 3], 10);
    // Repeats the check on a signal that is not finished, for which the sharing must hold as well.
    filling.isFinished = false;
    chain = filling.handle;
    grow(100);
    expect(compute(Multiply(chain, 2 ** -100))).toEqual([1, 2, 3]);
    // Here the chain grows from a number and a variable, without a signal: 1 / 2.5 = 0.4, doubled
    // 100 times. Beside that, adding 1, 2 or 3 is lost in rounding, so the quotient is exactly 1.
    chain = Divide(1, variable);
    grow(100);
    expect(compute(Divide(Add(source, chain), chain))).toEqual([1, 1, 1]);
    chain = source;
    // 499 nested additions still compute. Only the length is compared, as the values have grown by
    // 2 to the power of 499.
    grow(499);
    expect(compute(chain)).toHaveLength(3);
    // The limit is met while the chain is being built, before anything is computed: by the 501st
    // addition at the latest.
    expect(() => grow(2)).toThrow('too many functions');
  });
});

/**
 * Spreading the handle keeps the samples and changes only the name. The name of `sum` contains an
 * operator itself, so it needs brackets wherever it becomes part of a larger name.
 */
const flow = { ...source, defaultOutputName: 'Flow' };
const sum = { ...source, defaultOutputName: 'ECG + Flow' };

// Brackets appear only where the reading would change: a sum inside a product, or a sum or product
// on the right of − or ÷. Left operands of equal rank stay bare, as in 'ECG − Flow − (ECG +
// Flow)'. A filter leaves no trace in the name, and smoothing a filtered sum goes back to 'ECG'. A
// waveform without a source is called 'Signal'.
it.each<[unknown, string]>([
  [Add(source, 0.5), 'ECG + 0.5'],
  [Divide(SmoothSeconds(source), variable), 'ECG smoothed ÷ gain'],
  [SmoothSeconds(LowPass(Add(1, source))), 'ECG smoothed'],
  [MovingStatistic(source), 'ECG rms'],
  [CyclicMeasurement(source, 'Height'), 'ECG height'],
  [Segment(1, 1), 'Signal'],
  [Multiply(Add(source, flow), 2), '(ECG + Flow) × 2'],
  [Add(Multiply(source, 2), Add(flow, 1)), 'ECG × 2 + Flow + 1'],
  [Subtract(Subtract(source, flow), Add(source, flow)), 'ECG − Flow − (ECG + Flow)'],
  [Divide(Multiply(source, flow), Multiply(source, 2)), 'ECG × Flow ÷ (ECG × 2)'],
  [Divide(1, Multiply(Add(source, 1), Add(flow, 1))), '1 ÷ ((ECG + 1) × (Flow + 1))'],
  [Multiply(sum, Multiply(sum, 2)), '(ECG + Flow) × (ECG + Flow) × 2'],
  [SmoothSeconds(sum), '(ECG + Flow) smoothed'],
])('names results', (symbol, name) => {
  expect((symbol as CalcSymbolSys).defaultOutputName).toBe(name);
});

it('describes what a result looks like, from its sources alone', () => {
  const volts = new RecordedSignal([1], 10, { prefix: UnitPrefix.kMilli }).handle;
  const amperes = new RecordedSignal([1], 10, { unit: 'A' }).handle;
  const flow = new RecordedSignal([1], 10, { unit: 'L/min' }).handle;
  const period = CyclicMeasurement(volts, 'Period');
  const milli = UnitPrefix.kMilli;
  const none = UnitPrefix.kNoPrefix;
  // After the symbol come unit, prefix, minimum, maximum and noise. A constant factor leaves the
  // range at ±10 but scales the noise by its size: 0.001 × 2 = 0.002 for a factor of -2, and
  // 0.0001 after dividing by 10. Units that do not match in a sum leave none, while products and
  // quotients combine or cancel them.
  const looks: [unknown, string, UnitPrefix, number, number, noise: number][] = [
    [SmoothSeconds(volts), 'V', milli, -10, 10, 0.001],
    [SmoothSeconds(Scale(volts, -2)), 'V', milli, -10, 10, 0.002],
    [Add(volts, 1), 'V', milli, -10, 10, 0.001],
    [Add(volts, amperes), '', none, -1, 1, 0],
    [Multiply(volts, 5), 'V', milli, -10, 10, 0.005],
    [Divide(volts, 10), 'V', milli, -10, 10, 0.0001],
    [Multiply(volts, amperes), 'V·A', milli, -100, 100, 0],
    [Divide(Multiply(volts, amperes), amperes), 'V', milli, -10, 10, 0],
    [Multiply(volts, volts), 'V²', none, -100, 100, 0],
    [MathFunction(Multiply(volts, volts), 'Square root'), 'V', milli, -10, 10, 0],
    [Derivative(volts), 'V/s', milli, -1, 1, 0],
    [Integral(flow), 'L', none, -1, 1, 0],
    [Derivative(Integral(flow)), 'L/s', none, -1, 1, 0],
    [period, 's', none, 0, 2, 0.001],
    [Divide(1, period), 'Hz', none, -0.5, 0.5, 0],
    [MathFunction(volts, 'Exponential'), '', none, -1, 1, 0],
  ];
  for (const [symbol, unit, prefix, min, max, noise] of looks) {
    expect(start(symbol).look).toEqual({ unit, prefix, min, max, noise });
  }
  // The values must follow the unit: 60 L/min is 1 L per second, so samples one second apart add
  // up to 0, 1, 2 litres, not 60 at a time.
  expectClose(expect, compute(Integral(new RecordedSignal([60, 60, 60], 1, { unit: 'L/min' }).handle)), [0, 1, 2]);
});

it('describes shared parts once, as plain data', () => {
  const smoothed = SmoothSeconds(source, 0.1);
  // `smoothed` is used twice, directly and inside `Scale`, yet must appear as one node.
  const { nodes, result } = expressionOf(Add(smoothed, Scale(smoothed, CreateVariable('gain', 2))));
  // Operands stand before the functions that use them. Signals and variables are nodes without
  // `fn`, hence the filter.
  expect(nodes.filter(node => 'fn' in node).map(node => node.fn)).toEqual(['SmoothSeconds', 'Scale', 'Add']);
  expect(nodes[result]).toMatchObject({ fn: 'Add' });
  // The variable stays a node with its name instead of being folded into a number, so that it can
  // still be told apart later.
  expect(nodes).toContainEqual({ variable: 'gain', value: 2, written: 2 });
});

it('keeps the events of a signal that is shifted', () => {
  const cycles = CyclicMeasurement(source);
  // A shift moves events in time and keeps their type; scaling changes the values, and its result
  // is an ordinary signal.
  expect(Shift(cycles, 1).outputType).toBe(QelEnumDataType.kQelEnumDataTypeEventOrFloatEx);
  expect(Scale(cycles).outputType).toBe(QelEnumDataType.Float);
});

/** Projects hold all of these texts. Lines may be added, and inputs at the end of a line. */
it('keeps its names', () => {
  const functions = Object.values(calculations).map(({ name, inputs }) => {
    // An input with options prints their names, joined by commas, in place of its default;
    // 'undefined' marks an input without one.
    const texts = inputs.map(input => `${input.name} = ${input.options?.map(option => option.name) ?? input.default}`);
    return `${name}: ${texts.join('; ')}`;
  });
  // The order of functions, inputs and options is compared too. Updating snapshots automatically
  // would accept a renamed text without a word, so a difference here has to be read first.
  expect(functions).toMatchInlineSnapshot(`
    [
      "Add: A = 0; B = 0",
      "Subtract: A = 0; B = 0",
      "Multiply: A = 1; B = 1",
      "Divide: A = 1; B = 1",
      "Scale: Source = undefined; Factor = 1",
      "Rectify: Source = undefined; Mode = Full wave,Half wave",
      "Clip: Source = undefined; Minimum = auto; Maximum = auto",
      "MathFunction: Source = undefined; Operation = Square,Square root,Reciprocal,Natural logarithm,Logarithm base 10,Exponential",
      "SmoothSeconds: Source = undefined; Length (s) = 0.1",
      "Smoothing: Source = undefined; Method = Moving average,Triangular,Median,Savitzky-Golay; Window (samples) = 11",
      "LowPass: Source = undefined; Cutoff (Hz) = 30; Order = 2; Phase = Causal,Zero phase",
      "HighPass: Source = undefined; Cutoff (Hz) = 0.5; Order = 2; Phase = Causal,Zero phase",
      "BandPass: Source = undefined; Low cutoff (Hz) = 1; High cutoff (Hz) = 30; Order = 2; Phase = Causal,Zero phase",
      "Notch: Source = undefined; Frequency (Hz) = 50; Width (Hz) = 2; Phase = Causal,Zero phase",
      "Derivative: Source = undefined; Window (samples) = 3",
      "Integral: Source = undefined; Reset = Never,Every interval,At each rise through zero; Interval (s) = 1",
      "MovingStatistic: Source = undefined; Statistic = RMS,Standard deviation,Maximum,Minimum,Peak to peak; Window (s) = 0.1",
      "CyclicMeasurement: Source = undefined; Measurement = Rate,Frequency,Period,Maximum,Minimum,Mean,Height,Count; Preset = General - Peaks,General - Simple threshold,General - Peak after threshold,General - Height,Heart - ECG,Heart - ECG (small animal),Heart - Arterial pressure,Heart - Arterial pressure (small animal),Heart - Pulse,Breathing - Respiration; Detection value = auto",
      "EventRate: Events = undefined; Window (s) = 1",
      "Shift: Source = undefined; Time (s) = 0",
      "Arithmetic: Expression = A; A = 0; B = 0; C = 0; D = 0; E = 0; F = 0; G = 0; H = 0",
      "FToShort: Source = undefined",
      "CreateVariable: Name = ; Value = 0",
      "BadResult: ",
      "Segment: Input = 0; Duration (s) = -2; Name = ; Flags = 256",
      "Train: Repeats = 1; Scale = 1; Offset = 0; Minimum period (s) = 0; Loop start = 0; Segment 1 = undefined; Segment 2 = undefined; Segment 3 = undefined; Segment 4 = undefined; Segment 5 = undefined; Segment 6 = undefined; Segment 7 = undefined; Segment 8 = undefined; Segment 9 = undefined; Segment 10 = undefined; Segment 11 = undefined; Segment 12 = undefined",
      "Ramp: From = 0; To = 1; Duration (s) = 1",
      "Sine: Frequency (Hz) = 1; Phase (°) = 0",
      "Triangle: Frequency (Hz) = 1; Phase (°) = 0",
    ]
  `);
  // Name and number are pinned together, so a changed preset value fails like a changed name.
  expect(kCyclePresets.map(({ name, value }) => `${name} = ${value}`)).toMatchInlineSnapshot(`
    [
      "General - Peaks = 1.5",
      "General - Simple threshold = 0",
      "General - Peak after threshold = 0",
      "General - Height = 0",
      "Heart - ECG = 1.3",
      "Heart - ECG (small animal) = 1.3",
      "Heart - Arterial pressure = 1.5",
      "Heart - Arterial pressure (small animal) = 1.5",
      "Heart - Pulse = 1.4",
      "Breathing - Respiration = 1",
    ]
  `);
  expect(kRangeClasses.map(({ className }) => className).join()).toMatchInlineSnapshot(
    `"Mean,Median,Maximum,Minimum,Peak to Peak,Standard Deviation,RMS,Slope,Integral,Start Value,End Value,Change,Region Duration,Start Time,Time of Maximum,Time of Minimum,Cycle Rate,Cycle Frequency,Cycle Period,Cycle Maximum,Cycle Minimum,Cycle Mean,Cycle Height,Cycle Count,Cycle Period SD,Cycle Period RMSSD,Full Comment Text,Comment Count"`,
  );
});
