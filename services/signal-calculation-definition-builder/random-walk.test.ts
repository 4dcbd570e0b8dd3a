/** Whatever is done to calculations, in whichever order: what a diagram shows is stored, computed, and brought back. */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import type { TestEngine } from 'engine/testing/start-engine';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { customizableExtn } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { type GraphNode, isFunctionNode, isSourceNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import type { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { requireExists } from 'libs/utility/assert';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { makeRandom } from 'libs/varn-testing/make-random';
import { appliedCalculationsOfChart } from 'services/channel-signal-calculations/applied-calculations-of-chart';
import { ServiceImpl as AppliedCalculations } from 'services/channel-signal-calculations/channel-signal-calculations-service';
import { ChartProjectModel } from 'services/chart/chart-project-model';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { kSavedCustomCalcsProjectModel } from 'services/saved-custom-calcs/saved-custom-calcs-interfaces';
import { SavedCustomCalcsProjectModel } from 'services/saved-custom-calcs/saved-custom-calcs-project-model';
import {
  makeAddCalculationViewModel,
  makeEditCalculationViewModel,
} from 'services/simple-signal-calculations/panel-view-models';
import type { SimpleCalculationViewModel } from 'services/simple-signal-calculations/simple-calculation-view-model';
import { kDataViewExtension as kSimpleDataViewExtension } from 'services/simple-signal-calculations/simple-signal-calculations-interfaces';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { kBuilderExtension } from './builder-interfaces';
import type { CalculationDefinitionBuilderModel } from './calculation-definition-builder-model';
import { makeCustomCalculationBuilderViewModel } from './custom-calculation-builder-view-model';

// Hoisted above the imports, because modules that look for a window while they load must find one
// already there.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * Each signal is read at this one tick, so a calculated value is compared with its sources at the
 * same place.
 */
const kTick = 1500;
/** What a diagram of them gives can be worked out from the values of its sources at one place. */
const kFunctions: Record<string, (...values: number[]) => number> = {
  // The assertions on the second value hold because workOut passes one value for each input of a
  // function.
  Scale: (value, factor) => value * factor!,
  Rectify: value => Math.abs(value),
  Add: (a, b) => a + b!,
  Subtract: (a, b) => a - b!,
  Multiply: (a, b) => a * b!,
};
/** Of samples, which have 24 bits; and what is left where two alike take each other away. */
const kRounding = 1e-6;
const kNoise = 1e-12;
/**
 * Awkward on purpose: some repeat words used for nodes or functions, one has a space, and one is a
 * keyword of JavaScript.
 */
const kNames = ['Source', 'Output', 'Scale', 'a b', 'Parameter', 'class'];

const mainWindow = openProjectWindow(new AppliedCalculations('applied calculations'), {
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kSavedCustomCalcsProjectModel, modelFactory: () => new SavedCustomCalcsProjectModel() },
  ],
});
new TestFrames();
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

/**
 * Replaced whenever a walk reopens its project. The two helpers below look things up anew at each
 * call, so they follow the session; a recording or calculation kept across a restart would belong
 * to the closed one.
 */
let session: OpenedProject;
const recording = () => requireExists(session.opened[0]);
const calculations = () => getSignalCalculations(recording().dataset).all;

/** Computed as soon as somebody asks. */
async function readValue({ id, dataset }: Signal): Promise<number> {
  const read = () => dataset.datasetSys.getSignalValue(0, id.zorbelId ?? '', 0, kTick);
  try {
    // The first read may throw while the value is not there yet. After the engine has settled it
    // is read once more, and a second failure goes to the caller.
    return read();
  } catch {
    await engine.settle();
    return read();
  }
}

