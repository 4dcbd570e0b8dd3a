/*
 * Runs saved calculations through a real project, with a test engine that tells whether their
 * signals are computed. The calculations are generated as source text with a factor in it, so two
 * of them can share a name and yet differ in their formula. From there the tests follow a formula
 * into a project, through undo, saving and reopening, and into other projects by way of a copied
 * recording or exported settings. The engine, the window and the collection of calculation
 * functions are shared by the tests, so those that open a study close its workspace at the end.
 */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import type { TestEngine } from 'engine/testing/start-engine';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { SignalCalculations } from 'libs/signal-calculation/signal-calculations';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { computesTheSame } from 'libs/signal-calculation-definition/used-saved-calculations';
import {
  evaluateCalculationText,
  VarnCalculationFunction,
} from 'libs/signal-calculation-functions/calculation-function';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import { openStudy } from 'services/device-recording/testing/open-study';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { getSavedCustomCalcsProjectModel } from './saved-custom-calcs-interfaces';
import { ServiceImpl } from './saved-custom-calcs-service';
import { findUsedSavedCalculations } from './used-saved-calculations';

// Vitest lifts this above the imports, so a global `window` is there while the modules are
// evaluated. As a plain statement it would run after them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
let engine: TestEngine;
const service = new ServiceImpl('saved calculations');
const mainWindow = openProjectWindow(service);
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

/**
 * With `isNew` false it opens what an earlier study saved in the same folder. The dataset and the
 * project's library of saved calculations are put beside the study, as nearly every step needs
 * them.
 */
async function open(folder: string, isNew: boolean) {
  const study = await openStudy(mainWindow, engine, folder, isNew);
  return { ...study, dataset: study.recording.dataset, saved: getSavedCustomCalcsProjectModel(study.project) };
}

/**
 * Source text of one calculation. A call of another saved calculation gives an object of outputs,
 * so for 'Double(source)' the class returns `result['Output']`; a built-in such as Scale gives the
 * signal itself and returns plain `result`. The factor is always declared, though it matters only
 * where `call` mentions it.
 */
const classText = (name: string, call: string, factor = 2) => `class ${name} {
  constructor() {
    this.name = '${name}';
    this.type = 'Channel Calculation Function';
    this.description = 'About ${name}';
    this.inputs = [{ name: 'Source', type: 'source' }];
    this.outputs = [{ name: 'Output' }];
  }
  apply(params, Calculations) {
    const source = params[0];
    const factor = ${factor};
    const result = Calculations.${call};
    return { Output: result${call.startsWith('Double') ? "['Output']" : ''} };
  }
}`;
/**
 * The form that an import file has: the classes, then a module whose `features()` returns an
 * instance of each. The library stores another form, a class followed by an expression such as
 * `new Double`, which the tests below write out themselves.
 */
const calculationFile = (...calculations: [name: string, call: string][]) =>
  [
    ...calculations.map(([name, call]) => classText(name, call)),
    `module.exports = { features() { return [${calculations.map(([name]) => `new ${name}`).join(', ')}]; } };`,
  ].join('\n');

const kDouble: [string, string] = ['Double', 'Scale(source, factor)'];
const kFourfold: [string, string] = ['Fourfold', 'Double(source)'];

