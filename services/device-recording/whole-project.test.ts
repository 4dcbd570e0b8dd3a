/*
 * Checks that a project on disk can be opened again with the same recordings, samples, units and
 * undo history, however the window ended. The first test copies the project folder after each
 * database write and later opens every copy as if the program had stopped there. The other two
 * suspend a running recording, reload the page in the engine and open the same folder again while
 * sampling goes on. All share one engine and one main window, and engine time moves when a test
 * advances the clock, so a start or stop is called first, then the clock is advanced, then the
 * promise is awaited.
 */
import fs from 'node:fs';
import { describeRecord } from 'app/projects/same-record';
import { DatabaseFile } from 'engine/service/storage/database-file';
import type { TestEngine } from 'engine/testing/start-engine';
import { kBlockEndOffset, kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { runUserAction } from 'libs/undohistory';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { Recording } from 'libs/varn-recordings/recording';
import { when } from 'mobx';
import { ApplyUnitsConversionAction } from 'services/unit-conversion/apply-units-conversion-action';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { OpenedProject } from './testing/opened-project';
import { openProjectWindow } from './testing/project-window';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
let engine: TestEngine;
const mainWindow = openProjectWindow();
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

class Session extends OpenedProject {
  /** Names, signals, devices, and what can be undone and redone. */
  get story(): string {
    // The index points at the last action that is done: with two actions and index 0 the first is
    // 'done' and the second 'undone'.
    const { actions, currentPositionIndex } = this.history;
    return JSON.stringify([
      this.opened.map(({ name, dataset, deviceManager }) => [
        name,
        dataset.signals.all.map(({ displayName }) => displayName),
        deviceManager.settings.map(({ deviceClasses }) => Object.keys(deviceClasses)).unwrapOr([]),
      ]),
      actions.map((action, i) => `${i <= currentPositionIndex ? 'done' : 'undone'} ${describeRecord(action)}`),
    ]);
  }
}

/** The last sample of the first signal at these ticks. */
const samplesOf = ({ dataset }: Recording, ticks: readonly number[]) =>
  ticks.map(tick => dataset.datasetSys.getSignalValue(0, '0', 0, tick));

/** After each change of a file, the folder as it would be found if the program had ended at this moment. */
function keepImages(folder: string) {
  const images: { folder: string; step: number; seconds: number }[] = [];
  const moment = { step: 0, sampledSince: Number.POSITIVE_INFINITY };
  // The originals are taken before the prototype is changed, for the wrappers to call and for stop
  // to put back.
  const { transaction, moveTo } = DatabaseFile.prototype;
  // Copies synchronously, so no other code of this process can write in between. The images lie
  // beside the folder, as 'Study 0', 'Study 1' and so on, and not inside what is copied.
  const copy = () => {
    const image = `${folder} ${images.length}`;
    fs.cpSync(folder, image, { recursive: true });
    // Before sampling starts the difference is minus infinity, which becomes 0 seconds.
    const seconds = Math.max(0, (engine.clock.now() - moment.sampledSince) / 1000);
    images.push({ folder: image, step: moment.step, seconds });
  };
  Object.assign(DatabaseFile.prototype, {
    transaction(this: DatabaseFile, ...args: Parameters<DatabaseFile['transaction']>) {
      transaction.apply(this, args);
      copy();
    },
    moveTo(this: DatabaseFile, ...args: Parameters<DatabaseFile['moveTo']>) {
      moveTo.apply(this, args);
      copy();
    },
  });
  return { images, moment, stop: () => void Object.assign(DatabaseFile.prototype, { transaction, moveTo }) };
}

test('from a new project to one that is opened again, and the same cut off at any moment', async () => {
  const folder = `${getHost().facts.documents}/Study`;
  const session = await Session.open(mainWindow, folder, true);
  const { project, recordings, history, workspace } = session;
  const recording = recordings.openedRecordings[0]!;
  const names = () => recordings.recordingHolders.map(({ name }) => name);
  expect(recording.deviceManager.deviceProxies.map(({ displayName }) => displayName)).toEqual([
    'Quellan Q8 (simulated)',
  ]);

  const { images, moment, stop } = keepImages(folder);
  // Entry 0 is the state before the first step, and entry n the state after step n.
  const stories = [session.story];
  const does = async (step: () => unknown, expectedNames: string[]) => {
    // Counted before the step runs, so that images made during it carry its number.
    moment.step++;
    await step();
    await engine.settle();
    stories.push(session.story);
    expect(names()).toEqual(expectedNames);
  };
  const [first] = names() as [string];
  await does(async () => {
    const started = recording.setSampling(true);
    await engine.clock.advance(0);
    await started;
    // Set once the start has been answered, so the seconds of an image do not include the wait for
    // it.
    moment.sampledSince = engine.clock.now();
    await engine.clock.advance(3);
  }, [first]);
  expect([recording.isSampling, recording.isRecording]).toEqual([true, true]);
  await does(() => recording.setSampling(false), [first]);
  const ticks = [0, 500, 999, 2000, kBlockEndOffset];
  const samples = samplesOf(recording, ticks);
  // The samples must all differ, or a later comparison could not tell one tick from another.
  expect([recording.dataset.blockLengths, new Set(samples).size]).toEqual([[3000], ticks.length]);
  await does(() => project.uaSetRecordingName(recordings.recordingHolders[0]!, 'Rat 1'), ['Rat 1']);
  await does(() => project.createSessionFromRecordingAsync(recording, { name: 'Rat 2' }), ['Rat 1', 'Rat 2']);
  await does(() => project.uaDeleteSession(recording.id), ['Rat 2']);
  await does(() => history.undo(), ['Rat 1', 'Rat 2']);
  await does(() => workspace.save(), ['Rat 1', 'Rat 2']);
  // From here on projects are opened, undone and closed again. With the wrappers in place, any
  // write would add to the images while the loop below goes through them.
  stop();
  await workspace.close({ isSaved: true });

  const again = await Session.open(mainWindow, folder);
  expect(again.story).toBe(stories.at(-1));
  const [kept, copy] = again.opened;
  // The recording made from the first one has no blocks of its own, as it was created without
  // sampling.
  expect([samplesOf(kept!, ticks), kept!.dataset.blockLengths, copy!.dataset.blockLengths]).toEqual([
    samples,
    [3000],
    [],
  ]);
  await again.workspace.close();

  for (const { folder: image, step, seconds } of images) {
    const at = `image ${image.replace(/.* /, '')} in step ${step}`;
    const recovered = await Session.open(mainWindow, image);
    await when(() => !recovered.history.actionInProgress); // a recording gets the name that the end has kept from it
    // A write may come before or after the change that its step makes, so either state is right:
    // an image of step 3 must match entry 2 or entry 3.
    expect(stories.slice(step - 1, step + 1), at).toContain(recovered.story);
    // Whatever is not 'Rat 2' is the recording with the samples, under its first name or as 'Rat
    // 1'. After its deletion there is none, and the default of 3000 lets the length checks pass.
    const found = recovered.opened.find(({ name }) => name !== 'Rat 2');
    // An image made 2.5 seconds into the run must hold at least 1500 ticks. In the first second
    // the bound is negative or 0, so an empty recording passes too.
    const [length = 0, ...others] = found?.dataset.blockLengths ?? [3000];
    // At most the last second is lost, and nothing of a run that has ended.
    expect([others, length >= 1000 * Math.min(3, seconds - 1), length <= 3000], at).toEqual([[], true, true]);
    // Step 2 ends the run, and its images may come from before the end was written. Later ones
    // must have the full length.
    if (step > 2) expect(length, at).toBe(3000);
    // Above 1000 ticks the first three positions, 0, 500 and 999, are sure to exist; the other two
    // may be cut off.
    if (found && length > 1000) expect(samplesOf(found, ticks.slice(0, 3)), at).toEqual(samples.slice(0, 3));
    // Read before the loop, which runs until canUndo is false. Undoing everything must lead back
    // to the one recording with its first name.
    const isUndoable = recovered.history.canUndo;
    while (recovered.history.canUndo) await recovered.history.undo();
    if (isUndoable)
      expect(
        recovered.recordings.recordingHolders.map(({ name }) => name),
        at,
      ).toEqual([first]);
    expect(mainWindow.getReports(), at).toEqual([]);
    await recovered.workspace.close();
  }
  // With no images the loop above would check nothing and still pass.
  expect(images.length).toBeGreaterThan(10);
});

test('a recording goes on without its page, and the next one ends it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {}); // of what the first page has left behind
  const folder = `${getHost().facts.documents}/Long`;
  const before = await Session.open(mainWindow, folder, true);
  const [first] = before.opened;
  const started = first!.setSampling(true);
  await engine.clock.advance(1);
  await started;
  first!.suspend();
  engine.reloadPage();
  await engine.clock.advance(1);

  // The engine has sampled one second before the reload and one after it, which makes the block of
  // 2000 ticks that is expected below.
  const { recordings, workspace } = await Session.open(mainWindow, folder);
  const [recording] = recordings.openedRecordings;
  expect([recording!.isSampling, recordings.anyAreSampling]).toEqual([true, true]);
  const stop = async () => {
    const stopped = recordings.stop();
    await engine.clock.advance(0);
    await stopped;
  };
  await stop();
  expect([recording!.isSampling, recording!.dataset.blockLengths]).toEqual([false, [2000]]);
  void recording!.setSampling(true); // not answered yet
  await stop();
  // A start that had survived the stop would record during this second and add a block.
  await engine.clock.advance(1);
  expect([recording!.idle, recording!.dataset.blockLengths]).toEqual([true, [2000]]);
  await workspace.close();
});

