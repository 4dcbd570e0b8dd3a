import {
  kEndTickPosition,
  kUndefinedCommentNum,
  ProjectSys,
  QelDataFlags,
  type SessionResult,
  SysEventType,
  SysTimeMode,
  TRecordIndexConsts,
  UnitPrefix,
  UnitSysImpl,
} from 'engine/objects/zorbel';
import { SamplingRecordFlags } from 'engine/protocol/enums';
import type { SignalsData } from 'engine/protocol/event-data';
import { kReadAround } from 'engine/protocol/sample-messages';
import type { AnnotationRecord, DatasetSys } from 'engine/protocol/types';
import { kOnward } from 'engine/service/service';
import { appendUpTo, beginBlock, recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let engine: TestEngine;
let dataset: DatasetSys;
let project: ProjectSys;
beforeEach(async () => {
  engine = startEngine();
  project = new ProjectSys(engine.folder);
  const result = await new Promise<SessionResult>(done => project.createNewRecording((_, made) => made && done(made)));
  dataset = result.recording!.getDatasetSys()!;
});
afterEach(() => engine.stop());

const kRamp = [{ value: (sample: number) => sample }, { samplesPerTick: 0.1, value: (sample: number) => -sample }];
const lengths = (of = dataset) =>
  Array.from({ length: of.numberOfBlocksSys }, (_, block) => of.getBlockLengthTicks(block));
const value = (block: number, offset: number, id = '0', of = dataset) => of.getSignalValue(0, id, block, offset);

function pixels(block: number, id: string, first: number, count: number, level: 1 | 10 | 200 | 8000, of = dataset) {
  const floats = new Float32Array(count);
  return new Promise<{ items: number[]; filling: number; samples: number }>((resolve, reject) =>
    of.getPixelsDataSys(block, id, first, count, level, new Uint8Array(floats.buffer), (error, answer) => {
      if (!answer) return reject(error);
      const { itemsReturned, blockChannelIsFilling: filling, samplesInBlockChannel: samples } = answer;
      resolve({ items: [...floats.subarray(0, itemsReturned)], filling, samples });
    }),
  );
}

const annotation = (blockIndex: number, offsetInBlock: number): AnnotationRecord => ({
  id: -1,
  blockIndex,
  offsetInBlock,
  channelId: 'ALL',
  name: `at ${offsetInBlock}`,
  flags: 0,
  properties: { tags: [], colorIndex: 4 },
});

test('a block grows event by event, and handlers see the state at their event', async () => {
  const events: unknown[] = [];
  dataset.setEventHandler((_, type, data) => {
    events.push([SysEventType[type], lengths(), dataset.samplingBlockIndex, ...(data ? [data] : [])]);
  });
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 50);
  appendUpTo(writer, kRamp, 75);
  writer.end();
  const monitored = beginBlock(engine, dataset, kRamp, { flags: SamplingRecordFlags.kOnlineMonitorMode });
  appendUpTo(monitored, kRamp, 5);
  monitored.end();
  expect(events).toEqual([]);
  await engine.settle();
  const begun = { recordFlags: 0, blockIndex: 0, blockLengthTicks: 0, blockSecsPerTick: 0.001 };
  expect(events).toEqual([
    ['kOnRecordStart', [0], 0, begun],
    ['kOnSamplingUpdate', [50], 0],
    ['kOnSamplingUpdate', [75], 0],
    ['kOnRecordEnd', [75], -1],
    ['kOnRecordStart', [75, 0], 1, { ...begun, recordFlags: SamplingRecordFlags.kOnlineMonitorMode, blockIndex: 1 }],
    ['kOnSamplingUpdate', [75, 5], 1],
    ['kOnRecordEnd', [75], -1],
  ]);
});

test('items, values and ranges come in the unit shown, with the length at delivery', async () => {
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 46);
  await engine.settle();
  expect(await pixels(0, '0', 0, 100, 10)).toEqual({ items: [0, 19, 20, 39], filling: 0, samples: 46 });
  expect(dataset.getSignalValue(0, '0', 0, 0x7fffffff)).toBe(45);
  writer.end();
  await engine.settle();
  expect(await pixels(0, '0', 1, 100, 10)).toEqual({ items: [19, 20, 39, 40, 45], filling: 1, samples: 46 });

  const unit = new UnitSysImpl();
  unit.setTwoPointConversionValues('0', '10', '1', '8', 'V', 1, true, 'Hg', UnitPrefix.kMilli, 3);
  dataset.setUnitSys('0', 0, TRecordIndexConsts.kPrototypeRecord, unit);
  expect((await pixels(0, '0', 0, 3, 1)).items).toEqual([10, 8, 6]);
  expect(dataset.getSignalValue(QelDataFlags.kQelDataScaleToPrefixedUnits, '0', 0, 2)).toBe(6);
  expect(dataset.getSignalValue(0, '0', 0, 2)).toBeCloseTo(0.006);
  expect(dataset.getBlockChannelDefaultYRange(0, '0')).toEqual({ min: -10, max: 30, scaleToUnits: 0.001 });
  const range = await new Promise(done => dataset.findYDataRangeSys('0', 0, 10, -1, 20, 0, (_, found) => done(found)));
  expect(range).toEqual({ min: -28, max: -10 });

  // A slow signal keeps its value until the next sample: between them there was nothing.
  const { kQelDataAtTickRate, kQelDataEnumLinear } = QelDataFlags;
  expect(dataset.getSignalValue(kQelDataAtTickRate | kQelDataEnumLinear, '1', 0, 29)).toBe(-2);
  expect(value(0, 25, '7')).toBeNaN();
  await expect(pixels(3, '0', 0, 1, 1)).rejects.toThrow('Block 3 has no channel "0".');
});

