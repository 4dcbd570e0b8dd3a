/*
 * Drives calculation definitions through their public edits and checks what comes out: the graph,
 * the class text written from it, and the change events that listeners get. One function library
 * is built for the whole file and shared by its tests, while a fresh definition is made before
 * each, so edits to a graph do not carry over. `shape` turns a graph into one line of text, in
 * which "Scale 0:Source" means that input 0 of Scale is fed by Source.
 */
import { SignalId } from 'libs/chart-dataset/signal-id';
import { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import { makeCalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { FunctionNode, GraphNode } from './calculation-graph-types';
import { calculationGraphToJS } from './save-calculation-graph';

// Vitest hoists this call above the imports, so the modules loaded there already get the silent
// log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const functions = makeCalculationFunctions();
const named = (name: string) => functions.byName(name);
let definition: CalculationDefinition;
beforeEach(() => {
  definition = new CalculationDefinition({ functions, functionName: 'My Calc' });
});

/** Nodes, each with what feeds it. */
const shape = ({ graph } = definition) =>
  graph.nodes
    .map(({ state, inputs }) =>
      [state.displayName, ...inputs.map(({ node, ownIndex }) => `${ownIndex}:${node.state.displayName}`)].join(' '),
    )
    .join(', ');

// The text is compared character for character, blank lines included. The 2 passed to `addSimple`
// comes back as `const Factor = 2`, and the name "My Calc" becomes My_Calc, since a class name
// cannot hold a space.
it('is written as a text that anybody can read', () => {
  definition.addSimple(named('Scale'), [], [2]);
  // Relies on the order source, function, output in `nodes`.
  const [source, scale, output] = definition.graph.nodes as [GraphNode, GraphNode, GraphNode];
  // The three positions differ, so a mix-up would show: those of source and output land in
  // `graphPos`, that of the function in `___metadata___`.
  source.layout.setPosition(40, 60);
  scale.layout.setPosition(240, 50);
  output.layout.setPosition(440, 60);
  definition.save();
  expect(definition.functionJs).toBe(`class My_Calc {
   constructor() {
      this.name = 'My_Calc';

      this.type = 'Channel Calculation Function';

      this.inputs = [
         { name: 'Source', type: 'source', graphPos: { x: 40, y: 60 } },
      ];
      this.outputs = [
         { name: 'Output', graphPos: { x: 440, y: 60 } },
      ];

   }

   apply(params, Calculations) {
      const _Source = params[0];
      const Source = _Source;
      const Factor = 2;
      const Scale = Calculations.Scale(Source, Factor);
      Scale.___metadata___ = {
         x: 240, y: 50
      }


      return {
         Output: Scale['Result']
      };
   }
}
new My_Calc;`);
});

describe('edits', () => {
  it('survive their text, with everything that was set', () => {
    definition.addSimple(named('Clip'));
    const limit = definition.addParameter('Limit', { x: 1, y: 2 });
    definition.connect(limit, 0, definition.graph.functionNodes[0] as GraphNode, 1);
    // Holds a single quote, a backslash, backticks and a line break, which would end or alter a
    // string literal if they were written unescaped.
    const name = "it's \\ `a`\nname";
    // Renames the parameter, so the calls below must address it by the new name.
    definition.setInputName(definition.graph.parameterNodes[0]?.state.displayName ?? '', name);
    definition.setInputInfo(name, { description: 'd', numberType: 'integer', default: 3, range: { rangeMin: 0 } });
    // Comes back as "My signal": the double quotes and the outer spaces are dropped.
    definition.setRequestedSignalName('Output', ' "My" signal ');
    definition.graph.outputNodes[0]?.state.toggleOutputSignalVisible(0);

    const copy = definition.clone();
    expect(shape(copy)).toBe(shape());
    expect(copy.getInputInfo(name)).toEqual({
      description: 'd',
      numberType: 'integer',
      default: 3,
      range: { rangeMin: 0, rangeMax: undefined },
    });
    // A single toggle has hidden the signal, and the copy must still have it hidden.
    expect([copy.getRequestedSignalNames(), copy.graph.outputNodes[0]?.state.isOutputSignalVisible(0)]).toEqual([
      new Map([['Output', 'My signal']]),
      false,
    ]);
    // The default set above is also the value that the parameter passes on.
    expect(copy.inputParameters).toEqual([3]);
  });

  // Each row holds a title, an edit and the shape expected after it, starting from Source, Scale,
  // Output in a chain. The edits are functions, so `numberFirst`, a constant declared further
  // down, is not read until the test runs.
  it.each<[string, (edit: CalculationDefinition) => unknown, string]>([
    [
      'append a function',
      edit => edit.insertFunction(named('Rectify')),
      'Source, Scale 0:Source, Rectify 0:Scale, Output 0:Rectify',
    ],
    [
      'insert one in between',
      edit => edit.insertFunction(named('Rectify'), edit.graph.sourceNodes[0], 0, edit.graph.functionNodes[0], 0),
      'Source, Rectify 0:Source, Scale 0:Rectify, Output 0:Scale',
    ],
    [
      'replace a function by one that has signals in other places',
      edit => edit.replaceFunction(edit.graph.functionNodes[0] as GraphNode, numberFirst),
      'Source, NumberFirst 1:Source, Output 0:NumberFirst',
    ],
    [
      'remove a function and keep the way',
      edit => edit.remove(edit.graph.functionNodes[0] as GraphNode),
      'Source, Output 0:Source',
    ],
    [
      'remove it with its connections',
      edit => edit.remove(edit.graph.functionNodes[0] as GraphNode, false),
      'Source, Output',
    ],
  ])('%s', (_what, change, expected) => {
    definition.addSimple(named('Scale'));
    const changes: string[] = [];
    // Registered after `addSimple`, so that only the edit under test is recorded. Each edit must
    // announce itself exactly once, even an insertion that changes two connections.
    definition.register(({ type }) => void changes.push(type));
    change(definition);
    expect([shape(), changes]).toEqual([expected, ['graph changed']]);
  });

  // Signals are matched to sources by position. All three sources are added under the same name,
  // and numbers keep them apart.
  it('keep the sources parallel to their signals', () => {
    const ids = ['a', 'b', 'c'].map(id => new SignalId(id));
    for (const id of ids) definition.addSource('', id);
    expect(definition.graph.sourceNodes.map(({ state }) => state.displayName)).toEqual([
      'Source',
      'Source1',
      'Source2',
    ]);
    definition.remove(definition.graph.sourceNodes[1] as GraphNode);
    // With the middle one gone, the signals close up to a and c, but the names are not renumbered:
    // Source2 now stands at index 1 and must still lead to c.
    expect([definition.inputSources, definition.getSourceSignal('Source2')]).toEqual([[ids[0], ids[2]], ids[2]]);
  });

  it('take a value for an input that had none, and leave it to the engine again', () => {
    definition.addSimple(named('CyclicMeasurement'));
    const state = () => (definition.graph.functionNodes[0] as FunctionNode).state;
    // Reads the value from the written text, where the input "Detection value" has an underscore
    // for its space.
    const written = () => /const Detection_value = (.*);/.exec(definition.functionJs ?? '')?.[1];
    expect(written()).toBe('undefined');
    state().onParameterValueChanged('Detection value', '12abc');
    // The leading number of "12abc" is kept and the rest dropped.
    expect([written(), state().getParameterValue('Detection value')]).toEqual(['12', 12]);
    // Has no leading number, so the 12 from before stays.
    state().onParameterValueChanged('Detection value', 'abc');
    state().onParameterValueChanged('Measurement', "it's");
    expect([written(), state().error]).toEqual(['12', expect.stringContaining("'Measurement'")]);
    state().onParameterValueChanged('Detection value', '');
    // Clearing differs from typing something unusable: the input is written as undefined again, as
    // at the start.
    expect(written()).toBe('undefined');
  });
});

/**
 * Takes its signal second, whereas Scale takes it first, so replacing Scale must move the
 * connection from input 0 to input 1.
 */
const numberFirst: CalculationFunction = {
  name: 'NumberFirst',
  inputs: [
    { name: 'Number', attributes: 1, default: 1 },
    { name: 'Signal', attributes: 4 },
  ],
  outputs: [{ name: 'Result' }],
};
// Runs while the file loads, before the first test body, so the function is in the library by the
// time an edit needs it.
functions.add({ ...numberFirst, apply: params => ({ Result: params[1] }) });

// As identifiers, "a b" and "a_b" would both be a_b, and `params` is already the argument of the
// written `apply`. Each output must still be fed by its own source.
it('names that clash or that the language needs stay apart', () => {
  definition.batch(() => {
    const sources = ['a b', 'a_b', 'params'].map(name => definition.addSource(name));
    sources.forEach((source, i) => {
      definition.connect(source, 0, definition.addOutput(`Out${i}`), 0);
    });
  });
  expect(shape()).toBe('a b, a_b, params, Out0 0:a b, Out1 0:a_b, Out2 0:params');
});

it('a text whose function is missing is neither changed nor lost', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  definition.addSimple(named('Scale'));
  // Points the text at a function that the library does not have.
  const text = definition.functionJs?.replace('Calculations.Scale', 'Calculations.Gone');
  const stored = new CalculationDefinition({ functions });
  stored.setFunctionJs(text);
  stored.graph.nodes[0]?.layout.setPosition(5, 5);
  // Even with a node moved, saving must report no change and leave the stored text as it was.
  expect([stored.save(), stored.functionJs]).toEqual(['no change', text]);
  expect(() => stored.addOutput()).toThrow('This calculation cannot be changed');
  // Text that does not parse gives an incomplete graph and an error in the result of `evaluate`,
  // not an exception.
  stored.setFunctionJs('class {');
  expect([stored.graph.isIncomplete, stored.evaluate().error]).toEqual([
    true,
    'evaluate() failed. Invalid function definition javascript',
  ]);
});

it('a function without outputs cannot be written', () => {
  definition.addSimple(named('Scale'));
  const [node] = definition.graph.functionNodes as [FunctionNode];
  // Gives this node a copy of the function, because emptying the outputs in place would change the
  // library that the tests share.
  Object.assign(node.state, { func: { ...node.state.func, outputs: [] } });
  expect(() => calculationGraphToJS('A', definition.graph)).toThrow(
    'Expected this.outputs to contain at least one item',
  );
});