test('calculations come from files, all of a file or none', async () => {
  const folder = `${getHost().facts.documents}/Import`;
  getHost().makeFolder(folder, 'make');
  const { workspace, project, saved, history } = await open(folder, true);
  const names = () => saved.items.map(({ name }) => name);
  // Gives the end of the notification's id and the error of the task, so that both what the user
  // sees and what the task reports are compared. Extension and file name differ in case on
  // purpose: the handler has to take '.VTXCALC' too.
  const importFile = async (content: string) => {
    const file = `${folder}/file.vtxcalc`;
    fs.writeFileSync(file, content);
    expect(service.fileImportHandler(project, file, '.VTXCALC')).toBe('handled');
    // The handler returns before the import is done, so its task is picked up at once, as the
    // newest in the list, and waited for.
    const task = getTaskManager().tasks.at(-1)!;
    await vi.waitUntil(() => task.isFinished);
    return [getLightNotificationStore().currentNotificationId?.replace('saved-custom-calcs/import-', ''), task.error];
  };
  const clash = ['failed-name-clashes', 'Calculation file contains calculations that already exist in this project'];
  const failure = ['failed-generic', 'Failed to import calculation'];

  expect(service.fileImportHandler(project, 'data.qelcht', '.qelcht')).toBe('not handled');
  expect(await importFile(calculationFile(kDouble, kFourfold))).toEqual(['succeeded', undefined]);
  // Third would be new, but Double is there already. The check of the names further down shows
  // that Third was not taken either.
  expect(await importFile(calculationFile(['Third', 'Rectify(source)'], kDouble))).toEqual(clash);
  // Scale is no saved calculation but a function that the others call. Its name is taken all the
  // same.
  expect(await importFile(calculationFile(['Scale', 'Rectify(source)']))).toEqual(clash);
  // Only `this.name` has the name between quotes, so the class itself stays Third2. The file
  // therefore evaluates without an error and holds two calculations with the one name Third.
  const sameTwice = calculationFile(['Third', 'Rectify(source)'], ['Third2', 'Clip(source)']).replace(
    "'Third2'",
    "'Third'",
  );
  expect(await importFile(sameTwice)).toEqual(clash);
  // In turn: a module with an empty list, text that does not parse, a class that nothing exports,
  // and a script that exports nothing.
  for (const content of [calculationFile(), 'class {', classText(...kDouble), 'window.close()']) {
    expect(await importFile(content)).toEqual(failure);
  }
  expect(names()).toEqual(['Double', 'Fourfold']);
  const { all } = getCalculationFunctionsCollection();
  expect(all.get('Double')).toMatchObject({ userSaved: true, description: 'About Double' });
  // A single undo takes both calculations away, as one import is one step. That nothing is left to
  // undo shows that the failed imports added no steps.
  await history.undo();
  expect([names(), all.has('Double'), history.canUndo]).toEqual([[], false, false]);
  await history.redo();
  expect([names(), all.has('Fourfold')]).toEqual([['Double', 'Fourfold'], true]);
  await workspace.close();
  // The collection of functions outlives the project, so closing has to take the project's
  // calculations out of it; otherwise the next project would find their names in use.
  expect(all.has('Double')).toBe(false);
});

