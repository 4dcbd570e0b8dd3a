import { SignalId } from 'libs/chart-dataset/signal-id';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { Annotation } from 'libs/varn-annotations/annotation';
import { expect, it, test } from 'vitest';
import { MockAnnotations, MockDataset, MockDatasetMetadata } from './mock-dataset';
import { MockBlockChannelSysWrapper, MockUnitSys } from './mock-engine';
import { MockRecording } from './mock-recording';
import { MockSignal, MockSignals } from './mock-signals';

test.each([
  ['the name that the user gave', { id: '7', _userName: 'ECG', _calcName: 'Input 8' }, 'ECG'],
  ['else the one of the calculation', { id: '7', _userName: '', _calcName: 'Input 8' }, 'Input 8'],
  ['else the id', { id: '7', _userName: '', _calcName: '' }, '7'],
])('a signal shows %s', (_, record, name) => {
  expect(new MockSignal(SignalId.fromSignalIdSys(record, true)).displayName).toBe(name);
});

it('has signals only for a dataset, each found by its name whatever else is asked for', () => {
  expect(new MockSignals().all).toEqual([]);
  const dataset = new MockDataset('Rat');
  const { signals } = dataset;
  expect([dataset.id, signals.recorded.map(({ displayName }) => displayName)]).toEqual([
    'Rat',
    ['Channel 1', 'Channel 2'],
  ]);
  expect(signals.find('Channel 2', new SubjectDescriptor('cow'), 'mV', 9)).toBe(signals.all[1]);
  expect(signals.get(SignalId.fromRecorded(1, ''))?.getUnprefixedUnitName(0)).toBe('Unit');
});

it('counts samples and names channels', () => {
  const samples = [0, 2].map(block => new MockBlockChannelSysWrapper(undefined, block, '0').numberOfSamples());
  expect(samples).toEqual([10_000, 30_000]);
  const metadata = new MockDatasetMetadata();
  expect(['0', '9'].map(id => metadata.getDefaultChannelName(id))).toEqual(['Channel 1', 'Channel 10']);
  const unit = new MockUnitSys('mmHg');
  unit.setUnitsName('kPa', 0, true);
  expect(unit.getTwoPointConversionValues()).toMatchObject({
    unprefixedBaseUnitName: 'mmHg',
    unprefixedUserUnitName: 'kPa',
    baseValue1: '',
  });
});

it('keeps annotations in the order in which they came', () => {
  const annotations = new MockAnnotations();
  const dataset = new MockDataset();
  for (const annotationId of ['2', '1']) annotations.add(new Annotation({ annotationId, dataset }));
  expect([annotations.at(0)?.id, annotations.get('1').id]).toEqual(['2', '1']);
  expect(annotations.getNoThrow('3')).toBeUndefined();
  expect(() => annotations.get('3')).toThrow();
});

it('does nothing that could be undone', async () => {
  const recording = new MockRecording('Rat');
  const { dataset } = recording;
  expect([recording.id, recording.canSample, recording.zorbelRecording?.getDatasetSys()?.getIdInProject()]).toEqual([
    'Rat',
    false,
    'Recording',
  ]);
  expect(() => dataset.signals.all[0]?.uaSetSignalName('ECG')).toThrow('not implemented');
  expect(() => dataset.metadata.uaAddTag({ name: 'a', type: 'GENERAL' })).toThrow('not implemented');
  await recording.setSampling(true);
  expect(recording.isSampling).toBe(true);
});
