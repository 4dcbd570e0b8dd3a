/** The engine's functions that write data for other programs. */
import { type ExportFormat, kExport, kExportFormats } from 'engine/protocol/export-messages';
import type { Cb, EngineTask, RecordingSys, TickPosition } from 'engine/protocol/types';
import type { DatasetCore } from '../dataset/dataset-core';
import { sampledDatasetOf } from '../sampled-dataset';
import { describeExport } from './describe-export';
import { ExportTask } from './export-task';

/**
 * Object keys come back as strings, so each is turned into a number again; `exportRanges` compares
 * with `===` and would find no format otherwise.
 */
const kExporters = Object.entries(kExportFormats).map(([typeId, format]) => ({
  ...format,
  typeId: Number(typeId) as ExportFormat,
}));

export function getClassObjectsInCategory(category: string): { ext: string; extDescription: string; typeId: number }[] {
  // Copies, so that a caller who changes an entry leaves `kExporters` as it is.
  return category === 'Export File' ? kExporters.map(exporter => ({ ...exporter })) : [];
}

interface ExportedRange {
  recordingSys: RecordingSys;
  signalIdStrings: string[];
  start: TickPosition;
  end: TickPosition;
  regionName: string;
}

export function exportRecordingSys(
  recording: RecordingSys,
  filePath: string,
  typeId: number,
  channelIds: string[],
  start: TickPosition,
  end: TickPosition,
  callback: Cb,
  options: { aspect: number; regionName?: string },
): EngineTask {
  // An empty name makes `describeExport` use the recording's own.
  const regionName = options.regionName ?? '';
  return exportRanges(
    filePath,
    typeId,
    [{ recordingSys: recording, signalIdStrings: channelIds, start, end, regionName }],
    callback,
  );
}

/** All regions go into one file. */
export function exportRegionsSys(filePath: string, typeId: string, regions: ExportedRange[], callback: Cb): EngineTask {
  // Text that is no number becomes NaN, which equals no `typeId`, so it ends in a failed task like
  // an unknown type.
  return exportRanges(filePath, Number(typeId), regions, callback);
}

function exportRanges(filePath: string, typeId: number, ranges: readonly ExportedRange[], callback: Cb): EngineTask {
  const exporter = kExporters.find(one => one.typeId === typeId);
  if (!exporter) return ExportTask.failed(`There is no export of the type ${typeId}.`, callback);
  // The recordings stay open until everything is written.
  const datasets = ranges.map(({ recordingSys }) => recordingSys.getDatasetSys());
  // Releases once for each range, matching the `getDatasetSys` calls above even when two ranges
  // share a recording.
  const letGo = () => {
    for (const dataset of datasets) dataset?.release();
  };
  // `i` counts ranges, not sections: if the second of three has no dataset, two sections result,
  // and the third still finds `datasets[2]`.
  const sections = ranges.flatMap(({ signalIdStrings, start, end, regionName }, i) => {
    const dataset = datasets[i];
    const core = dataset && (sampledDatasetOf(dataset) as DatasetCore);
    return core ? [describeExport(core, regionName, signalIdStrings, start, end)] : [];
  });
  // Also true when there are no sections at all. One block in one region is enough to go on.
  if (sections.every(({ blocks }) => blocks.length === 0)) {
    letGo();
    return ExportTask.failed('There is no data to export. Choose a range with data and at least one signal.', callback);
  }
  // The datasets are let go before the caller hears of the end, with an error or without.
  return ExportTask.start(kExport, { path: filePath, format: exporter.typeId, sections }, error => {
    letGo();
    callback(error);
  });
}
