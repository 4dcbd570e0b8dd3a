/*
 * Checks that signals, subjects and recordings keep their identity while names, devices and
 * projects change. `Study` listens to the events of a dataset and keeps its own table of names;
 * `look()` compares that table with the dataset and the engine, then returns lines of text for the
 * tests to compare. `KeepingStudy` adds a generator, an annotation, a group and a table cell that
 * refer to signals by name, and widens `look()` with them. Tests share one engine and one window
 * but open folders of their own, and they settle after steps before they look.
 */
import 'app/region-generators/time-generator';
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { defaultGenerator } from 'app/region-generators/region-generator';
import { RegionGeneratorList } from 'app/region-generators/region-generator-list';
import { simulation } from 'engine/objects/devices/simulation';
import type { TestEngine } from 'engine/testing/start-engine';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { runUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import {
  ExportedRecordingSettings,
  ExportRecordingSettingsAction,
} from 'libs/varn-project/exported-recording-settings';
import { makeRandom } from 'libs/varn-testing/make-random';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { recordFor, settleRecording } from 'services/device-recording/testing/recording-run';
import { kGroupsService } from 'services/groups/groups-interfaces';
import { GroupsProjectModel } from 'services/groups/groups-project-model';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { TableDatasetSubject } from 'services/table-view/table/table-dataset-subject';
import { TableProjectModel } from 'services/table-view/table-project-model';
import { getTableViewAccess } from 'services/table-view/table-view-access';
import { kTableViewId } from 'services/table-view/table-view-interfaces';
import { ApplyUnitsConversionAction } from 'services/unit-conversion/apply-units-conversion-action';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
/**
 * The chart supplies the lanes for look(). Groups, regions and the table are what KeepingStudy and
 * its tests reach through the project.
 */
const mainWindow = openProjectWindow({
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kGroupsService, modelFactory: () => new GroupsProjectModel() },
    { id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) },
    { id: kTableViewId, modelFactory: () => new TableProjectModel() },
  ],
});
const testFrames = new TestFrames(); // nothing is drawn here
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

/**
 * An open project seen from its first recording. The fields below are set after super() has
 * returned, so `opened` has to be filled by then. Recordings made later are not listened to.
 */
class Study extends OpenedProject {
  readonly recording = requireExists(this.opened[0]);
  readonly dataset = this.recording.dataset;
  readonly devices = this.recording.deviceManager;
  /** What somebody who keeps things under names and subjects believes the signals to be, by hearsay. */
  private readonly believed = new Map<string, { name: string; subject: string }>();
  /**
   * One entry for each event whose former name or subject was not what the table held. look()
   * expects none.
   */
  private readonly misled: string[] = [];

  /**
   * The table is filled before the listener is registered, so that the first event already has
   * something to be compared with.
   */
  constructor(...args: ConstructorParameters<typeof OpenedProject>) {
    super(...args);
    this.believeWhatIsThere();
    this.dataset.register(event => {
      // Signals that were added are entered as they are, as there is nothing former to check.
      if (event.type === 'recorded signals changed') this.believeWhatIsThere(event.added);
      if (event.type !== 'signal renamed' && event.type !== 'signal subject changed') return;
      const { displayName, subject } = requireExists(this.dataset.signals.get(event.id));
      const known = this.believed.get(event.id.localId);
      if (!known) return this.believeWhatIsThere([event.id]); // a new calculated one
      // Each kind of event speaks of one property, and only that one is compared and replaced. The
      // other stays as it was known.
      const [former, now] =
        'formerName' in event
          ? [{ name: event.formerName }, { name: displayName }]
          : [{ subject: event.formerSubject }, { subject: subject.name }];
      // If EMG/rat is known and an event says the former name was ECG, this gives ECG/rat, which
      // differs, and the event is noted.
      const told = { ...known, ...former };
      if (told.name !== known.name || told.subject !== known.subject) {
        this.misled.push(`${JSON.stringify(event)}, but it was ${known.name}/${known.subject}`);
      }
      // Changes the entry within the map. The new value comes from the dataset, as the events are
      // asked only for the former one.
      Object.assign(known, now);
    });
  }
  /**
   * Signals that are gone keep their entries, so one that returns is still known under its
   * localId.
   */
  private believeWhatIsThere(ids: readonly SignalId[] = this.dataset.signals.ids): void {
    for (const id of ids) {
      const { displayName: name, subject } = requireExists(this.dataset.signals.get(id));
      this.believed.set(id.localId, { name, subject: subject.name });
    }
  }

  /**
   * Looks the name up at the time of the call, so a step has to use the name that earlier steps
   * left behind.
   */
  signal(name: string): Signal {
    return requireExists(this.dataset.signals.find(name), name);
  }
  /**
   * Asked for on each use and not stored. It fails if the chart has no view for this recording.
   */
  get channels() {
    return requireExists(getChartViewAccess(this.project)?.getViewForDataset(this.recording.id)).channelDescriptors;
  }

  settle = () => settleRecording(engine, this.recording);

