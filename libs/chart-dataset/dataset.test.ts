import { RecordMode, SysEventType, UnitPrefix } from 'engine/protocol/enums';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { callOnDeserializeCompleteOnNewObjects, createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { simulation, ZorbelProjectImpl } from 'libs/zorbel/index';
import { reaction } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BlockHeaderType } from './block-header-type';
import { Dataset } from './dataset';
import { kPrototypeBlock } from './dataset-interfaces';
import { setDatasetParts } from './dataset-parts';
import { DatasetSchema, DatasetSettingsSchema } from './dataset-persist';
import { DatasetSysHolder } from './dataset-sys-holder';
import { SysEventOrder } from './recording-device-manager';
import { makeTag } from './tags';
import { plainAnnotations } from './testing/plain-annotations';
import { makeDatasetSys, openDataset } from './testing/recorded-dataset';
import { Unit } from './unit';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

const kRamp = [{ value: (sample: number) => sample }, { value: (sample: number) => -sample }];
const write = (dataset: Dataset) =>
  JSON.parse(JSON.stringify(dataset.write(createSerialize(new PersistenceContextImpl()))));

/** The date names its zone in another way once it was read. */
const withoutDate = ({ metadata, ...record }: { metadata: object }) => ({
  ...record,
  metadata: { ...metadata, createdDate: '' },
});

function read(record: unknown): Dataset {
  const context = new PersistenceContextImpl();
  const dataset = Dataset.read(DatasetSchema.parse(record), createDeserialize(context));
  callOnDeserializeCompleteOnNewObjects(context);
  return dataset;
}

test('a region over the border of two blocks hears nothing while a third one grows', async () => {
  const { dataset, run } = await openDataset(engine);
  const record = async (seconds: number, then = async () => {}) => {
    await run.sample(true);
    await engine.clock.advance(seconds);
    await then();
    await run.sample(false);
  };
  await record(1);
  await record(1);
  let looks = 0;
  const stop = reaction(() => {
    looks++;
    return dataset.blocksBetween({ blockIndex: 0, offsetInBlock: 500 }, { blockIndex: 1, offsetInBlock: 500 });
  }, vi.fn());
  await record(1, async () => {
    looks = 0;
    await engine.clock.advance(2);
    expect([looks, dataset.blockLengths.length]).toEqual([0, 3]);
  });
  stop();
});

test('a monitored block is there while it fills, and leaves nothing behind', async () => {
  const { dataset, devices, run } = await openDataset(engine);
  const state = () => [[...dataset.blockLengths], [...dataset.cumulativeBlockLengths], dataset.blockHeaderTypes.length];
  await run.sample(true);
  await engine.clock.advance(1);
  await run.sample(false);
  const recorded = state();
  expect([dataset.blocks.length, dataset.samplingTickSource.isNone]).toEqual([1, true]);

  devices.isMonitoring = true;
  await run.sample(true, RecordMode.kMonitor);
  await engine.clock.advance(1);
  const [id] = dataset.signals.ids;
  expect(dataset.samplingTickSource.unwrap()).toMatchObject({ block: 1, secsPerTick: 0.001 });
  expect([dataset.blocks.length, dataset.blocks[1]?.isFilling]).toEqual([2, true]);
  expect([dataset.nonSamplingBlockLengths.length, dataset.channelHasData(id!, 1)]).toEqual([1, false]);
  await run.sample(false);
  expect(state()).toEqual(recorded);
});

test('observers see the dataset as it is after each event, in their order', async () => {
  const { dataset, run } = await openDataset(engine);
  const heard: string[] = [];
  const observe = (name: string, order?: SysEventOrder) =>
    dataset.registerSysEventObserver((_error, type) => {
      if (type !== SysEventType.kOnSamplingUpdate) {
        heard.push(`${name} ${SysEventType[type]} ${dataset.blocks.length} ${dataset.samplingTickSource.isSome}`);
      }
    }, order);
  observe('view');
  observe('recording', SysEventOrder.Recording);
  observe('devices', SysEventOrder.DeviceManager);
  const hasStarted = dataset.completeEffects(SysEventType.kOnRecordStart);
  await run.sample(true);
  await engine.clock.advance(0.2);
  await hasStarted;
  simulation.startNewBlock(dataset.id);
  await engine.clock.advance(0.2);
  await run.sample(false);
  expect(heard.filter(line => line.startsWith('view'))).toEqual([
    'view kOnPrepareForSampling 0 false',
    'view kOnRecordStart 1 true',
    'view kOnRecordEnd 1 true',
    'view kOnRecordStart 2 true',
    'view kOnRecordEnd 2 true',
    'view kOnSamplingStopped 2 false',
    'view kOnCleanupAfterSampling 2 false',
  ]);
  expect(heard.slice(0, 3).map(line => line.split(' ')[0])).toEqual(['devices', 'recording', 'view']);
});