/** By output, as the diagram says it. */
async function workOut(definition: CalculationDefinition, given?: readonly number[]): Promise<Map<string, number>> {
  // Walks back from each output node to the sources, without using what the engine computed for
  // the outputs. For a custom function it calls itself on the inner definition, where the given
  // values stand in for the sources.
  const { graph, dataset } = definition;
  const { customFunction } = customizableExtn(definition).customizable ?? {};
  const valueAt = async (node: GraphNode, output: number): Promise<number> => {
    if (isSourceNode(node)) {
      const source = definition.getSourceSignal(node.state.displayName);
      const signal = source && dataset?.signals.get(source);
      // Inside a custom function the value is taken by the position of the source node, so the
      // second source gets the second argument. The signal is required just when no value was
      // given, as an inner definition need not have one.
      return given?.[graph.sourceNodes.indexOf(node)] ?? readValue(requireExists(signal));
    }
    if (!isFunctionNode(node)) {
      // An output passes on what feeds it. With no feed the result is NaN, which fails the
      // comparison in check.
      const [feed] = node.inputs;
      return feed ? valueAt(feed.node as GraphNode, feed.index) : Number.NaN;
    }
    const { func } = node.state;
    // Arguments go in the order of the function's inputs, not in that of the connections. An input
    // without a connection takes the value typed into the node, or else its default: Scale with 3
    // connected and 2 typed gets [3, 2] and gives 6.
    const values: number[] = [];
    for (const [i, input] of func.inputs.entries()) {
      const feed = node.inputs.find(({ ownIndex }) => ownIndex === i);
      values.push(
        feed
          ? await valueAt(feed.node as GraphNode, feed.index)
          : Number(node.state.getInputValue(input) ?? input.default),
      );
    }
    if (kFunctions[func.name]) return kFunctions[func.name]!(...values);
    // A function outside the table has to be the custom one of this definition; anything else
    // stops the test with its name.
    const inner = requireExists(customFunction, `${func.name} is not known`).definition;
    // Results stand in the order of the inner output nodes, so the index of the output finds its
    // value: index 1 is the second output.
    return [...(await workOut(inner, values)).values()][output]!;
  };
  // A Map keeps the order of insertion, which check relies on when it compares the names of
  // outputs.
  const results = new Map<string, number>();
  for (const node of graph.outputNodes) results.set(node.state.displayName, await valueAt(node, 0));
  return results;
}

/** All that the user sees of the calculations. */
async function look() {
  // Gives plain data, not live objects, so that a snapshot stays as it was while the walk goes on
  // and two of them can be compared.
  const { dataset } = recording();
  const { descriptors } = appliedCalculationsOfChart(recording());
  const shown = [];
  for (const { id, definition, outputsToSignals } of calculations()) {
    const signals = [];
    for (const [name, signal] of outputsToSignals) {
      // Positions among all channels, so a signal that moved to another lane, or is shown twice,
      // makes a different snapshot.
      const lanes = descriptors.findAllWithSignal(signal.id).map(channel => descriptors.all.indexOf(channel));
      signals.push([name, signal.id.localId, signal.displayName, signal.colorIndex, lanes, await readValue(signal)]);
    }
    const { customFunction } = customizableExtn(definition).customizable ?? {};
    // The unique name of the custom function is swapped for a fixed word, so that two states
    // differing just in that name count as equal.
    const call = definition.functionJs?.replaceAll(customFunction?.uniqueFunctionName ?? ' ', 'Custom');
    const sources = definition.inputSources.map(source => (source && dataset.signals.get(source))?.displayName);
    shown.push({ id, call, inner: customFunction?.definition.functionJs, sources, signals });
  }
  return shown;
}

/**
 * Compares what the engine gives with what workOut derives from the diagram. The text lists the
 * steps so far, which tells how a failure was reached.
 */
async function check(after: string): Promise<void> {
  for (const { definition, outputsToSignals } of calculations()) {
    const expected = await workOut(definition);
    // Compared as arrays, so the order of the outputs has to agree too.
    expect([...outputsToSignals.keys()], after).toEqual([...expected.keys()]);
    for (const [name, signal] of outputsToSignals) {
      const value = expected.get(name)!;
      // The tolerance grows with the value: 200 may be off by about 0.0002. For an expected 0 the
      // relative part vanishes, and just kNoise is left.
      const difference = Math.abs((await readValue(signal)) - value);
      expect(difference, `${signal.displayName} after ${after}`).toBeLessThanOrEqual(
        kRounding * Math.abs(value) + kNoise,
      );
    }
  }
}

