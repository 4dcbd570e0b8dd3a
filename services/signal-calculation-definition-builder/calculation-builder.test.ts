/*
 * Drives the calculation builder as a user would, over a small chart from a test engine, and
 * checks both the graph being edited and the calculation behind it. Each test opens a builder
 * through one helper, edits by dropping, by pointer events or directly on the definition, and
 * compares the graph as a short text. Edits stay in the builder until apply hands them to the
 * calculation, while cancel leaves that as it was. Tests that look at the calculation first wait
 * for the engine to settle.
 */
import 'libs/varn-recordings/all-recording-parts';
import 'services/channel-signal-calculations/channel-signal-calculations-service';
import fs from 'node:fs';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import { Pos2d } from 'libs/geometry';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import type { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart } from 'libs/varn-channels/testing/small-chart';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { readCalculationFile } from 'services/saved-custom-calcs/read-calculation-file';
import { SavedCustomCalcsProjectModel } from 'services/saved-custom-calcs/saved-custom-calcs-project-model';
import { getHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { kBuilderExtension, kDataViewExtension } from './builder-interfaces';
import type { CalculationDefinitionBuilderModel } from './calculation-definition-builder-model';
import { makeCustomCalculationBuilderViewModel } from './custom-calculation-builder-view-model';

// Hoisted code runs ahead of the imports, so modules that need window while loading already find
// it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
  new TestFrames();
});
// The project that openBuilder sets is global, so it is reset here lest the next test begin with
// it.
afterEach(async () => {
  await engine.stop();
  setGlobalProjectInstance();
  vi.unstubAllGlobals();
});

/**
 * Records a little, commits a low-pass over the first recorded signal and opens the builder on
 * that calculation. The project has to be in place before the view model is made.
 */
async function openBuilder(onApply?: () => void) {
  const chart = await openSmallChart(engine);
  setRecordingLookup(() => chart.recording);
  await chart.run.sample(true);
  await engine.clock.advance(2);
  await chart.run.sample(false);
  const library = new SavedCustomCalcsProjectModel();
  // Whatever id is asked for, the answer is this one library, so a test can see directly what the
  // builder saved.
  const project = partialImpl<FullProject>({ getProjectModelById: () => library });
  library.onCreate(project);
  setGlobalProjectInstance(project);
  const functions = getCalculationFunctionsCollection();
  const { lastCalc } = await defineSignalCalculation()
    .simple('LowPass', [chart.dataset.signals.recorded[0]!])
    .build(chart.dataset)
    .commit();
  const model = makeCustomCalculationBuilderViewModel(lastCalc, functions, { onApply });
  model.onDidFirstShow();
  const builder = model.accessExtension<CalculationDefinitionBuilderModel>(kBuilderExtension);
  // Writes each node with its inputs after it: a low-pass between source and output gives "Source
  // LowPass<Source Output<LowPass". A node without inputs stands as its bare name.
  const shape = () =>
    builder.definition.graph.nodes
      .map(({ state, inputs }) => [state.displayName, ...inputs.map(({ node }) => node.state.displayName)].join('<'))
      .join(' ');
  // Sets up what a real drag would leave behind, then drops. The entity and the dropzone must both
  // be set before dropDraggedEntity, which reads and clears them. Without a second argument the
  // entity lands on bare canvas.
  const drop = (entity: Parameters<typeof builder.nodeDragSource.setCurrentlyDraggingEntity>[0], on?: object) => {
    const { mouseState, activeDropzone } = builder.definitionView.diagramView;
    mouseState.setMouseIsOverGraph(true);
    mouseState.updateMousePos(Pos2d.from(310, 220));
    builder.nodeDragSource.setCurrentlyDraggingEntity(entity, { x: 10, y: 20 });
    activeDropzone?.setDropzoneEntity(on as never);
    builder.dropDraggedEntity();
  };
  return { ...chart, functions, library, calculation: lastCalc, model, builder, shape, drop };
}

