// @vitest-environment jsdom
import 'services/export-import-recording/export-import-recording-service';
import 'services/export-import-settings/export-import-settings-service';
import 'services/export-project/export-project-service';
import 'services/zorbel-exporters/zorbel-exporters-service';
import { allServiceFileExporters, FileExportType } from 'libs/service-api/export-file-api';
import {
  kAllSupportedExportRecordingExtensions,
  kExportProjectFilter,
} from 'libs/services-interfaces/files-interfaces';
import { expect, test } from 'vitest';

test('every type that a dialog offers is written by somebody', () => {
  const written = (type: FileExportType) =>
    allServiceFileExporters()
      .filter(({ exportType }) => exportType === type)
      .map(({ extension }) => extension);
  expect(written(FileExportType.recording)).toEqual(
    expect.arrayContaining([...kAllSupportedExportRecordingExtensions]),
  );
  expect(written(FileExportType.project)).toEqual(
    expect.arrayContaining(kExportProjectFilter.flatMap(({ extensions }) => extensions)),
  );
});
