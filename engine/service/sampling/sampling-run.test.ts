import fs from 'node:fs';
import path from 'node:path';
import { simulation } from 'engine/objects/devices/simulation';
import { ProjectSysImpl } from 'engine/objects/project/project';
import {
  AlertTypes,
  InputHWType,
  RecordMode,
  SamplingRecordFlags,
  SysEventType,
  SysTimeMode,
  TMessageSeverity,
} from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { SamplingSuspenderSys } from 'engine/protocol/types';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import {
  findDevices,
  listenTo,
  openTestRecording,
  renameRecording,
  type TestRecording,
} from 'engine/testing/test-recording';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { DatabaseFile } from '../storage/database-file';

let engine: TestEngine;
let run: TestRecording;

beforeEach(async () => {
  engine = startEngine();
  await findDevices(engine);
  run = await openTestRecording(engine);
});
afterEach(async () => {
  await run.sample(false);
  run.close();
  await engine.stop();
});

const kAnswered = 'answer';
const kMustZero = "Input 2, Quellan Q4 (simulated): You must press 'Zero', before recording data.";
async function start(seconds = 1, recordMode?: RecordMode): Promise<void> {
  void run.sample(true, recordMode).then(answer => run.events.push(`${kAnswered} ${answer?.type}`));
  await engine.clock.advance(seconds);
}
async function stop(): Promise<void> {
  void run.sample(false).then(answer => run.events.push(`${kAnswered} ${answer?.type}`));
  await engine.settle();
}
const last = (type: SysEventType) => run.data.findLast(event => event.type === type)?.data;

test('a run tells its events in order, and each handler finds the state at its event', async () => {
  const seen: string[] = [];
  run.onEvent = type => {
    const { dataset, devices } = run;
    const length = dataset.getBlockLengthTicks(dataset.numberOfBlocksSys - 1);
    seen.push(`${type}: ${dataset.numberOfBlocksSys} blocks, ${length} ticks, sampling ${devices.isSampling()}`);
  };
  await start(0.1);
  await stop();
  expect(run.events).toEqual(['13', 'answer RECORDING_PENDING', '1', '6', '2', '12', '14', 'answer RECORDING_STOPPED']);
  expect(seen).toEqual([
    '13: 0 blocks, 0 ticks, sampling false',
    '1: 1 blocks, 0 ticks, sampling true',
    '6: 1 blocks, 50 ticks, sampling true',
    '6: 1 blocks, 100 ticks, sampling true',
    '2: 1 blocks, 100 ticks, sampling true',
    '12: 1 blocks, 100 ticks, sampling false',
    '14: 1 blocks, 100 ticks, sampling false',
  ]);
  expect(run.data.find(({ type }) => type === SysEventType.kOnRecordStart)?.data).toMatchObject({
    recordFlags:
      SamplingRecordFlags.kFirstRecordAfterDevicesStartSampling |
      SamplingRecordFlags.kFirstRecordedRecordInSamplingSession,
    blockIndex: 0,
  });
});

test('a date that is set back while recording takes no block back before the end of the one before', async () => {
  const date = (block: number, tick: number) =>
    run.dataset.QelPositionToSeconds(block, tick, SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC);
  await start();
  engine.clock.setUtc(engine.clock.utc() - 3_600_000);
  simulation.startNewBlock(run.id);
  await engine.clock.advance(1);
  engine.clock.setUtc(engine.clock.utc() + 7_200_000);
  simulation.startNewBlock(run.id);
  await engine.clock.advance(1);
  await stop();
  expect(date(1, 0)).toBeCloseTo(date(0, run.dataset.getBlockLengthTicks(0)), 3);
  expect(date(2, 0)).toBeCloseTo(engine.clock.utc() / 1000 - 1, 1);
});