test('blocks are headed by scales where a unit changes or a signal begins again', async () => {
  const sys = await makeDatasetSys(engine);
  const [first] = kRamp;
  await recordBlock(engine, sys, [first!], 100);
  await recordBlock(engine, sys, [first!], 100);
  await recordBlock(engine, sys, kRamp, 100);
  await recordBlock(engine, sys, [first!], 100);
  const dataset = Dataset.fromSys(sys);
  const { FirstBlockInDataset, Default, ScaleChanged } = BlockHeaderType;
  expect([...dataset.blockHeaderTypes]).toEqual([FirstBlockInDataset, Default, ScaleChanged, Default]);

  let headersAtChange: BlockHeaderType[] = [];
  const changed = vi.fn(() => {
    headersAtChange = [...dataset.blockHeaderTypes];
  });
  dataset.register(changed);
  const unit = new Unit(sys.getUnit('0', 0));
  Object.assign(unit, { isOn: true, unprefixedUserUnitName: 'mmHg', userUnitPrefix: UnitPrefix.kNoPrefix });
  dataset.setUnit(dataset.signals.ids[0]!, 1, 2, unit);
  await engine.settle();
  expect([...dataset.blockHeaderTypes]).toEqual([FirstBlockInDataset, ScaleChanged, ScaleChanged, ScaleChanged]);
  const units = dataset.signals.at(0)?.getUnitsForRange(0, kPrototypeBlock);
  expect(units?.map(({ unitName }) => unitName)).toEqual(['V', 'mmHg', 'mmHg', 'V', 'V']);
  expect(dataset.signals.at(0)?.hasMultipleUnitsInRange()).toBe(true);
  expect(changed).toHaveBeenCalledWith({ type: 'data changed', ids: [] });
  expect(headersAtChange).toEqual([...dataset.blockHeaderTypes]);
});

test('is stored whole, and read again from both versions', async () => {
  const { dataset, run } = await openDataset(engine);
  await run.sample(true);
  await engine.clock.advance(0.5);
  await run.sample(false);
  dataset.metadata.addTag(makeTag('rested'));
  dataset.signals.at(1)?.setName('Breath');
  dataset.signals.at(1)?.setColorIndex(9);
  const record = write(dataset);
  expect(Object.keys(dataset.write(createSerialize(new PersistenceContextImpl())))).toEqual(
    'metadata subjects signalCalculations sysHolder version signals regions annotations deltaStart'.split(' '),
  );
  expect(record.version).toBe(4);

  const { version: _, ...state } = record;
  for (const stored of [record, { state, version: 3 }]) {
    const again = read(stored);
    expect([again.status, again.datasetSysSafe, again.id]).toEqual(['uninitialized', undefined, dataset.id]);
    expect(() => again.datasetSys).toThrow(`Zorbel cannot load a dataset sys with id ${dataset.id}`);
    await again.onZorbelLoadComplete(new ZorbelProjectImpl(engine.folder));
    expect(again.signals.all.map(({ displayName, colorIndex }) => [displayName, colorIndex])).toEqual([
      ['ECG', 0],
      ['Breath', 9],
      ['Square wave', 2],
      ['Sine wave', 3],
    ]);
    expect([[...again.blockLengths], again.metadata.tags.length]).toEqual([[500], 1]);
    expect(withoutDate(write(again))).toEqual(withoutDate(record));

    const trace = vi.spyOn(console, 'trace').mockImplementation(() => {});
    await again.onZorbelLoadComplete(new ZorbelProjectImpl(engine.folder));
    expect(trace).toHaveBeenCalledOnce();
    trace.mockRestore();
    again.dispose();
  }
});

test('old records hold the subject of each signal: the engine gets them all before anybody asks for one', async () => {
  const { dataset, run } = await openDataset(engine);
  await run.sample(true);
  await engine.clock.advance(0.5);
  await run.sample(false);
  const { version: _, ...state } = write(dataset);
  const items = state.signals.items.map((item: object) => ({
    state: { ...item, version: undefined, _subject: { name: 'Rat', version: 4 } },
    version: 1,
  }));
  const again = read({ state: { ...state, signals: { items, version: 2 } }, version: 3 });
  await again.onZorbelLoadComplete(new ZorbelProjectImpl(engine.folder));
  expect(again.signals.all.map(({ subject }) => subject.name)).toEqual(['rat', 'rat', 'rat', 'rat']);
  again.dispose();
});