test('a recording keeps the saved calculations that it was made with, and has no values while the project has others', async () => {
  const folder = `${getHost().facts.documents}/Study`;
  getHost().makeFolder(folder, 'make');
  const { workspace, dataset, saved } = await open(folder, true);
  // Double goes first because the text of Fourfold calls it.
  saved.add('Double', '', `${classText(...kDouble)}\nnew Double`);
  saved.add('Fourfold', '', `${classText(...kFourfold)}\nnew Fourfold`);
  const { lastCalc } = await defineSignalCalculation()
    .simple('Fourfold', [dataset.signals.recorded[0]!])
    .build(dataset)
    .commit();
  // Kept for the comparison in the other project, where the signal must come back under the same
  // name.
  const name = lastCalc.outputSignals[0]?.displayName;
  await defineSignalCalculation().simple('Rectify', lastCalc.outputSignals).build(dataset).commit();
  // Fourfold calls Double, so Double stands before it: what is used comes ahead of its user.
  expect(findUsedSavedCalculations(lastCalc.definition).map(({ name }) => name)).toEqual(['Double', 'Fourfold']);
  await workspace.save();
  await workspace.close({ isSaved: true });

  const again = await open(folder, false);
  expect(again.saved.items.map(({ name }) => name)).toEqual(['Double', 'Fourfold']);
  const [calculation] = getSignalCalculations(again.dataset).all;
  expect(calculation?.definition.displayName).toBe('Fourfold');
  // The same name with factor 3 instead of 2. The recording still holds the formula with 2, and
  // that makes the conflict.
  again.saved.remove('Double');
  again.saved.add('Double', '', `${classText('Double', 'Scale(source, factor)', 3)}\nnew Double`);
  const conflicts = getSignalCalculations(again.dataset).getSavedCalcConflicts();
  // Fourfold itself is the same in both places, so Double alone is named. The signals are those of
  // Fourfold nonetheless, since it computes through Double.
  expect(conflicts.conflictingSavedCalcs.map(({ name }) => name)).toEqual(['Double']);
  expect(conflicts.conflictingSignals).toEqual(calculation?.outputSignals);
  expect(getAppModalAccess().active).toBeUndefined();
  // The id of a recording is its path within the project folder, so this is the file to copy. The
  // change to factor 3 was not saved, so the file has factor 2.
  const file = `${folder}/${again.recording.id}`;
  await again.workspace.close();

  const otherFolder = `${getHost().facts.documents}/Other`;
  getHost().makeFolder(otherFolder, 'make');
  const other = await open(otherFolder, true);
  // A third formula under the same name: 5 here, against 2 in the file that is about to come.
  other.saved.add('Double', '', `${classText('Double', 'Scale(source, factor)', 5)}\nnew Double`);
  const id = 'Recordings/Copy.vtxrec';
  getHost().makeFolder(`${otherFolder}/Recordings`, 'make');
  await getHost().copyFile(file, `${otherFolder}/${id}`);
  await other.project.uaAddRecordingToProject(id, { isCopy: true });
  const recording = other.project.recordings.get(id)!;
  expect(getAppModalAccess().active?.activeModel).toMatchObject({ savedCalcs: ['Double'] });
  // Pairs each calculated signal's name with whether the engine has a channel for it. The engine
  // must settle first, or the answer could be about a state that is still changing.
  const look = async (imported: object) => {
    const { signals, datasetSys } = (imported as typeof other.recording).dataset;
    await engine.settle();
    return signals.calculated.map(({ displayName, id }) => [displayName, datasetSys.channelExists(id.zorbelId ?? '')]);
  };
  // The second signal is made from the first one by Rectify. It uses no saved calculation, but
  // without its source it has no values either.
  expect(await look(recording)).toEqual([
    [name, false],
    [`${name} rectified`, false],
  ]);
  getAppModalAccess().dismissActiveModal();
  const [stopped] = getSignalCalculations((recording as typeof other.recording).dataset).all;
  // Renaming changes a calculation that is stopped. It must keep the new name and must not start
  // to compute because of it.
  stopped?.renameOutputSignal(stopped.outputSignals[0]!.id, 'Mine');
  expect(await look(recording)).toMatchObject([['Mine', false], {}]);
  // The callback hands each value through unchanged, so the result can be compared as plain
  // objects. It must hold the recording's own Double with factor 2, not the project's with 5.
  const written = getSignalCalculations((recording as typeof other.recording).dataset).write(value => value);
  const textOf = (factor: number) => `${classText('Double', 'Scale(source, factor)', factor)}\nnew Double`;
  expect(written.savedCalculations).toMatchObject([{ functionJs: textOf(2) }, { name: 'Fourfold' }]);

  // It stands in nobody's way, and what is made from it stays what it was.
  const conflictsIn = (calculations: SignalCalculations) =>
    calculations.all.map(({ definition }) => calculations.findConflict(definition)?.name);
  const { dataset: copied } = recording as typeof other.recording;
  // A new calculation in the same recording takes the project's Double, with factor 5. Both
  // formulas are now in use side by side, and only the older calculation may count as a conflict.
  const beside = defineSignalCalculation().simple('Double', [copied.signals.recorded[0]!]).build(copied);
  await beside.commit();
  const context = new PersistenceContextImpl();
  // Through JSON text and back, as if it had been in a file. Writing and reading share one
  // context.
  const stored = JSON.parse(JSON.stringify(getSignalCalculations(copied).write(createSerialize(context))));
  const made = (await other.project.createSessionFromRecordingAsync(recording, {})).value as typeof other.recording;
  // The same answer is expected from the recording itself, from what was stored and read again,
  // and from a recording that is made from it.
  for (const calculations of [
    getSignalCalculations(copied),
    SignalCalculations.read(stored, createDeserialize(context)),
    getSignalCalculations(made.dataset),
  ]) {
    // In the order in which they were added: Fourfold, with the recording's Double; Rectify, which
    // uses no saved calculation; and the new one, which agrees with the project.
    expect(conflictsIn(calculations)).toEqual(['Double', undefined, undefined]);
  }
  // It was built on the project's Double, which is removed next.
  getSignalCalculations(copied).remove(beside.lastCalc);

  // Without the other one it is computed again.
  other.saved.remove('Double');
  // With the name free again, the recording's own Double, factor 2, can go into the project. The
  // stopped calculation then has to be checked once more before its channel comes back.
  getSignalCalculations((recording as typeof other.recording).dataset).addAnyMissingSavedCalcsToProject();
  expect((await stopped?.checkAndUpdate())?.isError).toBe(false);
  expect(await look(recording)).toEqual([
    ['Mine', true],
    ['Mine rectified', true],
  ]);
  await other.workspace.close();
});