test('a moment has its place in the data before the page hears of them, and keeps it when another block has begun since', async () => {
  const placeBefore = (ms: number) => {
    vi.spyOn(engine.clock, 'since').mockReturnValue(ms);
    const { blockIndex, offsetInBlock } = run.dataset.placeSampledAt(Date.now()) ?? {};
    return `${blockIndex}: ${offsetInBlock}`;
  };
  expect(run.dataset.placeSampledAt(Date.now())).toBeUndefined();
  await start(1.02);
  expect(run.dataset.getBlockLengthTicks(0)).toBe(1000);
  expect([placeBefore(0), placeBefore(3), placeBefore(5000)]).toEqual(['0: 1020', '0: 1017', '0: 0']);
  await engine.settle();
  expect(run.dataset.getBlockLengthTicks(0)).toBe(1020);
  simulation.startNewBlock(run.id);
  await engine.clock.advance(0.1);
  expect([placeBefore(100), placeBefore(101)]).toEqual(['1: 0', '0: 1019']);
  await stop();
  expect(run.dataset.placeSampledAt(Date.now())).toBeUndefined();
});

test('what is recorded after a sleep of the computer has the date at which it was recorded, and the user is told', async () => {
  await start(2);
  engine.clock.setUtc(engine.clock.utc() + 60_000);
  await engine.clock.advance(3);
  await stop();
  const { dataset } = run;
  const date = (block: number, tick: number) =>
    dataset.QelPositionToSeconds(block, tick, SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC);
  const lengths = [0, 1].map(block => dataset.getBlockLengthTicks(block));
  expect([dataset.numberOfBlocksSys, lengths[0]! + lengths[1]!]).toEqual([2, 5000]);
  expect(date(1, 0) - date(0, lengths[0]!)).toBeCloseTo(60, 3);
  expect(last(SysEventType.kOnDeviceEvent)?.message).toContain('has slept for 60 seconds');
});

test('a page that is slow to prepare the devices samples all the same', async () => {
  const { settle } = engine.clock;
  void start(0);
  await new Promise(resolve => setImmediate(resolve)); // the service has begun, and the page has not heard of it
  engine.clock.settle = async () => {};
  await engine.clock.advance(20);
  expect(run.events).toEqual([]);
  engine.clock.settle = settle;
  await engine.clock.advance(0.1);
  expect(run.events.slice(0, 3)).toEqual(['13', 'answer RECORDING_PENDING', '1']);
});

test('settings made while preparing are in force at the first sample', async () => {
  run.onEvent = type => {
    if (type === SysEventType.kOnPrepareForSampling) run.devices.setSetting(`${kFirstInput}.enabled.value`, 'false');
  };
  await start();
  await stop();
  expect(run.dataset.getBlockChannelSys(0, '0')).toBeUndefined();
  expect(run.dataset.getBlockChannelSys(0, '1')?.numberOfSamples()).toBe(1000);
});
test('a recording whose inputs have all gone while it began fails, and says so', async () => {
  run.onEvent = type => {
    if (type !== SysEventType.kOnPrepareForSampling) return;
    for (const input of [0, 1, 2, 3]) {
      run.devices.setSetting(kFirstInput.replace(/0$/, `${input}.enabled.value`), 'false');
    }
  };
  await start();
  expect(last(SysEventType.kOnDeviceManagerError)?.message).toContain('nothing can be recorded');
  expect(run.events.slice(-2)).toEqual(['12', '14']);
});
const kFirstInput = '.deviceClasses.QuellanClass.devices.0.streams.0';

test('switching to monitoring and back loses no sample and keeps nothing of what was monitored', async () => {
  await start();
  run.devices.setRecordMode(RecordMode.kMonitor);
  await engine.clock.advance(1);
  expect(last(SysEventType.kOnRecordStart)?.recordFlags).toBe(SamplingRecordFlags.kOnlineMonitorMode);
  expect(run.dataset.numberOfBlocksSys).toBe(2);
  run.devices.setRecordMode(RecordMode.kRecord);
  await engine.clock.advance(1);
  await stop();
  expect(run.events.slice(2)).toEqual([
    '1',
    '6',
    '2',
    '1',
    '6',
    '2',
    '1',
    '6',
    '2',
    '12',
    '14',
    'answer RECORDING_STOPPED',
  ]);
  expect([0, 1, 2].map(block => run.dataset.getBlockLengthTicks(block))).toEqual([1000, 1000, 0]);
});

