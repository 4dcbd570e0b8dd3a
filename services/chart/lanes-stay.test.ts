/** A crash, a restart and an undo give the chart back as it was: its lanes, what each shows, and how. */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { RecordMode } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import { appliedCalculations } from 'libs/applied-signal-calculation/applied-calculations-access';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { requireExists } from 'libs/utility/assert';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { kMixedUnits } from 'libs/varn-channels/with-channel-view-y-transform';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { Recording } from 'libs/varn-recordings/recording';
import { makeRandom } from 'libs/varn-testing/make-random';
import { ServiceImpl as CalculationsService } from 'services/channel-signal-calculations/channel-signal-calculations-service';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { recordFor } from 'services/device-recording/testing/recording-run';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

// The service of calculations looks for the page as it loads.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const mainWindow = openProjectWindow(new CalculationsService('ChannelSignalCalculations'), {
  models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }],
});
new TestFrames(); // nothing is drawn here
let engine: TestEngine;
let study: Study;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());
afterEach(() => study.workspace.close());

const hardware = (serial: string) => requireExists(getDevices().all.find(({ info }) => info.serial === serial));

class Study extends OpenedProject {
  get recording() {
    return this.project.getActiveRecording() as Recording;
  }
  get devices() {
    return this.recording.deviceManager;
  }
  get signals() {
    return this.recording.dataset.signals;
  }
  viewOf({ id }: Recording) {
    return requireExists(getChartViewAccess(this.project)?.getViewForDataset(id));
  }
  get channels() {
    return this.viewOf(this.recording).channelDescriptors;
  }
  get main() {
    return this.viewOf(this.recording).main;
  }

  async settle(): Promise<void> {
    for (let round = 0; round < 2; round++) {
      for (const recording of this.opened) await recording.completeEffects();
      await engine.settle();
    }
    this.main.resize(500, 601);
    await this.main.completeAutoscale();
  }
  /** Only a recording that is shown has its devices. */
  async show({ id }: Recording): Promise<void> {
    getChartViewAccess(this.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: id }));
    await this.settle();
  }
  async record(mode = RecordMode.kRecord): Promise<void> {
    if (this.devices.deviceProxies.length === 0) return;
    await recordFor(engine, this.recording, 0.2, mode);
  }

  get lanes(): string[] {
    return this.lanesOf(this.recording);
  }
  lanesOf(recording: Recording): string[] {
    const { signals } = recording.dataset;
    return this.viewOf(recording).channelDescriptors.all.map(({ signalIds }) =>
      signalIds.map(id => signals.get(id)?.displayName ?? 'a signal that is gone').join(' + '),
    );
  }
  look(): object[] {
    return this.opened.map(recording => {
      const { main } = this.viewOf(recording);
      const lanes = main.collection.items;
      const isWaiting = lanes.every(({ signalIds }) => signalIds.length === 0);
      return {
        lanes: isWaiting ? [] : this.lanesOf(recording),
        // A lane with mixed units fits itself when values have come.
        scales: lanes
          .filter(lane => !isWaiting && lane.getUnitName(0) !== kMixedUnits)
          .map(({ channelViewYState: { transform } }) => [transform.factor, transform.offset]),
        signals: recording.dataset.signals.all.map(one => `${one.displayName} ${one.colorIndex}`).toSorted(),
      };
    });
  }
  get heights(): unknown[] {
    const { layoutInteractivity: layout, collection } = this.main;
    return [...collection.items.map(({ height }) => height), layout.channelAtMaximumHeight?.descriptorId];
  }
}

async function open(folder: string, shown?: string): Promise<void> {
  study = await Study.open(mainWindow, folder);
  const last = study.opened.find(({ id }) => id === shown) ?? study.recording;
  for (const recording of study.opened) if (recording !== last) await study.show(recording);
  await study.show(last);
}
async function begin(name: string): Promise<void> {
  study = await Study.open(mainWindow, `${getHost().facts.documents}/${name}`, true);
  await study.settle();
}

type Step = () => unknown;
const undo: Step = () => study.history.undo();
const record: Step = () => study.record();
const clear: Step = () => study.devices.uaClearAllDevices();
const add =
  (serial: string): Step =>
  () =>
    study.devices.uaAddDevices([hardware(serial)]);
const move =
  (from: number, to: number): Step =>
  () => {
    const { all } = study.channels;
    const [signal] = all[from]?.signals(study.recording.dataset) ?? [];
    return (
      signal && from !== to && study.channels.uaMoveSignal(signal, requireExists(all[from]), requireExists(all[to]))
    );
  };
const scale =
  (lane: number): Step =>
  () =>
    study.main.lanes[lane]?.uaSetYRange({ min: -3, max: 2 });
const filter =
  (lane: number): Step =>
  () => {
    const { channels, signals } = study;
    const { definition } = defineSignalCalculation().simple('LowPass', [requireExists(signals.at(0))], [40]);
    const operation = { channel: requireExists(channels.all[lane]), includeSourceSignalsInChannel: false };
    return appliedCalculations(channels).uaApplySignalCalculation(definition, operation);
  };
const removeResults: Step = () => {
  const calculation = getSignalCalculations(study.recording.dataset).all.at(-1); // no other is made from it
  return calculation && appliedCalculations(study.channels).uaRemoveSignalCalculation(calculation);
};
const save: Step = () => study.workspace.saveDuringSession();
const reopen: Step = async () => {
  const folder = study.project.getProjectFolderPath();
  const { id } = study.recording;
  await study.workspace.save();
  await study.workspace.close({ isSaved: true });
  await open(folder, id);
};
const kill: Step = async () => {
  study.history.commitAnyUnfinishedAction(true); // as it is a moment later
  await study.workspace.saveChangesWithoutActions();
  const folder = study.project.getProjectFolderPath();
  const { id } = study.recording;
  fs.cpSync(folder, `${folder} x`, { recursive: true });
  await study.workspace.close();
  await open(`${folder} x`, id);
};
async function run(steps: readonly Step[]): Promise<void> {
  for (const step of steps) {
    await step();
    study.history.commitAnyUnfinishedAction(true);
    await study.settle();
  }
}