  /** Signals with subject, colour and unit of new data, and the lanes; after all who know of them have agreed. */
  look(): string[] {
    const { datasetSys, signals } = this.dataset;
    const names = signals.all.map(nameOf);
    // Calculated signals are included, so each signal in the dataset needs a zorbelId by the time
    // of a look.
    const inEngine = signals.all.map(
      ({ id }) => `${datasetSys.getChannelName(id.zorbelId!)}/${datasetSys.getSubjectOnChannel(id.zorbelId!)}`,
    );
    expect(names, 'as the engine calls them').toEqual(inEngine);
    // The pair has to be unique, not the name: ECG/rat and ECG/cow may stand side by side, two of
    // ECG/rat may not.
    expect(new Set(names).size, 'each with a name of its own').toBe(names.length);
    // Signals that were never heard of, such as new calculated ones, are entered first. What
    // follows therefore tests only those already known.
    this.believeWhatIsThere(signals.ids.filter(({ localId }) => !this.believed.has(localId)));
    const heard = signals.ids.map(({ localId }) => this.believed.get(localId));
    // The noted events are part of the same comparison, so a failure shows both the wrong names
    // and the events that led there.
    expect([heard.map(one => one && `${one.name}/${one.subject}`), this.misled], 'as listeners know them').toEqual([
      names,
      [],
    ]);
    this.believeWhatIsThere();
    const lanes = this.channels.all.map(lane => lane.signals(this.dataset).map(nameOf).join('+'));
    // Pressure without a subject, in colour 4 and in kPa, reads 'Pressure/ 4 kPa'. The lanes come
    // last, with signals that share a lane joined by '+'.
    return [...signals.all.map(one => `${nameOf(one)} ${one.colorIndex} ${unitOf(one)}`), `lanes ${lanes.join(' ')}`];
  }

  // What users do

  rename = (from: string, to: string) => this.signal(from).uaSetSignalName(to);
  /**
   * Subjects are expected in lower case afterwards, so 'Rat' is looked for as 'rat'.
   */
  type = (subject: string) => this.dataset.subjects.uaSetAllChannelsSubject(subject);
  separate = (multiple: boolean) => this.dataset.subjects.uaSetMultiSubject(multiple);
  /**
   * Being an arrow field, this can be handed on as a step without binding, as several tests do.
   */
  clear = () => this.devices.uaClearAllDevices();
  add = (serial: string) => this.devices.uaAddDevices([hardware(serial)]);
  /**
   * The device at `place` must exist; with the default it is the first one.
   */
  swap = (serial: string, place = 0) =>
    this.devices.uaSwitchHardwareForDevice(this.devices.deviceProxies[place]!.id, hardware(serial).info);
  /**
   * Does nothing, without failing, for a signal that has no stream settings.
   */
  switchOff = (name: string) => this.signal(name).streamSettings?.uaUpdateSetting(undefined, '.enabled', false);
  /**
   * The result is named after its source: EMG gives 'EMG low-pass'.
   */
  filter = (name: string) =>
    defineSignalCalculation()
      .simple('LowPass', [this.signal(name)], [40])
      .build(this.dataset)
      .commit();
  convert(name: string, to: string) {
    const { id, getUnit } = this.signal(name);
    // `getUnit` was taken off its signal and needs it back as `this`. The prototype block stands
    // for data still to come, whose unit the looks report.
    const original = getUnit.call(this.signal(name), kPrototypeBlock).unwrap();
    const unit = new UnitCreator(original.createUnitSys());
    unit.setUnprefixedUnitName(to);
    // The looks report only the name of a unit, so no expectation here depends on this value.
    unit.setUnitValue2('5');
    unit.setIsOn(true);
    // The range begins and ends at the prototype block, which is why a single original unit goes
    // with it.
    const place = { blockStart: kPrototypeBlock, blockEndInclusive: kPrototypeBlock };
    const inputs = { signalId: id, unit: unit.createUnit(), ...place, originalUnits: [original] };
    return runUserAction(() => new ApplyUnitsConversionAction({ recording: this.recording, inputs }));
  }
  /**
   * A method, unlike its neighbours, so it has to be called on the study or bound when it is
   * handed on as a step.
   */
  record = () => recordFor(engine, this.recording, 1);
}

/**
 * A signal without a unit gives undefined, which look() writes out as that word.
 */
const unitOf = (signal: Signal) => signal.getUnit(kPrototypeBlock).unwrapOrUndefined()?.unitName;
const nameOf = ({ displayName, subject }: Signal) => `${displayName}/${subject.name}`;
const hardware = (serial: string) => requireExists(getDevices().all.find(({ info }) => info.serial === serial));

/**
 * Callers await the result, so a step may return a promise or nothing.
 */
type Step = (study: Study) => unknown;

