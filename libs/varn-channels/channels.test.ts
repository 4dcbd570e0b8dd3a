/*
 * Tests the lanes of a small chart on a started engine: how they are found, placed and filtered,
 * how they follow the channel descriptors, when they autoscale and what their menu offers. Before
 * each test a new engine and chart are made. A test then changes the dataset or the descriptors in
 * place and reads what the lanes have become. The chart begins with four lanes: ECG, Respiration,
 * Square wave and Sine wave. Tests that use fake timers return to real ones themselves, as
 * afterEach only stops the engine and unstubs globals.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition as tick } from 'libs/chart-dataset/types';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { Selection } from 'libs/varn-selection/selection';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { withOwnsPopup } from 'libs/varn-state/ui-store-mixins';
import { cast } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChannelView } from './channel-view';
import { OverviewChannelsCollection } from './channels-collection';
import { channelsItemsForContext } from './channels-menu';
import { makeChannelHeaderMenuContext, makeChannelHeaderPreviewMenuContext } from './channels-menu-context';
import { withChannelsOptions } from './channels-options';
import { findTopAndBottomChannelsForSignalSet } from './lanes-of-signals';
import { TestFrames } from './testing/frames';
import { openSmallChart, SmallChannels, type SmallChart } from './testing/small-chart';

let engine: TestEngine;
let chart: SmallChart;
let main: SmallChannels;
beforeEach(async () => {
  new TestFrames();
  // Only where there is no window yet. It is set directly and not through vi, so unstubAllGlobals
  // leaves it in place.
  cast<{ window: unknown }>(globalThis).window ??= globalThis;
  engine = startEngine();
  chart = await openSmallChart(engine);
  main = chart.main;
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

/**
 * Names a lane by its first signal only; one without signals is '-'.
 */
const namesOf = (lanes: readonly ChannelView[]) => lanes.map(({ signals }) => signals[0]?.displayName ?? '-');
/**
 * The names go to the signals in their order. Signals beyond the last name keep the subject they
 * had.
 */
const setSubjects = (...names: string[]) => {
  const { signals, subjects } = chart.dataset;
  subjects.multiSubject = true;
  names.forEach((name, index) => {
    signals.all[index]?.setSubject(new SubjectDescriptor(name));
  });
};