test('the unit that a signal gets while it is recorded also stays where the window crashes, however often', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const folder = `${getHost().facts.documents}/Units`;
  let session = await Session.open(mainWindow, folder, true);
  // Looks into the current session at each call, because the loop below replaces it.
  const signal = () => session.opened[0]!.dataset.signals.recorded[0]!;
  const unitOf = (block: number) => signal().getUnit(block).unwrapOrUndefined()?.unitName;
  const started = session.opened[0]!.setSampling(true);
  await engine.clock.advance(1);
  await started;
  const base = unitOf(0);
  const unit = new UnitCreator(signal().getUnit(0).unwrap().createUnitSys());
  unit.setIsOn(true);
  unit.setUnprefixedUnitName('N');
  const inputs = {
    signalId: signal().id,
    unit: unit.createUnit(),
    blockStart: 0,
    blockEndInclusive: kPrototypeBlock,
    originalUnits: signal().getUnitsForRange(0, kPrototypeBlock),
  };
  const recording = session.opened[0]!;
  await runUserAction(() => new ApplyUnitsConversionAction({ recording, inputs }));

  // The second pass reloads a session that was itself restored. The third undoes the conversion
  // through a history that has come back from disk twice, and the old unit must then outlast a
  // reload as well.
  for (const isUndone of [false, false, true]) {
    if (isUndone) await session.history.undo();
    // Lets the engine finish its work on the change before the page goes away.
    await engine.settle();
    session.opened[0]!.suspend();
    engine.reloadPage();
    session = await Session.open(mainWindow, folder);
    await engine.clock.advance(1);
    expect([session.opened[0]!.isSampling, unitOf(0)]).toEqual([true, isUndone ? base : 'N']);
  }
  const stopped = session.recordings.stop();
  await engine.clock.advance(0);
  await stopped;
  await session.workspace.close();
});
