/*
 * Checks how waveforms are named, when a label lights up during a drag, and how a waveform's graph
 * behaves when it is edited. The naming cases build small functions by hand, while the other tests
 * use waveforms made by name and change their real graph.
 */
import { type ConnectionEnd, DiagramConnection, InputNotch } from 'libs/diagram/diagram-connection';
import type { DiagramNode } from 'libs/diagram/diagram-node';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { beforeAll, expect, test } from 'vitest';
import { makeWaveformCalculation } from '../../stimulator-calculation';
import { loadShippedWaveformsHere } from '../../testing/load-waveforms';
import { getCalcName } from './calc-name';
import { getHighlightState } from './highlight-state';

// Has to finish before the tests, two of which build 'Pulse' and 'Constant' by name.
beforeAll(loadShippedWaveformsHere);

type Functions = Record<string, (...args: unknown[]) => unknown>;

// In the second case a Divide node feeds one of the number inputs. It must not count as a part, so
// the result is 'Segment' and not 'Composite'. Without any train the function keeps its own name.
test.each<[string, (play: Functions) => unknown, string | undefined]>([
  ['several parts', play => play.Train!(2, 1, 0, 0, 0, play.Segment!(1, 1, ''), play.Segment!(0, 1, '')), 'Composite'],
  ['one part', play => play.Train!(2, 1, 0, play.Divide!(1, 2), 0, play.Segment!(1, 1, '')), 'Segment'],
  ['no part', play => play.Train!(1, 1, 0, 0, 0), undefined],
  ['no train', play => play.Segment!(1, 1, ''), 'Own'],
])('a waveform of %s is called by it', (_case, play, name) => {
  const inputs = [{ name: 'a', type: 'number', default: 1 }];
  // Stands in for a script: it ignores the parameters and builds its nodes by calling the
  // functions it is handed.
  const apply = (_params: readonly unknown[], functions: object) => ({ Waveform: play(functions as Functions) });
  expect(getCalcName({ name: 'Own', inputs, outputs: [{ name: 'Waveform' }], apply } as never)).toBe(name);
});

// Such a function returns its name at once, before any waveform definition is built.
test('a function of the engine has its own name', () => {
  expect(getCalcName(getCalculationFunctionsCollection().byName('Train'))).toBe('Train');
});

test('only the label at the end of the dragged line shows whether it fits', () => {
  const { graph } = makeWaveformCalculation('Pulse')!.calcDefinition;
  const [segment, train] = ['Segment', 'Train'].map(name => graph.find(name) as DiagramNode);
  // An input of Train other than 0, so that index 0 can serve as the label not aimed at.
  const kPart = 9;
  const drag = {
    dropzoneNotch: new InputNotch(train!, kPart),
    candidateConnection: new DiagramConnection(segment!, 0, train!, kPart),
  };
  const state = (node: DiagramNode, index: number, kind: 'input' | 'output', fits = true) =>
    getHighlightState(drag, node, index, kind, {
      // Accepts only if the first end is on Segment, so the test also checks which end of the line
      // is passed first.
      connectionTypesMatch: (end: ConnectionEnd) => fits && end.node === segment,
    });
  // In order: a line that fits, one that does not, the output side, another index, another node,
  // and no drag at all.
  expect([
    state(train!, kPart, 'input'),
    state(train!, kPart, 'input', false),
    state(train!, kPart, 'output'),
    state(train!, 0, 'input'),
    state(segment!, kPart, 'input'),
    getHighlightState(undefined, train!, kPart, 'input', { connectionTypesMatch: () => true }),
  ]).toEqual(['highlight', 'error', undefined, undefined, undefined, undefined]);
});

test('the functions of a waveform can be set, connected and deleted, and its inputs stay', () => {
  const model = makeWaveformCalculation('Constant')!;
  const { calcDefinition: definition } = model;
  definition.refreshFromJs();
  // Looks through all nodes, inputs and outputs included, and searches anew on each call because
  // edits change the graph and the display names.
  const find = (name: string) => definition.graph.nodes.find(({ state }) => state.displayName === name)!;
  const value = (name: string, input: string) => {
    const { state } = definition.graph.functionNodes.find(node => node.state.displayName === name)!;
    return state.getInputValue(state.func.inputs.find(one => one.name === input)!);
  };
  expect(definition.graph.functionNodes.map(({ state }) => state.error)).toEqual([undefined, undefined, undefined]);
  const { state } = definition.graph.functionNodes.find(node => node.state.displayName === 'Segment1')!;
  // The value goes in as text and comes back as the number 0.
  state.onParameterValueChanged('Flags', '0', 3);
  expect(value('Segment1', 'Flags')).toBe(0);

  definition.connect(find('amplitude'), 0, find('Segment1'), 0);
  definition.remove(find('amplitude'));
  definition.remove(find('Segment'));
  // The removed 'amplitude' is still listed, as inputs stay. Of the two segments one is left, and
  // it now shows as 'Segment' instead of 'Segment1'.
  expect(definition.graph.nodes.map(node => node.state.displayName)).toEqual([
    'amplitude',
    'duration',
    'delay',
    'Segment',
    'Train',
    'Waveform',
  ]);
  model.setInputDefaultValue('amplitude', 2);
  // Does not throw for the incomplete graph; the failure is read from getLastError.
  model.evalAndApply();
  expect(model.getLastError()?.message).toBe("'Segment 1' needs a signal.");
});