describe('lanes', () => {
  it('are found by their heights', () => {
    // The lanes are 100 high, and a lower edge still belongs to the lane above it: 100 is in lane
    // 0 and 100.5 in lane 1. Below the last lane the index stays at 3, and 'ALL' comes back as it
    // is.
    expect([0, 100, 100.5, 250, 10_000, 'ALL' as const].map(y => main.laneIndexAtY(y))).toEqual([0, 0, 1, 2, 3, 'ALL']);
    // Past the end at 400, dataLaneAt finds nothing, while laneAtY keeps to the last lane.
    expect([main.dataLaneAt(100), main.dataLaneAt(401), main.laneAtY(5000)]).toEqual([
      main.lanes[0],
      undefined,
      main.lanes[3],
    ]);
  });

  it('have borders, two where a subject begins and none at the end', () => {
    setSubjects('A', 'A', 'B', 'B');
    main.resizeLanes();
    // One pixel below a lane is its border, so the first is 99 high. The third begins a subject
    // and gives up another pixel at its top: it starts at 201 and is 98 high. The last has no
    // border below and keeps all 100.
    expect(main.lanes.map(lane => [lane.internalTopPixel, lane.internalHeight, lane.internalDataHeight])).toEqual([
      [0, 99, 98],
      [100, 99, 98],
      [201, 98, 97],
      [300, 100, 99],
    ]);
    // Groups are runs of neighbours, so the A after B is a group of its own and is not joined to
    // the first. The name of a subject comes back in lower case.
    setSubjects('A', 'A', 'B', 'A');
    const groups = main.partitionedChannelsBySubject.map(({ subject, channels }) => [subject.name, channels.length]);
    expect(groups).toEqual([
      ['a', 2],
      ['b', 1],
      ['a', 1],
    ]);
    // The third signal is of subject B and joins a lane of subject A.
    chart.channelDescriptors.all[0]?.add(chart.dataset.signals.ids[2]!);
    expect(main.lanes[0]?.subject.displayName).toBe('Mixed subjects');
  });

  it('keep what still has to be drawn in one range', () => {
    const { data } = main.lanes[0]!;
    expect(data.isDirty()).toBe(true);
    data.validateWholeClientPixelRange();
    expect(data.isDirty()).toBe(false);
    // The first two ranges merge into 5 to 20, with the gap between 8 and 10 included. The one
    // with NaN and the empty one must change nothing; if 0 to 0 counted, left would become 0.
    for (const [left, right] of [
      [10, 20],
      [5, 8],
      [Number.NaN, 100],
      [0, 0],
    ] as const) {
      data.invalidateClientPixelRange({ left, right });
    }
    expect(data.dirtyRangeClientPix).toEqual({ left: 5, right: 20 });
  });

  it('are spanned by signals', () => {
    const { dataset, channelDescriptors } = chart;
    const [, second, third] = main.lanes;
    // The second signal is now in two lanes, so its set reaches from the second to the third.
    channelDescriptors.all[2]?.add(dataset.signals.ids[1]!);
    const set = SignalSet.create(dataset, [dataset.signals.ids[1]!]);
    expect(findTopAndBottomChannelsForSignalSet(set, main)).toEqual({ top: second, bottom: third });
    // A set made without ids accepts that there are no lanes. One that names a signal throws,
    // because that signal has to be somewhere.
    const all = SignalSet.create(dataset);
    expect(findTopAndBottomChannelsForSignalSet(all, { lanes: [] })).toEqual({ top: undefined, bottom: undefined });
    expect(() => findTopAndBottomChannelsForSignalSet(set, { lanes: [] })).toThrow('Unable to find');
  });

  it('follow the channels, and with them the selection and the lane that is maximised', () => {
    const { dataset, channelDescriptors } = chart;
    const [, second, , fourth] = main.lanes as ChannelView[];
    const { all } = channelDescriptors;
    main.setSelection(new Selection(dataset, channelDescriptors, tick(0, 0), tick(0, 5), [all[1]!, all[3]!]));
    main.layoutInteractivity.channelAtMaximumHeight = fourth;
    // For the later lanes the two steps cancel out: Respiration goes from index 1 to 2 and back to
    // 1. Its lane must be the same object as before, not one made anew.
    channelDescriptors.addEmpty(1);
    channelDescriptors.removeAt(0);
    expect(namesOf(main.lanes)).toEqual(['-', 'Respiration', 'Square wave', 'Sine wave']);
    expect(main.selection?.channelsInSelection.map(({ id }) => id)).toEqual(['1', '3']);
    expect([main.lanes.indexOf(second!), main.layoutInteractivity.channelAtMaximumHeight]).toEqual([1, fourth]);

    // This is the maximised lane and also one of the two selected. The selection goes as a whole,
    // though its other channel is still there.
    channelDescriptors.removeAt(3);
    expect([main.layoutInteractivity.channelAtMaximumHeight, main.selection]).toEqual([undefined, undefined]);
  });

  it('are those of the subject, the signals or the regions that the user looks at', () => {
    setSubjects('A', 'B', 'A', 'B');
    const look = (parts: Partial<SubjectSet>) => {
      const subjectSet = new SubjectSet({ recordingId: '', ...parts });
      main.setDependencies(chart.dataset, chart.channelDescriptors, () => {}, subjectSet);
      return subjectSet;
    };
    // Subjects are compared without regard to case: 'a' finds the signals of 'A'.
    look({ subject: new SubjectDescriptor('a') });
    expect(namesOf(main.lanes)).toEqual(['ECG', 'Square wave']);
    // Nobody looks anew here. The view has to notice by itself that the signal has changed its
    // subject.
    chart.dataset.signals.all[3]?.setSubject(new SubjectDescriptor('A'));
    expect(namesOf(main.lanes)).toEqual(['ECG', 'Square wave', 'Sine wave']);

    // The lanes keep the order of the chart, whatever the order of the names.
    const subjectSet = look({ channels: ['Respiration', 'ECG'] });
    expect(namesOf(main.lanes)).toEqual(['ECG', 'Respiration']);
    const rest = { tagsIncludingType: [{ name: 'rest' }], hasMatching: (name: string) => name === 'Sine wave' };
    vi.spyOn(chart.dataset.regions, 'allRegions', 'get').mockReturnValue(cast([rest]));
    // The same subject set is changed in place. Sine wave was not among the channels asked for
    // before, so it can only appear if those no longer count.
    subjectSet.setFromObj({ recordingId: '', regions: ['rest'] });
    expect(namesOf(main.lanes)).toEqual(['Sine wave']);
  });
});