test('inputs sample at rates of their own, down to one sample in ten seconds', async () => {
  simulation.plugFrontEnd('Q4-0001', 1, InputHWType.kTemperature);
  await engine.settle();
  const rate = (input: number, value: number) =>
    run.devices.setSetting(`.deviceClasses.QuellanClass.devices.0.streams.${input}.samplesPerSec.value`, String(value));
  [400, 0.1, 1000, 10].forEach((value, input) => {
    rate(input, value);
  });
  await start(15);
  await stop();
  expect(run.dataset.secsPerTick(0)).toBe(0.001);
  const samples = [0, 1, 2, 3].map(id => run.dataset.getBlockChannelSys(0, String(id))?.numberOfSamples());
  expect(samples).toEqual([6000, 2, 15_000, 150]);
});

test('a run that ends before the second sample of its slow inputs keeps the first', async () => {
  simulation.plugFrontEnd('Q4-0001', 0, InputHWType.kTemperature);
  await engine.settle();
  for (const input of [1, 2, 3]) {
    run.devices.setSetting(`.deviceClasses.QuellanClass.devices.0.streams.${input}.enabled.value`, 'false');
  }
  run.devices.setSetting(`${kFirstInput}.samplesPerSec.value`, '0.1');
  await start(4);
  expect(run.events.slice(-2)).toEqual(['1', '6']);
  await stop();
  expect(run.dataset.getBlockLengthTicks(0)).toBe(1);
  expect(run.dataset.getSignalValue(0, '0', 0, 0)).toBeCloseTo(37, 0);
});

test('a zero takes away what the input reads at that moment, and is noted with the next block', async () => {
  simulation.plugFrontEnd('Q4-0001', 0, InputHWType.kGenericPod);
  await engine.settle();
  run.devices.setSetting(`${kFirstInput}.inputSettings.x10 Gain.value`, '1');
  const id = run.devices.getDeviceProxies()[0]?.getDeviceProxyId();
  if (!id) throw new Error('no device');
  await start(2, RecordMode.kMonitor);
  const value = () => run.dataset.getSignalValue(0, '0', run.dataset.numberOfBlocksSys - 1, 0x7fffffff);
  run.devices.performStreamAction(id, 0, 'PodCtrl_8', '0', () => {});
  await engine.clock.advance(0.05);
  // It rises by a quarter of a volt each second, ten times amplified.
  expect(Math.abs(value())).toBeLessThan(0.2);
  expect(run.dataset.numberOfBlocksSys).toBe(1);
  await stop();
  await start();
  expect(run.dataset.getSignalSettingsInfo('0', 0, true)).toContain('x10 gain = on\nOffset = ');
});

test('requests that find nothing to do are answered, and a stop overtakes a start', async () => {
  await stop();
  expect(run.events.splice(0)).toEqual(['14', 'answer RECORDING_STOPPED']);
  void run.sample(true).then(answer => run.events.push(`start ${answer?.type}`));
  void run.sample(true).then(answer => run.events.push(`again ${answer?.type}`));
  await stop();
  expect(run.events.filter(event => !event.includes(' '))).toEqual(['13', '12', '14']);
  expect(run.events).toContain('start RECORDING_STOPPED');
  expect(run.events).toContain('again RECORDING_STARTED');
  expect(run.events.at(-1)).toBe('answer RECORDING_STOPPED');
});

