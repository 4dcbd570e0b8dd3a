/** Brings the record of a project from before `NoReferences` into the current form, with the files of its recordings. */
import 'libs/legacy-serialiser/register';
import { convertingFolder, supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { LegacySerialiserProjectHolder } from 'libs/legacy-serialiser/format/legacy-project';
import { LegacySerialiserRecording, RecordingVersions } from 'libs/legacy-serialiser/format/legacy-recording';
import { readLegacyDocument } from 'libs/legacy-serialiser/read-document';
import { type PersistenceContext, PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { varnSerialize } from 'libs/persistence/save';
import { DatasetIdMap } from 'libs/varn-project/dataset-id-map';
import type { RecordingHolderDependencies } from 'libs/varn-project/recording-interfaces';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { getOrCreateRecordingsFolder, getProjectFolderPath } from 'libs/varn-projects/projects-util';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { gCreateProjectSys } from 'libs/zorbel';
import { doWithStream } from 'libs/zorbel-sys/qel-stream';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { z } from 'zod';
import { ProjectVersions } from './project-versions';
import type { RecordingStorage } from './recording-storage';
import { RecordingStorageManager } from './recording-storage-manager';

const VersionedSchema = z.looseObject({
  projectVersion: z.number(),
  version: z.unknown(),
  _typeId_: z.unknown(),
});

/** Nothing for a record that needs no upgrade, or is none. */
export async function upgradeLegacyProject(
  projectPath: Path,
  json: unknown,
  persistenceContext: PersistenceContext,
): Promise<unknown> {
  const { success, data } = VersionedSchema.safeParse(json);
  if (!success || data.projectVersion >= ProjectVersions.NoReferences) return undefined;
  if (data.version !== 1 || data._typeId_ !== 'ProjectHolder') throw new Error('Invalid json');

  const projectFolderPath = getProjectFolderPath(projectPath);
  const holder = convertingFolder(projectFolderPath, () =>
    readLegacyDocument(LegacySerialiserProjectHolder, data, { persistenceContext, allowUnresolvedExternals: true }),
  );
  const { project } = holder;
  const zorbelProject = gCreateProjectSys(projectFolderPath);
  const datasetPaths = new DatasetIdMap();
  const recordingStorages = new RecordingStorageManager();
  try {
    await zorbelProject.recoverDataIfNeeded(getOrCreateRecordingsFolder(projectPath), projectFolderPath);
    (project.chartViews as { onLoad?(project: object): void } | undefined)?.onLoad?.(project);
    datasetPaths.setDependencies(
      {
        onEvent: event => project.onEvent(event as never),
        getProjectFolderPath: () => projectFolderPath,
        getTakenRecordingIds: () => [],
      },
      zorbelProject,
    );
    recordingStorages.setDependencies({ zorbelProject, datasetPaths });
    const { addRecordingStorage } = recordingStorages;
    for (const recordingHolder of project.recordings?.recordingHolders ?? []) {
      recordingHolder.setDependencies({ projectFolderPath, devices: {}, datasetPaths, addRecordingStorage });
      await recordingHolder.initForUpgrade();
      await recordingHolder.dispose();
    }
  } finally {
    recordingStorages.clear();
    await zorbelProject.releaseAsync();
  }
  return varnSerialize(null, holder, new PersistenceContextImpl());
}

/** Leaves a snapshot that the current reader takes. A recording without a file is reported when the project opens. */
async function prepareRecordingForUpgrade(recordingId: string, dependencies: unknown): Promise<void> {
  const { projectFolderPath, datasetPaths, addRecordingStorage } = dependencies as RecordingHolderDependencies;
  if (!getHost().exists(fullPathFromRecordingId(projectFolderPath, recordingId))) return;
  const { recording, rootStorage } = datasetPaths.openRecordingSync(recordingId);
  recording?.release();
  if (!rootStorage) throw new Error(`The recording "${recordingId}" could not be opened`);
  const storage = addRecordingStorage(recordingId, rootStorage) as RecordingStorage;
  if (!rootStorage.existsSync(kSnapshotStreamName)) return;
  const record = JSON.parse(doWithStream(rootStorage, kSnapshotStreamName, stream => stream.readFileSync('utf8')));
  if (record.version > RecordingVersions.Latest) return;
  const persistenceContext = new PersistenceContextImpl();
  await storage.writeLegacySnapshot(readLegacyDocument(LegacySerialiserRecording, record, { persistenceContext }));
}

supplyCurrentModels({ prepareRecordingForUpgrade });
