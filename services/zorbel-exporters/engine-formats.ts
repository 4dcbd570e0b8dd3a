/** The types of files that the engine writes for other programs. */
import { getClassObjectsInCategory } from 'libs/zorbel';

export interface EngineExporterInfo {
  /** Without the dot. */
  ext: string;
  extDescription: string;
  typeId: number;
}

export const getEngineExporters = (): EngineExporterInfo[] => getClassObjectsInCategory('Export File');

/** The only one that takes several recordings into one file. */
export const getHDF5Exporter = (): EngineExporterInfo | undefined =>
  getEngineExporters().find(({ ext }) => ext === 'HDF5');
