/*
 * Drives the stimulator of the unit RSER-0002 through its actions and judges the outcome by the
 * samples that the unit reads back, the inhibited state and the events of the recording. Each test
 * gets its own engine and recording in `engine` and `run`, which the helpers read when they are
 * called. The usual order is to set a waveform, begin sampling, start the stimulus and advance the
 * engine's clock. One sample stands for one millisecond, so a stimulus started after 0.05 s begins
 * at sample 50.
 */
import {
  AlertTypes,
  CalculationsSysImpl,
  CalcVariableSysImpl,
  findRuns,
  InhibitFlags,
  LimitType,
  SysEventType,
  stopUnshownStimuli,
  TStimAction,
  TStimOutputStateFlags,
  TStimState,
} from 'engine/objects/zorbel';
import type { CalcSymbolSys, StimOutputEntry } from 'engine/protocol/types';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording, type TestRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { simulation } from './simulation';

let engine: TestEngine;
let run: TestRecording;
beforeEach(async () => {
  engine = startEngine();
  await findDevices(engine);
  run = await openTestRecording(engine, ['RSER-0002']);
});
// Sampling ends before its recording closes, and the engine that serves both stops last.
afterEach(async () => {
  await run.sample(false);
  run.close();
  await engine.stop();
});

/** Inputs of the unit that read its first output back. */
const [kVoltage, kCurrent] = ['4', '5'];
const { Segment, Train, BadResult, ...others } = new CalculationsSysImpl() as Record<
  string,
  (...args: unknown[]) => CalcSymbolSys
>;
/**
 * A function, because `run` is replaced before each test and a stored proxy would belong to an
 * earlier recording.
 */
const output = (outputIndex = 0, fields: object = {}): StimOutputEntry => ({
  output: { deviceProxySys: run.devices.getDeviceProxies()[0], outputIndex },
  ...fields,
});
const act = (action: TStimAction, fields: object = {}) => run.devices.stimulatorAction(action, [output(0, fields)]);
/**
 * Gives the same waveform to outputs 0 and 1, while `act` and `state` concern output 0 alone. A
 * refusal does not reject: the promise resolves with its message, otherwise with the success flag,
 * so callers compare with a text or `true`.
 */
const setWaveform = (calcSymbol: unknown, metadata?: object) =>
  new Promise<string | boolean>(done =>
    run.devices.stimulatorAsyncAction(
      TStimAction.kSetWaveform,
      [output(0, { calcSymbol, metadata }), output(1, { calcSymbol, metadata })],
      (message, success) => done(message ?? success),
    ),
  );
const state = () => run.devices.getStimulatorState(output().output, TStimState.kInhibitedState).inhibited;
/**
 * Reads block 0, thus the first run only. Rounding to four digits keeps small float errors from
 * failing an exact comparison.
 */
const samples = (id: string, first: number, count: number) =>
  Array.from({ length: count }, (_, i) => Number(run.dataset.getSignalValue(0, id, 0, first + i).toPrecision(4)));
/** A level for 2 ms of every 5 ms. */
const pulses = (level: unknown, repeats = 1e9) =>
  Train!(repeats, 1, 0, 0.005, 0, Segment!(level, 0.002, 'Pulse'), Segment!(0, -3, 'Rest', 0));

async function start(seconds: number): Promise<void> {
  void run.sample(true);
  await engine.clock.advance(seconds);
}

test('a stimulus set up beforehand plays from the first tick on, and its readback shows it at the same tick', async () => {
  await setWaveform(pulses(2));
  // Has to be in place before sampling starts, since the event comes before the first tick.
  // Starting the stimulus inside it puts the first pulse at sample 0 instead of 50.
  run.onEvent = type => {
    if (type !== SysEventType.kOnPrepareForSampling) return;
    act(TStimAction.kPrepareForSampling);
    act(TStimAction.kStart);
  };
  await start(0.05);
  expect(state()).toBe(InhibitFlags.kNotInhibited);
  expect(samples(kVoltage, 0, 7)).toEqual([2, 2, 0, 0, 0, 2, 2]);
  expect(samples(kCurrent, 0, 3)).toEqual([0.002, 0.002, 0]);
  // Output 1 has the waveform as well, but only output 0 was started.
  expect(samples('6', 0, 3)).toEqual([0, 0, 0]);
  await run.sample(false);
  expect(state()).toBe(InhibitFlags.kInhibited);
});

