/*
 * Runs the regions view models against a started engine and a chart with one opened recording.
 * Each test gets a new search and view, and the search drives the view: regions that carry a
 * searched tag become panes. Project and UI store are partial objects with just the members that
 * these tests need.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { type ChartWithRegions, openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import type { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RegionSearchModel } from './region-search-model';
import { RegionsProjectModel } from './regions-project-model';
import { RegionsViewModel } from './regions-view-model';

let engine: TestEngine;
let chart: ChartWithRegions;
let search: RegionSearchModel;
let view: RegionsViewModel;
beforeEach(async () => {
  engine = startEngine();
  chart = await openChartWithRegions(engine);
  const { recording } = chart;
  search = new RegionSearchModel([], { openedRecordings: [recording], recordingHolders: [] });
  view = new RegionsViewModel(
    partialImpl<FullProject>({ views: { getLayoutById: () => ({ dimensions: { w: 600, h: 670 } }) } }),
    search,
  );
});
afterEach(async () => {
  view.dispose();
  await engine.stop();
  vi.unstubAllGlobals();
});

test('the view shows its properties when it appears, and when what was active has closed', () => {
  const shown = vi.fn();
  setUIStore(partialImpl<UIStore>({ persistentStore: { activeProperties: { set: shown } } }));
  const model = new RegionsProjectModel(partialImpl<FullProject>({}));
  const close = (handled = false) => model.onEvent({ type: 'ActiveItemDidClose', data: undefined, handled });
  // The getter is spied on, so the test can switch visibility without a layout.
  const isVisible = vi.spyOn(model, 'viewVisible', 'get').mockReturnValue(false);
  close();
  expect(shown).not.toHaveBeenCalled();
  isVisible.mockReturnValue(true);
  // Visible now, but the event counts as handled already, so the view must still not claim the
  // properties.
  close(true);
  expect(shown).not.toHaveBeenCalled();
  close();
  model.onViewBecameVisible();
  expect(shown.mock.calls).toEqual([['RegionsView'], ['RegionsView']]);
});

const kTag = { name: 'calm', type: 'REGION' } as const;

test('the regions found stand on one time scale, which follows the longest', () => {
  // Without a searched tag there are no panes, and so no length and no axis.
  expect([view.regionPanes, view.longestTickLength, view.timeAxis]).toEqual([[], 0, undefined]);
  // The lengths are 500, 1000 and 250 ticks. Their lanes are four where no list is given, then two
  // and one, which makes the seven that share the height.
  const [short, long, other] = [
    chart.addRegion('a', at(0, 100), at(0, 600)),
    chart.addRegion('b', at(1, 0), at(1, 1000), [0, 1]),
    chart.addRegion('c', at(0, 0), at(0, 250), [2]),
  ];
  for (const region of [short, long, other]) region.addTag('calm');
  search.addTag(kTag);
  // The panes come as c, a, b, so index 1 is the pane of a.
  const paneOfShort = view.regionPanes[1];
  for (const { lanesModel } of view.regionPanes) lanesModel.resize(500, 0);
  const shown = () =>
    view.regionPanes.map(({ region, lanesModel, blocksView: { blockPixelMap } }) => [
      region.id,
      lanesModel.lanes.length,
      lanesModel.layoutInteractivity.visibleChannelsHeight,
      Math.round(blockPixelMap.getWorldLengthInVirtualPixels()),
    ]);
  // 600 pixels for seven lanes, less headers and margins.
  const lane = 600 / 7;
  // The longest region, 1000 ticks, fills the 500 pixels, so a tick is half a pixel wide: 250
  // ticks take 125 pixels and 500 ticks take 250.
  expect(shown()).toEqual([
    ['c', 1, lane - 32, 125],
    ['a', 4, 4 * lane - 32, 250],
    ['b', 2, 2 * lane - 24, 500],
  ]);
  // With b at 2000 ticks a tick shrinks to a quarter of a pixel, so the 500 ticks of a now take
  // 125 pixels.
  long.setRightTickPos(at(1, 2000));
  expect(view.longestTickLength).toBe(2000);
  expect(shown().find(([id]) => id === 'a')?.[3]).toBe(125);

  other.deleteTag(kTag);
  expect(view.regionPanes.map(({ region }) => region.id)).toEqual(['a', 'b']);
  // The pane must be the same object, not an equal one: a region that stays found keeps its pane
  // when another leaves.
  expect(view.regionPanes[0]).toBe(paneOfShort);
  search.removeTag(kTag);
  expect(view.regionPanes).toEqual([]);
});
