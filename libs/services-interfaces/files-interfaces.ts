/** The file types that the program opens, imports and writes. Extensions are without their dot. */
import { getPath } from 'libs/file-utility/path';

/** Also that of project packs of earlier versions: whether such a file is a zip archive tells them apart. */
export const kCurrentProjectFileExtension = 'vtxproj';
export const kLegacyTarvixProjectPackExtension = 'vtxproj';
export const kTarvixProjectPackExtension = 'vtxpak';
export const kCurrentRecordingFileExtension = 'vtxrec';
export const kTarvixCalcExportExtension = 'vtxcalc';

export const kVarnelRecordingFiles = ['qelcht'];
export const kVarnelFiles = ['qeldat', 'qelcht'];
export const kVarnelSettingsFiles = ['qelset'];
export const kTarvixSettingsFiles = ['vtxset'];
export const kTarvixProjectFiles = [kCurrentProjectFileExtension];
export const kTarvixRecordingFiles = [kCurrentRecordingFileExtension];

export const kAllSupportedImportExtensions = [
  ...kVarnelFiles,
  ...kVarnelSettingsFiles,
  ...kTarvixSettingsFiles,
  ...kTarvixRecordingFiles,
];

/** Without the recording file itself, which is offered only when it is asked for. */
export const kAllSupportedExportRecordingExtensions = [...kVarnelRecordingFiles, 'txt', ...kTarvixSettingsFiles];

/** One line in the list of types that open and save dialogs offer. */
export interface FileFilter {
  name: string;
  extensions: string[];
}

const kTarvixSettingsFilter: FileFilter = { name: 'Varnel Tarvix Settings File', extensions: kTarvixSettingsFiles };
const kTarvixRecordingFilter: FileFilter = { name: 'Varnel Tarvix Recording File', extensions: kTarvixRecordingFiles };
const kProjectPackageFilter: FileFilter = {
  name: 'Varnel Tarvix Project Package',
  extensions: [kTarvixProjectPackExtension],
};

export const kAllSupportedImportFilters: FileFilter[] = [
  { name: 'All Supported Files', extensions: kAllSupportedImportExtensions },
  { name: 'Varnel File', extensions: kVarnelFiles },
  { name: 'Varnel Settings File', extensions: kVarnelSettingsFiles },
  kTarvixSettingsFilter,
  kTarvixRecordingFilter,
];

export const kProjectFilter: FileFilter[] = [
  { name: 'All Supported Files', extensions: [kCurrentProjectFileExtension, kTarvixProjectPackExtension] },
  { name: 'Varnel Tarvix Project File', extensions: kTarvixProjectFiles },
  kProjectPackageFilter,
];

export const kAllSupportedExportRecordingFilters: FileFilter[] = [
  { name: 'Varnel Data File', extensions: kVarnelRecordingFiles },
  { name: 'Varnel Text File', extensions: ['txt'] },
  kTarvixSettingsFilter,
  kTarvixRecordingFilter,
];

export const kExportProjectFilter: FileFilter[] = [kProjectPackageFilter];

export const kAllSupportedExportFilters: FileFilter[] = [
  ...kAllSupportedExportRecordingFilters,
  ...kExportProjectFilter,
];

/** By the last extension, in capitals or not. */
const hasExtension =
  (...extensions: string[]) =>
  (path: string): boolean =>
    extensions.includes(getPath().extname(path).slice(1).toLowerCase());

export const isProjectFilePath = hasExtension(kCurrentProjectFileExtension);
export const isRecordingFilePath = hasExtension(kCurrentRecordingFileExtension);
export const isVarnelRecordingFilePath = hasExtension(...kVarnelRecordingFiles);
export const isVarnelFilePath = hasExtension(...kVarnelFiles);
export const isCurrentProjectPackPath = hasExtension(kTarvixProjectPackExtension);
export const isLegacyProjectPackPath = hasExtension(kLegacyTarvixProjectPackExtension);
export const isAnyProjectPackPath = hasExtension(kTarvixProjectPackExtension, kLegacyTarvixProjectPackExtension);
export const isCalcExportPath = hasExtension(kTarvixCalcExportExtension);
