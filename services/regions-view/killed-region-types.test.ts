import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { startEngine } from 'engine/testing/start-engine';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { Region } from 'libs/varn-regions/region';
import { kNoType } from 'libs/varn-regions/regions-interfaces';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, test, vi } from 'vitest';
import { RegionsProjectModel } from './regions-project-model';
import { kRegionsViewService } from './regions-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const mainWindow = openProjectWindow({
  models: [{ id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) }],
});
const engine = startEngine();
afterAll(() => engine.stop());

class Study extends OpenedProject {
  readonly types = (this.project.getProjectModelById(kRegionsViewService) as RegionsProjectModel).prototypes;
  get regions() {
    return getDatasetRegions(this.opened[0]!.dataset);
  }
  /** The folder as a kill leaves it after the program has saved by itself. */
  async copyAfterSave(): Promise<string> {
    await this.workspace.saveDuringSession({ onlyChanged: true });
    const copy = fs.mkdtempSync(`${getHost().facts.documents}/copy`);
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
  const copies = [await study.copyAfterSave()];
  await study.history.undo();
  copies.push(await study.copyAfterSave());
  await study.workspace.close();

  const found: unknown[] = [];
  for (const copy of copies) {
    const again = await Study.open(mainWindow, copy);
    found.push(again.regions.items[0]?.typeId);
    await again.workspace.close();
  }
  expect(found).toEqual([kNoType, id]);
});
