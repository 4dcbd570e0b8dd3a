import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { Unit } from 'libs/chart-dataset/unit';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { UnitSysImpl } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { ExportedRecordingSettings, ExportRecordingSettingsAction } from './exported-recording-settings';
import { supplyProjectParts } from './project-parts';
import type { ProjectDataset, ProjectRecording } from './recording-interfaces';

const ids = ['0', undefined, '2', '3'].map(id => new SignalId(id));
const volts = new UnitSysImpl();
volts.setUnitsName('V', 0, true);
const recording = partialImpl<ProjectRecording>({
  dataset: { signals: { ids, all: [] } },
  deviceManager: { sys: { getUnit: id => (id === '3' ? undefined : volts) } },
  preSerialize: vi.fn(async () => {}),
  writeSettings: () => ({ state: 'as it was set up' }),
});
supplyProjectParts({ readRecordingSettings: (id, settings) => ({ id, ...JSON.parse(settings) }) });

test('a settings file gives new recordings the units of the old one', async () => {
  const file = `${getHost().facts.documents}/a.vtxset`;
  await new ExportRecordingSettingsAction(recording, file).doAsync();
  expect(recording.preSerialize).toHaveBeenCalledOnce();
  const text = getHost().readText(file);
  expect(JSON.parse(text)).toMatchObject({ allSignalPrototypeBlockUnits: [{}, null, {}, null], version: 3 });

  const settings = await ExportedRecordingSettings.read(text);
  expect(settings.recording).toEqual({ id: '', state: 'as it was set up' });
  const setUnit = vi.fn();
  const all = ids.map((id, index) => ({ id, isCalculated: index === 2 }));
  await settings.applyUnitsTo(partialImpl<ProjectDataset>({ signals: { ids, all }, setUnit }));
  expect(setUnit.mock.calls).toEqual([[ids[0], kPrototypeBlock, kPrototypeBlock, expect.any(Unit)]]);
  expect(setUnit.mock.calls[0]?.[3].unitName).toBe('V');
});

test('files of earlier versions are brought to the current form; others are refused', async () => {
  const chartView = { objIdx: 2, _typeId_: 'LegacyChartViewImpl', version: 1 };
  const old = {
    objIdx: 0,
    _typeId_: 'ExportedRecordingSettings',
    version: 1,
    recording: { objIdx: 1, _typeId_: 'Recording', version: 3 },
    collaboratorsState: [{ objIdx: 3, _typeId_: 'CollaboratorState', version: 1, id: 'chart', persistable: chartView }],
    allSignalPrototypeBlockUnits: [null],
  };
  const settings = await ExportedRecordingSettings.read(JSON.stringify(old));
  expect(settings.recording).toMatchObject({ _persisted: { 'chart view': { _typeId_: 'LegacyChartViewImpl' } } });
  expect(settings.allSignalPrototypeBlockUnits).toEqual([undefined]);
  const values = volts.getTwoPointConversionValues();
  const damaged = [
    { ...values, baseValue2: true },
    { ...values, _typeId_: 0 },
  ].map(unit => JSON.stringify({ recording: {}, allSignalPrototypeBlockUnits: [unit], version: 3 }));
  const channel = { id: '4000000000', wantedName: '', name: 'ECG', defaultName: 'ECG', subject: '' };
  const channels = { slots: 1, channels: [channel], nextCalculated: 1 };
  damaged.push(JSON.stringify({ recording: {}, allSignalPrototypeBlockUnits: [], version: 3, channels }));
  for (const text of ['{', '{}', 'null', '{"recording": {}, "version": 3}', ...damaged]) {
    await expect(ExportedRecordingSettings.read(text)).rejects.toThrow();
  }
});