/** A new recording has a Q8-0001, with ECG, EMG, Respiration, Pulse, Pressure, Chest, Skin and Flow. */
const cases: Record<string, { given?: Step[]; steps: Step[]; expected: string[] }> = {
  'a conversion is that of the unit for which it was made': {
    steps: [
      s => s.convert('Pressure', 'kPa'),
      s => s.swap('Q8-0002'),
      s => s.convert('O2', 'kPa'),
      s => s.swap('Q8-0001'),
    ],
    expected: ['ECG/ 0 mV', 'Pressure/ 4 kPa'],
  },
  'other hardware gives its names, and no numbers': {
    steps: [s => s.swap('Q8-0002'), s => s.add('Q8-0001'), s => s.swap('Q8-0001')],
    expected: ['ECG/ 0 mV', 'EMG/ 1 mV', 'EMG (1)/ 8 mV', 'O2/ 12 %'],
  },
  'a device that is added begins with nothing of the one that was removed': {
    steps: [
      s => s.rename('ECG', 'Aortic'),
      s => s.signal('Aortic').uaSetColorIndex(5),
      s => s.convert('Aortic', 'mmHg'),
      s => s.channels.uaMoveSignal(s.signal('Pulse'), s.channels.all[3]!, s.channels.all[0]!),
      s => s.channels.uaRemoveAt(s.channels.all[1]!, 1),
      s => s.clear(),
      s => s.add('Q8-0002'),
    ],
    expected: ['EMG/ 0 mV', 'lanes EMG/ Force/ pH/ pH temperature/ O2/ CO2/ Temperature/ ECG/'],
  },
  'nor does it go on in data that are not its own': {
    given: [s => s.record(), s => s.filter('Pressure')],
    steps: [s => s.clear(), s => s.add('Q8-0002')],
    expected: ['Pressure/ 4 mmHg', 'EMG (1)/ 8 mV', 'O2/ 12 %'],
  },
  'a calculation of a signal without data does not go on with another one': {
    given: [s => s.filter('Pressure')],
    steps: [s => s.clear(), s => s.add('Q8-0002')],
    expected: ['EMG/ 0 mV', 'Pressure/ 4 V', 'O2/ 5 %'],
  },
  'signals without data are called after their new inputs': {
    given: [s => s.switchOff('Pressure'), s => s.record()],
    steps: [s => s.swap('Q8-0002')],
    expected: ['ECG/ 0 mV', 'O2/ 4 %', 'Flow/ 7 V'],
  },
  'units from a settings file are no conversions': {
    given: [s => new ExportedRecordingSettings(s.recording).applyUnitsTo(s.dataset)],
    steps: [s => s.swap('Q8-0002')],
    expected: ['pH/ 2 pH', 'O2/ 4 %'],
  },
  'but the same device does': {
    given: [s => s.record()],
    steps: [s => s.rename('EMG', 'Arm'), s => s.clear(), s => s.add('Q8-0001')],
    expected: ['Arm/ 1 mV', 'Flow/ 7 L/s'],
  },
  'two equal devices': {
    steps: [
      s => s.clear(),
      s => s.add('Q4-0001'),
      s => s.rename('ECG', 'Heart'),
      s => s.add('Q4-0002'),
      s => s.rename('Heart', ''),
      s => s.type('Rat'),
    ],
    expected: ['ECG/rat 0 V', 'ECG (1)/rat 4 V', 'Sine wave (1)/rat 7 V'],
  },
  'names stay whose they are when a subject is typed': {
    given: [s => s.filter('EMG')],
    steps: [
      s => s.rename('Respiration', 'Pressure'),
      s => s.rename('ECG', 'EMG low-pass'),
      s => s.type('Rat'),
      s => s.type('Rat 2'),
    ],
    expected: [
      'EMG low-pass (1)/rat 2 0 mV',
      'Pressure (1)/rat 2 2 V',
      'Pressure/rat 2 4 mmHg',
      'EMG low-pass/rat 2 8 mV',
    ],
  },
  'whoever comes to a subject leaves the names to those that are there, and finds its own again': {
    steps: [
      s => s.separate(true),
      s => s.signal('Skin').uaSetSubject('Cow'),
      s => s.rename('Skin', 'ECG'),
      s => s.signal('ECG').uaSetSubject('Cow'),
    ],
    expected: ['ECG (1)/cow 0 mV', 'ECG/cow 6 µS'],
  },
  'once all have one subject again, names are whose they were': {
    given: [s => s.add('Q8-0002')],
    steps: [
      s => s.separate(true),
      async s => {
        // Goes from the last signal to the first, on a copy, as toReversed() leaves the list
        // alone.
        for (const signal of s.dataset.signals.recorded.toReversed()) {
          // Inputs 0 to 7, those of the first device, become Rat, and those from 8 on become Cow.
          // A signal without an input index counts as 0.
          await signal.uaSetSubject((signal.inputIndex ?? 0) < 8 ? 'Rat' : 'Cow');
        }
      },
      s => s.signal('ECG').uaSetSubject('Cow'),
      s => s.separate(false),
    ],
    expected: ['ECG/ 0 mV', 'EMG/ 1 mV', 'EMG (1)/ 8 mV', 'ECG (1)/ 15 V'],
  },
  'a number that is left of two equal names comes back when subjects are taken back': {
    given: [s => s.add('Q8-0002'), s => s.filter('EMG (1)'), s => s.swap('Q4-0001')],
    steps: [s => s.type('Rat'), s => s.separate(true), s => s.type('Cow')],
    expected: ['EMG/cow 8 mV', 'EMG low-pass/cow 0 mV'],
  },
  'names that become free are taken, and given back': {
    steps: [
      s => s.rename('ECG', 'EMG'),
      s => s.rename('EMG', 'Muscle'),
      s => s.rename('EMG', ''),
      s => s.rename('Muscle', ''),
      s => s.rename('Flow', 'Air'),
      s => s.rename('Skin', 'Air'),
      s => s.rename('Air', 'Breath'),
    ],
    expected: ['ECG/ 0 mV', 'EMG/ 1 mV', 'Air/ 6 µS', 'Breath/ 7 L/s'],
  },
  'a calculated signal is called after its source': {
    given: [s => s.filter('EMG')],
    steps: [s => s.rename('EMG', 'Biceps')],
    expected: ['Biceps/ 1 mV', 'Biceps low-pass/ 8 mV'],
  },
};

/**
 * Gives each case a folder of its own, since the titles are not used as paths.
 */
