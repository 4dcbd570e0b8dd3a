/**
 * Projects as this program and its former versions have stored them, with one of everything. A release that changes a stored form adds
 * its own; none of an earlier release is ever made anew. To make that of the version in `package.json`:
 *
 *     VARNEL_STORE_PROJECT=1 node_modules/.bin/vitest run --project unit app/main/stored-projects.test.ts
 */
import fs from 'node:fs';
import path from 'node:path';
import { UnitPrefix } from 'engine/protocol/enums';
import { advanceUntilDone } from 'engine/testing/advance-until-done';
import type { TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTag } from 'libs/chart-dataset/tags';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { getServicesAccess } from 'libs/service-api/services';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { requireExists } from 'libs/utility/assert';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { kWindowRequests } from 'libs/window-manager/window-requests';
import { AnnotationPreset } from 'services/annotation-presets/annotation-preset';
import { kAnnotationPresetsModelId } from 'services/annotation-presets/annotation-presets-interfaces';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { recordFor } from 'services/device-recording/testing/recording-run';
import { getReadoutsAccess } from 'services/project-readouts/readouts-access';
import type { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { getSavedCustomCalcsProjectModel } from 'services/saved-custom-calcs/saved-custom-calcs-interfaces';
import { kScheduledRecordingsModelId } from 'services/scheduler/scheduler-interfaces';
import { loadShippedWaveformsHere } from 'services/stimulator-view/testing/load-waveforms';
import { getStimulatorModel } from 'services/stimulator-view/util/stimulator-model-access';
import { getTableViewAccess } from 'services/table-view/table-view-access';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { version } from '../../package.json';
import { openWindowWith } from '../projects/testing/main-window';
import { defaultGenerator } from '../region-generators/region-generator';
import { RegionGeneratorList } from '../region-generators/region-generator-list';

// Vitest runs hoisted code before the imports, so modules that look for `window` or
// `addEventListener` while they load find them here. An ordinary statement would come too late for
// that.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, addEventListener: () => {} }));
/**
 * The mock's factory below is hoisted as well and writes into this list. A plain constant might
 * not be initialised yet when the factory's functions are first called.
 */
const logged = vi.hoisted((): string[] => []);
vi.mock('libs/varn-log/log', () => {
  const log = (text: string) => void logged.push(text);
  return { log, logToFileAndConsole: log };
});
// Some services ask for both as they load.
const shell = new TestShell('1');
new TestFrames();
// A static import would be moved above the shell and the frames, which have to exist first.
await import('./services');

const kStored = path.join(import.meta.dirname, 'stored-projects');
const kContents = 'contents.generated.json';
/**
 * The spread takes the services that are in the list at this moment, so this line has to stay
 * after the import of them.
 */
const mainWindow = openWindowWith(...getServicesAccess().services);
let engine: TestEngine;
beforeAll(async () => {
  // Of readouts.
  shell.on(kWindowRequests.kCreateWindow, (_type, requestId) =>
    shell.send(kWindowRequests.kCreateWindowFinished, requestId, 2),
  );
  // The answer carries the id of the request, so that whoever closes a window can tell that it is
  // this one which is done.
  shell.on(kWindowRequests.kCloseWindow, id => shell.send(kWindowRequests.kCloseWindowFinished, id));
  // Warnings go into the same list as the log, so the check at the end of the reading test sees
  // both.
  vi.spyOn(console, 'warn').mockImplementation((...texts) => void logged.push(texts.join(' ')));
  loadShippedWaveformsHere();
  // One engine serves both kinds of test in turn, and `afterAll` stops it.
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

/** With whatever has a stored form of its own. */
class Study extends OpenedProject {
  /**
   * Fields are set from top to bottom after the constructor of the base class. This one has to
   * stand first, for `regions`, `annotations` and `stimulator` are found through it.
   */
  private readonly recording = requireExists(this.opened[0]);
  private readonly regions = getDatasetRegions(this.recording.dataset);
  private readonly annotations = this.recording.dataset.annotations.unwrap() as StandardAnnotations;
  private readonly chart = requireExists(getChartViewAccess(this.project));
  private readonly stimulator = requireExists(getStimulatorModel(this.recording));
  private readonly readouts = requireExists(getReadoutsAccess(this.project)?.manager);
  private readonly table = requireExists(getTableViewAccess(this.project)?.dataAccess);
  private readonly presets = requireExists(this.project.getProjectModelById(kAnnotationPresetsModelId));
  private readonly schedule = requireExists(this.project.getProjectModelById(kScheduledRecordingsModelId));
  private readonly savedCalculations = getSavedCustomCalcsProjectModel(this.project);
  private readonly generators = requireExists(RegionGeneratorList.instance);

  /**
   * Makes something of the kinds that `contents` reports, under names that can be recognised
   * later. A new kind of stored data needs a step here and an entry there, or the stored project
   * says nothing about it.
   */
  async fill(): Promise<void> {
    const { recording, project } = this;
    const { dataset } = recording;
    this.chart.navigateToSubjectSet(new SubjectSet({ recordingId: recording.id }));
    // Recording comes first, because the calculation, the region, the annotation and the readout
    // below are made for the first recorded signal.
    await recordFor(engine, recording, 1);
    const source = requireExists(dataset.signals.recorded[0]);
    const lowPass = defineSignalCalculation().simple('LowPass', [source], [40]);
    await lowPass.build(dataset).commit();
    // The low pass is stored in two ways: as a calculation of the recording, and here as a
    // function's text in the project's list of saved calculations.
    this.savedCalculations.add('Smooth', 'Without noise', lowPass.definition.toFunction('Smooth').functionJs);

    const { prototypes } = this.project.getProjectModelById(kRegionsViewService) as RegionsProjectModel;
    // The region and the annotation share this set, which holds just the source signal.
    const ofSource = SignalSet.create(dataset, [source.id]);
    // The prototype is created within the call, because the region needs its id.
    this.regions.createRegion('region', at(0, 100), at(0, 600), ofSource, prototypes.create('Baseline').id);
    await this.generators.uaAddGenerator({ ...defaultGenerator(), name: 'Epochs' });
    this.annotations.add(this.annotations.create('1', at(0, 300), ofSource, false, 'Cough'), true);
    const preset = { annotationName: 'Sneeze', color: 1, signalName: '', presetKey: { keyCode: 'S', modifierKey: 0 } };
    // `read` makes the preset from a plain record. The tags are added here, beside the fields
    // spread from `preset`.
    this.presets.presetAnnotationsData = [AnnotationPreset.read({ ...preset, tags: [{ name: 'loud', type: '' }] })];

    // With no protocol, the two optional calls below do nothing, and `Steps` and `Height` are
    // absent from `contents`.
    const [protocol] = this.stimulator.protocols;
    await protocol?.uaSetName('Steps');
    protocol?.variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
    await this.readouts.openReadoutAndWait(source.id);
    await this.table.uaCreateCalculatedColumn();
    await this.table.calculatedColumns[0]?.uaSetName('Ratio');
    // An easily recognised number, which `contents` gives back as `scheduledBlocks`.
    this.schedule.recurringInterval.state.repeat.number = 7;
    await project.groups.uaCreateGroup({ name: 'Controls', showProperties: false });
    await project.searches.uaSave([makeTag('rat', 'SUBJECT')]);
  }

  /**
   * Reduces the project to names, types and counts, which survive being written as JSON. The keys
   * are a contract with the files already stored: a new key does no harm to them, but one that is
   * renamed or dropped makes the comparison with older files fail.
   */
  get contents(): object {
    const namesOf = (items: Iterable<{ readonly name: string }>) => [...items].map(({ name }) => name);
    return {
      annotations: namesOf(this.annotations.sorted),
      calculations: getSignalCalculations(this.recording.dataset).all.map(({ definition }) => definition.displayName),
      columns: namesOf(this.table.calculatedColumns),
      generators: namesOf(this.generators.generators),
      lanes: this.chart.getViewForDataset(this.recording.id)?.channelDescriptors.all.length,
      groups: namesOf(this.project.groups.savedGroups),
      presets: this.presets.presetAnnotationsData.map(({ annotationName }) => annotationName),
      protocols: namesOf(this.stimulator.protocols),
      readouts: this.readouts.readouts.length,
      regions: this.regions.items.map(({ type }) => type),
      savedCalculations: namesOf(this.savedCalculations.items),
      scheduledBlocks: this.schedule.recurringInterval.state.repeat.number,
      searches: this.project.searches.savedSearches.flatMap(({ tags }) => namesOf(tags)),
      steps: this.history.actions.map(({ shortDescription }) => shortDescription),
      variables: this.stimulator.protocols.flatMap(({ variables }) => namesOf(variables.all)),
    };
  }
}

const untilDone = <T>(work: T) => advanceUntilDone(engine, work);

// Skipped unless the variable is set. Any text that is not empty will do, even `0`, since
// environment variables are strings.
test.runIf(process.env.VARNEL_STORE_PROJECT)('a project with one of everything is stored', async () => {
  const folder = path.join(getHost().facts.documents, 'New');
  const study = await untilDone(Study.open(mainWindow, folder, true));
  await untilDone(study.fill());
  // The getter is read here, while the project is open and before it is saved, so the expected
  // steps are those that `fill` has left in the history.
  const { contents } = study;
  await untilDone(study.workspace.saveDuringSession());
  // Closed before the copy is made, so that the stored files are those a closed project leaves
  // behind.
  await untilDone(study.workspace.close());
  const stored = path.join(kStored, version);
  // Copying merges into a folder that exists, so files of an earlier attempt at the same version
  // would otherwise remain. With `force`, a missing folder is no error.
  fs.rmSync(stored, { recursive: true, force: true });
  fs.cpSync(folder, stored, { recursive: true });
  // Written into the stored folder after the copy, so it travels with the project when the reading
  // test copies that folder.
  fs.writeFileSync(path.join(stored, kContents), `${JSON.stringify(contents, undefined, 2)}\n`);
});

// The folders are listed while tests are collected, before any test runs. A version stored for the
// first time in this run therefore gets its case in the next run.
test.each(fs.readdirSync(kStored))('what version %s has stored can be read', async name => {
  const folder = path.join(getHost().facts.documents, name);
  // The project is opened from a copy, so whatever opening or closing writes does not touch the
  // stored one.
  fs.cpSync(path.join(kStored, name), folder, { recursive: true });
  // Emptied in place, because the mock holds on to this very array. Lines from loading the
  // services or from the version before must not count against this one.
  logged.length = 0;
  const study = await untilDone(Study.open(mainWindow, folder));
  await engine.settle();
  // `toMatchObject` accepts keys in `contents` that the stored file does not have yet, so older
  // versions keep passing when a key is added. Lists still have to agree in length and order.
  expect(study.contents).toMatchObject(JSON.parse(fs.readFileSync(path.join(folder, kContents), 'utf8')));
  // Other log lines are allowed; those that tell of something unreadable are not. Both lists stand
  // in one expectation, so a failure shows the reports and the lines together.
  expect([mainWindow.getReports(), logged.filter(line => /not be read|cannot be read/.test(line))]).toEqual([[], []]);
  // The window is shared by the cases, so the project is closed before the next version is opened
  // in it.
  await untilDone(study.workspace.close());
});