/** Lanes are counted from 0. In each case the steps of the second list come to nothing. */
const cases: Record<string, [before: Step[], nothing: Step[]]> = {
  'lanes between which a signal was moved have their scales back': [
    [record, scale(4)],
    [move(0, 4), undo],
  ],
  'lanes that went with their devices have their scales back': [[scale(2)], [clear, undo]],
  'a lane that was removed has its scale back, also after a crash': [
    [scale(2)],
    [() => study.channels.uaRemoveAt(requireExists(study.channels.all[2]), 2), save, kill, undo],
  ],
  'a calculation is there again whose devices were removed before it': [
    [filter(0), clear],
    [removeResults, undo],
  ],
  'no lane waits for signals that came long ago': [
    [clear, clear, add('Q8-0001'), record],
    [clear, undo, undo, undo],
  ],
};
let lastCase = 0;
test.each(Object.entries(cases))('%s', async (_what, [before, nothing]) => {
  await begin(`Case ${++lastCase}`);
  await run(before);
  const known = study.look();
  await run(nothing);
  expect([study.look(), mainWindow.getReports()]).toEqual([known, []]);
});

test('devices come back into their lanes, also where another one has recorded signals under the same numbers', async () => {
  await begin('Numbers');
  await run([move(7, 1), clear, add('Q4-0001'), record, undo, undo]);
  const expected = ['ECG (1)', 'EMG + Flow', 'Respiration (1)', 'Pulse', 'Pressure', 'Chest', 'Skin', ''];
  expect(study.lanes).toEqual([...expected, 'ECG', 'Respiration', 'Square wave', 'Sine wave']);
});

test('heights that were set by hand are there after a crash', async () => {
  await begin('Heights');
  const { layoutInteractivity: layout, lanes } = study.main;
  const border = requireExists(lanes[3]).topPixel;
  layout.startDrag(border);
  layout.determineDraggingChannel();
  layout.dragging(border + 40);
  layout.finishDrag();
  const { heights } = study;
  expect(heights[2]).toBeGreaterThan(100);
  await run([kill]);
  expect(study.heights).toEqual(heights);
  study.main.layoutInteractivity.uaToggleMaximumHeightForChannel(study.main.lanes[1]);
  const maximised = study.heights;
  await run([kill]);
  expect(study.heights).toEqual(maximised);
});

test.each([1, 2, 3, 4])('whatever is done: walk %i', async seed => {
  const { below, pick } = makeRandom(seed);
  await begin(`Walk ${seed}`);
  const anyLane = () => below(study.channels.all.length);
  const steps: Record<string, Step> = {
    record,
    monitor: () => study.record(RecordMode.kMonitor),
    add: () => {
      const used = study.devices.deviceProxies.map(one => one.lastUsedPhysicalDeviceInfo.serial);
      const serial = ['Q8-0001', 'Q8-0002', 'Q4-0001'].find(one => !used.includes(one));
      return serial && add(serial)();
    },
    clear,
    swap: () => {
      const [device] = study.devices.deviceProxies;
      return device && study.devices.uaSwitchHardwareForDevice(device.id, hardware(pick(['Q8-0002', 'Q4-0001'])).info);
    },
    switch: () => {
      const settings = study.signals.recorded[below(study.signals.recorded.length)]?.streamSettings;
      return settings?.isValid && settings.uaUpdateSetting(undefined, '.enabled', !settings.samplingEnabled);
    },
    move: () => move(anyLane(), anyLane())(),
    hide: () => {
      const lane = study.channels.all[anyLane()];
      return lane?.signalIds[0] && lane.uaRemove(lane.signalIds[0]);
    },
    addLane: () => study.channels.uaAdd(anyLane()),
    removeLane: () => {
      const place = anyLane();
      return (
        study.channels.all.length > 1 && study.channels.uaRemoveAt(requireExists(study.channels.all[place]), place)
      );
    },
    scale: () => scale(anyLane())(),
    filter: () => study.signals.length > 0 && study.signals.calculated.length < 3 && filter(anyLane())(),
    removeResults,
    rename: () => study.signals.length > 0 && pick(study.signals.all).uaSetSignalName(pick(['A', 'B', ''])),
    copy: () => study.opened.length < 2 && study.project.createSessionFromRecordingAsync(study.recording, {}),
    other: () => study.show(pick(study.opened)),
    undo,
    redo: () => study.history.redo(),
    reopen,
    kill,
  };
  const done: string[] = [];
  const looks = new Map([[study.history.currentPositionIndex, study.look()]]);
  let last = study.look();
  for (let i = 0; i < 20; i++) {
    const name = pick([...Object.keys(steps), 'kill', 'undo', 'undo']);
    if (name === 'undo' && study.history.currentPositionIndex <= Math.min(...looks.keys())) continue;
    done.push(name);
    await run([requireExists(steps[name])]);
    if (['record', 'reopen'].includes(name)) looks.clear(); // what was recorded since stays
    const { currentPositionIndex: position } = study.history;
    const now = study.look();
    const known = ['undo', 'redo'].includes(name) ? looks.get(position) : undefined;
    if (known) expect(now, `${done}`).toEqual(known);
    if (['monitor', 'other', 'reopen', 'kill'].includes(name)) expect(now, `${done}`).toEqual(last);
    looks.set(position, now);
    last = now;
  }
  expect(mainWindow.getReports()).toEqual([]);
});