let number = 0;
test.each(Object.entries(cases))(
  '%s: also undone, and read from its file',
  async (_what, { given = [], steps, expected }) => {
    const folder = `${getHost().facts.documents}/Identity ${number++}`;
    const first = await Study.open(mainWindow, folder, true);
    await first.settle();
    // What `given` does comes before the first noted position, so goThrough() does not undo it.
    for (const step of given) await step(first);
    await first.settle();
    // Saved here and not again before the folder is copied, so the copy has the steps of the case
    // without a save after them.
    await first.workspace.save();
    // Steps that the history takes for one are undone as one.
    const looks = new Map([[first.history.currentPositionIndex, first.look()]]);
    for (const step of steps) {
      await step(first);
      await first.settle();
      // If the history starts at 3 and three steps lead to 4, 4 and 5, there are looks for 3, 4
      // and 5, and the one for 4 is that after the second step.
      looks.set(first.history.currentPositionIndex, first.look());
    }
    const last = first.look();
    // `expected` names only the telling lines; others may be there, in whatever order.
    expect(last).toEqual(expect.arrayContaining(expected));

    // Walks back through the noted positions and then forward to the end. It leaves the study
    // where it found it, so it can be followed by a save or by another look at the last state.
    const goThrough = async (study: Study, when: string) => {
      for (const [position, look] of [...looks].toReversed()) {
        // The first round undoes nothing, as the study already stands at the last position. Later
        // rounds undo as many steps as lie between two looks.
        while (study.history.currentPositionIndex > position) await study.history.undo();
        await study.settle();
        expect(study.look(), `undone ${when} to ${position}`).toEqual(look);
      }
      while (study.history.canRedo) await study.history.redo();
      await study.settle();
      expect(study.look(), `done again ${when}`).toEqual(last);
    };
    await goThrough(first, 'at once');
    // Work still under way in the engine is let finish, so that the copy is not taken in the
    // middle of it.
    await engine.settle();
    fs.cpSync(folder, `${folder} killed`, { recursive: true });
    await first.workspace.save();
    await first.workspace.close({ isSaved: true });

    // Only the look is compared here. The steps are gone through once more in the copy below.
    const saved = await Study.open(mainWindow, folder);
    await saved.settle();
    expect(saved.look(), 'saved and opened').toEqual(last);
    await saved.workspace.close();
    const killed = await Study.open(mainWindow, `${folder} killed`);
    await killed.settle();
    expect(killed.look(), 'opened after the program was killed').toEqual(last);
    // The positions noted in the first project are used again, so the history in the copy must
    // have the same ones.
    await goThrough(killed, 'after the program was killed');
    await killed.workspace.close();
  },
);

test('a device that comes back leaves the data alone that another one recorded under its numbers', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Identity`, true);
  await study.settle();
  // The device is replaced before anything is recorded, so the data come from Q8-0002.
  for (const step of [study.clear, () => study.add('Q8-0002'), () => study.record()]) await step();
  // Goes back to before the devices were changed, which brings Q8-0001 back, while what was
  // recorded stays.
  while (study.history.canUndo) await study.history.undo();
  await study.settle();
  // The signals with data keep colours 0 to 7. Those of the device that came back follow from 8
  // on, so Pressure, with colour 4 in a new recording, now has 8 + 4 = 12.
  expect(study.look()).toEqual(expect.arrayContaining(['EMG/ 0 mV', 'O2/ 4 %', 'ECG (1)/ 8 mV', 'Pressure/ 12 mmHg']));
  const shown = study.channels.all.flatMap(lane => lane.signals(study.dataset).map(nameOf));
  // Sorted, because the order of lanes is not the question. A signal in two lanes, or in none,
  // would make the lists differ.
  expect(shown.toSorted(), 'each in one lane').toEqual(study.dataset.signals.all.map(nameOf).toSorted());
  await study.workspace.close();
});

test('a recording made from a settings file has the names and subjects of that from which the file was made', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Settings`, true);
  await study.settle();
  await study.rename('ECG', 'Heart');
  // ECG is free by now, as its first owner has become Heart. The ECG of the device added next has
  // to take a number.
  await study.rename('Chest', 'ECG');
  await study.add('Q8-0002');
  await study.settle();
  const namesIn = ({ dataset }: typeof study.recording) => dataset.signals.all.map(nameOf);
  const file = `${getHost().facts.documents}/Two units.vtxset`;
  // Writes the file, makes a recording from it and compares that one, the last opened, with the
  // source. The order of the signals counts as well.
  const compare = async () => {
    await new ExportRecordingSettingsAction(study.recording, file).doAsync();
    await study.project.createRecordingFromSettingsAsync(file);
    await study.settle();
    expect(namesIn(requireExists(study.opened.at(-1)))).toEqual(namesIn(study.recording));
    return namesIn(study.recording);
  };
  await study.type('Rat');
  expect(await compare()).toEqual(expect.arrayContaining(['Heart/rat', 'ECG/rat', 'ECG (1)/rat']));
  await study.separate(true);
  // The first eight belong to the first device. With subjects of their own, the ECG of the second
  // no longer clashes and is expected as 'ECG/cow', without a number.
  for (const signal of study.dataset.signals.recorded.slice(8)) await signal.uaSetSubject('Cow');
  expect(await compare()).toEqual(expect.arrayContaining(['Heart/', 'ECG/', 'ECG/cow']));

  // Earlier versions stored each signal with its subject.
  const settings = JSON.parse(await getHost().loadText(file));
  delete settings.channels;
  const { signals } = settings.recording.state.dataset;
  // Turns { version: 2, a: 1 } into { state: { a: 1, _subject: ... }, version: 1 }: the old
  // version number is dropped and the remaining fields move one level down.
  signals.items = signals.items.map(({ version: _, ...state }: { version: number }) => ({
    state: { ...state, _subject: { name: 'Dog', version: 4 } },
    version: 1,
  }));
  // Written over the exported file, so the next recording is made from the changed settings.
  fs.writeFileSync(file, JSON.stringify(settings));
  await study.project.createRecordingFromSettingsAsync(file);
  await study.settle();
  expect(namesIn(requireExists(study.opened.at(-1)))).toEqual(expect.arrayContaining(['Heart/dog', 'ECG/dog']));
  await study.workspace.close();
});