it('an overview shows the first four channels', () => {
  class Overview extends SmallChannels {
    override makeCollection() {
      return new OverviewChannelsCollection();
    }
  }
  // Makes five channels, so that Sine wave falls outside the first four. When the empty one is
  // removed again, Sine wave does not move up into the free place.
  chart.channelDescriptors.addEmpty(0);
  const overview = new Overview();
  overview.setDependencies(chart.dataset, chart.channelDescriptors, () => {});
  expect(namesOf(overview.lanes)).toEqual(['-', 'ECG', 'Respiration', 'Square wave']);
  chart.channelDescriptors.removeAt(0);
  expect(namesOf(overview.lanes)).toEqual(['ECG', 'Respiration', 'Square wave']);
  overview.dispose();
  // After the disposal the overview has no lanes, and a change of the descriptors brings none
  // back.
  chart.channelDescriptors.removeAt(0);
  expect(overview.collection.items).toEqual([]);
});

it('settings of another recording bring no selection along', () => {
  const copy = new SmallChannels();
  // Set before there is a dataset, as a model has it that takes over stored settings. The first
  // setDependencies has to drop it.
  copy.selection = new Selection();
  copy.setDependencies(chart.dataset, chart.channelDescriptors, () => {});
  expect(copy.selection).toBeUndefined();
  copy.dispose();
});

it('the header takes room as the options say, and a tick length stays in view', () => {
  const widths = (['full', 'scale only', 'none'] as const).map(laneHeaders => {
    // No dataset is needed for these widths. The subject strip adds 21 to each of them, even where
    // the header has none.
    const { headerWidth, headerPlusSubjectStripWidth } = new (withChannelsOptions({ laneHeaders })(SmallChannels))();
    return [headerWidth, headerPlusSubjectStripWidth];
  });
  expect(widths).toEqual([
    [109, 130],
    [24, 45],
    [0, 21],
  ]);
  // The length is asked for before the size is known and has to survive the resize: 5000 ticks
  // over 500 pixels are 10 per pixel.
  main.sizeToFit(5000);
  main.resize(500, 400);
  expect(main.blocksView.blockPixelMap.ticksPerPixel).toBe(10);
});

it('scrolling autoscales the lanes when the project says so, no more often than every 1.2 seconds', () => {
  vi.useFakeTimers();
  // The test changes this object later on, so the setting has to be read at each scroll and not
  // just once.
  const project = { continuousAutoscale: false };
  setGlobalProjectInstance(project);
  const autoScale = vi.spyOn(main.lanes[0]!, 'autoScale');
  const scroll = () => {
    main.onEvent({ type: 'visible data changed' });
    vi.advanceTimersByTime(100);
  };
  scroll();
  expect(autoScale).not.toHaveBeenCalled();
  project.continuousAutoscale = true;
  // Five scrolls take 500 ms. The first autoscales at once and the others share one call, which is
  // still waiting here and comes while the clock runs on.
  for (let i = 0; i < 5; i++) scroll();
  expect(autoScale).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(5000);
  expect(autoScale).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
  setGlobalProjectInstance();
});