type Study = Awaited<ReturnType<typeof open>>;

const mySum = (factor: number) => `${classText('My_sum', 'Scale(source, factor)', factor)}\nnew My_sum`;
/**
 * Factor 3 in the receiving project, against the 2 that the sender's My_sum has.
 */
const save = ({ saved }: Study) => saved.add('My_sum', '', mySum(3));
/**
 * Works in two steps. The export needs the sender's project while it is open; the function that it
 * returns is called later, with the receiving study.
 */
const bySettings = async ({ project, recording }: Study, folder: string) => {
  const file = `${folder}/Anna.vtxset`;
  await project.exportRecording(recording, file);
  return (to: Study) => to.project.createRecordingFromSettingsAsync(file);
};
/**
 * Same two steps as with settings, but here the saved file is copied only in the second one. That
 * works after the sender's workspace is closed, as the file stays on the disk.
 */
const byRecording = async ({ workspace, recording }: Study, folder: string) => {
  await workspace.save();
  return async ({ project }: Study, toFolder: string) => {
    await getHost().copyFile(`${folder}/${recording.id}`, `${toFolder}/Recordings/Anna.vtxrec`);
    await project.uaAddRecordingToProject('Recordings/Anna.vtxrec', { isCopy: true });
  };
};

test.each([
  { what: 'settings', send: bySettings, here: 'another formula', prepare: save },
  { what: 'a recording without data', send: byRecording, here: 'another formula', prepare: save },
  {
    what: 'settings',
    send: bySettings,
    here: 'a plug-in',
    // Puts the formula straight into the collection of functions, past the project's library. The
    // name is then taken by something that is not among the saved calculations.
    prepare: () => {
      const plugin = VarnCalculationFunction.fromJsCalc(evaluateCalculationText(mySum(3)), false);
      getCalculationFunctionsCollection().add(plugin);
    },
  },
])('$what made with a formula whose name $here has here: the user is told, and there are no values', async row => {
  const folders = ['Anna', 'Ben'].map(name => `${getHost().facts.documents}/${row.what} ${row.here} ${name}`);
  const [from = '', to = ''] = folders;
  // Both need the Recordings folder: the copied file goes straight into it.
  for (const folder of folders) getHost().makeFolder(`${folder}/Recordings`, 'make');
  const anna = await open(from, true);
  anna.saved.add('My_sum', '', mySum(2));
  await defineSignalCalculation().simple('My_sum', [anna.dataset.signals.recorded[0]!]).build(anna.dataset).commit();
  // Has to come before the workspace is closed, since it exports from it or saves it.
  const bring = await row.send(anna, from);
  await anna.workspace.close();

  const ben = await open(to, true);
  row.prepare(ben);
  await bring(ben, to);
  expect(getAppModalAccess().active?.activeModel).toMatchObject({ savedCalcs: ['My_sum'] });
  getAppModalAccess().dismissActiveModal();
  // Nor in what is made from it.
  await ben.project.createSessionFromRecordingAsync(ben.project.recordings.openedRecordings.at(-1)!, {});
  await engine.settle();
  // The first open recording is Ben's own and is skipped. Two remain: the one that was brought and
  // the one made from it, each with a single calculated signal, hence two lists of one `false`.
  const [, ...brought] = ben.project.recordings.openedRecordings as (typeof ben.recording)[];
  const computed = brought.map(({ dataset: { signals, datasetSys } }) =>
    signals.calculated.map(({ id }) => datasetSys.channelExists(id.zorbelId ?? '')),
  );
  expect(computed).toEqual([[false], [false]]);
  await ben.workspace.close();
  // The plug-in did not come in through the project's library, so the test takes it out itself, or
  // its name would still be in use for the tests that follow.
  getCalculationFunctionsCollection().remove('My_sum');
  getNotificationsStore().dismissNotifications(kProjectErrorNotificationId);
});