test('a waveform that is changed while it plays begins anew, in one tick for all outputs', async () => {
  await setWaveform(pulses(1));
  await start(0.05);
  act(TStimAction.kStart);
  await engine.clock.advance(0.05);
  // The clock stands still from here to the second start, which is why the log shows tick 100 for
  // each action in between.
  act(TStimAction.kMute);
  expect(state()).toBe(InhibitFlags.kMuted);
  act(TStimAction.kStop);
  expect(state()).toBe(InhibitFlags.kInhibited);
  expect(await setWaveform(pulses(3))).toBe(true);
  act(TStimAction.kUnmute);
  act(TStimAction.kStart);
  await engine.clock.advance(0.05);
  // Begun at 50 with a period of 5, the old train gives 1 at 50, 51 and 55. It rests at 98 and 99,
  // and the new one opens with its pulse at 100.
  expect(samples(kVoltage, 48, 8)).toEqual([0, 0, 1, 1, 0, 0, 0, 1]);
  expect(samples(kVoltage, 98, 5)).toEqual([0, 0, 3, 3, 0]);
  const { kSetWaveform, kStart, kMute, kStop, kUnmute } = TStimAction;
  expect(
    simulation
      .stimulatorLog('RSER-0002')
      .flatMap(({ action, outputIndex, tick }) => (outputIndex ? [] : [[action, tick]])),
  ).toEqual([
    [kSetWaveform, 0],
    [kStart, 50],
    [kMute, 100],
    [kStop, 100],
    [kSetWaveform, 100],
    [kUnmute, 100],
    [kStart, 100],
  ]);
});

test.each([TStimAction.kStop, TStimAction.kMute])(
  'after action %d the readback is silent from the next tick on',
  async action => {
    // One segment of 60 s outlasts the test, so the zeros from sample 100 on can only come from
    // the action.
    await setWaveform(Train!(1, 1, 0, 60, 0, Segment!(2, 60, 'Level')));
    await start(0.05);
    act(TStimAction.kStart);
    await engine.clock.advance(0.05);
    act(action);
    await engine.clock.advance(0.1);
    expect(samples(kVoltage, 98, 4)).toEqual([2, 2, 0, 0]);
  },
);

test('scaling and parameters change a stimulus that plays; what needs another waveform is refused', async () => {
  await setWaveform(pulses(new CalcVariableSysImpl({ name: 'level', default: 1 })));
  await start(0.05);
  act(TStimAction.kStart);
  await engine.clock.advance(0.01);
  expect(act(TStimAction.kSetOutputScaling, { name: 'amplitude', value: 2 })).toBe(true);
  await engine.clock.advance(0.01);
  expect(act(TStimAction.kSetParameter, { name: 'level', value: 3 })).toBe(true);
  expect(act(TStimAction.kSetParameter, { name: 'width', value: 3 })).toBe(false);
  await engine.clock.advance(0.05);
  // Samples 50 to 81 hold pulses at 50 and 55 with level 1, at 60 and 65 scaled to 2, and at 70,
  // 75 and 80 with 3 times 2, which is 6. Each pulse is two samples long.
  expect(samples(kVoltage, 50, 32).filter(value => value !== 0)).toEqual([1, 1, 1, 1, 2, 2, 2, 2, 6, 6, 6, 6, 6, 6]);
  // The next run knows them as well.
  await run.sample(false);
  await start(0.05);
  act(TStimAction.kStart);
  await engine.clock.advance(0.05);
  // Block 1 is the second run. Level 3 and amplitude 2 still give 6 there, though neither was set
  // again.
  expect(run.dataset.getSignalValue(0, kVoltage, 1, 50)).toBeCloseTo(6, 3);
});

test('stimuli get comments, as many as are asked for, with what their protocol tells', async () => {
  const metadata = { stimulator: { 'Protocol name': { prefixedValue: 'Twitch' } } };
  const properties = { metadata, colorIndex: 3, source: 'stimulator' };
  await setWaveform(pulses(1), { properties });
  act(TStimAction.kSetAutoAnnotations, { autoAnnotationsOn: true });
  await start(0.05);
  act(TStimAction.kStart);
  await engine.clock.advance(0.012);
  // At tick 62 the pulses at 50, 55 and 60 have their comments. From now on only the first pulse
  // after a start gets one, so the restart at 112 adds the fourth and last.
  act(TStimAction.kSetAutoAnnotations, { autoAnnotationsOn: true, onlyFirst: true });
  await engine.clock.advance(0.05);
  act(TStimAction.kRestart);
  await engine.clock.advance(0.05);
  // Another waveform while it plays is no start.
  await setWaveform(pulses(1), { properties });
  await engine.clock.advance(0.05);
  const comments = run.data.filter(({ type }) => type === SysEventType.kOnAnnotationEvent);
  // Matching an array also compares its length, so a comment too many fails here.
  expect(comments.map(({ data }) => data?.annotationSys)).toMatchObject([
    { name: 'Pulse', offsetInBlock: 50, channelId: 'ALL', properties: { ...properties, tags: [] } },
    { offsetInBlock: 55 },
    { offsetInBlock: 60 },
    { offsetInBlock: 112 },
  ]);
  expect(comments[0]?.data?.deviceInfo).toEqual({
    deviceProxyId: run.devices.getDeviceProxies()[0]?.getDeviceProxyId(),
    outputIndex: 0,
  });
});