test('records of parts that nobody knows are written as they were read', async () => {
  const record = write(Dataset.fromSys(await makeDatasetSys(engine)));
  const parts = { regions: { items: [1] }, signalCalculations: { all: [2] }, deltaStart: { version: 3 } };
  expect(write(read({ ...record, ...parts }))).toMatchObject(parts);
});

test('settings alone become a recording of its own', async () => {
  const { dataset } = await openDataset(engine);
  const { createdDate } = dataset.metadata;
  dataset.metadata.createdDate = createdDate.minus({ years: 1 });
  const settings = dataset.writeSettings(createSerialize(new PersistenceContextImpl({ filter: 'setting' })));
  const record = DatasetSettingsSchema.parse(JSON.parse(JSON.stringify(settings)));
  const copy = Dataset.readSettings(record, createDeserialize(new PersistenceContextImpl()));
  expect(copy.annotations.isNone).toBe(true);
  const restore = setDatasetParts({ annotations: plainAnnotations });
  copy.initForClone(DatasetSysHolder.fromSys(dataset.datasetSys.cloneSys(false)!));
  restore();
  expect([copy.status, copy.annotations.isSome, copy.blocks.length]).toEqual(['ready', true, 0]);
  expect(+copy.metadata.createdDate).toBeGreaterThanOrEqual(+createdDate);
  expect(copy.signals.all.map(({ displayName }) => displayName)).toEqual(
    dataset.signals.all.map(({ displayName }) => displayName),
  );
  copy.dispose();
});

test('knows when it was last recorded', async () => {
  const sys = await makeDatasetSys(engine);
  const empty = Dataset.fromSys(sys);
  expect(empty.getDateOfCreationOrLastRecording()).toEqual(empty.metadata.createdDate.toJSDate());
  await recordBlock(engine, sys, kRamp, 2000, { startUtc: Date.UTC(2024, 0, 31, 12), zoneMinutes: 120 });
  expect(Dataset.fromSys(sys).getDateOfCreationOrLastRecording().toISOString()).toBe('2024-01-31T12:00:02.000Z');
});

test('annotations of devices get the subject of their output, and one that fails keeps no other away', async () => {
  const restore = setDatasetParts({ annotations: plainAnnotations });
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { dataset, devices } = await openDataset(engine);
  const device = devices.deviceProxies[0]!;
  dataset.subjects.setAllChannelsSubject('rat 7');
  dataset.subjects.setOutputSubjects(
    ['of an earlier recording', 'rat 7'].map((name, outputIndex) =>
      dataset.subjects.readOutput({ deviceId: device.id, outputIndex, subject: { name, version: 4 } }),
    ),
  );
  const heard: unknown[] = [];
  dataset.registerSysEventObserver((_error, type, data) => {
    if (type === SysEventType.kOnAnnotationEvent)
      heard.push((data as { annotationSys: { name: string } }).annotationSys.name);
  });
  const { id } = dataset;
  simulation.raiseAnnotation(id, { name: 'first' }, { deviceProxyId: device.id, outputIndex: 1 });
  simulation.raiseAnnotation(id, { name: 'broken' });
  simulation.raiseAnnotation(id, { name: 'third' });
  simulation.raiseAnnotation(id, { name: 'fourth' }, { deviceProxyId: device.id, outputIndex: 0 });
  await vi.waitFor(() => expect(heard).toEqual(['first', 'third', 'fourth']));
  // One that the engine has stored itself lacks only the subject.
  const [known] = dataset.datasetSys.getAllAnnotations();
  const { subject: _, ...properties } = known!.properties;
  dataset.datasetSys.updateAnnotation({ ...known!, properties });
  simulation.raiseAnnotation(id, { ...known!, properties }, { deviceProxyId: device.id, outputIndex: 1 });
  await vi.waitFor(() => expect(heard).toEqual(['first', 'third', 'fourth', 'first']));
  // Its subject got another name while it was on its way.
  const late = dataset.datasetSys.getAllAnnotations()[1]!;
  const annotationSys = { ...late, properties: { ...late.properties, subject: 'rat 6' } };
  const deviceInfo = { deviceProxyId: device.id, outputIndex: 1 };
  dataset.onSysEvent(null, SysEventType.kOnAnnotationEvent, { annotationSys, deviceInfo });
  await vi.waitFor(() => expect(heard).toHaveLength(5));

  const stored = dataset.datasetSys.getAllAnnotations();
  expect(stored.map(({ name, properties }) => [name, properties.subject])).toEqual([
    ['first', 'rat 7'],
    ['third', 'rat 7'],
    ['fourth', ''],
  ]);
  expect(failed).toHaveBeenCalledWith('Error processing device event annotation: the record is broken');
  failed.mockRestore();
  restore();
});