test.each([
  ['a part', [1, 20, 1, 50], [100, 20, 50, 100]],
  ['a block by its end', [1, 0, 1, 100], [100, 100]],
  ['a block by the next one', [1, 0, 2, 0], [100, 100]],
  ['the rest of a block', [1, 20, 1, 100], [100, 20, 100]],
  ['over several blocks', [0, 50, 2, 50], [50, 50]],
  ['everything', [0, 0, kEndTickPosition.blockIndex, kEndTickPosition.offsetInBlock], []],
  ['nothing', [1, 20, 1, 20], [100, 100, 100]],
] as const)('deleting %s leaves the remainders, and undo brings everything back', async (_, range, expected) => {
  for (let i = 0; i < 3; i++) await recordBlock(engine, dataset, kRamp, 100, { startUtc: 1000 * i });
  const ids = [10, 20, 49.5, 50, 100].map((offset, i) => {
    dataset.addAnnotation(annotation(1, offset), 2 * i + 2);
    return 2 * i + 2;
  });
  const before = dataset.getAllAnnotations();
  dataset.deleteDataSys('first', ...(range as readonly number[] as [number, number, number, number]));
  dataset.deleteDataSys('first', ...(range as readonly number[] as [number, number, number, number]));
  expect(lengths()).toEqual(expected);
  dataset.undoDeleteDataSys('another');
  dataset.undoDeleteDataSys('first');
  expect(lengths()).toEqual([100, 100, 100]);
  expect(dataset.getAllAnnotations()).toEqual(before);
  expect(ids.length).toBe(5);
});

test('a value that is late is shown when it comes, also after the drive has failed once', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const updated: unknown[] = [];
  dataset.setEventHandler((_, type, data) => updated.push([type, (data as SignalsData).channelIds]));
  const answers = [
    () => ({ starts: [], samples: [] }), // to who waits
    () => {
      throw new Error('The drive is gone.');
    },
    () => ({ starts: [], samples: [] }),
  ];
  engine.service.answerFirst(kReadAround, () => answers.shift()?.() ?? kOnward);
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  expect([value(0, 42), dataset.isValueLate('0', 0)]).toEqual([Number.NaN, true]);
  await engine.settle();
  expect([value(0, 42), updated]).toEqual([Number.NaN, []]);
  await engine.settle();
  expect([value(0, 42), updated]).toEqual([42, [[SysEventType.kOnUpdateChannels, ['0', '1']]]]);
  expect(dataset.isValueLate('0', 0)).toBe(false);
});

test('a pointer that moves on does not have the values at a place that stays read anew', async () => {
  await recordBlock(engine, dataset, kRamp, 9000);
  let questions = 0;
  engine.service.answerFirst(kReadAround, () => {
    questions++;
    return kOnward;
  });
  for (let pointer = 1500; pointer < 9000; pointer += 100)
    expect([value(0, pointer), value(0, 42)]).toEqual([pointer, 42]);
  expect(questions).toBeLessThan(20);
});

test('what is left of a cut block keeps its samples, times and annotations', async () => {
  await recordBlock(engine, dataset, kRamp, 100, { startUtc: 5000 });
  dataset.addAnnotation(annotation(0, 20), 2);
  dataset.addAnnotation(annotation(0, 60), 4);
  dataset.deleteDataSys('a', 0, 20, 0, 55);
  expect([value(0, 19), value(1, 0), value(1, 44)]).toEqual([19, 55, 99]);
  expect(dataset.getBlockChannelSys(1, '1')?.getTickToSample()).toEqual({ samplesPerTick: 0.1, sampleAtTickZero: 0.5 });
  expect(dataset.QelPositionToSeconds(1, 0, SysTimeMode.kFromStartOfFile)).toBeCloseTo(0.055);
  expect(dataset.getAllAnnotations()).toMatchObject([{ id: 4, blockIndex: 1, offsetInBlock: 5 }]);
  expect((await pixels(1, '0', 0, 10, 10)).items).toEqual([55, 74, 75, 94, 95, 99]);
});

