/** Exports that the engine carries out: of a part of a recording, of a whole one, and of all regions of the project. */

import { SaveAsAspect } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { ExportTypes, ExportViewModel } from 'libs/components/export/export-view-model';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { type FileExporter, FileExportType } from 'libs/service-api/export-file-api';
import { requireExists } from 'libs/utility/assert';
import { handlesErrorsAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { getTaskManager, type VarnTask } from 'libs/varn-tasks/varn-task-manager';
import { exportRecordingSys, exportRegionsSys } from 'libs/zorbel';
import { recordingsOf } from 'services/device-recording/recordings-of';
import type { ExportedRecording, RecordingExportOptions } from 'services/files/export-options';
import { showExportModal } from 'services/files/show-export-modal';
import type { Path } from 'shell/host/host';
import { type EngineExporterInfo, getHDF5Exporter } from './engine-formats';

/**
 * Shared by both exporters, so that whatever `exportWithTask` throws, such as the error of
 * `everythingIn` for an empty recording, ends in the same notification and in the log.
 */
const kHandleFailure = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: localise('export-service.failed', 'Nothing was exported'),
} as const;

/** Writes recordings, whole or in part, into files of one type. */
export class SelectionExporters implements FileExporter {
  readonly exportType = FileExportType.recording;
  readonly extension: string;

  constructor(readonly exporterZorbelDetails: EngineExporterInfo) {
    this.extension = exporterZorbelDetails.ext;
  }

  /** Without a part it is the whole recording. */
  @handlesErrorsAsync(kHandleFailure)
  async exportWithTask(
    filePath: Path,
    openProject: FullProject,
    options?: ExportedRecording | RecordingExportOptions,
  ): Promise<void> {
    const project = queryFullProject(openProject);
    if (!project) {
      console.warn("Can not export selection without access to 'fullProject'");
      return;
    }
    // A recording named in the options goes before the active one, so an export need not concern
    // what the chart shows.
    const recording = options?.recording ?? getActiveRecording(project);
    if (!recording) {
      console.warn('Tried to export a recording when no recording is active.');
      return;
    }
    // Only options with a `range` describe a part. Those that merely name a recording, and none at
    // all, are filled up to the whole of it.
    const exportOptions = options && 'range' in options ? options : everythingIn(recording);
    // Ends without a message when there is no signal to write or no chart view is open.
    if (exportOptions.signalIds.length === 0 || !project.activeChartView) return;
    // The task is not awaited: this method is done once the modal is open, and the modal follows
    // the task from there. The modal also gets the names of signals whose calculation failed.
    const task = exportActiveSelection(
      filePath,
      { exportOptions, zorbelDetails: this.exporterZorbelDetails },
      recording,
    );
    showExportModal(
      new ExportViewModel(
        task,
        getPath().basename(filePath),
        filePath,
        ExportTypes.kExportSelection,
        this.extension,
        failedSignals(recording.dataset, exportOptions.signalIds),
      ),
    );
  }
}

/** Writes the regions of all recordings into one file. */
export class AllRegionExporters implements FileExporter {
  readonly exportType = FileExportType.project;
  readonly extension: string;

  constructor(readonly exporterZorbelDetails: EngineExporterInfo) {
    this.extension = exporterZorbelDetails.ext;
  }

  @handlesErrorsAsync(kHandleFailure)
  async exportWithTask(filePath: Path, openProject: FullProject): Promise<void> {
    // `openProject` only decides whether to go on; the regions come from the global project, here
    // and in `exportAllRegions`.
    const task = queryFullProject(openProject) && exportAllRegions(filePath);
    // Also reached when the engine offers no HDF5 exporter, in which case no task was added.
    if (!task) return;
    const name = getPath().basename(filePath);
    // A signal may lie in several regions, so the names go through a `Set` below and each is shown
    // once.
    const failed = getAllRegions(getProjectOrThrow()).flatMap(({ dataset, signalSet }) =>
      failedSignals(dataset, signalSet.ids),
    );
    showExportModal(
      new ExportViewModel(task, name, filePath, ExportTypes.kExportAllRegions, this.extension, [...new Set(failed)]),
    );
  }
}