// Each seed is a walk of its own in a folder of its own, so one that fails can be run again alone.
test.each([1, 2, 3, 4, 5, 6])(
  'walk %d',
  async seed => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { below, pick } = makeRandom(seed);
    // Not constant: after a kill the walk goes on in the copy.
    let folder = `${getHost().facts.documents}/Walk ${seed}`;
    session = await OpenedProject.open(mainWindow, folder, true);
    // Not awaited at once, so that the clock can be advanced while the start is still pending.
    const started = recording().setSampling(true);
    await engine.clock.advance(0);
    await started;
    await engine.clock.advance(2);
    await recording().setSampling(false);

    const functions = getCalculationFunctionsCollection();
    // Calculated signals are among the choices, so calculations come to stand on one another.
    const anySignal = () =>
      pick([...recording().dataset.signals.recorded.slice(0, 2), ...recording().dataset.signals.calculated]);
    // The panels want a signal together with its lane. One that is in no lane gets the first.
    const inLane = (signal: Signal) => {
      const { main } = requireExists(getChartViewAccess(session.project)?.getViewForDataset(recording().id));
      const channelView =
        main.collection.items.find(({ signals }) => signals.includes(signal)) ?? main.collection.items[0]!;
      return { channelView, signal };
    };
    // Does nothing while there is no calculation to pick from.
    const withCalculation = async (work: (calculation: SignalCalculation) => unknown) => {
      if (calculations().length > 0) await work(pick(calculations()));
    };

    // Opens the builder on the calculation of the panel, makes some random edits, and applies or
    // cancels. Applying calls onApply, through which the panel learns of it.
    const build = async (editor: SimpleCalculationViewModel, onApply: () => void) => {
      const model = makeCustomCalculationBuilderViewModel(editor.calculation, functions, { onApply });
      model.onDidFirstShow();
      const history = model.history as ModalUndoHistory;
      const builder = model.accessExtension<CalculationDefinitionBuilderModel>(kBuilderExtension);
      const { definition } = builder;
      // The loop includes zero, so there is at least one edit: a draw of 0 gives one, a draw of 3
      // gives four.
      for (let edits = below(6); edits >= 0; edits--) {
        // A function, so that the node is drawn from the graph as it is when the edit runs.
        const node = () => pick(definition.graph.nodes);
        // Adding a function stands here twice to be drawn twice as often, as two of the nine
        // entries.
        const edit = pick([
          () => builder.addFunction(pick(Object.keys(kFunctions))),
          () => builder.addFunction(pick(Object.keys(kFunctions))),
          () => definition.addSource(undefined, pick(definition.availableSources).id),
          () => definition.addOutput(),
          () => definition.remove(node(), true),
          () => definition.setInputName(pick(definition.graph.sourceNodes).state.displayName, pick(kNames)),
          () => {
            // Links end at a function or an output. For a function one of its inputs is drawn; an
            // output has its link at 0.
            const to = pick([...definition.graph.functionNodes, ...definition.graph.outputNodes]);
            definition.connect(node(), 0, to, isFunctionNode(to) ? below(to.state.func.inputs.length) : 0);
          },
          () => history.undo(),
          () => history.redo(),
        ]);
        // An edit drawn at random may be impossible just then. Its error is dropped and the walk
        // goes on; what the definition has become is judged by the checks after the step.
        try {
          await edit();
        } catch {}
        await engine.settle();
      }
      // A graph with a problem is never applied. A sound one is still cancelled when 0 is drawn,
      // so that giving up is walked through as well.
      if (definition.graph.problem === undefined && below(5) > 0) model.apply();
      else model.cancel();
      await engine.settle();
    };
    // Serves both the panel that adds and the one that changes. Type, sources and factor may be
    // altered first, and then the builder may be opened on the result.
    const edit = async (panel: ReturnType<typeof makeAddCalculationViewModel>) => {
      const editor = panel.accessExtension(kSimpleDataViewExtension);
      const { definition } = editor;
      if (below(2) === 0) editor.selectCalculationType(pick([...Object.keys(kFunctions), 'No calculation']));
      // In the other case the list is empty and the sources stay as they are.
      for (const { state } of below(2) === 0 ? definition.graph.sourceNodes : []) {
        definition.setSourceSignal(state.displayName, pick(definition.availableSources).id);
      }
      editor.funcContents?.onParameterValueChanged('Factor', String(below(5)));
      await engine.settle();
      // Set by the callback when the builder applies, since the panel has then been applied as
      // well.
      let isApplied = false;
      if (below(2) === 0) {
        await build(editor, () => {
          // The view gets the edited definition before the panel is applied.
          editor.definitionView.update(editor.definition);
          panel.apply();
          isApplied = true;
        });
      }
      // The panel is done with, and must be neither applied again nor cancelled.
      if (isApplied) return;
      if (editor.error === undefined) panel.apply();
      else panel.cancel();
    };
    const open = async () => {
      session = await OpenedProject.open(mainWindow, folder);
    };

    const done: string[] = [];
    const steps: Record<string, () => unknown> = {
      add: () => edit(makeAddCalculationViewModel(inLane(anySignal()), functions, {})),
      change: () =>
        withCalculation(({ outputSignals }) =>
          edit(makeEditCalculationViewModel(inLane(pick(outputSignals)), functions, {})),
        ),
      // The number is that of the current step, as its name is pushed before it runs: a rename in
      // the seventh step can give "Signal 7".
      rename: () =>
        withCalculation(({ outputSignals }) =>
          pick(outputSignals).uaSetSignalName(pick(['', `Signal ${done.length}`])),
        ),
      colour: () => withCalculation(({ outputSignals }) => pick(outputSignals).uaSetColorIndex(below(8))),
      delete: () =>
        withCalculation(async calculation => {
          // A calculation whose output is a source of some calculation is left alone, so in that
          // case the step changes nothing.
          const { appliedCalcs } = appliedCalculationsOfChart(recording());
          const isUsed = calculations().some(({ sourceSignals }) =>
            sourceSignals.some(signal => calculation.outputSignals.includes(signal)),
          );
          if (!isUsed) await appliedCalcs.uaRemoveSignalCalculation(calculation);
        }),
      undo: () => session.history.undo(),
      redo: () => session.history.redo(),
      // Saved and closed in the regular way, then opened from the same folder.
      restart: async () => {
        await session.workspace.save();
        await session.workspace.close({ isSaved: true });
        await open();
      },
      kill: async () => {
        // Copied while the project is still open and without saving first, so the copy holds what
        // had reached the disk by then. Closing comes after, so nothing it writes can get into the
        // copy.
        const copy = `${folder} k`;
        fs.cpSync(folder, copy, { recursive: true });
        await session.workspace.close();
        folder = copy;
        await open();
      },
    };

    let before = await look();
    // States reached by steps that changed something, with the first one. An undo or redo has to
    // lead back to one of them.
    const states = [before];
    const known = (state: typeof before) => states.find(one => JSON.stringify(one) === JSON.stringify(state));
    for (let i = 0; i < 25; i++) {
      // Below two calculations the step is always an addition, so that the others have something
      // to work on.
      const name = calculations().length < 2 ? 'add' : pick(Object.keys(steps));
      done.push(name);
      const what = done.join(', ');
      await steps[name]!();
      await engine.settle();
      const after = await look();
      await check(what);
      // Reopening must bring back all that was seen, values included.
      if (name === 'restart' || name === 'kill') expect(after, what).toEqual(before);
      else if (!['undo', 'redo'].includes(name) && JSON.stringify(after) !== JSON.stringify(before)) {
        // A step that changed the picture is undone and redone at once. One that changed nothing,
        // such as a cancelled panel, is left out, since undoing might then take back an earlier
        // step.
        await session.history.undo();
        await engine.settle();
        const undone = await look();
        // Two new names on end are one step of the history.
        expect(undone, `undo of ${what}`).toEqual((name === 'rename' && known(undone)) || before);
        await session.history.redo();
        await engine.settle();
        expect(await look(), `redo of ${what}`).toEqual(after);
        states.push(after);
      } else if (name === 'undo' || name === 'redo') {
        // A state not seen before is compared with the last but one, so that a failure has a
        // difference to show.
        expect(after, what).toEqual(known(after) ?? states.at(-2));
      }
      before = after;
    }
    await session.workspace.close();
  },
  60_000,
);