test('a formula that came with settings leaves the project with them, unless somebody uses it by then', async () => {
  const folder = `${getHost().facts.documents}/Brought`;
  getHost().makeFolder(folder, 'make');
  const file = `${folder}/Anna.vtxset`;
  const anna = await open(folder, true);
  anna.saved.add('Double', '', `${classText(...kDouble)}\nnew Double`);
  await defineSignalCalculation().simple('Double', [anna.dataset.signals.recorded[0]!]).build(anna.dataset).commit();
  await anna.project.exportRecording(anna.recording, file);
  await anna.workspace.close();

  const otherFolder = `${folder} to`;
  getHost().makeFolder(otherFolder, 'make');
  const { workspace, project, history, saved } = await open(otherFolder, true);
  // Looks at the newest open recording each time, so after an undo and a redo it finds the one
  // that was put back and not a former object.
  const isComputed = async () => {
    await engine.settle();
    const { signals, datasetSys } = (project.recordings.openedRecordings.at(-1) as typeof anna.recording).dataset;
    return signals.calculated.map(({ id }) => datasetSys.channelExists(id.zorbelId ?? ''));
  };
  const brought = (await project.createRecordingFromSettingsAsync(file)).value;
  expect([saved.has('Double'), await isComputed()]).toEqual([true, [true]]);
  // The formula came in the same step as the recording, so one undo takes both away and one redo
  // brings both back.
  await history.undo();
  expect(saved.has('Double')).toBe(false);
  await history.redo();
  expect([saved.has('Double'), await isComputed()]).toEqual([true, [true]]);

  // What was recorded stays, whatever is undone.
  const next = (await project.createSessionFromRecordingAsync(brought, {})).value as typeof anna.recording;
  // The promise is kept and awaited only after the clock has moved: the engine's time stands still
  // unless the test advances it.
  const started = next.setSampling(true);
  await engine.clock.advance(0.5);
  await started;
  await next.setSampling(false);
  while (history.canUndo) await history.undo();
  // The recording that came from the settings is undone, the one with data is not. Since that one
  // still uses Double, the formula has to stay and its signal is still computed.
  expect(project.recordings.openedRecordings.slice(1)).toEqual([next]);
  expect([saved.has('Double'), await isComputed()]).toEqual([true, [true]]);
  expect(mainWindow.getReports()).toEqual([]);
  await workspace.close();
});

// Where a calculation sits in the graph editor does not count: `graphPos` and the `___metadata___`
// block may be missing on one side. A changed number, 2 against 3, does count.
test.each([
  ["{ name: 'Output', graphPos: { x: 440, y: 60 } }", "{ name: 'Output' }", true],
  ['Scale(a);\n      Scale.___metadata___ = {\n         x: 1, y: 2\n      }\n', 'Scale(a);\n', true],
  ['Scale(a, 2)', 'Scale(a, 3)', false],
])('%j and %j compute the same: %s', (a, b, isSame) => {
  // Name and description are equal on both sides, so the text of the function alone decides.
  const [first, second] = [a, b].map(functionJs => ({ name: '', description: '', functionJs }));
  expect(computesTheSame(first!, second!)).toBe(isSame);
});