test('at the end of what a deletion left is a place like any other; what stood on the first tick that went is gone', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  dataset.addAnnotation(annotation(0, 40), 2);
  dataset.deleteDataSys('a', 0, 40, 0, 100);
  dataset.addAnnotation(annotation(0, 40), 4);
  const places = (of = dataset) => of.getAllAnnotations().map(({ id, offsetInBlock }) => `${id} at ${offsetInBlock}`);
  expect([places(), places(dataset.cloneSys(true))]).toEqual([['4 at 40'], ['4 at 40']]);
  dataset.undoDeleteDataSys('a');
  expect(places()).toEqual(['2 at 40', '4 at 40']);
});

test('a clone shares samples, and nothing done to it reaches the origin', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  dataset.setChannelNameSys('0', 'Mine', 1);
  const clone = dataset.cloneSys(true)!;
  clone.deleteDataSys('a', 0, 0, 0, 90);
  clone.setChannelNameSys('0', 'Yours', 1);
  expect([lengths(clone), value(0, 0, '0', clone), clone.getChannelName('0')]).toEqual([[10], 90, 'Yours']);
  expect([lengths(), value(0, 0), dataset.getChannelName('0')]).toEqual([[100], 0, 'Mine']);
  expect(clone.getIdInProject()).toMatch(/^memory-\d+$/);
  expect(lengths(dataset.cloneSys(false))).toEqual([]);
});

test('names are unique within a subject, and the one asked for is tried again', async () => {
  await recordBlock(engine, dataset, kRamp, 10);
  expect(dataset.setChannelNameSys('0', 'ECG', 1)).toBe('ECG');
  expect(dataset.setChannelNameSys('1', 'ECG', 1)).toBe('ECG (1)');
  expect(dataset.setSubjectOnChannelSys('1', 'Rat 2')).toBe('ECG');
  expect(dataset.setSubjectOnChannelSys('1', '')).toBe('ECG (1)');
  expect(dataset.setChannelNameSys('0', '', 1)).toBe('Input 1');
  expect(dataset.getRecordedChannelId(1)).toEqual({ id: '1', _userName: 'ECG', _calcName: 'Input 2' });
  expect([dataset.numberOfChannelsSys(-1, 1), dataset.getRecordedChannelId(2)]).toEqual([2, undefined]);
});

test('annotation numbers never come twice', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const next = dataset.getNextAnnotationId();
  expect(dataset.addAnnotation(annotation(0, 5), next)).toBeUndefined();
  const given = dataset.addAnnotation({ ...annotation(0, 5), id: kUndefinedCommentNum }, -1);
  expect(dataset.getAnnotationIdsInRange(0, 5, 0, 5)).toEqual([next, given]);
  expect(dataset.getRightMostAnnotationIdInRange(0, 6, 0, 100)).toBe(-1);
  dataset.deleteAnnotation(next);
  expect(dataset.getNextAnnotationId()).toBeGreaterThan(given!);
  dataset.getAnnotation(given!)!.name = 'changed by a caller';
  expect(dataset.getAnnotation(given!)?.name).toBe('at 5');
});

test('a comment of a device is in the file before the page sees it, and is completed there', async () => {
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 100);
  const heard: AnnotationRecord[] = [];
  dataset.setEventHandler((_, type, data) => {
    if (type !== SysEventType.kOnAnnotationEvent) return;
    const { annotationSys } = data as { annotationSys: AnnotationRecord };
    heard.push(annotationSys);
    dataset.updateAnnotation({ ...annotationSys, properties: { ...annotationSys.properties, subject: 'Rat' } });
  });
  const { channelId, name, flags, properties } = annotation(0, 0);
  writer.comment({ tick: 42, channelId, name, flags, properties });
  await engine.settle();
  expect(heard).toMatchObject([{ id: 1, blockIndex: 0, offsetInBlock: 42 }]);
  const stored = engine.parts.files.load(1).comments;
  expect(stored).toMatchObject([{ id: 1, block: 1, tick: 42, properties: { subject: 'Rat' } }]);
});

test('a dataset that was given back hears no more events; others that hold it do', async () => {
  const events: string[] = [];
  const other = project.getDatasetSys(dataset.getIdInProject())!;
  dataset.setEventHandler(() => events.push('first'));
  const writer = beginBlock(engine, dataset, kRamp);
  await engine.settle();
  appendUpTo(writer, kRamp, 50);
  dataset.release();
  await engine.settle();
  expect(events).toEqual(['first']);
  other.setEventHandler((_, type) => events.push(SysEventType[type]));
  writer.end();
  await engine.settle();
  expect(events.slice(1)).toEqual(['kOnRecordEnd']);
});
