/** Recordings to try things out with, in an engine project that no window shows. */
import { Dataset } from 'libs/chart-dataset/dataset';
import { getPath } from 'libs/file-utility/path';
import { DevicesImpl } from 'libs/varn-devices/devices';
import { Recording } from 'libs/varn-recordings/recording';
import type { ZorbelProject } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

const kSampleFile = 'varn813.qelcht';

/** Of the pages' scripts, as the sources have them. */
const kScriptFolder = 'app';

/** Where a sample recording file lies. */
export function makeTestFilepath(fileName = kSampleFile, isInShell = false): Path {
  const folder = isInShell ? '../libs/zorbel/test-files' : './test-files';
  return getPath().join(getHost().facts.program, kScriptFolder, folder, fileName);
}

export interface TestRecording {
  readonly recording: Recording;
  readonly dataset: Dataset;
  release(): Promise<void>;
}

/** Imports a sample file, or makes a new recording when the name is "empty" or no text. Fails as the engine does. */
export async function makeTestRecording(
  project: ZorbelProject,
  isInShell: boolean,
  devices = new DevicesImpl(),
  fileName?: string,
): Promise<TestRecording> {
  const isNew = fileName === 'empty' || fileName === '';
  const made = await (isNew ? project.createNewRecording() : project.importFile(makeTestFilepath(fileName, isInShell)));
  const zorbelRecording = made.type === 'SESSION_CREATED' ? project.getZorbelRecording(made.session.id) : undefined;
  const datasetSys = zorbelRecording?.getDatasetSys();
  made.recording?.release();
  made.rootStorage?.release();
  if (!zorbelRecording || !datasetSys) {
    zorbelRecording?.release();
    throw new Error('Failed to make a test recording');
  }
  const dataset = Dataset.fromSys(datasetSys);
  const recording = Recording.create(zorbelRecording, dataset, false, devices);
  await recording.completeEffects();
  return { recording, dataset, release: () => recording.dispose() };
}
