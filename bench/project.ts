import { type RootStorageSys, SysTimeMode } from 'engine/objects/zorbel';
import { startEngine } from 'engine/testing/start-engine';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { ProjectImpl } from 'libs/varn-project/project-impl';
import { ProjectStorage } from 'libs/varn-project/project-storage';
import { kTestRecordingsProvider, type TestRecordings } from 'libs/varn-project/testing/test-recordings';
import { openTestWindow } from 'libs/varn-project/testing/test-window';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { commitPromise, doWithStream, doWithStreamAsync } from 'libs/zorbel-sys/qel-stream';
import { getHost } from 'shell/host/current-host';
import { type Figure, median } from './figure';

const kRecordings = 100;
const kActions = 2000;
const kGroups = 50;
const kRuns = 5;
/** As long as the snapshot of a recording with 16 signals. */
const kRecordingSnapshot = JSON.stringify({ text: 'x'.repeat(40_000) });

/** A project with its recordings and a long history: opened up to its views, and saved with every recording's snapshot. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  const { history, setServices } = openTestWindow();
  setServices({ models: [kTestRecordingsProvider] });
  const path = makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study');

  const project = new ProjectImpl(path);
  setGlobalProjectInstance(project);
  let storage = new ProjectStorage(path);
  await project.init(path);
  let storages: RootStorageSys[] = [];
  for (let i = 0; i < kRecordings; i++) {
    const { session, recording, rootStorage } = await project.datasetPaths.createNewRecording();
    recording?.release();
    if (rootStorage) storages.push(rootStorage);
    const holder = project.recordings.makeRecordingHolder(session.id);
    await holder.openRecording();
    project.recordings.addRecordingHolder(holder);
  }
  for (let i = 0; i < kGroups; i++) project.groups.uaCreateGroup({ name: `Group ${i}`, showProperties: false });
  for (let i = history.actions.length; i < kActions; i++) project.uaSetTimeMode((i % 3) + SysTimeMode.kTimeOfDay);
  project.setSessionUndoHistory({ actions: history.actions, indexToDoTo: kActions - 1 });

  const saved: number[] = [];
  const opened: number[] = [];
  let current = project;
  for (let run = 0; run < kRuns; run++) {
    saved.push(await timeOf(() => save(current)));
    await current.close();
    for (const recording of storages) recording.release();
    storage.release();
    opened.push(await timeOf(open));
  }
  await current.close();
  for (const recording of storages) recording.release();
  storage.release();
  await engine.stop();
  return [
    { name: 'open-project', value: median(opened), unit: 'ms', budget: 1000 },
    { name: 'save-project', value: median(saved), unit: 'ms', budget: 1000 },
  ];

  async function save(document: ProjectImpl): Promise<void> {
    for (const recording of storages) {
      await doWithStreamAsync(recording, 'snapshot', stream => stream.writeFile(kRecordingSnapshot));
      await commitPromise(recording);
    }
    await storage.writeSnapshot({
      preSerialize: () => document.preSerialize(),
      write: () => ({ project: document.write(), projectVersion: 11 }),
    });
    storage.incrementalStorage.clearIncrementalStream();
    await storage.commit();
  }

  async function open(): Promise<void> {
    storage = new ProjectStorage(path);
    current = ProjectImpl.read(path, (storage.readSnapshot() as { project: unknown }).project);
    setGlobalProjectInstance(current);
    storages = [];
    const recordings = current.recordings as TestRecordings;
    recordings.openAllRecordings = async () => {
      for (const holder of recordings.recordingHolders) {
        const { recording, rootStorage } = current.datasetPaths.openRecordingSync(holder.recordingId);
        recording?.release();
        if (!rootStorage) throw new Error(`${holder.recordingId} was not opened`);
        JSON.parse(doWithStream(rootStorage, 'snapshot', stream => stream.readFileSync('utf8')));
        storages.push(rootStorage);
        await holder.readRecording();
      }
    };
    await current.init(path);
    if (storages.length !== kRecordings || current.sessionUndoHistory.actions.length !== kActions) {
      throw new Error('The project did not come back whole');
    }
  }
}

async function timeOf(work: () => Promise<void>): Promise<number> {
  const since = performance.now();
  await work();
  return performance.now() - since;
}