describe('a start fails', () => {
  const hang = 'Unable to start sampling because a device is not responding. Switch it off and on.';
  const away = 'There is a problem communicating with Quellan Q4 (simulated). Check its cable and power.';
  const unknown = 'There is a problem communicating with Quellan Q4 (simulated). Check its cable and power.';
  test.each<[string, () => void, string, string[]]>([
    ['a device hangs', () => simulation.fail('Q4-0001', 'hang'), hang, ['8', '14']],
    ['the device is away', () => simulation.unplug('Q4-0001'), away, ['8', '14']],
    ['the device has never been there', () => takeOther(), unknown, ['8', '14']],
    ['another program has it', () => simulation.fail('Q4-0001', 'in use'), 'is in use by another program', ['14']],
    ['no input is on', () => switchOff(), 'All inputs are switched off', ['14']],
  ])('%s', async (_what, cause, reason, events) => {
    cause();
    await engine.settle();
    run.events.length = 0;
    const answer = run.sample(true).then(result => {
      run.events.push(kAnswered);
      return result;
    });
    await engine.clock.advance(1);
    expect(await answer).toEqual({ type: 'SET_RECORDING_FAILED', reason: expect.stringContaining(reason) });
    expect(run.events).toEqual([kAnswered, ...events]);
  });

  test('a front end needs zeroing', async () => {
    simulation.plugFrontEnd('Q4-0001', 1, InputHWType.kVorrin);
    await engine.settle();
    const failing = run.sample(true);
    await engine.settle();
    expect(await failing).toMatchObject({ reason: kMustZero });
    const id = run.devices.getDeviceProxies()[0]?.getDeviceProxyId();
    if (!id) throw new Error('no device');
    run.devices.performStreamAction(id, 1, 'BPZero', '0', () => {});
    await engine.settle();
    await start();
    expect(run.devices.isSampling()).toBe(true);
  });

  test('the device does so after the preparation: what was prepared is cleaned up', async () => {
    simulation.fail('Q4-0001', 'start', 'The fuse is blown.');
    await start();
    expect(run.events).toEqual(['13', 'answer RECORDING_PENDING', '8', '12', '14']);
    expect(last(SysEventType.kOnDeviceManagerError)).toMatchObject({ severity: 3, message: 'The fuse is blown.' });
  });

  test('through the device manager, which always raises an error event', async () => {
    switchOff();
    let success: boolean | undefined;
    run.devices.setSampling(true, (_error, value) => {
      success = value;
    });
    await engine.settle();
    expect(success).toBe(false);
    expect(run.events).toEqual(['8', '14']);
  });

  test.each([
    ['this computer has never had', takeOther],
    ['has been unplugged since', () => simulation.unplug('Q4-0002')],
  ])('by one of two devices, which %s: the other one records, and the user is told', async (_why, lose) => {
    run.close();
    run = await openTestRecording(engine, ['Q4-0001', 'Q4-0002']);
    lose();
    await engine.settle();
    await start();
    expect(run.devices.isSampling()).toBe(true);
    expect(last(SysEventType.kOnDeviceManagerError)).toMatchObject({
      severity: TMessageSeverity.kMessageWarn,
      message: expect.stringContaining('is not there. The recording begins without it.'),
    });
  });

  /** As in a project from another computer. */
  function takeOther(): void {
    run.devices.getSettings((_error, settings = '') => {
      run.devices.setSettings(settings.replaceAll('Q4-0001', 'Q4-0009'));
    });
  }

  function switchOff(): void {
    for (const input of [0, 1, 2, 3]) {
      run.devices.setSetting(`.deviceClasses.QuellanClass.devices.0.streams.${input}.enabled.value`, 'false');
    }
  }
});

describe('while sampling', () => {
  test('an unplugged device ends the run and keeps its data; plugged in again it works without being asked', async () => {
    await start();
    run.events.length = 0;
    simulation.unplug('Q4-0001');
    await engine.settle();
    expect(run.events).toEqual(['5', '5', '8', '2', '12', '14']);
    expect(run.dataset.getBlockLengthTicks(0)).toBe(1000);
    const [proxy] = run.devices.getDeviceProxies();
    expect(proxy?.getPhysicalDevice()).toBeUndefined();
    expect(proxy?.getPhysicalDeviceInfo()).toMatchObject({ serial: 'Q4-0001', connectionError: true });

    run.events.length = 0;
    simulation.replug('Q4-0001');
    await engine.settle();
    expect(run.events).toEqual(['15', '5', '5']);
    expect(last(SysEventType.kOnInputHardwareChanged)).toMatchObject({ channelIds: ['0', '1', '2', '3'] });
    await start();
    expect(run.devices.isSampling()).toBe(true);
  });

  test('an overflow is told, and the run stopped after 5 s when the page does not', async () => {
    await start();
    simulation.alert('Q4-0001', AlertTypes.kUSBSampleBufferOverflow);
    await engine.clock.advance(4);
    expect(last(SysEventType.kOnDeviceEvent)).toMatchObject({ alertFlags: 1, deviceName: 'Quellan Q4 (simulated)' });
    expect(run.devices.isSampling()).toBe(true);
    await engine.clock.advance(2);
    expect(run.devices.isSampling()).toBe(false);
  });

  test('the loss of mains is told and changes nothing', async () => {
    await start();
    simulation.alert('Q4-0001', AlertTypes.kMainsLost);
    await engine.clock.advance(10);
    expect(last(SysEventType.kOnDeviceEvent)).toMatchObject({ alertFlags: 2 });
    expect(run.dataset.getBlockLengthTicks(0)).toBe(11_000);
  });
});

