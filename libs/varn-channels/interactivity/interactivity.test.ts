import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { makeRandom } from 'libs/varn-testing/make-random';
import { cast, partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { AnnotationCluster } from '../annotations/annotation-cluster';
import { kMaxUnclusteredAnnotations } from '../annotations/annotation-constants';
import { getAnnotationVerticals } from '../annotations/annotation-verticals';
import type { ChannelsAnnotations } from '../annotations/channels-annotations';
import { makeChannelsEventsModel } from './channels-events-model';
import {
  StandardChannelsModel as Model,
  type StandardChannelsModel,
  StandardChannelsVersions,
} from './standard-channels-model';
import { openRecordedChart, type RecordedChart, type TestAnnotations } from './testing/recorded-chart';
import type { InteractiveRegions } from './with-standard-channels-regions';

let engine: TestEngine;
let chart: RecordedChart;
let lanes: StandardChannelsModel;
let store: TestAnnotations;
let inLanes: ChannelsAnnotations;
beforeEach(async () => {
  engine = startEngine();
  chart = await openRecordedChart(engine);
  ({ lanes, annotations: store } = chart);
  inLanes = lanes.annotations as ChannelsAnnotations;
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

/** One region over the first lane between x = 150 and x = 190, whose edges can be dragged. */
function addRegion() {
  const region = { id: 'region' };
  const isAt = (x: number, y: number) => y < 100 && x >= 150 && x <= 190;
  const regions = partialImpl<InteractiveRegions>({
    regions: { currentRegion: region, setActiveRegion: vi.fn() },
    beginDrag: (x, y) => (isAt(x, y) && (x === 150 || x === 190) ? 'channels-regions' : undefined),
    drag: vi.fn(() => false),
    endDrag: vi.fn(),
    getAnyRegionAt: (x, y) => (isAt(x, y) ? region : undefined),
    onDoubleClick: vi.fn(() => true),
  });
  Object.assign(lanes, { regions });
  return regions;
}

describe('the pointer', () => {
  it('drags the active annotation, which moves once', () => {
    const annotation = store.add(500);
    expect([lanes.beginDrag(50, 150), lanes.selection === undefined]).toEqual([undefined, false]);
    lanes.endDrag();
    store.setActive(annotation);
    lanes.clearSelection();
    expect(lanes.beginDrag(50, 150)).toBe('channels-annotations');
    expect([lanes.drag(80, 150), inLanes.active?.tickPos.offsetInBlock]).toEqual([true, 800]);
    expect([annotation.tickPos.offsetInBlock, store.active]).toEqual([500, annotation]);
    lanes.blocksView.setCursorPosition(300, 150);
    lanes.autoScroll('right');
    expect(annotation.moves).toEqual([]);
    lanes.endDrag();
    expect([annotation.moves, inLanes.draggingAnnotation, lanes.selection]).toEqual([['1:1050'], undefined, undefined]);

    annotation.canBeMoved = false;
    expect(lanes.beginDrag(lanes.blocksView.tickPosToClientPix(annotation.tickPos), 150)).toBeUndefined();
  });

  it('drags regions, or makes a selection and leaves annotations and regions', () => {
    const regions = addRegion();
    lanes.selections.startMakingSelection(20, 50);
    lanes.selections.adjustSelection(30, 50, lanes.selection as NonNullable<typeof lanes.selection>);
    const before = lanes.selection?.clone();
    expect([lanes.beginDrag(150, 50), lanes.drag(160, 50)]).toEqual(['channels-regions', false]);
    lanes.endDrag();
    expect(lanes.selection?.isSameAs(before as NonNullable<typeof before>)).toBe(true);

    store.setActive(store.add(1900));
    expect(lanes.beginDrag(60, 50)).toBeUndefined();
    expect([store.active, vi.mocked(regions.regions.setActiveRegion).mock.calls]).toEqual([undefined, [[undefined]]]);
    lanes.drag(1000, 50);
    lanes.endDrag();
    expect(lanes.selection?.rightTickPos).toMatchObject({ blockIndex: 1, offsetInBlock: 950 });
  });

  it('drags separators, and nothing else with them', () => {
    const regions = addRegion();
    expect(lanes.layoutInteractivity.startDrag(100)).toBe('channels-layout');
    expect(lanes.drag(50, 130)).toBe(true);
    lanes.endDrag();
    expect(lanes.lanes.map(({ height }) => height)).toEqual([130, 90, 90, 90]);
    expect([regions.drag, lanes.selection]).toEqual([expect.toSatisfy(vi.isMockFunction), undefined]);
    expect(regions.drag).not.toHaveBeenCalled();
  });

  it('leaves the active annotation where it is while something else, or nothing, is dragged beyond the border', () => {
    const annotation = store.add(500);
    store.setActive(annotation);
    lanes.layoutInteractivity.startDrag(100);
    lanes.blocksView.setCursorPosition(300, 130);
    lanes.autoScroll('right');
    lanes.endDrag();
    expect([inLanes.autoScroll('right'), annotation.moves]).toEqual([false, []]);
  });

  it('does nothing below the lanes, and in a block that is only monitored', async () => {
    const annotation = store.add(1000, 1);
    lanes.setMouseOver(true);
    lanes.mouseMove(50, 150);
    expect([lanes.isMouseOver, lanes.hoveredLane]).toEqual([true, lanes.lanes[1]]);
    lanes.setMouseOver(false);
    expect([lanes.isMouseOver, lanes.hoveredLane]).toEqual([false, undefined]);
    lanes.beginDrag(50, 500);
    expect([lanes.drag(50, 500), lanes.selection]).toEqual([false, undefined]);

    vi.spyOn(chart.dataset, 'recordedBlocks', 'get').mockReturnValue(chart.dataset.blocks.slice(0, 1));
    lanes.beginDrag(250, 150);
    lanes.doubleClick(305, 150);
    expect([await lanes.mouseClick({}, 305, 150), lanes.selection, store.active, store.created]).toEqual([
      false,
      undefined,
      undefined,
      0,
    ]);
    expect(annotation.moves).toEqual([]);
  });

  it('a double click is for regions that are shown, then for annotations, and else makes one', () => {
    const regions = addRegion();
    const annotation = store.add(1600);
    lanes.doubleClick(160, 50);
    expect([vi.mocked(regions.onDoubleClick).mock.calls.length, store.active]).toEqual([1, undefined]);
    lanes.displayConfig = { ...lanes.displayConfig, showRegions: false };
    lanes.doubleClick(160, 50);
    expect([store.active, store.created]).toEqual([annotation, 0]);
    lanes.doubleClick(60, 50);
    expect(store.created).toBe(1);
  });
});

describe('annotations', () => {
  const offsets = (annotations: readonly { tickPos: { offsetInBlock: number } }[]) =>
    annotations.map(({ tickPos }) => tickPos.offsetInBlock);

  it('in view are those of the lanes in the visible time', () => {
    for (const offset of [100, 900, 1500]) store.add(offset);
    store.add(1990, 1);
    expect(offsets(inLanes.visibleAnnotations)).toEqual([100, 900, 1500]);
    lanes.blocksView.scrollable?.setLeftEdge(105);
    expect(offsets(inLanes.visibleAnnotations)).toEqual([1500, 1990]);
    lanes.blocksView.scrollable?.setLeftEdge(0);
    store.add(10);
    expect(offsets(inLanes.visibleAnnotations)).toEqual([10, 100, 900, 1500]);
  });

  it('crowd into clusters, from which the active one stands out', () => {
    inLanes.minAnnotationGapPixelsBeforeClustering = 5;
    for (let index = 0; index < kMaxUnclusteredAnnotations - 2; index++) store.add(index * 10);
    store.add(1000);
    const last = store.add(1500);
    expect([inLanes.visibleIndividualAnnotations.length, inLanes.visibleAnnotationClusters]).toEqual([20, []]);
    store.add(1005);
    const inCluster = store.items.get('3');
    store.setActive(inCluster);
    const { visibleAnnotationClusters: clusters, visibleIndividualAnnotations: alone } = inLanes;
    expect([clusters.map(({ annotations }) => annotations.length), alone]).toEqual([
      [18, 2],
      [inCluster, last],
    ]);

    const [, second] = clusters as [AnnotationCluster, AnnotationCluster];
    expect([second.leftPixel, second.rightPixel]).toEqual([91.5, 109]);
    expect(inLanes.getClusterPositioning(second, 2)).toEqual({ left: 98, width: 4.5 });
    expect([94, 95, 105, 106].map(x => inLanes.getClusterAtX(x)?.annotations.length)).toEqual([
      undefined,
      2,
      2,
      undefined,
    ]);
    expect([inLanes.selectAnyAnnotationAtPosition(100), inLanes.annotationAtPosition(100)]).toEqual([false, undefined]);

    const { scrollable, blockPixelMap } = lanes.blocksView;
    inLanes.uaZoomToCluster(second, last);
    expect([scrollable?.leftTickPos.offsetInBlock, scrollable?.rightTickPos.offsetInBlock, store.active]).toEqual([
      expect.closeTo(915, 0),
      expect.closeTo(1090, 0),
      last,
    ]);
    blockPixelMap.setTicksPerPixel(0, 300);
    expect(inLanes.visibleAnnotationClusters).toEqual([]);
  });

  it('under the pointer: the active one, else the uppermost, of the lane', () => {
    const [lower, upper] = [store.add(500), store.add(510)];
    const elsewhere = store.add(520, 0, [2]);
    expect([inLanes.getAnnotationAt(50, 50), inLanes.getAnnotationAt(50, 250)]).toEqual([upper, elsewhere]);
    expect([inLanes.getAnnotationAtX(50), inLanes.getAnnotationAt(70, 50)]).toEqual([elsewhere, undefined]);
    store.setActive(lower);
    expect(inLanes.getAnnotationAt(50, 50)).toBe(lower);
    inLanes.onMouseClicked(50, 250, false);
    expect(store.active).toBe(lower);
    expect(inLanes.getFirstAnnotationToRightOf(lower)).toBe(upper);
  });

  it('run through the lanes of their signals', () => {
    const { signalSet } = store.add(500, 0, [0, 1, 3]);
    expect(getAnnotationVerticals(signalSet, lanes)).toEqual([
      { top: 0, height: 198 },
      { top: 300, height: 99 },
    ]);
    const outOfView = store.add(1900, 1);
    expect(inLanes.getPositionsForAnnotation(outOfView)).toBeUndefined();
    store.setActive(outOfView);
    expect(inLanes.getPositionsForAnnotation(outOfView)).toMatchObject({ left: 394.5, width: 1 });
  });
});

it('events are shown of signals that have some, unless they are switched off', () => {
  const { dataset } = chart;
  const [first, , third] = dataset.signals.all;
  const hasEvents = vi.spyOn(dataset.datasetSys, 'signalHasEvents').mockImplementation(id => id !== first.id.zorbelId);
  vi.spyOn(dataset, 'datasetSysSafe', 'get').mockReturnValue(dataset.datasetSys);
  const model = makeChannelsEventsModel(lanes, { type: 'channel', channel: undefined });
  const shown = () => model.state.visibleEventSignals.map(({ zorbelId }) => zorbelId);
  const ids = dataset.signals.all.map(({ id }) => id.zorbelId);
  expect(shown()).toEqual([ids[1], ids[2], ids[3]]);
  third.setEventDisplayMode(1);
  expect(shown()).toEqual([ids[1], ids[3]]);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  hasEvents.mockImplementation(() => {
    throw new Error('released');
  });
  model.state.updateVisibleEvents();
  expect(shown()).toEqual([]);
  expect(() => makeChannelsEventsModel(lanes, cast({ type: 'other' }))).toThrow('unsupported events source');
  model.dispose();
});

it('channels can be added while a lane is maximised', () => {
  const { layoutInteractivity: layout } = lanes;
  layout.uaToggleMaximumHeightForChannel(lanes.lanes[1]);
  chart.channelDescriptors.setNumberOfChannels(6);
  expect([lanes.lanes.every(({ height }) => height), lanes.lanes[1]?.height]).toEqual([true, 400]);
  expect([layout.channelsHeightPixels > 400, layout.scrollTop]).toEqual([true, lanes.lanes[1]?.topPixel]);
});

it.each<[what: string, heights: number[], visible: number, after: number[]]>([
  ['that scroll keep their heights', [200, 300, 200, 200], 400, [200, 300, 200, 200]],
  ['that scroll keep them in a lower window too', [200, 300, 200, 200], 300, [200, 300, 200, 200]],
  ['that filled a higher window fill this one', [160, 80, 80, 80], 300, [120, 60, 60, 60]],
])('stored lanes %s', (_what, heights, visible, after) => {
  const { layoutInteractivity: layout } = lanes;
  layout.uaSetChannelHeights(heights);
  layout.setScrollTop(150);
  const record = JSON.parse(JSON.stringify(lanes.write(createSerialize(new PersistenceContextImpl()))));
  const read = Model.read(record, createDeserialize(new PersistenceContextImpl()));
  read.setDependencies(chart.dataset, chart.channelDescriptors, () => {});
  read.setDependencies(chart.dataset, chart.channelDescriptors, () => {}); // again when they are shown
  read.resize(300, visible);
  expect(read.lanes.map(({ height }) => height)).toEqual(after);
  expect(read.layoutInteractivity.scrollTop).toBe(after[0] === 200 ? 150 : 0);
  read.dispose();
});

it.each([1, 2, 3])('equal lanes stay equal, whatever is looked at and maximised meanwhile: walk %i', seed => {
  const { below, pick } = makeRandom(seed);
  const { dataset, channelDescriptors: channels } = chart;
  channels.setNumberOfChannels(4);
  const signals = dataset.signals.all.map(({ displayName }) => displayName);
  const part = new SubjectSet({ recordingId: '' });
  let visible = 400;
  lanes.setDependencies(dataset, channels, () => {}, part);
  const steps = {
    look: () => part.setFromObj({ recordingId: '', channels: signals.filter(() => below(2)) }),
    'look at all': () => part.setFromObj({ recordingId: '' }),
    maximise: () => lanes.layoutInteractivity.uaToggleMaximumHeightForChannel(lanes.lanes[below(4)]),
    restore: () => lanes.layoutInteractivity.uaToggleMaximumHeightForChannel(),
    resize: () => {
      visible = 300 + below(500);
      lanes.resize(300, visible);
    },
    'open again': () => {
      const record = JSON.parse(JSON.stringify(lanes.write(createSerialize(new PersistenceContextImpl()))));
      lanes.dispose();
      lanes = Model.read(record, createDeserialize(new PersistenceContextImpl()));
      lanes.setDependencies(dataset, channels, () => {}, part);
      lanes.resize(300, visible);
    },
  };
  const done: string[] = [];
  for (let count = 0; count < 300; count++) {
    const step = pick(Object.keys(steps) as (keyof typeof steps)[]);
    done.push(step);
    steps[step]();
    const {
      channelAtMaximumHeight: maximised,
      channelHeights: heights,
      channelsHeightPixels,
    } = lanes.layoutInteractivity;
    const what = `${done.slice(-12).join(', ')}: ${heights}`;
    if (maximised) expect(maximised.height, what).toBe(visible);
    else if (heights.length > 0) {
      expect(channelsHeightPixels, what).toBe(visible);
      expect(Math.max(...heights) / Math.min(...heights), what).toBeLessThan(1.1); // but for rounding
    }
  }
});

it('the lanes of a chart are stored with it', () => {
  const { dataset, channelDescriptors } = chart;
  const { layoutInteractivity: layout } = lanes;
  layout.uaSetChannelHeights([130, 90, 90, 90]);
  lanes.selections.beginDrag(50, 150);
  lanes.selections.endDrag();
  layout.uaToggleMaximumHeightForChannel(lanes.lanes[1]);

  const record = lanes.write(createSerialize(new PersistenceContextImpl()));
  const { version, ...state } = JSON.parse(JSON.stringify(record));
  expect([version, layout.state._typeId_, layout._typeId_, inLanes._typeId_]).toEqual([
    2,
    'ChannelsLayoutState',
    'ChannelsLayoutInteractivity',
    'ChannelsAnnotations',
  ]);
  const first = { version: StandardChannelsVersions.First, state } as const;
  for (const stored of [{ version, ...state }, { version, ...state, annotations: undefined }, first]) {
    const read = Model.read(stored, createDeserialize(new PersistenceContextImpl()));
    read.setDependencies(dataset, channelDescriptors, () => {});
    read.resize(300, 400);
    expect(read.annotations?.annotations).toBe(store);
    expect(read.lanes.map(({ height }) => height)).toEqual([130, 400, 90, 90]);
    expect([read.layoutInteractivity.channelAtMaximumHeight, read.layoutInteractivity.scrollTop]).toEqual([
      read.lanes[1],
      130,
    ]);
    expect(read.selection?.isSameAs(lanes.selection as NonNullable<typeof lanes.selection>)).toBe(true);
    read.layoutInteractivity.clearMaximizedChannel();
    expect(read.lanes.map(({ height }) => height)).toEqual([130, 90, 90, 90]);
    read.dispose();
  }
});
