/*
 * Checks which entries the region menu offers and what their callbacks do to the regions of a
 * chart. Engine, chart and project model are made anew before each test. The tests call the
 * callbacks of the entries directly, without drawing a menu, and then read the region list of the
 * chart.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import type { Region } from 'libs/varn-regions/region';
import { type ChartWithRegions, openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { Selection } from 'libs/varn-selection/selection';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getRegionServiceContextMenu } from './region-service-context-menu';

let engine: TestEngine;
let chart: ChartWithRegions;
let model: RegionsProjectModel | undefined;
beforeEach(async () => {
  engine = startEngine();
  // The chart opens before the model is made, so it gets a function that reads the variable when
  // called. This also lets a test take the model away by setting the variable to undefined.
  chart = await openChartWithRegions(engine, () => model);
  model = new RegionsProjectModel(getProjectOrThrow());
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

/**
 * An entry with children gives three values and one without gives two, so an expected pair also
 * states that there is no submenu.
 */
const labels = (items: readonly ContextMenuItem[]): unknown[] =>
  items.map(({ label, enabled, childrenItems }) =>
    childrenItems ? [label, enabled, labels(childrenItems)] : [label, enabled],
  );

test('the menu removes the region and makes one of the selection that are under the pointer', async () => {
  const { lanes, regions, dataset, channelDescriptors } = chart;
  const region = chart.addRegion('a', at(0, 100), at(0, 500));
  const { id } = model!.prototypes.create('Work');
  // Answers the selection that the lanes hold afterwards, which is what the menu is given.
  const select = (from: number, to: number) => {
    lanes.clearSelection();
    lanes.setSelection(new Selection(dataset, channelDescriptors, at(0, from), at(0, to)));
    return lanes.selection;
  };
  const open = (regionUnderCursor: Region | undefined, selectionUnderCursor: Selection | undefined) =>
    getRegionServiceContextMenu({
      type: 'channels',
      include: 'all',
      channels: lanes,
      regionUnderCursor,
      selectionUnderCursor,
    });

  // Three cases: a region without a selection, a selection of no width from 300 to 300, and
  // options that are not those of a lanes menu. The last two give no entries.
  expect([labels(open(region, undefined)), open(undefined, select(300, 300)), getRegionServiceContextMenu({})]).toEqual(
    [[['Remove region', true]], [], []],
  );
  // Selected from right to left. The region made of it must still run from 300 to 700.
  const items = open(region, select(700, 300));
  const types = [
    ['New type', true],
    ['Work', true],
    ['No type', true],
  ];
  expect(labels(items)).toEqual([
    ['Remove region', true],
    ['Create region:', false, types],
  ]);
  // The second child of the second entry is 'Work', so the new region must carry the id of that
  // type.
  items[1]!.childrenItems![1]!.callback!();
  expect(
    regions.items.map(({ typeId, leftTickPos, rightTickPos }) => [
      typeId,
      leftTickPos.offsetInBlock,
      rightTickPos.offsetInBlock,
    ]),
  ).toEqual([
    ['No type', 100, 500],
    [id, 300, 700],
  ]);
  // Removes the region that was under the pointer when the menu was built, and leaves the one just
  // made from the selection.
  items[0]!.callback!();
  expect(regions.items.map(({ typeId }) => typeId)).toEqual([id]);
  // Without the model there are no types to offer: the entry loses its submenu and can be chosen
  // itself.
  model = undefined;
  expect(labels(open(undefined, lanes.selection))).toEqual([['Create region:', true]]);
});

test('a region of all lanes covers those that the chart shows', () => {
  const { lanes, regions, dataset, channelDescriptors } = chart;
  // The entry for creating comes last in the menu, and its first child is 'New type'. The region
  // it makes is the last in the list.
  const create = () => {
    const options = {
      type: 'channels',
      include: 'all',
      channels: lanes,
      selectionUnderCursor: lanes.selection,
    } as const;
    getRegionServiceContextMenu(options).at(-1)!.childrenItems![0]!.callback!();
    return regions.items.at(-1)!.signalSet;
  };
  lanes.setSelection(new Selection(dataset, channelDescriptors, at(0, 300), at(0, 700)));
  expect(create().isAll).toBe(true);
  const [first, second] = lanes.lanes;
  // From here on the chart seems to show two lanes only, so the next region must name their
  // signals instead of covering all.
  vi.spyOn(lanes, 'lanes', 'get').mockReturnValue([first!, second!]);
  expect(create().names).toEqual([first, second].flatMap(lane => lane!.signals.map(({ displayName }) => displayName)));
});
