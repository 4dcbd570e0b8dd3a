import fs from 'node:fs';
import path from 'node:path';
import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { ProjectSys, type SessionResult, SysEventType } from 'engine/objects/zorbel';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { appendUpTo, beginBlock } from './sample-into';
import { startEngine, type TestEngine } from './start-engine';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

const kRamp = [{ value: (sample: number) => sample }];

async function createRecording() {
  const project = new ProjectSys(engine.folder);
  const result = await new Promise<SessionResult>(done => project.createNewRecording((_, made) => made && done(made)));
  return { id: result.id, storage: result.rootStorage!, dataset: result.recording!.getDatasetSys()! };
}

test('after the service has died, another one takes its place: nothing is lost but the last second of samples', async () => {
  const { storage, dataset } = await createRecording();
  const stream = storage.openStream('incremental');
  const write = (text: string) => new Promise<unknown>(done => stream.write(text, null, done));
  await write('{"committed":1}\n');
  storage.commit();
  await write('{"not yet":1}\n');

  const events: unknown[] = [];
  dataset.setEventHandler((_, type) => events.push([SysEventType[type], dataset.getBlockLengthTicks(0)]));
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 100);
  await engine.clock.advance(1);
  appendUpTo(writer, kRamp, 150);
  await engine.settle();
  events.length = 0;

  const answers: unknown[] = [];
  dataset.getPixelsDataSys(0, '0', 0, 1, 1, new Uint8Array(4), error => answers.push(error?.code));
  engine.service.die();
  await engine.settle();
  expect(answers).toEqual(['SERVICE']);
  expect(stream.readFileSync('utf8')).toBe('{"committed":1}\n{"not yet":1}\n');
  sampledDatasetOf(dataset)?.endFilling();
  await engine.settle();
  expect(events).toEqual([['kOnRecordEnd', 100]]);
  expect(dataset.getSignalValue(0, '0', 0, 0x7fffffff)).toBe(99);
});

test('a page that comes back finds the block that still fills, and what the dead one had not committed is gone', async () => {
  const { id, storage, dataset } = await createRecording();
  await new Promise(done => storage.openStream('snapshot').writeFile('half a save', null, done));
  const writer = beginBlock(engine, dataset, kRamp);
  const letGo = engine.parts.stores.get(1).hold();
  appendUpTo(writer, kRamp, 100);
  await engine.settle();

  engine.reloadPage();
  appendUpTo(writer, kRamp, 200);
  await engine.settle();
  const opened = new ProjectSys(engine.folder).openRecordingSync(id);
  const again = opened.recording!.getDatasetSys()!;
  const events: unknown[] = [];
  again.setEventHandler((_, type) => events.push([SysEventType[type], again.getBlockLengthTicks(0)]));
  sampledDatasetOf(again)?.announceFilling();
  appendUpTo(writer, kRamp, 300);
  writer.end();
  letGo();
  await engine.settle();
  expect(events).toEqual([
    ['kOnRecordStart', 200],
    ['kOnSamplingUpdate', 300],
    ['kOnRecordEnd', 300],
  ]);
  expect(opened.rootStorage!.existsSync('snapshot')).toBe(false);
});

test('a file that vanishes while it is recorded ends the run with a message', async () => {
  const { id, dataset } = await createRecording();
  const writer = beginBlock(engine, dataset, kRamp);
  const messages: string[] = [];
  engine.parts.stores.get(1).onWriteFailure = message => messages.push(message);
  appendUpTo(writer, kRamp, 100);
  await engine.clock.advance(1);
  expect(messages).toEqual([]);
  fs.rmSync(path.join(engine.folder, id));
  await engine.clock.advance(1);
  expect(messages).toEqual([`${path.join(engine.folder, id)} was removed, or its drive is gone.`]);
});