/** The page dies in the middle of a run, and another one opens the recording. */
async function comeBack(): Promise<TestRecording> {
  await start();
  engine.reloadPage();
  // A page that comes has none of the former one's objects.
  vi.resetModules();
  const { setConnection } = await import('engine/objects/current-connection');
  const { Connection } = await import('engine/objects/connection');
  setConnection(new Connection(engine.road));
  await engine.clock.advance(5);

  const { ProjectSysImpl } = await import('engine/objects/project/project');
  const { listenTo } = await import('engine/testing/test-recording');
  return listenTo(engine, new ProjectSysImpl(engine.folder).openRecordingSync(run.id), []);
}

test('a recording goes on without its page; the next page finds the run and can end it', async () => {
  const page = await comeBack();
  expect(page.events).toEqual(['1']);
  expect(page.devices.isSampling()).toBe(true);
  expect(page.dataset.getBlockLengthTicks(0)).toBe(6000);
  await engine.clock.advance(1);
  expect(await page.sample(false)).toEqual({ type: 'RECORDING_STOPPED' });
  expect(page.events).toEqual(['1', '6', '2', '12', '14']);
  expect(page.dataset.getBlockLengthTicks(0)).toBe(7000);
  run = page;
});

test('a preview ends with its page: what must be zeroed is', async () => {
  simulation.plugFrontEnd('Q4-0001', 1, InputHWType.kVorrin);
  await engine.settle();
  const id = run.devices.getDeviceProxies()[0]?.getDeviceProxyId() ?? expect.fail('There is no device.');
  run.devices.performStreamAction(id, 1, 'EnterSamplingPreview', '', () => {});
  await start();
  expect(run.devices.isSampling()).toBe(true);
  await run.sample(false);
  engine.reloadPage();
  await findDevices(engine);
  run = await openTestRecording(engine);
  expect(await run.sample(true)).toMatchObject({ reason: kMustZero });
});

test('a page that came back hears of the end too when the service dies', async () => {
  run = await comeBack();
  engine.service.die();
  await vi.waitFor(() => expect(run.events).toEqual(['1', '8', '2', '12', '14', '4']));
  expect(run.devices.isSampling()).toBe(false);
});

test('when the service dies, the run ends like any other and the next one works', async () => {
  await start(2.5);
  run.events.length = 0;
  simulation.killService();
  await engine.settle();
  expect(run.events).toEqual(['8', '2', '12', '14', '4']);
  // Written every second.
  expect(run.dataset.getBlockLengthTicks(0)).toBeGreaterThan(1500);
  await engine.clock.advance(1);
  run.events.length = 0;
  await start();
  expect(run.events).toEqual(['13', 'answer RECORDING_PENDING', '1', '6']);
});

test('so does a run that was asked for while the one before was ending', async () => {
  await start();
  void run.sample(false);
  await start();
  run.events.length = 0;
  simulation.killService();
  await engine.settle();
  expect(run.events).toEqual(['8', '2', '12', '14', '4']);
});

test('a recording that was renamed samples on, and into its new file', async () => {
  const project = new ProjectSysImpl(engine.folder);
  const id = await renameRecording(project, run.id, 'Recordings/Renamed.vtxrec');
  await start();
  await renameRecording(project, id, 'Recordings/Again.vtxrec');
  await engine.clock.advance(2);
  expect(run.dataset.getBlockLengthTicks(0)).toBe(3000);
  expect(run.dataset.getSignalValue(0, '0', 0, 500)).not.toBeNaN();
});

test('a start needs 100 MB', async () => {
  const statfs = vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail: 99, bsize: 1e6 } as fs.StatsFs);
  onTestFinished(() => statfs.mockRestore());
  const answer = run.sample(true);
  await engine.settle();
  expect(await answer).toMatchObject({ reason: expect.stringContaining('less than 100 MB left') });
});