test('a settings file serves whichever devices came and went before it was made', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Came and went`, true);
  await study.settle();
  const file = `${getHost().facts.documents}/Came and went.vtxset`;
  // Describes the signals of the newest recording in the way of look(), but without its lanes and
  // its checks, as the copy has no Study of its own.
  const lookOfCopy = async () => {
    await study.settle();
    await new ExportRecordingSettingsAction(study.recording, file).doAsync();
    await study.project.createRecordingFromSettingsAsync(file);
    await study.settle();
    const { signals } = requireExists(study.opened.at(-1)).dataset;
    return signals.all.map(one => `${nameOf(one)} ${one.colorIndex} ${unitOf(one)}`);
  };
  for (const step of [study.clear, () => study.add('Q8-0002')]) await step();
  // Changed before there are data, so the copy has to get the colour from the settings. CO2 is
  // expected to keep its 5.
  await study.signal('O2').uaSetColorIndex(11);
  expect(await lookOfCopy()).toEqual(expect.arrayContaining(['CO2/ 5 %', 'O2/ 11 %']));
  await study.convert('Force', 'N');
  // Its signals stay, as they have data. A recording without data has none.
  for (const step of [study.record.bind(study), study.clear]) await step();
  // The copy has no signals, while the study keeps its eight, which have data.
  expect([await lookOfCopy(), study.dataset.signals.length]).toEqual([[], 8]);
  await study.add('Q4-0001');
  // The new device continues after the eight signals that stayed, so its first free colour is 8,
  // also in the copy.
  expect(await lookOfCopy(), 'with units of their own').toContain('Respiration/ 8 V');
  // Nothing on the way may have been reported in the window.
  expect(mainWindow.getReports()).toEqual([]);
  await study.workspace.close();
});

test('in a recording made from another one, or from a settings file, results wait for their signals', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Other order`, true);
  await study.settle();
  for (const step of [study.clear, () => study.add('Q4-0001')]) await step();
  await study.settle();
  // Both results are made while their sources exist. The sources then go with the device, and the
  // results are left to wait.
  for (const name of ['ECG', 'Respiration']) await study.filter(name);
  await study.convert('Respiration', 'L');
  await study.clear();
  await study.settle();
  const file = `${getHost().facts.documents}/Other order.vtxset`;
  await new ExportRecordingSettingsAction(study.recording, file).doAsync();
  await study.project.createRecordingFromSettingsAsync(file);
  await study.project.createSessionFromRecordingAsync(study.recording, {});
  // Three recordings take part: the study's own, the one from the settings file and the one made
  // from the recording.
  for (const { dataset, deviceManager } of study.opened) {
    // Q8-0002 comes first this time, so the inputs for which the calculations were made are not at
    // the numbers they had.
    for (const serial of ['Q8-0002', 'Q4-0001']) await deviceManager.uaAddDevices([hardware(serial)]);
    await study.settle();
    const sources = getSignalCalculations(dataset).all.flatMap(({ definition }) => definition.inputSources);
    // A source that is not found stays undefined in the list and fails the comparison.
    const names = sources.map(id => id && dataset.signals.get(id)?.displayName);
    // The low-pass of Respiration is expected in L, the unit to which its source was converted
    // before the device left.
    expect([names, dataset.signals.calculated.map(unitOf)]).toEqual([
      ['ECG', 'Respiration'],
      ['V', 'L'],
    ]);
  }
  await study.workspace.close();
});

