/** What the menus and views ask for that export something. Each dialog proposes a name and the types that fit. */

import { SaveAsAspect } from 'engine/protocol/enums';
import { allServiceFileExporters, FileExportType } from 'libs/service-api/export-file-api';
import {
  type FileFilter,
  kAllSupportedExportRecordingExtensions,
  kAllSupportedExportRecordingFilters,
  kExportProjectFilter,
} from 'libs/services-interfaces/files-interfaces';
import { log } from 'libs/varn-log/log';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { getFullProjectManager } from 'services/project-access/project-manager';
import { getHDF5Exporter } from 'services/zorbel-exporters/engine-formats';
import type { RecordingExportOptions } from './export-options';
import { showExportToFileDialog } from './export-to-file';

/** In the folder that the dialog shows of itself. */
const proposed = (name: string): string => `*/${name}`;

/** The active recording, or the part of one that the options name. */
export async function showExportRecordingDialog(
  openProject: FullProject | undefined,
  extensions: readonly string[] = kAllSupportedExportRecordingExtensions,
  exportOptions?: RecordingExportOptions,
): Promise<void> {
  const project = queryFullProject(openProject);
  const recording = exportOptions?.recording ?? getShownRecording(project);
  if (!project || !recording) return;
  const filters = kAllSupportedExportRecordingFilters.filter(filter =>
    filter.extensions.some(extension => extensions.includes(extension)),
  );
  const defaultPath = proposed(recording.name + getDefaultNameSuffix(exportOptions));
  const isForAllTypes = extensions === kAllSupportedExportRecordingExtensions;
  const otherExtensions = isForAllTypes ? listRecordingExporters().map(({ extension }) => extension) : [];
  const dialog = { filters, otherExtensions, defaultPath };
  await showExportToFileDialog(project, dialog, FileExportType.recording, { ...exportOptions, recording });
}

const listRecordingExporters = () =>
  allServiceFileExporters().filter(({ exportType }) => exportType === FileExportType.recording);

export function getDefaultNameSuffix(exportOptions?: RecordingExportOptions): string {
  const { aspect, regionName = '' } = exportOptions?.exportingOptions ?? {};
  if (aspect === SaveAsAspect.kRecordingSelection) return '-Sel';
  return aspect === SaveAsAspect.kRegionSelection ? `-${regionName}` : '';
}

/** What is selected in the chart. */
export async function showExportSelectionDialog(
  project: FullProject | undefined,
  filters: FileFilter[] | undefined,
): Promise<void> {
  const { recording, main } = getChartViewAccess(project)?.chartView ?? {};
  const selection = main?.shownSelection;
  if (!selection || !recording) return;
  const { leftTickPos: start, rightTickPos: end, signalSet } = selection;
  await showExportToFileDialog(project, { filters, defaultPath: proposed(recording.name) }, FileExportType.recording, {
    range: { start, end },
    signalIds: signalSet.ids,
    exportingOptions: { aspect: SaveAsAspect.kRecordingSelection },
    recording,
  });
}

/** Only one type of file has room for regions of several recordings. */
export async function showExportAllRegionsDialog(
  project: FullProject | undefined,
  engineFilters: FileFilter[] | undefined,
): Promise<void> {
  if (!project) return;
  const extension = getHDF5Exporter()?.ext;
  const filters = engineFilters?.filter(filter => extension !== undefined && filter.extensions.includes(extension));
  const defaultPath = proposed(getProjectNameFromPath(project.path));
  await showExportToFileDialog(project, { filters, defaultPath }, FileExportType.project);
}

export async function showExportProjectDialog(openProject: FullProject | undefined): Promise<void> {
  const project = queryFullProject(openProject);
  if (!project) return;
  const manager = getFullProjectManager();
  if (!manager) {
    log('Tried to export project when there was no project manager');
    return;
  }
  const name = manager.openProjectInfo?.name ?? getProjectNameFromPath(project.path);
  await showExportToFileDialog(
    project,
    { filters: kExportProjectFilter, defaultPath: proposed(name) },
    FileExportType.project,
  );
}