/**
 * Spans all blocks. For block lengths of 500 and 300 the range runs from (0, 0) to (1, 300); the
 * end is the length of the last block and thus lies behind its last tick. Without blocks there is
 * no such end, so it throws, and the exporter's handler tells the user.
 */
function everythingIn({ dataset }: Recording): RecordingExportOptions {
  const lastBlock = dataset.blockLengths.length - 1;
  if (lastBlock < 0) throw new Error(localise('export-service.no-data', 'The recording has no data to export.'));
  return {
    range: { start: makeTickPosition(0, 0), end: makeTickPosition(lastBlock, dataset.blockLengths[lastBlock]) },
    signalIds: dataset.signals.ids,
    exportingOptions: { aspect: SaveAsAspect.kExportRecording },
  };
}

interface SelectionExport {
  exportOptions: RecordingExportOptions;
  zorbelDetails: EngineExporterInfo;
}

export function exportActiveSelection(
  filePath: Path,
  { exportOptions: { range, signalIds, exportingOptions }, zorbelDetails: { typeId } }: SelectionExport,
  recording: Recording,
): VarnTask {
  // Runs when the task manager calls it, not here. A recording without its engine counterpart
  // therefore fails as the task starts, and not while it is being added.
  const startTask = () =>
    exportRecordingSys(
      requireExists(recording.zorbelRecording).getRecordingSys(),
      filePath,
      typeId,
      engineIds(signalIds),
      range.start,
      range.end,
      () => {},
      exportingOptions,
    );
  return getTaskManager().addTask(`Exporting selection from ${getPath().basename(filePath)}`, startTask, {
    file: filePath,
  });
}

/** In the order of the recordings. */
export const getAllRegions = (project: FullProject): readonly ReadonlyRegion[] =>
  recordingsOf(project).allRecordings.flatMap(({ dataset }) => getDatasetRegions(dataset).allRegions);

/**
 * Collects the regions at once, but leaves the writing to the task. Gives `undefined` when no
 * exporter can take several recordings, and then adds no task.
 */
export function exportAllRegions(filePath: Path): VarnTask | undefined {
  const regions = getAllRegions(getProjectOrThrow()).flatMap(region => {
    const { recording, signalSet, leftTickPos: start, rightTickPos: end, type: regionName } = region;
    const recordingSys = recording?.zorbelRecording?.getRecordingSys();
    // The empty list makes `flatMap` leave this region out; the others are still exported.
    if (!recordingSys) return [];
    return { recordingSys, signalIdStrings: engineIds(signalSet.ids), start, end, regionName };
  });
  const exporter = getHDF5Exporter();
  if (!exporter) return undefined;
  // The type id is passed as text here, whereas `exportRecordingSys` gets it as the number it is.
  const startTask = () => exportRegionsSys(filePath, String(exporter.typeId), regions, () => {});
  return getTaskManager().addTask('Export all regions from project', startTask, { file: filePath });
}

/**
 * Signals that are no longer in the dataset, have no calculation or have not failed give an empty
 * list and drop out. A name stays whole, as `flatMap` flattens arrays but not strings.
 */
const failedSignals = ({ signals }: Pick<Dataset, 'signals'>, ids: readonly SignalId[]): string[] =>
  ids.flatMap(id => {
    const signal = signals.get(id);
    return signal?.calculation?.hasFailed ? signal.displayName : [];
  });

/**
 * Ids without a `zorbelId` are dropped, so the result can be shorter than `ids` and must not be
 * matched with it by index. The order is kept.
 */
const engineIds = (ids: readonly SignalId[]): string[] => ids.flatMap(({ zorbelId }) => zorbelId ?? []);
