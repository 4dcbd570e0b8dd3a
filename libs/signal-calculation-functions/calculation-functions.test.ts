/*
 * Runs small calculations made from text against a catalogue with the engine's functions, and
 * checks what the operations are told of the calls. Twice is in the catalogue, while Outer is
 * applied directly, so calls that Outer makes have depth 1 and those inside Twice depth 2. The
 * catalogue is shared, so what one test adds to it, such as Bad, is there for the later ones.
 * Output names and the completion of arguments are checked at the end.
 */
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { describe, expect, it, vi } from 'vitest';
import { kFunctionApi } from '../signal-calculation-plugins/calculation-function-api';
import { VarnCalculationFunction } from './calculation-function';
import { makeCalculationFunctions } from './calculation-functions';
import { createCalculationFunctionsOperation } from './operation-proxy';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * The text ends with an instance of its class. Inputs go in as source text between the brackets;
 * members are statements that run last in the constructor, so they can set further fields such as
 * outputs.
 */
const text = (name: string, body: string, inputs = "{ name: 'Source', type: 'source' }", members = '') =>
  `class ${name} { constructor() { this.name = '${name}'; this.inputs = [${inputs}]; ${members} }
    apply(params, Calculations) { const x = params[0]; ${body} } }\nnew ${name};`;
const kTwice = text(
  'Twice',
  'const a = Calculations.Scale(x, 2); const b = Calculations.Rectify(a); return { Out: b, Raw: x };',
);
const functions = makeCalculationFunctions();
functions.add(VarnCalculationFunction.fromString(kTwice, true));
/**
 * Not added to the catalogue, so its own run is not a call and no operation hears of it.
 */
const outer = VarnCalculationFunction.fromString(
  text(
    'Outer',
    "const t = Calculations.Twice(x); const r = t['Raw']; const s = Calculations.Scale(r, 3); return { Out: s };",
  ),
  false,
);
/** As a diagram gives it. */
const source = { type: 'source', state: { displayName: 'ECG' } };
const standIn = () => ({ ___node___: { node: source, index: 0, ownIndex: 0 } });

describe('a calculation that runs', () => {
  it('becomes nodes, those inside functions apart, and passed-on sources stay sources', () => {
    const calls: string[] = [];
    const operation = createCalculationFunctionsOperation(
      {
        type: 'build',
        callback: ({ name }, _args, _result, depth, error) => {
          calls.push(`${depth} ${name}${error ? `: ${error}` : ''}`);
          return { type: 'function', name };
        },
      },
      functions,
    );
    const { Out } = outer.apply([standIn()], operation) as { Out: { defaultOutputName: string } };
    // Raw is the second output of Twice, yet Scale gets the ECG source for it through
    // ___source___, hence the name 'ECG scaled'. Inner calls end first, so Twice comes after the
    // two calls it makes.
    expect([calls, Out.defaultOutputName]).toEqual([['2 Scale', '2 Rectify', '1 Twice', '1 Scale'], 'ECG scaled']);
  });

  it('tells which saved calculations it uses, and how many calls it makes', () => {
    const used: string[] = [];
    let count = 0;
    const detect = {
      type: 'detect used custom calculations',
      callback: ({ name }: { name: string }) => used.push(name),
    };
    // Counts Twice, the Scale and Rectify inside it, and the last Scale, which makes 4.
    const gather = { type: 'gather apply() metadata', callback: () => count++ };
    for (const operation of [detect, gather]) {
      outer.apply([standIn()], createCalculationFunctionsOperation(operation as never, functions));
    }
    expect([used, count]).toEqual([['Twice'], 4]);
  });

  it('goes on after a failure, which is laid to the outermost function', () => {
    const failures: string[] = [];
    functions.add(VarnCalculationFunction.fromString(text('Bad', 'return { Out: Calculations.Scale(5, x) };'), false));
    const run = VarnCalculationFunction.fromString(text('Run', 'return { Out: Calculations.Bad(x) };'), false);
    const operation = createCalculationFunctionsOperation(
      { type: 'none', callback: ({ error, func }) => failures.push(`${func.name}: ${error}`) },
      functions,
    );
    run.apply([standIn()], operation);
    // Scale fails inside Bad, so Bad is named. Bad itself then ends normally with an empty output,
    // which leaves a single failure.
    expect(failures).toEqual(["Bad: 'Source' needs a signal."]);
  });

  it('says once which function is missing', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const gone = VarnCalculationFunction.fromString(text('G', 'return { Out: Calculations.Gone(x) };'), false);
    for (let times = 0; times < 2; times++) {
      gone.apply([standIn()], createCalculationFunctionsOperation({ type: 'none' }, functions));
    }
    expect(getNotificationsStore().notifications.map(({ options }) => `${options.title}: ${options.details}`)).toEqual([
      "Required saved calculation missing: A calculation function of name: 'Gone' is in use but could not be found.",
    ]);
  });
});

// remove() takes Scale out of the map of callables that all catalogues share. The last line makes
// a catalogue to register the engine's functions there again, for whatever runs afterwards.
it('a plug-in may take the name of a function, and the last one counts', () => {
  const own = makeCalculationFunctions();
  expect(own.isZorbelFunction({ name: 'Scale' })).toBe(true);
  own.add(VarnCalculationFunction.fromString(text('Scale', 'return { Out: x };'), false));
  expect([own.isZorbelFunction({ name: 'Scale' }), own.call('Scale', [1])]).toEqual([false, { Out: 1 }]);
  own.remove('Scale');
  expect(() => own.byName('Scale')).toThrow("byName() error: there is no function named: 'Scale'");
  expect(JSON.stringify({ own })).toBe('{}');
  makeCalculationFunctions();
});

// A declaration wins over the record that apply() returns, and the function's own name serves when
// both give nothing.
it.each([
  ['its declaration', "this.outputs = [{ name: 'Declared' }];", 'return { a: x };', ['Declared']],
  ['what it answers', '', 'return { a: x, b: Calculations.Scale(x) };', ['a', 'b']],
  ['its name', '', 'return {};', ['F']],
])('the outputs of a function are known by %s', (_what, members, body, expected) => {
  const made = VarnCalculationFunction.fromString(
    text('F', body, "{ name: 'Source', type: 'source' }", members),
    false,
  );
  expect(made.outputs.map(({ name }) => name)).toEqual(expected);
});

// ownIndex becomes the place among the arguments, here 1 for the second, and is set on a copy. An
// undefined that was passed before another argument stays, while a missing argument without a
// default throws.
it('arguments are completed at the end, and know their places', () => {
  const inputs = [{ name: 'a' }, { name: 'b' }, { name: 'c', default: 5 }, { name: 'd', default: 'auto' }];
  const given = standIn();
  const filled = kFunctionApi.populateParamsWithDefaults([undefined, given], inputs);
  expect(filled).toEqual([undefined, { ___node___: { node: source, index: 0, ownIndex: 1 } }, 5, 'auto']);
  expect(given).toEqual(standIn());
  expect(() => kFunctionApi.populateParamsWithDefaults([], inputs)).toThrow('parameter: a but it was undefined');
  expect(() => kFunctionApi.populateParamsWithDefaults([1, 2], [])).toThrow('exceeds the number');
});