test('an output that shuts down stays at 0 until it is enabled again; sampling goes on', async () => {
  const device = run.devices.getDeviceProxies()[0]!;
  // The train's 2 V draw 0.002, as the first test reads back, which is above this limit; the
  // output therefore shuts down at its first pulse.
  device.setStimOutputLimit(0, LimitType.kOverCurrentShutdown, 0.0015);
  await setWaveform(pulses(2));
  await start(0.05);
  act(TStimAction.kStart);
  await engine.clock.advance(0.05);
  expect(state()).toBe(InhibitFlags.kInhibited);
  expect(run.data.findLast(({ type }) => type === SysEventType.kOnDeviceEvent)?.data).toMatchObject({
    alertFlags: AlertTypes.kDeviceShutdown | AlertTypes.kDeviceOverCurrent,
    streamInDevice: { outputIndex: 0 },
  });
  // Whoever starts it learns why it gives nothing.
  const alerts = () => run.data.filter(({ type }) => type === SysEventType.kOnDeviceEvent).length;
  // Later counts are relative to this one, so the test does not depend on how many events the
  // shutdown itself raised.
  const before = alerts();
  act(TStimAction.kStart);
  await engine.settle();
  expect([state(), alerts()]).toEqual([InhibitFlags.kInhibited, before + 1]);
  // The same value now caps the output instead of shutting it down: 2 V come out as 1.5 V.
  device.setStimOutputLimit(0, LimitType.kOverCurrentLimit, 0.0015);
  // Enabling is enough to let the stimulus play from tick 100; no further start is sent.
  device.reEnableStoppedOutput(0);
  expect(state()).toBe(InhibitFlags.kNotInhibited);
  await engine.clock.advance(0.05);
  expect(samples(kVoltage, 48, 4)).toEqual([0, 0, 0, 0]);
  expect(samples(kVoltage, 100, 3)).toEqual([1.5, 1.5, 0]);
  // That this is less than 2 V is said, once.
  expect(alerts()).toBe(before + 2);
  expect(run.data.findLast(({ type }) => type === SysEventType.kOnDeviceEvent)?.data).toMatchObject({
    alertFlags: AlertTypes.kDeviceOverCurrent,
  });
  simulation.alert('RSER-0002', AlertTypes.kDeviceShutdown, 0);
  await engine.settle();
  expect(state()).toBe(InhibitFlags.kInhibited);
  device.reEnableStoppedOutput(0);
  device.setStimOutputState(-1, TStimOutputStateFlags.kStimOutputStopped);
  expect(state()).toBe(InhibitFlags.kInhibited);
});

test('a recording goes on without stimuli when the page does not show them', async () => {
  await setWaveform(pulses(2));
  await start(0.05);
  act(TStimAction.kStart);
  const look = () => new Promise(done => findRuns((_error, found) => done(found?.runs)));
  const stopAllBut = (...ids: string[]) =>
    new Promise(done => stopUnshownStimuli(ids, (_error, answer) => done(answer?.files)));
  // Taken from the run itself, to be compared below with the files that are reported as stopped.
  const [{ file }] = (await look()) as [{ file: string }];
  expect(await stopAllBut(run.dataset.getIdInProject())).toEqual([]);
  expect([state(), await look()]).toMatchObject([InhibitFlags.kNotInhibited, [{ isStimulating: true }]]);
  expect(await stopAllBut('Recordings/Another.vtxrec')).toEqual([file]);
  await engine.clock.advance(0.05);
  expect([state(), await look()]).toMatchObject([InhibitFlags.kInhibited, [{ isStimulating: false }]]);
  // The clock has not moved between the start at tick 50 and the stop, so not even the first pulse
  // was sampled.
  expect(samples(kVoltage, 50, 7)).toEqual([0, 0, 0, 0, 0, 0, 0]);
});

test('what cannot be played is refused with the reason, and changes nothing', async () => {
  expect(() => act(TStimAction.kStart)).toThrow('Start sampling before you stimulate.');
  expect(act(TStimAction.kStop)).toBe(true);
  // An entry without a device is passed over, so this start succeeds even though nothing is
  // sampling.
  expect(run.devices.stimulatorAction(TStimAction.kStart, [{ output: { outputIndex: 0 } }])).toBe(true);
  await setWaveform(pulses(1));
  const source = run.dataset.getCalculationsSys().createCalcSource('0');
  expect(await setWaveform(others.Scale!(source, 2))).toBe('A stimulus waveform cannot use a recorded signal.');
  await start(0.05);
  // One impossible output refuses the whole action: output 0 stays inhibited too. The message
  // counts from 1, so index 5 is called output 6.
  expect(() => run.devices.stimulatorAction(TStimAction.kStart, [output(0), output(5)])).toThrow('output 6');
  expect(state()).toBe(InhibitFlags.kInhibited);
  act(TStimAction.kStart);
  await engine.clock.advance(0.05);
  // The level of 1 shows that the refused waveform did not replace the earlier one.
  expect(samples(kVoltage, 50, 3)).toEqual([1, 1, 0]);
  await setWaveform(BadResult);
  await engine.clock.advance(0.05);
  // The old train would have had a pulse at 100 and 101; a waveform without a valid result plays
  // as 0.
  expect(samples(kVoltage, 100, 3)).toEqual([0, 0, 0]);
});