test('functions are dropped into lines, onto others and beside them, and each edit can be undone', async () => {
  const { builder, functions, shape, drop, model, calculation } = await openBuilder();
  const history = model.history as ModalUndoHistory;
  const view = () => builder.definitionView.diagramView;
  const steps = [shape()];
  // Connection 0 runs from Source to LowPass and connection 1 from LowPass to Output, so Scale
  // ends up between those two.
  drop(functions.byName('Scale'), view().connections[1]);
  steps.push(shape());
  // Landing on a node replaces it: Rectify takes over the input and the output of Scale.
  drop(functions.byName('Rectify'), view().find('Scale'));
  steps.push(shape());
  drop('source');
  // The pointer is at 310, 220 and was 10, 20 inside the node when it was picked up, which puts
  // the corner at 300, 200.
  expect(view().find('Source1')?.layout).toMatchObject({ x: 300, y: 200 });
  steps.push(shape());
  expect(steps).toEqual([
    'Source LowPass<Source Output<LowPass',
    'Source LowPass<Source Scale<LowPass Output<Scale',
    'Source LowPass<Source Rectify<LowPass Output<Rectify',
    'Source Source1 LowPass<Source Rectify<LowPass Output<Rectify',
  ]);
  // Three edits make four shapes. Undoing must pass through the third, the second and the first,
  // and then nothing is left to undo, so opening the builder has added no step of its own.
  for (const step of steps.slice(0, -1).reverse()) {
    await history.undo();
    expect(shape()).toBe(step);
  }
  expect(history.canUndo).toBe(false);
  for (const step of steps.slice(1)) {
    await history.redo();
    expect(shape()).toBe(step);
  }
  // All three edits have been redone by now, yet cancelling must keep them from the calculation,
  // which would be called "Custom" had they been applied.
  model.cancel();
  await engine.settle();
  expect(calculation.definition.displayName).toBe('LowPass');
});

test('what the user has chosen or drags stands for the node of the diagram as it is now', async () => {
  const { builder, shape, model } = await openBuilder();
  const history = model.history as ModalUndoHistory;
  const { diagramView } = builder.definitionView;
  const { eventsDispatcher: pointer } = diagramView;
  // Press and release without a move in between select the node.
  pointer.onMouseDown({ type: 'node', node: diagramView.find('LowPass')! });
  pointer.onMouseUp();
  // Changes the definition and reads it again from its script. The node is looked up afresh
  // afterwards, since the selection has to hold for the node that the diagram has now.
  builder.definition.setOutputDescription('Output', 'changed');
  builder.definition.refreshFromJs();
  expect(diagramView.nodeIsSelected(diagramView.find('LowPass')!)).toBe(true);
  // Deleting a function in a line closes the gap, so Output is fed by Source.
  pointer.onDeleteKeyPressed();
  expect(shape()).toBe('Source Output<Source');

  builder.addFunction('Scale');
  const before = shape();
  const node = diagramView.find('Scale')!;
  // Starts to draw a line from the output of Scale. The undo then takes Scale away in the middle
  // of the drag, and letting go over the input of Output must neither connect anything nor be
  // refused as an edit.
  pointer.onMouseDown({ type: 'notch', notch: { node, index: 0, type: 'output' } });
  pointer.onMouseMove(Pos2d.from(0, 0));
  await history.undo();
  const output = diagramView.find('Output')!;
  // Notch positions belong to the diagram, while pointer events count from the view, hence the
  // added viewport offset.
  const { x, y } = diagramView.traits.notchPositioning(output)!.getInputPosition(0);
  pointer.onMouseMove(Pos2d.from(x, y).add(diagramView.viewport.offset));
  pointer.onMouseUp();
  expect([shape(), builder.definition.refusal]).toEqual(['Source Output<Source', undefined]);
  // Scale can still be brought back, so the abandoned line has not disturbed the redo.
  await history.redo();
  expect(shape()).toBe(before);
  model.cancel();
});

