/** The table over a real recording, whose signals belong to subjects in groups. */
import 'libs/varn-recordings/all-recording-parts';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { requireExists } from 'libs/utility/assert';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import type { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { getHost } from 'shell/host/current-host';
import { TableProjectModel } from '../table-project-model';
import { getTableViewAccess } from '../table-view-access';
import { kTableViewId } from '../table-view-interfaces';

interface Options {
  /** The subject of each signal, from the first on. */
  subjects: readonly string[];
  /** The subjects of each group, by its name. */
  groups?: Readonly<Record<string, readonly string[]>>;
}

/** What an earlier one was left with is not to be brought back. */
let nextFolder = 1;

/** Records some seconds; the table is empty until regions are added and `load` was called. */
export async function openTable({ subjects, groups = {} }: Options) {
  openProjectWindow({
    models: [
      { id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) },
      { id: kTableViewId, modelFactory: () => new TableProjectModel() },
    ],
  });
  const engine = await startEngineWithDevices();
  const folder = `${getHost().facts.documents}/Table ${nextFolder++}`;
  getHost().makeFolder(folder, 'make');
  const workspace = new WorkspaceProject(makeProjectFilePath(folder, 'Table'), true);
  await workspace.init();
  const project = requireExists(workspace.projectModel);
  const recording = project.recordings.openedRecordings[0] as Recording;
  const { dataset } = recording;
  dataset.subjects.setMultiSubject(true);
  const signals = dataset.signals.recorded;
  subjects.forEach((name, index) => {
    signals[index]?.setSubject(new SubjectDescriptor(name));
  });
  for (const [name, members] of Object.entries(groups)) {
    project.groups.uaCreateGroup({ groupId: name, name, showProperties: false });
    for (const member of members) project.groups.get(name)?.uaAddSubjectToGroup(new SubjectDescriptor(member));
  }
  const record = async (seconds: number) => {
    const started = recording.setSampling(true);
    await engine.clock.advance(0);
    await started;
    await engine.clock.advance(seconds);
    await recording.setSampling(false);
    await engine.settle();
  };
  await record(4);

  const model = requireExists(getTableViewAccess(project));
  const dataAccess = requireExists(model.dataAccess);
  /** Lets the engine work until the promise is settled. */
  const finish = async <Result>(work: Promise<Result>): Promise<Result> => {
    let isDone = false;
    const end = () => {
      isDone = true;
    };
    work.then(end, end);
    while (!isDone) {
      await new Promise(resolve => setTimeout(resolve, 5));
      await engine.settle();
    }
    return work;
  };
  return {
    project,
    history: requireExists(workspace.actionsHistory),
    recording,
    dataset,
    regions: dataset.regions as DatasetRegions,
    signals,
    dataAccess,
    table: model.table,
    finish,
    record,
    /** Half a second of some signals. */
    addRegion(id: string, seconds: number, ...of: readonly number[]) {
      const ids = of.flatMap(index => signals[index]?.id ?? []);
      const set = SignalSet.create(dataset, ids);
      (dataset.regions as DatasetRegions).createRegion(id, at(0, seconds * 1000), at(0, seconds * 1000 + 500), set);
    },
    async load() {
      if (!model.view) {
        model.setViewVisible(true);
        model.table.init();
        dataAccess.data.setCurrentPosition({ startRow: 0, stopRow: 50 });
      }
      await new Promise(resolve => setTimeout(resolve, 5)); // a new grid comes in the next frame
      await finish(dataAccess.data.waitForLoadFinished());
    },
    async close() {
      await workspace.close();
      await engine.stop();
    },
  };
}