it('an autoscale that has to wait goes by the range that was asked for last', () => {
  vi.useFakeTimers();
  const autoScale = vi.spyOn(main.lanes[0]!, 'autoScale');
  // The call for 100 runs at once. The one for 200 is still waiting when 300 takes its place, so
  // 200 is never used.
  for (const offset of [100, 200, 300]) {
    main.autoscaleAll(tick(0, 0), tick(0, offset));
    vi.advanceTimersByTime(10);
  }
  vi.advanceTimersByTime(5000);
  expect(autoScale.mock.calls.map(([, right]) => right?.offsetInBlock)).toEqual([100, 300]);
  vi.useRealTimers();
});

describe('the context menu', () => {
  let restore: () => void;
  const store = new (withOwnsPopup()(class {}))();
  beforeEach(() => {
    restore = setUIStore(cast(store));
  });
  afterEach(() => restore());

  // Writes a menu as plain text: '|' for a separator, 'no ' before a disabled row and a tick after
  // a checked one.
  const labels = (items: readonly ContextMenuItem[] = []) =>
    items.map(({ label, isSeparator, enabled, checked }) =>
      isSeparator ? '|' : `${enabled ? '' : 'no '}${label}${checked ? ' ✓' : ''}`,
    );
  const rows = (lane: ChannelView) => channelsItemsForContext(makeChannelHeaderMenuContext(main, lane)) ?? [];

  it('offers what the lane and its signals allow', () => {
    const [lane] = main.lanes as [ChannelView];
    const whole = rows(lane);
    expect(labels(whole)).toEqual([
      'Autoscale',
      '|',
      'Reset channel heights',
      'Maximize channel height',
      '|',
      'Add channel above',
      'Add channel below',
      'Remove channel',
      '|',
      'ECG',
      '|',
      'Channel properties...',
    ]);
    const ofSignal = whole.find(({ label }) => label === 'ECG')?.childrenItems ?? [];
    expect(labels(ofSignal)).toEqual([
      'Units conversion...',
      'Sampling...',
      'Add calculation...',
      '|',
      'Signal Properties...',
    ]);
    // Opens two popups, the one of the signal and then the one for its units.
    ofSignal[0]?.callback?.();
    expect(store.activePopups.map(popup => popup?.type)).toEqual(['signal', 'units']);
    expect(store.activePopup).toMatchObject({ channel: lane.descriptor, dismissibleByOverlay: false });
    expect(labels(channelsItemsForContext(makeChannelHeaderPreviewMenuContext(main, lane)))).toEqual(['Autoscale']);
  });

  it('adds and removes channels, unless a lane is maximised', async () => {
    // The rows are made anew for whichever lane is third at the time. The removal below therefore
    // takes Square wave, and the empty lane that was added after it moves up.
    const choose = (label: string) =>
      rows(main.lanes[2]!)
        .find(row => row.label === label)
        ?.callback?.();
    choose('Add channel below');
    expect(namesOf(main.lanes)).toEqual(['ECG', 'Respiration', 'Square wave', '-', 'Sine wave']);
    choose('Remove channel');
    expect(namesOf(main.lanes)).toEqual(['ECG', 'Respiration', '-', 'Sine wave']);
    // The third lane is now the empty one, which is why the rows for Autoscale and for a signal
    // are absent.
    main.layoutInteractivity.channelAtMaximumHeight = main.lanes[2];
    expect(labels(rows(main.lanes[2]!))).toEqual([
      'Reset channel heights',
      'Maximize channel height ✓',
      '|',
      'no Add channel above',
      'no Add channel below',
      'no Remove channel',
      '|',
      'Channel properties...',
    ]);
  });

  it('adds no channel to a part of the recording, where it would not be seen', () => {
    // Only ECG is shown, but the collection still has all four lanes, so removing stays possible
    // while adding does not.
    const subjectSet = new SubjectSet({ recordingId: '', channels: ['ECG'] });
    main.setDependencies(chart.dataset, chart.channelDescriptors, () => {}, subjectSet);
    const offered = labels(rows(main.lanes[0]!)).filter(label => /(Add|Remove) channel/.test(label));
    expect(offered).toEqual(['no Add channel above', 'no Add channel below', 'Remove channel']);
  });
});