test('a function of the library goes to the end, or into a line by way of the canvas', async () => {
  const { builder, functions, shape, drop } = await openBuilder();
  const { definition, definitionView } = builder;
  // Without LowPass the graph is Source and Output alone, and the next function goes between them
  // because there is a single output.
  definition.remove(definition.graph.functionNodes[0]!);
  builder.addFunction('Scale');
  expect(shape()).toBe('Source Scale<Source Output<Scale');
  // Dropped on nothing, Rectify stands unconnected, ready to be moved into a line.
  drop(functions.byName('Rectify'));
  const { diagramView } = definitionView;
  const lone = diagramView.find('Rectify')!;
  // The first connection runs from Source to Scale. Releasing the node halfway along it inserts
  // Rectify there.
  const [line] = diagramView.connections;
  const { origin, destination } = line!.line(diagramView.traits)!;
  const { eventsDispatcher } = diagramView;
  eventsDispatcher.onMouseDown({ type: 'node', node: lone });
  eventsDispatcher.onMouseMove(Pos2d.from(0, 0));
  const onScreen = ({ x, y }: Pos2d) => Pos2d.from(x, y).add(diagramView.viewport.offset);
  eventsDispatcher.onMouseMove(onScreen(Pos2d.from((origin.x + destination.x) / 2, (origin.y + destination.y) / 2)));
  eventsDispatcher.onMouseUp();
  expect(shape()).toBe('Source Rectify<Source Scale<Rectify Output<Scale');
  // With two outputs there is no single end to insert before, so Clip is added unconnected. The
  // blanks on both sides in the expected text prove it, as a connected node would read "Clip<".
  definition.addOutput();
  builder.addFunction('Clip');
  expect(shape()).toContain(' Clip ');
});

test('a copy is saved or exported, and the confirmation gives the calculation what was built', async () => {
  const onApply = vi.fn();
  const { builder, library, history, model, calculation, dataset } = await openBuilder(onApply);
  await engine.settle();
  const { saveCalcPopup: save, exportCalcPopup } = builder;
  save.open();
  // An empty name blocks saving but is not yet shown as an error.
  expect([save.blockOnEmptyName, save.anyError]).toEqual([true, undefined]);
  save.updateName('Scale');
  expect(save.anyError).toBe('A calculation with this name already exists.');
  // The name becomes that of a class in the script, so a reserved word of the language cannot be
  // taken.
  save.updateName('class');
  expect(save.anyError).toMatch(/Choose another name/);
  // The no-break space is replaced with a warning, and the leading digit gets an underscore before
  // it. An ordinary space below leads to the same name without a warning.
  save.updateName('3\u00a0phase');
  expect([save.name, save.anyWarning]).toEqual(['_3_phase', expect.stringMatching(/^Invalid characters/)]);
  save.updateName('3 phase');
  expect([save.shownName, save.anyWarning]).toEqual(['_3_phase', undefined]);
  save.save();
  expect([library.items.map(({ name }) => name), save.showing]).toEqual([['_3_phase'], false]);

  // The copy just saved is now used as a function itself, so the exported file must carry it too,
  // after the calculation that uses it.
  builder.addFunction('_3_phase');
  exportCalcPopup.updateName('Whole');
  const file = `${getHost().facts.documents}/whole.vtxcalc`;
  fs.mkdirSync(getHost().facts.documents, { recursive: true });
  exportCalcPopup.exportToFilePath(file);
  const read = readCalculationFile(file, () => false);
  expect(read.type === 'read' && read.calculations.map(({ name }) => name)).toEqual(['Whole', '_3_phase']);
  // This path treats the file written above as a folder, so writing must fail. The popup then has
  // to hold a failure text and no exported file name.
  setShell(partialImpl<Shell>({ dialogs: { saveFile: async () => ({ filePath: `${file}/inside.vtxcalc` }) } }));
  await exportCalcPopup.export();
  expect([exportCalcPopup.failure, exportCalcPopup.exportedFileName]).toEqual([expect.any(String), undefined]);

  model.apply();
  await engine.settle();
  expect(onApply).toHaveBeenCalledOnce();
  expect(calculation.definition.displayName).toBe('Custom');
  // Still one calculated signal: applying changed the calculation that was there instead of adding
  // a second.
  expect(dataset.signals.calculated).toHaveLength(1);
  // The saved copy is the project's own, whatever becomes of the calculation.
  await history.undo();
  expect(library.items).toEqual([]);
});

