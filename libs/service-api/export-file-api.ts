import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Path } from 'shell/host/host';
import type { Service } from './service-api-interfaces';
import { getServices } from './services';

export enum FileExportType {
  project = 0,
  recording = 1,
}

/** Writes files of one extension. It has one of the two operations or both. */
export interface FileExporter {
  /** Without the dot. */
  extension: string;
  exportType: FileExportType;
  export?(filePath: Path, project: FullProject, options?: object): unknown;
  /** Shows its progress as a task. */
  exportWithTask?(filePath: Path, project: FullProject, options?: object): unknown;
}

export const allServiceFileExporters = (services: readonly Service[] = getServices()): FileExporter[] =>
  services.flatMap(({ fileExporters }) => fileExporters ?? []);
