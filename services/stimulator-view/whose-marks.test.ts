/** The mark of a stimulus stays with the signals of whoever got that, whatever the subjects are called before and after. */
import 'libs/varn-recordings/all-recording-parts';
import { simulation } from 'engine/objects/devices/simulation';
import { advanceUntilDone } from 'engine/testing/advance-until-done';
import type { TestEngine } from 'engine/testing/start-engine';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { makeOutputProxyInfos } from 'libs/zorbel-sys/zorbel-types';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { AddAnnotationsType } from './stimulator-enums';
import { loadShippedWaveformsHere } from './testing/load-waveforms';
import { kStimulatorService } from './testing/protocols';
import { getStimulatorModel } from './util/stimulator-model-access';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const mainWindow = openProjectWindow(kStimulatorService);
const frames = new TestFrames();
let engine: TestEngine;
beforeAll(async () => {
  // Keeps warnings and traces out of the test output.
  for (const method of ['warn', 'trace'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  loadShippedWaveformsHere();
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());
/**
 * The study that is open now. A test that opens it again after a crash has to put the new one
 * here, because the clean-up stops and closes whatever this holds.
 */
let study: Study;
afterEach(async () => {
  await untilDone(study.recording.setSampling(false));
  await untilDone(study.workspace.close());
});

/**
 * Lets the engine go on until the work is done. Results that are not promises may be passed too.
 */
const untilDone = <T>(work: T): Promise<Awaited<T>> => advanceUntilDone(engine, work);

/** Output 1 stimulates the subject of the first two signals, output 2 that of the others. */
const kFirst = [0, 1];
const kSecond = [2, 3];

/**
 * Adds to an opened project the steps that the cases share. Its getters look everything up anew,
 * so they show the present state after each change.
 */
class Study extends OpenedProject {
  get recording() {
    return this.opened[0]!;
  }
  get signals() {
    return this.recording.dataset.signals.recorded;
  }
  /**
   * 0.15 s are three periods at the 20 Hz set in begin(), so new marks arise under the present
   * names. The effects are then completed and a frame is shown, so call this before reading marks.
   */
  async pass(): Promise<void> {
    await engine.clock.advance(0.15);
    await this.recording.completeEffects();
    await engine.settle();
    frames.show();
  }
  /**
   * Goes through the signals one after the other, each waiting for the one before. With isRename
   * false the signals go over to the subject of that name, as the case 'one name, signal by
   * signal,' shows.
   */
  async rename(places: number[], name: string, isRename = true): Promise<void> {
    for (const place of places) await untilDone(this.signals[place]!.uaSetSubject(name, isRename));
  }
  /**
   * Negative steps undo and positive ones redo: -2 makes two undos, 0 does nothing.
   */
  async move(steps: number): Promise<void> {
    const { history } = this;
    for (let left = Math.abs(steps); left > 0; left--) await untilDone(steps < 0 ? history.undo() : history.redo());
  }
  get annotations() {
    return this.recording.dataset.annotations.unwrap() as StandardAnnotations;
  }
  /** On which signals the marks of each output lie. */
  get marks(): string[] {
    const { signals, annotations } = this;
    // Marks at signals 0 and 1 from the protocol named 1 read '1 on 0,1'. A mark without
    // stimulator metadata would read 'undefined on …' and so fail the comparison.
    const described = annotations.sorted.map(({ metadata, signalSet }) => {
      const places = signals.flatMap(({ id }, place) => (signalSet.has(id) ? place : []));
      return `${metadata?.stimulator?.['Protocol name']?.prefixedValue} on ${places}`;
    });
    // However many marks an output has made, each different text stays once, and sorting makes the
    // order independent of time.
    return [...new Set(described)].toSorted();
  }

  /**
   * The signals get their subjects before the outputs are given the same names, and sampling
   * starts last, so that every mark is made with both outputs fully set up.
   */
  async begin(): Promise<void> {
    const { recording, workspace } = this;
    const { deviceManager, dataset } = recording;
    await untilDone(deviceManager.uaClearAllDevices());
    const hubs = deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'RSER-0002');
    await untilDone(deviceManager.uaAddDevices(hubs));
    await this.pass();
    dataset.subjects.uaSetMultiSubject(true);
    await this.rename(kFirst, 'ada');
    await this.rename(kSecond, 'ben');
    const model = getStimulatorModel(recording);
    // Expects two outputs, as there are two names. Index 0 gives the protocol '1' for ada, index 1
    // gives '2' for ben.
    for (const [index, output] of deviceManager.deviceProxies.flatMap(one => makeOutputProxyInfos(one)).entries()) {
      dataset.subjects.getAllOutputSubjects()[index]!.uaSetSubject(['ada', 'ben'][index]!);
      await untilDone(model.uaCreateNewProtocol());
      const protocol = model.mostRecentProtocol!;
      protocol.uaSetName(`${index + 1}`);
      await untilDone(protocol.uaTieOutput(output));
      protocol.uaAddAnnotations(AddAnnotationsType.WithEachStimulus);
      // Enough repeats for the stimulation to outlast any case.
      protocol.activeStage.activeWaveformSettings!.get('commonRepeats')!.uaSetValue(1e9);
      protocol.activeStage.activeWaveformSettings!.get('frequency')!.uaSetValue(20);
      await untilDone(protocol.uaEnable());
    }
    await untilDone(workspace.save());
    await untilDone(recording.setSampling(true));
    await this.pass();
  }
  /**
   * Ends the page without saving, so whatever comes back later was either saved before or written
   * along the way. The engine itself stays and runs on for 0.15 s without a page.
   */
  async losePage(): Promise<void> {
    for (const recording of this.opened) recording.suspend();
    // A change still in progress becomes a finished step here, before the page goes.
    this.history.commitAnyUnfinishedAction(true);
    await engine.settle();
    this.die();
    engine.reloadPage();
    await engine.clock.advance(0.15);
  }
  /**
   * Gives a new object for the same folder. The old one is dead by then, so callers must go on
   * with the result.
   */
  async openAgain(): Promise<Study> {
    await untilDone(getDevices().searchForDevices());
    const study = await untilDone(Study.open(mainWindow, this.project.getProjectFolderPath()));
    await study.pass();
    return study;
  }
}

interface Change {
  make(study: Study): unknown;
  /** Where the marks lie from then on, and when it is undone, unless they stay where they are. */
  marks?: [since: string[], undone: string[]];
}
/**
 * The usual result: '1 on 0,1' and '2 on 2,3'.
 */
const kTheirs = [`1 on ${kFirst}`, `2 on ${kSecond}`];
/**
 * Written as the marks getter joins places, for all eight signals.
 */
const kAll = '0,1,2,3,4,5,6,7';
const changes: Record<string, Change> = {
  'another name': { make: study => study.rename(kFirst, 'eve') },
  'two other names': {
    // The pass in between lets marks arise while the name is eve, and these have to follow to zoe
    // as well.
    make: async study => {
      await study.rename(kFirst, 'eve');
      await study.pass();
      await study.rename(kFirst, 'zoe');
    },
  },
  'each other’s names': {
    // The swap goes by way of eve, so that the two subjects never bear the same name at once.
    make: async study => {
      await study.rename(kFirst, 'eve');
      await study.rename(kSecond, 'ada');
      await study.rename(kFirst, 'ben');
    },
  },
  // Their outputs stimulate nobody in particular then.
  'one name, signal by signal,': {
    // Older marks of output 1 follow their signals to ben, who then has 0 to 3. No signal is left
    // to ada, so new marks of output 1 lie on all eight, and they stay there after the undo.
    make: study => study.rename(kFirst, 'ben', false),
    marks: [
      ['1 on 0,1,2,3', `1 on ${kAll}`, '2 on 0,1,2,3'],
      [kTheirs[0]!, `1 on ${kAll}`, kTheirs[1]!],
    ],
  },
  'one name for all signals': {
    // Neither ada nor ben has a signal left, so both outputs mark everything. Undoing brings only
    // the earlier marks back to their own signals.
    make: ({ recording }) => recording.dataset.subjects.uaSetAllChannelsSubject('zoe'),
    marks: [
      [`1 on ${kAll}`, `2 on ${kAll}`],
      [kTheirs[0]!, `1 on ${kAll}`, `2 on ${kAll}`, kTheirs[1]!],
    ],
  },
};

/**
 * Each gives the new study if it had to be opened again, or undefined if the old one is still in
 * use.
 */
const events: Record<string, (study: Study, steps: number) => Promise<Study | undefined>> = {
  'undo and redo': async (study, steps) => {
    // Ends where it began, so the marks must be the same as before the event.
    for (const direction of [-steps, steps]) {
      await study.move(direction);
      await study.pass();
    }
    return undefined;
  },
  'a crash of the window': async study => {
    await study.losePage();
    return study.openAgain();
  },
  'a crash of the program': async study => {
    await study.losePage();
    // Here the engine's side goes too, not just the page.
    simulation.killService();
    await engine.settle();
    engine.connection.hurry();
    await engine.settle();
    return study.openAgain();
  },
  'the end of the block and a crash': async study => {
    // The block is complete before the crash, unlike in the two cases above.
    await untilDone(study.recording.setSampling(false));
    await study.losePage();
    return study.openAgain();
  },
};

/**
 * Five changes with four events make twenty tests.
 */
const cases = Object.keys(changes).flatMap(change => Object.keys(events).map(event => [change, event] as const));
test.each(cases)(
  'subjects get %s while they are stimulated, then comes %s, and all is undone',
  async (change, event) => {
    // A change that names no marks must leave them where they were, both after it and after its
    // undo.
    const { make, marks: [since, undone] = [kTheirs, kTheirs] } = changes[change]!;
    study = await untilDone(Study.open(mainWindow, `${getHost().facts.documents}/${change} ${event}`, true));
    await study.begin();
    const before = study.history.currentPositionIndex;
    await make(study);
    await study.pass();
    expect(study.marks).toEqual(since);
    // Counted and not fixed, since the changes take different numbers of steps.
    const steps = study.history.currentPositionIndex - before;
    study = (await events[event]!(study, steps)) ?? study;
    expect(study.marks).toEqual(since);
    // After a crash this undoes in the reopened study what was done in the lost one, so the
    // history must have survived too.
    await study.move(-steps);
    await study.pass();
    expect([study.marks, study.signals[0]!.subject.name]).toEqual([undone, 'ada']);
  },
);

test('what is written about a mark stays there when the window crashes before its block ends', async () => {
  study = await untilDone(Study.open(mainWindow, `${getHost().facts.documents}/Text`, true));
  await study.begin();
  // A function, because the study and its annotations are other objects after the crash.
  const first = () => study.annotations.sorted[0]!;
  first().uaSetName('Twitch');
  await study.workspace.saveDuringSession();
  // The new name and the tag come after the save, so the saved state alone could not bring them
  // back.
  first().uaSetName('No twitch');
  first().uaAddTag('seen');
  await study.losePage();
  study = await study.openAgain();
  expect([first().name, first().tags.map(({ name }) => name)]).toEqual(['No twitch', ['seen']]);
});