test('the builder goes on with the sources and values of the panel, and can be confirmed as it is', async () => {
  const { builder, model, calculation, dataset, functions } = await openBuilder();
  const [ecg, respiration] = dataset.signals.recorded;
  // Feeds the cutoff from a parameter node, so that the value can later be set from outside the
  // builder. The input is found by the start of its name rather than by a fixed index.
  builder.definition.connect(
    builder.definition.addParameter('Limit'),
    0,
    builder.definition.graph.functionNodes[0]!,
    functions.byName('LowPass').inputs.findIndex(({ name }) => name.startsWith('Cutoff')),
  );
  model.apply();
  await engine.settle();
  expect(calculation.sourceSignals).toEqual([ecg]);

  // Each round changes source and value on the calculation itself, opens a new builder and applies
  // it without an edit. The second round goes back to the first signal, so a builder that kept an
  // earlier source would fail in one of the two.
  for (const source of [respiration, ecg]) {
    const { definition } = calculation;
    definition.setSourceSignal('Source', source!.id);
    const call = definition.graph.functionNodes[0]!.state;
    definition.setFunctionParameterValue(call, call.func.inputs[1]!.name, 7);
    await engine.settle();
    const again = makeCustomCalculationBuilderViewModel(calculation, functions);
    again.onDidFirstShow();
    const { definition: edited } = again.accessExtension<CalculationDefinitionBuilderModel>(kBuilderExtension);
    expect([edited.graph.sourceNodes[0]?.state.signalName, edited.graph.parameterNodes[0]?.state.default]).toEqual([
      source!.displayName,
      7,
    ]);
    again.apply();
    await engine.settle();
    expect(calculation.sourceSignals).toEqual([source]);
    const { graph } = calculation.definition;
    // The value set outside has become the default of the input, so it survives a confirmation
    // that changed nothing.
    expect(graph.functionNodes[0]?.state.func.inputs[1]?.default).toBe(7);
  }
});

test('the builder takes away no output that others are made from', async () => {
  const { functions, calculation, dataset } = await openBuilder();
  // A second calculation takes the low-pass output as its source, which is what makes removing
  // that output a problem.
  await defineSignalCalculation().simple('SmoothSeconds', calculation.outputSignals).build(dataset).commit();
  const model = makeCustomCalculationBuilderViewModel(calculation, functions, { edited: calculation });
  const view = model.accessExtension(kDataViewExtension);
  const { definition } = view;
  const low = definition.graph.functionNodes[0]!;
  // Adding an output harms nobody. It comes first, so the definition still has an output once the
  // former one is gone.
  definition.connect(definition.graph.sourceNodes[0]!, 0, definition.addOutput('Other'), 0);
  expect(view.problem).toBe(undefined);
  const [former] = definition.graph.outputNodes;
  definition.remove(former!);
  // The message names both the output that would go and the signal calculated from it.
  expect(view.problem).toMatch(/remove ECG low-pass, .* calculated: ECG low-pass smoothed\./);
  // Under its name it is the same signal again.
  definition.connect(low, 0, definition.addOutput(former!.state.displayName), 0);
  expect(view.problem).toBe(undefined);
  model.cancel();
});