test('where a file can have 4 GB at most a run ends before, and a new recording is needed', async () => {
  const { statSync } = fs;
  let size = 4.1e9;
  const file = path.join(engine.folder, run.id);
  const stat = vi
    .spyOn(fs, 'statSync')
    .mockImplementation(((...args: Parameters<typeof fs.statSync>) =>
      args[0] === file
        ? Object.assign(statSync(...args) as fs.Stats, { size })
        : statSync(...args)) as typeof fs.statSync);
  const fat = { type: 0x4d44, blocks: 1e9, bavail: 1e9, bsize: 4096 } as fs.StatsFs;
  const statfs = vi.spyOn(fs, 'statfsSync').mockReturnValue(fat);
  onTestFinished(() => {
    stat.mockRestore();
    statfs.mockRestore();
  });
  await start(2.5);
  expect(run.events).not.toContain('8');
  size = 4.26e9;
  await engine.clock.advance(1.5);
  expect(run.events.slice(-4)).toEqual(['8', '2', '12', '14']);
  const message = expect.stringContaining('Go on in a new recording.');
  expect(last(SysEventType.kOnDeviceManagerError)).toMatchObject({ message });
  expect(engine.parts.files.load(1).blocks).toMatchObject([{ ticks: run.dataset.getBlockLengthTicks(0) }]);

  const answer = run.sample(true);
  await engine.settle();
  expect(await answer).toMatchObject({ reason: message });
});

test('a file that turns out to be as long as its drive allows ends the run: to wait helps nothing', async () => {
  await start(2.5);
  const write = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(() => {
    throw new ZorbelError('It has reached 4 GB.', 'EFBIG');
  });
  await engine.clock.advance(1.5);
  write.mockRestore();
  expect(run.events.slice(-4)).toEqual(['8', '2', '12', '14']);
  const message = expect.stringContaining('Go on in a new recording.');
  expect(last(SysEventType.kOnDeviceManagerError)).toMatchObject({ message });
});

test('what may only be read is not recorded into, also when the drive is late to say so', async () => {
  run.close();
  const access = vi.spyOn(fs, 'accessSync').mockImplementation(() => {
    throw new Error('EACCES');
  });
  run = await listenTo(engine, new ProjectSysImpl(engine.folder).openRecordingSync(run.id), ['Q4-0001']);
  access.mockRestore();
  const answer = run.sample(true);
  await engine.settle();
  expect(await answer).toMatchObject({ reason: expect.stringContaining('could only be read when it was opened') });
});

test.each([
  ['in a block', () => {}],
  ['between two blocks', () => simulation.startNewBlock(run.id)],
])('a disk that is full %s does not end the run; nothing is missing once there is room', async (_when, meanwhile) => {
  await start(6);
  const { database } = engine.parts.files.get(1);
  const { page_count: pages } = database.prepare('pragma page_count').get() as { page_count: number };
  const limit = (most: number) => database.prepare(`pragma max_page_count = ${most}`).get();
  limit(pages);
  run.events.length = 0;
  // Until the pages that are free in the file are used up, and the user is told.
  for (let second = 0; second < 60 && !run.events.includes('9'); second++) await engine.clock.advance(1);
  expect(last(SysEventType.kOnDeviceEvent)?.message).toContain('Free some space');
  meanwhile();
  await engine.clock.advance(2);
  expect(run.events).not.toContain('14');
  limit(1e6);
  run.sample(false);
  await engine.clock.advance(10);
  const lengths = Array.from({ length: run.dataset.numberOfBlocksSys }, (_, i) => run.dataset.getBlockLengthTicks(i));
  expect(engine.parts.files.load(1).blocks.map(({ ticks }) => ticks)).toEqual(lengths);
  expect(new Set(database.prepare('select finished from block').pluck().all())).toEqual(new Set([1]));
});

describe('a device that asks first', () => {
  const answer = async (allow: boolean) => {
    simulation.suspendNextStart('Q4-0001', 'Is the subject grounded?');
    await start(10);
    expect(run.events).toEqual(['13', 'answer RECORDING_PENDING', '9']);
    const event = last(SysEventType.kOnDeviceEvent) as { message: string; samplingSuspender: SamplingSuspenderSys };
    expect(event.message).toBe('Is the subject grounded?');
    event.samplingSuspender.release(allow);
    await engine.clock.advance(1);
  };
  test('samples when allowed', async () => {
    await answer(true);
    expect(run.dataset.getBlockLengthTicks(0)).toBe(1000);
  });
  test('does not when refused', async () => {
    await answer(false);
    expect(run.events.slice(3)).toEqual(['12', '14']);
  });
});
