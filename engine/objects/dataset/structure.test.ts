import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { ProjectSys, type SessionResult } from 'engine/objects/zorbel';
import { TChanPropFlags } from 'engine/protocol/enums';
import type { DatasetSys, RecordingSys } from 'engine/protocol/types';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { afterAll, expect, test } from 'vitest';

const engine = startEngine();
afterAll(() => engine.stop());

const inputs = (...names: string[]) => names.map(defaultName => ({ value: () => 0, setup: { defaultName } }));

test('inputs that had numbers for names when the recording was saved have those under which they recorded since', async () => {
  const { id, recording, rootStorage } = await createRecording(engine);
  const dataset = recording!.getDatasetSys()!;
  await recordBlock(engine, dataset, inputs('Input 1', 'Input 2', 'Input 3', 'Force'), 10);
  dataset.setChannelNameSys('1', 'Left arm', TChanPropFlags.kChanPropUserName);
  const stream = rootStorage!.openStream('snapshot');
  await new Promise<void>(done => stream.writeFile('text', null, () => done()));
  rootStorage!.commit();
  await recordBlock(engine, dataset, inputs('ECG', 'EMG', 'ECG', 'Flow'), 10);
  for (const object of [stream, dataset, recording!, rootStorage!]) object.release();

  const again = new ProjectSys(engine.folder).openRecordingSync(id).recording as RecordingSys;
  const names = ['0', '1', '2', '3'].map(channel => again.getDatasetSys()!.getChannelName(channel));
  expect(names).toEqual(['ECG', 'Left arm', 'ECG (1)', 'Force']);
});

/** As the devices give them; hardware that was not found yet has only numbers for its inputs. */
function connect(dataset: DatasetSys, names: readonly string[], isHardwareMissing = false): void {
  const input = { samplesPerTick: 1, fullScale: 10, baseUnit: 'V', basePrefix: 1, willSample: true, isHardwareMissing };
  sampledDatasetOf(dataset)!.setInputs(
    names.map((defaultName, slot) => ({
      ...input,
      id: String(slot),
      defaultName: isHardwareMissing ? `Input ${slot + 1}` : defaultName,
      settings: { samplesPerSec: 1000, deviceSerial: 'Q4', deviceInput: `Input ${slot + 1}` },
    })),
  );
}
const namesOf = (dataset: DatasetSys, ...ids: string[]) => ids.map(id => dataset.getChannelName(id));

test('data keep their names when the device has other ones for its inputs, also those of a signal switched off lately', async () => {
  const { recording } = await createRecording(engine);
  const dataset = recording!.getDatasetSys()!;
  await recordBlock(engine, dataset, inputs('ECG', 'Flow'), 10);
  await recordBlock(engine, dataset, inputs('Force'), 10);
  connect(dataset, ['', ''], true);
  expect(namesOf(dataset, '0', '1')).toEqual(['ECG', 'Flow']);
});

test('a signal without data keeps its name while its hardware is not found, and gets it back where it was lost', async () => {
  const { recording } = await createRecording(engine);
  const dataset = recording!.getDatasetSys()!;
  connect(dataset, ['ECG', 'Pressure'], true);
  expect(namesOf(dataset, '0', '1')).toEqual(['Input 1', 'Input 2']);
  connect(dataset, ['ECG', 'Pressure']);
  await recordBlock(engine, dataset, inputs('ECG'), 10);
  connect(dataset, ['ECG', 'Pressure'], true);
  expect(namesOf(dataset, '0', '1')).toEqual(['ECG', 'Pressure']);
});

test('what former versions stored of readouts is left out', async () => {
  const { recording } = await createRecording(engine);
  const stored = recording!.getDatasetSys()!.getStoredChannels();
  const channel = (id: string, defaultName: string) => ({
    id,
    defaultName,
    wantedName: '',
    name: defaultName,
    subject: '',
  });
  const calculatedChannels = [
    channel('c1', 'SmoothSeconds of 0'),
    channel('c2', 'ECG smoothed'),
    channel('c3', 'SmoothSeconds of c2 (1)'),
  ];
  const made = await new Promise<SessionResult>(done =>
    new ProjectSys(engine.folder).createNewRecording((_, result) => result && done(result), {
      ...stored,
      calculatedChannels,
    }),
  );
  const kept = made.recording!.getDatasetSys()!.getStoredChannels().calculatedChannels;
  expect(kept?.map(({ defaultName }) => defaultName)).toEqual(['ECG smoothed']);
});
