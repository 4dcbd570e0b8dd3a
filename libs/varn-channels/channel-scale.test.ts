// What users do to the scales of lanes, over a real recording.
import { SysEventType } from 'engine/protocol/enums';
import type { SignalsData } from 'engine/protocol/event-data';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import { Unit } from 'libs/chart-dataset/unit';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import type { RecordingUserAction } from 'libs/undohistory/index';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { Some } from 'libs/utility/maybe';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AutoscaleAllChannelsAction } from './channel-scale-actions';
import type { ChannelView } from './channel-view';
import { ChannelsCollection } from './channels-collection';
import { TestFrames } from './testing/frames';
import { openSmallChart, type SmallChart } from './testing/small-chart';

let engine: TestEngine;
let chart: SmallChart;
let frames: TestFrames;
let lane: ChannelView;
beforeEach(async () => {
  frames = new TestFrames();
  engine = startEngine();
  chart = await openSmallChart(engine);
  await chart.run.sample(true);
  await engine.clock.advance(2);
  await chart.run.sample(false);
  lane = chart.main.lanes[0]!;
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

const scaleOf = ({ scale }: ChannelView) => [scale.transform.factor, scale.transform.offset];
/** Until the animation is over. */
async function glide(): Promise<void> {
  await vi.waitFor(() => {
    if (!frames.areRequested) throw new Error('nothing moves yet');
  });
  for (const ms of [0, 100, 200]) frames.show(ms);
}

it.each<[what: string, change: (lane: ChannelView) => unknown, factor: number, offset: number]>([
  ['zooms in', one => one.uaZoomIn(), 0.5, 0],
  ['zooms out', one => one.uaZoomOut(), 2, 0],
  ['zooms by the wheel about the top', one => one.uaMouseWheelScroll(0, 100), 1.125, -0.0625],
  ['zooms by the wheel about the middle', one => one.uaMouseWheelScroll(50, 100), 1.125, 0],
  ['zooms by the wheel about the bottom', one => one.uaMouseWheelScroll(100, 100), 1.125, 0.0625],
  ['is dragged', one => one.uaScaleAndScrollYRange(25, 2), 2, 0.5],
  ['gets a range', one => one.uaSetYRange({ min: 0, max: 0.5 }), 0.5, 0.25],
])('%s, and undo takes it back', async (_what, change, factor, offset) => {
  change(lane);
  expect(scaleOf(lane)).toEqual([factor, offset]);
  const action = chart.history.nextUndo as RecordingUserAction;
  expect([action.shortDescription, action.longDescription]).toEqual(['Set channel range', 'ECG']);
  const stored = JSON.parse(JSON.stringify(writeUserAction(action, new PersistenceContextImpl())));
  expect(stored).toMatchObject({ _typeId_: 'UserAction-SetYRangeAction', version: 1, channelDescriptorId: '0' });
  await chart.history.undo();
  expect(scaleOf(lane)).toEqual([1, 0]);

  const read = readSimpleUserAction(stored) as RecordingUserAction;
  read.setActionSubject(chart.recording);
  read.do();
  expect(scaleOf(lane)).toEqual([factor, offset]);
});

it('makes one step of a run of changes', async () => {
  for (let i = 0; i < 3; i++) lane.uaMouseWheelScroll(50, 100);
  lane.uaSetDefaultScale();
  chart.main.lanes[1]?.uaZoomIn();
  await chart.history.undo();
  await chart.history.undo();
  expect(scaleOf(lane)).toEqual([1.125 ** 3, 0]);
  await chart.history.undo();
  expect([scaleOf(lane), chart.history.nextUndo]).toEqual([[1, 0], undefined]);
  expect(() => lane.uaSetYRange({ min: 1, max: 1 })).toThrow('Bad scaling transform: ');
});

it('shows all data after an autoscale, and an undo ends one that is under way', async () => {
  const { id } = lane.signals[0]!;
  const data = await chart.dataset.dataAccess.getAutoscaledRangeImpl(id, 0, 0, -1, 2 ** 31 - 1);
  lane.uaAutoScale();
  await glide();
  const shown = lane.channelYRangeInPrefixedUnits(0, lane.signals[0]!).unwrap();
  const margin = (shown.max - shown.min) / (data.max - data.min);
  expect(margin).toBeCloseTo(1.05 ** 2);
  expect((shown.max + shown.min) / 2).toBeCloseTo((data.max + data.min) / 2);

  await chart.history.undo();
  expect(scaleOf(lane)).toEqual([1, 0]);
  lane.uaAutoScale();
  await vi.waitFor(() => expect(frames.areRequested).toBe(true));
  for (const ms of [0, 50]) frames.show(ms);
  expect(scaleOf(lane)).not.toEqual([1, 0]);
  await chart.history.undo();
  for (const ms of [50, 500]) frames.show(ms);
  expect(scaleOf(lane)).toEqual([1, 0]);
});

it('keeps its scale when its data cannot be read, and the others get theirs', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { dataAccess } = chart.dataset;
  const ask = dataAccess.getAutoscaledRangeImpl.bind(dataAccess);
  vi.spyOn(dataAccess, 'getAutoscaledRangeImpl').mockImplementation((id, ...range) =>
    id.zorbelId === '0' ? Promise.reject(new Error('a broken disk')) : ask(id, ...range),
  );
  const { main, history, recording } = chart;
  main.lanes[1]?.setYRange(new LinearScaling(4, 1));
  await history.execute(new AutoscaleAllChannelsAction(recording, {}));
  await glide();
  const scales = main.lanes.map(scaleOf);
  expect(scales[0]).toEqual([1, 0]);
  expect(scales.slice(1).every(([factor = 1]) => factor < 1)).toBe(true);

  // Other lanes are shown by now
  chart.channelDescriptors.removeAt(0);
  chart.channelDescriptors.addEmpty(0);
  await history.undo();
  expect(main.lanes.map(scaleOf)).toEqual([
    [1, 0],
    [4, 1],
    [1, 0],
    [1, 0],
  ]);
});

it('a range that is set right after an autoscale of all lanes stays', async () => {
  const { main, history, recording } = chart;
  await history.execute(new AutoscaleAllChannelsAction(recording, {}));
  lane.uaSetYRange({ min: 0, max: 0.5 });
  await glide();
  const [first, second] = main.lanes.map(scaleOf);
  expect(first).toEqual([0.5, 0.25]);
  expect(second).not.toEqual([1, 0]);
});

it('fits a lane whose signals differ in their units to values that were computed anew', async () => {
  const [, pressure] = chart.dataset.signals.all as [Signal, Signal];
  const compute = (appended?: boolean) => {
    const data: SignalsData = { type: 'signals data', channelIds: [pressure.id.zorbelId ?? ''], appended };
    chart.dataset.onSysEvent(null, SysEventType.kOnUpdateChannels, data);
  };
  const autoScale = vi.spyOn(lane, 'autoScale');
  chart.channelDescriptors.all[0]?.add(pressure.id);
  compute();
  expect([lane.getUnitName(0), autoScale.mock.calls.length]).toEqual(['V', 0]);

  const unit = new Unit();
  unit.unprefixedBaseUnitName = 'mmHg';
  vi.spyOn(pressure, 'getUnit').mockReturnValue(Some(unit));
  compute(true);
  expect([lane.getUnitName(0), autoScale.mock.calls.length]).toEqual(['mixed units', 0]);
  await glide();
  expect([autoScale.mock.calls.length, lane.signalTransform(pressure)]).toEqual([1, expect.any(LinearScaling)]);
  compute(true);
  compute();
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(autoScale).toHaveBeenCalledTimes(3);
});

it('makes room for calculated values that come after the end of a block', async () => {
  const [, rate] = chart.dataset.signals.all as [Signal, Signal];
  const unit = new Unit();
  unit.unprefixedBaseUnitName = 'BPM';
  vi.spyOn(rate, 'getUnit').mockReturnValue(Some(unit));
  vi.spyOn(rate, 'isCalculated', 'get').mockReturnValue(true);
  chart.channelDescriptors.all[0]?.add(rate.id);
  const data: SignalsData = { type: 'signals data', channelIds: [rate.id.zorbelId ?? ''], appended: true };
  for (const [min, max] of [
    [30, 31],
    [60, 61],
  ] as const) {
    vi.spyOn(chart.dataset.dataAccess, 'getAutoscaledRangeImpl').mockResolvedValue({ min, max });
    chart.dataset.onSysEvent(null, SysEventType.kOnUpdateChannels, data);
    await new Promise(resolve => setTimeout(resolve, 300));
    if (frames.areRequested) await glide();
    const shown = lane.channelYRangeInPrefixedUnits(0, rate).unwrap();
    expect([shown.min <= min, shown.max >= max]).toEqual([true, true]);
  }
});

it('keeps a calculated signal in sight while it grows, and leaves the scale that somebody sets', async () => {
  const [, volume] = chart.dataset.signals.all as [Signal, Signal];
  const unit = new Unit();
  unit.unprefixedBaseUnitName = 'L';
  vi.spyOn(volume, 'getUnit').mockReturnValue(Some(unit));
  vi.spyOn(volume, 'isCalculated', 'get').mockReturnValue(true);
  chart.channelDescriptors.all[0]?.add(volume.id);
  const { dataAccess } = chart.dataset;
  const shownFor = async (min: number, max: number) => {
    vi.spyOn(dataAccess, 'getAutoscaledRangeImpl').mockResolvedValue({ min, max });
    chart.main.onRecordingUpdateVerySlow();
    await lane.fitting;
    const shown = lane.channelYRangeInPrefixedUnits(0, volume).unwrap();
    return [shown.min, shown.max].map(value => Number(value.toFixed(2)));
  };
  lane.setYRange(new LinearScaling(0.5, 0.1));
  await shownFor(0, 1);
  expect(lane.signalTransform(volume)).toBeUndefined();
  expect(await shownFor(100, 200)).toEqual([95, 205]);
  expect(await shownFor(100, 204)).toEqual([95, 205]);
  expect(await shownFor(150, 500)).toEqual([95, 535]);
  expect([scaleOf(lane), lane.signalTransform(lane.signals[0]!)]).toEqual([[0.5, 0.1], undefined]);

  lane.uaZoomIn();
  expect(await shownFor(150, 900)).toEqual([205, 425]);

  const [, , smoothed] = chart.dataset.signals.all as [Signal, Signal, Signal];
  vi.spyOn(smoothed, 'getUnit').mockReturnValue(Some(unit));
  vi.spyOn(smoothed, 'isCalculated', 'get').mockReturnValue(true);
  chart.channelDescriptors.all[0]?.add(smoothed.id);
  expect(await shownFor(150, 900)).toEqual([205, 425]);
  const { min, max } = lane.channelYRangeInPrefixedUnits(0, smoothed).unwrap();
  expect([min, max]).toEqual([expect.closeTo(205), expect.closeTo(425)]);

  const conductance = chart.dataset.signals.all[3]!;
  const siemens = new Unit();
  siemens.unprefixedBaseUnitName = 'S';
  vi.spyOn(conductance, 'getUnit').mockReturnValue(Some(siemens));
  vi.spyOn(conductance, 'isCalculated', 'get').mockReturnValue(true);
  chart.channelDescriptors.all[0]?.add(conductance.id);
  await shownFor(5e-6, 6e-6);
  const shown = lane.channelYRangeInPrefixedUnits(0, conductance).unwrap();
  expect([shown.min * 1e6, shown.max * 1e6]).toEqual([expect.closeTo(4.95), expect.closeTo(6.05)]);
});

it('forgets in a new recording what it has fitted to the data of another one, and nothing that somebody chose', async () => {
  const { main, dataset, channelDescriptors } = chart;
  const [, rate] = dataset.signals.all as [Signal, Signal];
  const unit = new Unit();
  unit.unprefixedBaseUnitName = 'BPM';
  vi.spyOn(rate, 'getUnit').mockReturnValue(Some(unit));
  vi.spyOn(rate, 'isCalculated', 'get').mockReturnValue(true);
  channelDescriptors.all[0]?.add(rate.id);
  vi.spyOn(dataset.dataAccess, 'getAutoscaledRangeImpl').mockResolvedValue({ min: 100, max: 200 });
  const openNewRecording = () => {
    const blocks = vi.spyOn(dataset, 'getNumberOfBlocks').mockReturnValue(0);
    main.setDependencies(dataset, channelDescriptors, () => undefined);
    blocks.mockRestore();
    return [scaleOf(lane), lane.signalTransform(rate) !== undefined];
  };
  lane.setYRange(new LinearScaling(0.5, 0.1));
  const bringIntoSight = async () => {
    main.onRecordingUpdateVerySlow();
    await lane.fitting;
    expect(lane.signalTransform(rate)).toBeDefined();
  };
  await bringIntoSight();
  expect(openNewRecording()).toEqual([[0.5, 0.1], false]);
  await bringIntoSight();
  lane.uaZoomIn();
  lane.setYRange(new LinearScaling(0.25, 0.1));
  expect(openNewRecording()).toEqual([[0.25, 0.1], true]);
});

it('fits a lane once more when its signals have one unit again', async () => {
  const { dataset, channelDescriptors } = chart;
  const [, second] = dataset.signals.all as [Signal, Signal];
  const convertTo = async (name: string) => {
    const unit = new UnitCreator(second.getUnit(0).unwrap().createUnitSys());
    unit.setUnprefixedUnitName(name);
    unit.setIsOn(name !== '');
    dataset.setUnit(second.id, 0, 0, unit.createUnit());
    await glide();
  };
  const autoScale = vi.spyOn(lane, 'autoScale');
  channelDescriptors.all[0]?.add(second.id);
  await convertTo('mmHg');
  expect(lane.getUnitName(0)).toBe('mixed units');
  autoScale.mockClear();
  await convertTo('');
  expect([lane.getUnitName(0), autoScale.mock.calls.length]).toEqual(['V', 1]);

  await convertTo('mmHg');
  autoScale.mockClear();
  channelDescriptors.all[0]?.remove(second.id);
  expect([lane.getUnitName(0), autoScale.mock.calls.length]).toEqual(['V', 1]);
});

it('is stored with its lane', () => {
  lane.uaZoomIn();
  lane.setSignalYRange(lane.signals[0]!, { min: 0, max: 1 });
  const record = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl())(chart.main.collection)));
  expect(record).toMatchObject({
    _typeId_: 'ChannelsCollection',
    items: [
      {
        _typeId_: 'ChannelView',
        state: { height: 100, descriptorId: '0' },
        channelViewYState: {
          transform: { factor: 0.5, offset: 0 },
          signalTransforms: { 'recorded-0': { factor: 2, offset: 0 } },
          activeSignalIndex: 0,
        },
      },
      {},
      {},
      {},
    ],
  });
  const read = createDeserialize(new PersistenceContextImpl())(record) as ChannelsCollection;
  expect(read).toBeInstanceOf(ChannelsCollection);
  const [first] = read.items;
  expect([first?.height, first?.descriptorId, scaleOf(first!)]).toEqual([100, '0', [0.5, 0]]);
  expect(first?.signalTransform(lane.signals[0]!)).toEqual(new LinearScaling(2, 0));
  expect(read.isWhole).toBe(true);
  for (const damage of [null, { ...record.items[1], channelViewYState: null }, record.items[1].state]) {
    const damaged = { ...record, items: [record.items[0], damage] };
    const lanes = createDeserialize(new PersistenceContextImpl())(damaged) as ChannelsCollection;
    expect(lanes.isWhole).toBe(false);
  }
});