test('an input that was off gives its number to another one, with nothing of its own, and has it back', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Off`, true);
  await study.settle();
  // Switched off before recording, so Pressure is the signal without data among those that have
  // some.
  await study.switchOff('Pressure');
  await study.signal('Pressure').uaSetColorIndex(11);
  await study.record();
  const before = study.look();
  for (const step of [study.clear, () => study.add('Q8-0002')]) await step();
  await study.settle();
  // The first input of the new device gets the free number, with colour 4 and not the 11 given to
  // Pressure. Force, the next one, goes on at 8.
  expect(study.look()).toEqual(expect.arrayContaining(['Flow/ 7 L/s', 'EMG (1)/ 4 mV', 'Force/ 8 V']));
  // In the lanes the new signal comes after Flow, not in the place that Pressure had.
  expect(study.look().at(-1)).toMatch(/^lanes ECG.* Flow. EMG \(1\)/);
  // Two steps, the adding and the clearing, lead back to the look taken after recording.
  for (let step = 0; step < 2; step++) await study.history.undo();
  await study.settle();
  expect(study.look()).toEqual(before);
  await study.workspace.close();
});

/** Has what others keep under the names of its first recording, of two of its signals, and of its subject. */
class KeepingStudy extends Study {
  /**
   * Reached through a static instance, not through the project as groups and tables are.
   */
  get generators() {
    return requireExists(RegionGeneratorList.instance);
  }
  get annotations() {
    return this.dataset.annotations.unwrap() as StandardAnnotations;
  }

  /** Colours tell signals apart whatever they are called: nobody changes them here. */
  async keep(): Promise<void> {
    // The place in the list becomes part of the colour, so 101 and 104 are the second and the
    // fifth signal: EMG and Pressure with a Q8-0001.
    for (const [place, signal] of this.dataset.signals.recorded.entries()) signal.setColorIndex(100 + place);
    // The subject and the data come first, as the annotation lies at tick 500 of block 0 and the
    // group and the table refer to the subject.
    await this.type('Rat');
    await this.record();
    const subject = new SubjectDescriptor('Rat');
    this.annotations.uaCreateAtEnd(makeTickPosition(0, 500), SignalSet.create(this.dataset, subject), 'Grip', 3);
    const signals = kKept.map(color => this.signalOf(color)?.displayName ?? '');
    await this.generators.uaAddGenerator({ ...defaultGenerator(), signals, recordings: [this.recording.id] });
    await this.project.groups.uaCreateGroup({ groupId: 'Controls', showProperties: false });
    await this.project.groups.get('Controls')?.uaAddSubjectToGroup(subject);
    // Only the first of the kept signals is left out of the table, which look() checks by its
    // colour.
    const leftOut = signals.slice(0, 1);
    await this.table.uaSetCellInclusion(new TableDatasetSubject('rat', this.recording.id), leftOut, false);
  }
  get table() {
    return requireExists(getTableViewAccess(this.project)?.dataAccess);
  }
  /** The colours of signals whose values the table leaves out. */
  get leftOut(): number[] {
    return this.dataset.signals.all.flatMap(({ displayName, subject, colorIndex }) =>
      this.table.cellsAreIncluded(this.recording.id, subject.name, displayName) ? [] : [colorIndex],
    );
  }
  signalOf(color: number): Signal | undefined {
    return this.dataset.signals.all.find(({ colorIndex }) => colorIndex === color);
  }

  override look(): string[] {
    // The generator made by keep() is the first one. Those that a test adds later are not looked
    // at here.
    const { signals = [], recordings } = requireExists(this.generators.generators[0]);
    const subjects = this.annotations.sorted.map(({ signalSet }) => signalSet.subject?.name ?? 'all');
    const members = this.project.groups.get('Controls')?.subjects.map(({ name }) => name);
    expect(recordings, 'the recording of the generator').toEqual([this.recording.id]);
    // The generator may cover more than the kept signals, since it goes by names and several
    // subjects can share one.
    expect(this.covered, 'signals of the generator').toEqual(expect.arrayContaining(this.kept));
    // Exactly the signal with colour 101 has to be left out, or none if that signal is gone.
    expect(this.leftOut, 'left out of the table').toEqual(this.kept.filter(color => color === kKept[0]));
    // An annotation may be for all signals, or for a subject that at least one signal has.
    const known = ['all', ...this.dataset.signals.all.map(({ subject }) => subject.name)];
    expect(known, 'subjects of annotations').toEqual(expect.arrayContaining(subjects));
    // The two lines are added at the end, so slice(-2) gives the group and then what is kept.
    return [...super.look(), `group ${members}`, `kept ${signals} ${recordings} ${subjects}`];
  }
  /**
   * Those of the two signals that still exist; one may have gone with its device.
   */
  get kept(): number[] {
    return kKept.filter(color => this.signalOf(color));
  }
  get covered(): number[] {
    const names = this.generators.generators[0]?.signals ?? [];
    return this.dataset.signals.all.flatMap(one => (names.includes(one.displayName) ? one.colorIndex : []));
  }
}
/**
 * Declared after the class, which works because its methods read it only when they run.
 */
const kKept = [101, 104];

test('generators, annotations and groups follow new names in the same step', async () => {
  const study = await KeepingStudy.open(mainWindow, `${getHost().facts.documents}/Kept`, true);
  await study.settle();
  await study.keep();
  const renameRecording = () => study.project.uaSetRecordingName(study.recordings.recordingHolders[0]!, 'First');
  // Each step with what it should leave behind. When ECG becomes EMG, the generator has to stay
  // with Biceps and not go over to the new bearer of its former name.
  const steps: [step: () => unknown, kept: string, members: string][] = [
    [() => {}, 'kept EMG,Pressure Recordings/Recording 1.vtxrec rat', 'rat'],
    [() => study.rename('EMG', 'Biceps'), 'kept Biceps,Pressure Recordings/Recording 1.vtxrec rat', 'rat'],
    [() => study.rename('ECG', 'EMG'), 'kept Biceps,Pressure Recordings/Recording 1.vtxrec rat', 'rat'],
    // It leaves the groups of its former name.
    [() => study.type('Cow'), 'kept Biceps,Pressure Recordings/Recording 1.vtxrec cow', ''],
    [renameRecording, 'kept Biceps,Pressure Recordings/First.vtxrec cow', ''],
  ];
  const kept = async (step: () => unknown) => {
    await step();
    await study.settle();
    return study.look().slice(-2);
  };
  const { sessionRecording } = study.recording;
  // Noted before the recording is renamed, and counted at the end to see that the renaming, its
  // undoing and redoing have not lost it.
  sessionRecording.samplingFailed('No hardware');
  // Turned round, as look() puts the group before the rest.
  const expected = steps.map(([, others, members]) => [`group ${members}`, others]);
  for (const [place, [step]] of steps.entries()) expect(await kept(step)).toEqual(expected[place]);
  // Four undos lead through the looks 3, 2, 1 and 0, and the redos below through 1 to 4. Both
  // functions are handed on without their object, so they must work without `this`.
  for (const look of expected.slice(0, -1).toReversed()) expect(await kept(study.history.undo)).toEqual(look);
  for (const look of expected.slice(1)) expect(await kept(study.history.redo)).toEqual(look);
  expect(sessionRecording.samplingFailedReasons).toHaveLength(1);
  sessionRecording.clearSamplingErrors();
  await study.workspace.close();
});

test('a new recording whose unit has other names for its inputs renames nothing', async () => {
  const study = await KeepingStudy.open(mainWindow, `${getHost().facts.documents}/Other unit`, true);
  await study.settle();
  await study.keep();
  // This generator names no recordings of its own and holds only the name EMG, so a mistaken
  // renaming would show in it.
  await study.generators.uaAddGenerator({ ...defaultGenerator(), signals: ['EMG'] });
  // Its own signals are called as they were recorded.
  await study.swap('Q4-0001');
  await study.project.createSessionFromRecordingAsync(study.recording, {});
  await study.settle();
  // At the place where the first recording has EMG, the new one has Respiration. If signals were
  // matched by place, the generator would now say so.
  expect(study.opened[1]?.dataset.signals.at(1)?.displayName).toBe('Respiration');
  expect(study.generators.generators.at(-1)?.signals).toEqual(['EMG']);
  await study.workspace.close();
});

test('columns of a region type follow new names, and the subject of an output comes back with its signals', async () => {
  const study = await KeepingStudy.open(mainWindow, `${getHost().facts.documents}/Types`, true);
  await study.settle();
  await study.keep();
  const { prototypes } = study.project.getProjectModelById(kRegionsViewService) as RegionsProjectModel;
  const type = prototypes.create('Baseline');
  // Columns are stored by type, signal name and unit, so a new name for the type has to bring them
  // along.
  study.table.calcDescriptors.setStored('Baseline', 'ECG', 'V', [{ className: 'Maximum', decimalPlaces: 2 }]);
  const { subjects, signals } = study.dataset;
  await subjects.uaSetMultiSubject(true);
  for (const signal of signals.recorded) await signal.uaSetSubject('Rat');
  // The output gets its subject separately, since giving one to the recorded signals does not set
  // it.
  await requireExists(subjects.getAllOutputSubjects()[0]).uaSetSubject('Rat');
  const look = async () => {
    await study.settle();
    // Called for its checks; the text it returns is not used.
    study.look();
    const columns = ['Baseline', 'Rest'].map(name =>
      study.table.calcDescriptors.getStored(name, 'ECG', 'V').map(({ className }) => className),
    );
    const members = study.project.groups.get('Controls')?.subjects.map(({ name }) => name);
    return `${type.type}: ${columns.join('/')}, ${subjects.getAllOutputSubjects()[0]?.subject.name}, group ${members}`;
  };
  const looks = [await look()];
  // The changes are started one after another without waiting. look() settles before anything is
  // compared.
  const correctSubject = () => {
    for (const signal of signals.recorded) void signal.uaSetSubject('Cow');
  };
  for (const step of [() => type.uaUpdateName('Rest'), correctSubject]) {
    await step();
    looks.push(await look());
  }
  // The former type may still have regions elsewhere. An output leaves a subject that no signal has; it is still the one for all
  // signals, and so stays in its group.
  expect(looks).toEqual([
    'Baseline: Maximum/, rat, group rat',
    'Rest: Maximum/Maximum, rat, group rat',
    'Rest: Maximum/Maximum, , group rat',
  ]);
  // Goes by the name of the type and not by a number of steps, so it does not matter how many the
  // history made of the changes.
  while (type.type !== 'Baseline') await study.history.undo();
  expect(await look()).toBe(looks[0]);
  while (study.history.canRedo) await study.history.redo();
  expect(await look()).toBe(looks.at(-1));
  await study.workspace.close();
});

test('annotations and groups find the subjects of a recording again that had one for all signals meanwhile', async () => {
  const study = await KeepingStudy.open(mainWindow, `${getHost().facts.documents}/Meanwhile`, true);
  await study.settle();
  await study.keep();
  await study.separate(true);
  for (const [place, signal] of study.dataset.signals.recorded.entries()) {
    // Four of the eight signals for each subject, hence the 'Grip 4' and 'Moo 4' below.
    await signal.uaSetSubject(place < 4 ? 'Rat' : 'Cow');
  }
  const cow = new SubjectDescriptor('Cow');
  await study.project.groups.get('Controls')?.uaAddSubjectToGroup(cow);
  await study.annotations.uaCreateAtEnd(makeTickPosition(0, 700), SignalSet.create(study.dataset, cow), 'Moo', 3);
  const chart = requireExists(getChartViewAccess(study.project));
  chart.navigateToSubjectSet(new SubjectSet({ recordingId: study.recording.id, subject: cow }));
  const look = async () => {
    await study.settle();
    const covered = study.annotations.sorted.map(({ name, signalSet }) => `${name} ${signalSet.signals.length}`);
    const members = study.project.groups.get('Controls')?.subjects.map(({ name }) => name);
    return `${covered}, group ${members}, chart ${chart.activeSubjectSet?.subject?.name}`;
  };
  expect(await look()).toBe('Grip 4,Moo 4, group rat,cow, chart cow');
  await study.separate(false);
  // With one subject for all signals both annotations cover all eight, while the group keeps both
  // members and the chart no longer shows a single subject.
  expect(await look()).toBe('Grip 8,Moo 8, group rat,cow, chart undefined');
  await study.history.undo();
  expect(await look()).toBe('Grip 4,Moo 4, group rat,cow, chart cow');
  await study.history.redo();
  await study.separate(true);
  // Separating again, unlike undoing, brings the subjects back to the annotations but does not
  // lead the chart back to Cow.
  expect(await look()).toBe('Grip 4,Moo 4, group rat,cow, chart undefined');
  await study.workspace.close();
});

test('marks of stimuli that came after a subject got another name stay with its signals when that is undone', async () => {
  const study = await KeepingStudy.open(mainWindow, `${getHost().facts.documents}/Stimuli`, true);
  await study.settle();
  await study.record();
  await study.separate(true);
  const [signal] = study.dataset.signals.recorded;
  await signal!.uaSetSubject('Rat');
  await signal!.uaSetSubject('Mouse', true);
  // The mark arrives under the new name, after the change of subject that is about to be undone.
  simulation.raiseAnnotation(study.recording.id, {
    name: 'Stimulus',
    properties: { tags: [], colorIndex: 0, subject: 'mouse' },
  });
  await study.settle();
  testFrames.show(); // marks of devices are made with the next one
  await study.settle();
  const look = () =>
    study.annotations.sorted.map(({ signalSet }) => [signalSet.subject?.name, signalSet.signals.length]);
  expect(look()).toEqual([['mouse', 1]]);
  // Takes back only the change from Rat to Mouse. The mark has to follow its signal to 'rat', a
  // name it was not made with.
  await study.history.undo();
  expect(look()).toEqual([['rat', 1]]);
  await study.workspace.close();
});

/** Each with a walk that once went wrong. */
const walks: { what: string; seed: number; given: Step[] }[] = [
  { what: 'one device', seed: 7, given: [] },
  {
    what: 'signals without data',
    seed: 4,
    given: [s => s.filter('EMG'), s => s.switchOff('EMG'), s => s.switchOff('Flow')],
  },
  { what: 'two devices, and a calculation', seed: 38, given: [s => s.add('Q8-0002'), s => s.filter('EMG')] },
  { what: 'a subject for each signal', seed: 27, given: [s => s.dataset.subjects.uaSetMultiSubject(true)] },
];
test.each(walks)(
  'whoever names a signal, a subject or a recording goes on naming the same one: $what',
  async ({ what, given, seed }) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { below, pick } = makeRandom(seed);
    const folder = `${getHost().facts.documents}/${what} ${seed}`;
    // Replaced by `reopen`. The helpers and steps read the variable when they run, so they act on
    // the project that is open at that time.
    let study = await KeepingStudy.open(mainWindow, folder, true);
    await study.settle();
    for (const step of given) await step(study);
    await study.keep();
    await study.settle();
    await study.workspace.save();

    const oneOf = (...texts: string[]) => texts[below(texts.length)] ?? '';
    const anyName = () => oneOf('EMG', 'Pressure', 'O2', 'Air', '');
    const anySubject = () => oneOf('Rat', 'Cow', '');
    // Undefined when there are no recorded signals, as after `clear` without data; the steps then
    // do nothing.
    const anySignal = () => study.dataset.signals.recorded[below(study.dataset.signals.recorded.length)];
    const steps: Record<string, () => unknown> = {
      rename: () => anySignal()?.uaSetSignalName(anyName()),
      type: () => study.type(anySubject()),
      typeForOne: () => study.dataset.subjects.multiSubject && anySignal()?.uaSetSubject(anySubject()),
      separate: () => study.dataset.subjects.uaSetMultiSubject(!study.dataset.subjects.multiSubject),
      // Swaps only a single device and adds one only when there is none, so the walk itself does
      // not bring the number of devices above one.
      swap: () => study.devices.deviceProxies.length === 1 && study.swap(pick(['Q8-0001', 'Q8-0002', 'Q4-0001'])),
      clear: () => study.clear(),
      add: () => study.devices.deviceProxies.length === 0 && study.add(pick(['Q8-0001', 'Q8-0002'])),
      renameRecording: () =>
        study.project.uaSetRecordingName(pick(study.recordings.recordingHolders), pick(['First', 'Second'])),
      copyRecording: () => study.project.createSessionFromRecordingAsync(study.recording, {}),
      // Takes the last recording and only if there are several, so the one that the study watches
      // stays.
      deleteCopy: () => study.opened.length > 1 && study.project.uaDeleteSession(study.opened.at(-1)!.id),
      undo: () => study.history.undo(),
      redo: () => study.history.redo(),
      reopen: async () => {
        // One entry is added to `done` before each step, so the number differs for each reopening.
        const copy = `${folder} ${done.length}`;
        study.history.commitAnyUnfinishedAction(true); // as it is a moment later
        await engine.settle();
        // Copied before the project is closed and without saving it, so the next one opens what
        // was on disk at that moment.
        fs.cpSync(study.project.getProjectFolderPath(), copy, { recursive: true });
        await study.workspace.close();
        study = await KeepingStudy.open(mainWindow, copy);
        // Only a recording that is shown has its devices.
        getChartViewAccess(study.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: study.recording.id }));
      },
    };
    const goesBack = ['undo', 'redo', 'reopen'];
    const done: string[] = [];
    // The look at index 0 belongs to the position `first`, and each further index to one position
    // more.
    const looks = [study.look()];
    const first = study.history.currentPositionIndex;
    for (let i = 0; i < 20; i++) {
      // A third of the draws go back or reopen, the others come from all 13 steps: `undo` has 1/9
      // + 2/39, about 16 %, and `rename` 2/39, about 5 %.
      const name = below(3) === 0 ? pick(goesBack) : pick(Object.keys(steps));
      done.push(name);
      // Anything further back would undo what keep() has set up, on which the looks depend.
      if (name === 'undo' && study.history.currentPositionIndex === first) continue;
      await steps[name]?.();
      await study.settle();
      const place = study.history.currentPositionIndex - first;
      const look = study.look();
      // Signals of several subjects may share a name.
      const isByName = done.includes('separate') || study.dataset.subjects.multiSubject;
      // With both signals present and names that are unique, the generator has to cover these two
      // and no others.
      if (!isByName && study.kept.length === kKept.length) expect(study.covered, done.join()).toEqual(kKept);
      // A group keeps the subjects of deleted recordings until the project is closed.
      const compared = (all = looks[place]) =>
        all?.filter(one => !done.includes('copyRecording') || !/^group/.test(one));
      // Going back must show the look noted for that position. Otherwise the look is stored: after
      // five steps with two undone, a new one at 4 drops the old 4 and 5. If there is still
      // something to redo, the step added no history, and only the look at the current place is
      // replaced.
      if (goesBack.includes(name)) expect(compared(look), done.join()).toEqual(compared());
      else looks.splice(place, study.history.canRedo ? 1 : looks.length, look);
    }
    await study.workspace.close();
  },
);
