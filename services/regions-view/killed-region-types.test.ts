/*
 * Checks that region types and the regions that use them survive when the program ends without
 * closing the project. The tests copy the project folder while the project is still open, open the
 * copy as a project of its own, and compare the types found there. `Study` adds the shortcuts for
 * this to an opened project. The saves, the waits for the engine and the copying have to come in
 * the order given, since a copy holds only what has reached the disk by then.
 */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { startEngine } from 'engine/testing/start-engine';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { Region } from 'libs/varn-regions/region';
import { renameRegionType } from 'libs/varn-regions/region-type-utilities';
import { kNoType } from 'libs/varn-regions/regions-interfaces';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, test, vi } from 'vitest';
import { RegionsProjectModel } from './regions-project-model';
import { kRegionsViewService } from './regions-view-interfaces';

// Vitest moves this call above the imports, so the modules loaded there get the silent log too.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
/**
 * The model is registered under the id by which `Study` asks the project for it.
 */
const mainWindow = openProjectWindow({
  models: [{ id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) }],
});
const engine = startEngine();
afterAll(() => engine.stop());

class Study extends OpenedProject {
  /**
   * Initialisers run after the constructor of the base class, so `project` is already set here.
   */
  readonly types = (this.project.getProjectModelById(kRegionsViewService) as RegionsProjectModel).prototypes;
  /**
   * Those of the first recording only, unlike `typeNames`.
   */
  get regions() {
    return getDatasetRegions(this.opened[0]!.dataset);
  }
  /** Of the regions of all recordings. */
  get typeNames() {
    return this.opened.flatMap(({ dataset }) => getDatasetRegions(dataset).items.map(({ type }) => type));
  }
  /** The folder as a kill leaves it after the program has saved by itself. */
  async copyAfterSave(): Promise<string> {
    // The project stays open while its folder is copied, so nothing that closing might write gets
    // into the copy. `mkdtempSync` adds random characters to the name, which keeps several copies
    // of one study apart.
    await this.workspace.saveDuringSession({ onlyChanged: true });
    const copy = fs.mkdtempSync(`${getHost().facts.documents}/copy`);
    await engine.settle();
    fs.cpSync(this.project.getProjectFolderPath(), copy, { recursive: true });
    return copy;
  }
}

test('regions lose their type when it is deleted, and get it back, also for a kill after the project was saved', async () => {
  const study = await Study.open(mainWindow, `${getHost().facts.documents}/Study`, true);
  const { id } = study.types.create('Baseline');
  study.regions.addRegion('r', Region.create('r', study.opened[0]!.dataset, id));
  await study.workspace.saveDuringSession();
  await study.types.uaDelete(id);
  // The first copy is taken after the deletion and the second after its undo, so the expected ids
  // below are `kNoType` and then the id of 'Baseline'.
  const copies = [await study.copyAfterSave()];
  await study.history.undo();
  copies.push(await study.copyAfterSave());
  await study.workspace.close();

  const found: unknown[] = [];
  for (const copy of copies) {
    const again = await Study.open(mainWindow, copy);
    // A region that got lost would give undefined here, which differs from `kNoType` and fails the
    // test.
    found.push(again.regions.items[0]?.typeId);
    await again.workspace.close();
  }
  expect(found).toEqual([kNoType, id]);
});

test('a recording of a group that has renamed a type comes in with that name, also for a kill after the project was saved', async () => {
  const folder = `${getHost().facts.documents}/Class`;
  const group = `${folder} group`;
  const teacher = await Study.open(mainWindow, folder, true);
  teacher.regions.addRegion('r', Region.create('r', teacher.opened[0]!.dataset, teacher.types.create('Exercise').id));
  await teacher.workspace.saveDuringSession();
  await teacher.workspace.close();
  await engine.settle();
  // The copied folder has the same type ids. After the rename below, one id therefore stands for
  // 'Exercise' in the first project and for 'Cold water' in the group's.
  fs.cpSync(folder, group, { recursive: true });
  const students = await Study.open(mainWindow, group);
  const { id } = students.opened[0]!;
  await students.types.items[0]!.uaUpdateName('Cold water');
  await students.workspace.saveDuringSession({ onlyChanged: true });
  await students.workspace.close();

  const again = await Study.open(mainWindow, folder);
  // The id of a recording serves as its path within the project folder. The new file name keeps
  // the recording that is already there from being overwritten.
  fs.copyFileSync(`${group}/${id}`, `${folder}/Recordings/Group.vtxrec`);
  await again.project.uaAddRecordingToProject('Recordings/Group.vtxrec', { isCopy: true });
  const names = ['Exercise', 'Cold water'];
  expect(again.typeNames).toEqual(names);
  await engine.settle();
  // This copy is taken with no save since the recording was added, the next one after a save. Both
  // must open with the two names.
  const copies = [fs.mkdtempSync(`${folder} copy`)];
  await engine.settle();
  fs.cpSync(folder, copies[0]!, { recursive: true });
  copies.push(await again.copyAfterSave());
  await again.workspace.close();
  for (const copy of copies) {
    const restored = await Study.open(mainWindow, copy);
    expect(restored.typeNames).toEqual(names);
    await restored.workspace.close();
  }
});

test('a recording goes elsewhere with the name that an undo gave back to its type', async () => {
  const folder = `${getHost().facts.documents}/Undone`;
  const study = await Study.open(mainWindow, folder, true);
  // The two names differ only in case, and are two types until the rename below.
  study.types.create('Rest');
  const typed = study.types.create('rest');
  study.regions.addRegion('r', Region.create('r', study.opened[0]!.dataset, typed.id));
  // The new name belongs to another type already, so the two are merged and the region shows
  // 'Rest'.
  renameRegionType('Rest', typed);
  expect(study.typeNames).toEqual(['Rest']);
  await study.workspace.saveDuringSession();
  await study.history.undo();
  const copy = await study.copyAfterSave();
  const { id } = study.opened[0]!;
  await study.workspace.close();

  // This project has been given neither of the two types, so the name 'rest' can come only with
  // the recording.
  const other = await Study.open(mainWindow, `${folder} elsewhere`, true);
  fs.copyFileSync(`${copy}/${id}`, `${other.project.getProjectFolderPath()}/Recordings/Other.vtxrec`);
  await other.project.uaAddRecordingToProject('Recordings/Other.vtxrec', { isCopy: true });
  expect(other.typeNames).toEqual(['rest']);
  await other.workspace.close();
});
