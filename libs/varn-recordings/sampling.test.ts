import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { AlertTypes, RecordMode } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Recording } from './recording';
import { SamplingState } from './sampling';
import { newRecording, openTestShell } from './testing/new-recording';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const shell = openTestShell();

let engine: TestEngine;
let hardware: DevicesImpl;
beforeEach(async () => {
  for (const method of ['warn', 'trace', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  resetNotificationsStore();
  shell.awake.clear();
  engine = startEngine();
  hardware = await findHardware(engine);
});
afterEach(async () => {
  await engine.stop();
});

/** Runs the clock until the work has ended. */
async function during<T>(work: Promise<T>): Promise<T> {
  let isOver = false;
  const over = work.finally(() => {
    isOver = true;
  });
  while (!isOver) await engine.clock.advance(0.1);
  return over;
}

test('whatever comes in whatever order, the session ends idle, and every block is there', async () => {
  let seed = 3;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  for (let round = 0; round < 20; round++) {
    const recording = await newRecording(engine, hardware);
    const other = await newRecording(engine, hardware, [recording]);
    const { sessionRecording: session, deviceManager } = recording;
    const blocks: string[] = [];
    recording.addSamplingEventsListener({
      onRecordingStarted: () => blocks.push('begin'),
      onRecordEnd: () => blocks.push('end'),
      onRecordingStopped: () => blocks.push('stop'),
      onRecordingUpdate: () => {},
    });
    const requests: Promise<unknown>[] = [];
    const ask = (on: boolean, who = recording) => requests.push(who.setSampling(on));
    const pressAnyButton = () => {
      const { confirmOptions } = session;
      confirmOptions[random(confirmOptions.length || 1)]?.onConfirm();
    };
    const steps = [
      () => ask(true),
      () => ask(true),
      () => ask(true),
      () => ask(false),
      () => ask(false),
      () => ask(true, other),
      () => ask(false, other),
      () => simulation.startNewBlock(recording.id),
      () => {
        deviceManager.recordMode = random(2) ? RecordMode.kMonitor : RecordMode.kRecord;
      },
      () => simulation.unplug('Q8-0001'),
      () => simulation.replug('Q8-0001'),
      () => simulation.fail('Q8-0001', (['start', 'hang', undefined, undefined] as const)[random(4)]),
      () => simulation.alert('Q8-0001', AlertTypes.kUSBSampleBufferOverflow),
      () => simulation.alert('Q8-0001', AlertTypes.kMainsLost),
      () => simulation.suspendNextStart('Q8-0001', 'Is the animal ready?'),
      pressAnyButton,
      pressAnyButton,
    ];
    for (let step = 0; step < 40; step++) {
      steps[random(steps.length)]?.();
      if (random(3) > 0) await engine.clock.advance(random(5) / 20);
    }
    ask(false);
    ask(false, other);
    await during(Promise.all(requests));
    await during(recording.completeEffects());
    await engine.settle();

    const at = `round ${round}`;
    expect([session.samplingState, recording.isSampling, recording.idle], at).toEqual([
      SamplingState.kIdle,
      false,
      true,
    ]);
    expect([...shell.awake], at).toEqual([]);
    expect(blocks.join(' '), at).toMatch(/^(?:(?:begin end ?)* ?stop ?)*$/);
    const { datasetSys, blockLengths } = recording.dataset;
    const stored = Array.from({ length: datasetSys.numberOfBlocksSys }, (_, i) => datasetSys.getBlockLengthTicks(i));
    expect(blockLengths, at).toEqual(stored);

    simulation.replug('Q8-0001');
    simulation.fail('Q8-0001', undefined);
    await during(recording.dispose());
    await during(other.dispose());
    resetNotificationsStore();
  }
});

const kDeviceButtons = ['Open devices', 'Dismiss'];
const failWrite = ({ dataset }: Recording) =>
  engine.parts.stores.get(sampledDatasetOf(dataset.datasetSys)?.store ?? 0).onWriteFailure?.('The drive is full.');

test.each([
  ['unplugging', () => simulation.unplug('Q8-0001'), 'There is a problem communicating', kDeviceButtons],
  ['an overflow', () => simulation.alert('Q8-0001', AlertTypes.kUSBSampleBufferOverflow), 'Samples were lost', ['OK']],
  ['a unit that hangs', () => simulation.fail('Q8-0001', 'hang'), 'There is a problem communicating', kDeviceButtons],
  ['a full disk', failWrite, 'The drive is full.', ['OK']],
])('%s ends the run with a message, and what was recorded is kept', async (_name, spoil, message, buttons) => {
  const recording = await newRecording(engine, hardware);
  const { sessionRecording: session } = recording;
  await during(recording.setSampling(true));
  await engine.clock.advance(1);
  const before = recording.dataset.blockLengths[0] ?? 0;
  spoil(recording);
  await engine.clock.advance(1);
  expect([recording.isSampling, session.idle, shell.awake.size]).toEqual([false, true, 0]);
  expect(recording.dataset.blockLengths[0]).toBeGreaterThanOrEqual(before);
  expect(session.samplingFailedReasons.map(({ message }) => message.details)).toEqual([
    expect.stringContaining(message),
  ]);
  expect([session.showSamplingFailedReason, session.confirmOptions.map(({ text }) => text)]).toEqual([true, buttons]);
  session.confirmOptions.at(-1)?.onConfirm();
  expect(session.samplingFailedReasons).toEqual([]);
  await during(recording.dispose());
});

test('a start that fails says why', async () => {
  const recording = await newRecording(engine, hardware);
  const other = await newRecording(engine, hardware, [recording]);
  const { sessionRecording: session } = recording;
  const reasons = () => session.samplingFailedReasons.map(({ message }) => message.details);
  await during(other.setSampling(true));
  await during(recording.setSampling(true));
  expect([reasons(), session.confirmOptions, session.dismissActionText]).toEqual([
    [expect.stringContaining('is sampling for another recording. Stop that one first.')],
    [],
    'OK',
  ]);
  expect([recording.idle, other.isSampling]).toEqual([true, true]);
  await during(other.setSampling(false));

  // A device that does not answer speaks for itself, to each recording.
  simulation.fail('Q8-0001', 'hang');
  await during(other.setSampling(true));
  expect(other.sessionRecording.samplingFailedReasons).toHaveLength(1);
  await during(recording.setSampling(true));
  await during(recording.completeEffects());
  expect(reasons()).toEqual([expect.stringContaining('is not responding')]);
  expect(session.confirmOptions.map(({ text }) => text)).toEqual(kDeviceButtons);
  expect(recording.deviceManager.deviceProxies[0]?.physicalDevice?.info.needsRestart).toBe(true);
  simulation.replug('Q8-0001');
  simulation.fail('Q8-0001', undefined);
  await during(recording.setSampling(true));
  expect([recording.isSampling, reasons()]).toEqual([true, []]);
  await during(other.dispose());
  await during(recording.dispose());
});

test('a device that asks first waits for the answer', async () => {
  const recording = await newRecording(engine, hardware);
  const { sessionRecording: session } = recording;
  const press = (text: string) => session.confirmOptions.find(option => option.text === text)?.onConfirm();
  for (const [button, samples, alert] of [
    ['Cancel', false],
    // Closes the popup, and with it the question.
    ['Dismiss', false, AlertTypes.kMainsLost],
    ['Continue Sampling', true],
  ] as const) {
    simulation.suspendNextStart('Q8-0001', 'Is the animal ready?');
    await during(recording.setSampling(true));
    if (alert) simulation.alert('Q8-0001', alert);
    await engine.clock.advance(1);
    expect([session.confirmOptions.length, recording.deviceManager.isSampling]).toEqual([alert ? 4 : 2, false]);
    press(button);
    await engine.clock.advance(1);
    expect([recording.isSampling, recording.idle, session.confirmOptions]).toEqual([samples, !samples, []]);
  }
  simulation.alert('Q8-0001', AlertTypes.kMainsLost);
  await engine.clock.advance(1);
  expect(recording.isSampling).toBe(true);
  press('Stop Sampling');
  await engine.clock.advance(1);
  expect(recording.isSampling).toBe(false);
  await during(recording.dispose());
});

test('a recording that is closed before its start is answered leaves no run behind', async () => {
  const recording = await newRecording(engine, hardware);
  const other = await newRecording(engine, hardware, [recording]);
  void recording.setSampling(true);
  await during(recording.dispose());
  await during(other.setSampling(true));
  await engine.clock.advance(1);
  expect(other.isSampling).toBe(true);
  await during(other.dispose());
});

test('a repeated start ends at once, a repeated stop with the first, which reaches the engine also when the session has given up', async () => {
  const recording = await newRecording(engine, hardware);
  const { sessionRecording: session } = recording;
  const ask = vi.spyOn(recording.zorbelRecording!, 'setSampling');
  expect(() => session.stopSampling()).toThrow('Current status: 1');
  const start = recording.setSampling(true);
  await session.setSampling(true);
  expect(session.isSampling).toBe(false);
  expect(() => session.startSampling()).toThrow('Current status: 2');
  await during(start);
  await engine.clock.advance(1);
  expect(ask.mock.calls).toEqual([[true, RecordMode.kRecord]]);

  session.onSamplingCancelled();
  expect([session.idle, recording.isSampling]).toEqual([true, true]);
  const stop = session.stopSampling();
  expect(session.setSampling(false)).toBe(stop);
  await during(stop);
  expect([recording.isSampling, ask.mock.lastCall?.[0]]).toEqual([false, false]);
  await during(recording.dispose());
});
