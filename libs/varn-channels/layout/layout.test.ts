// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { resetChannelsLayout } from './channels-layout';
import { setDragCursor } from './drag-cursor';
import { areaToUpdateChannelHeights, draggingChannelHeights, indexOfChannelsThatCannotChange } from './lane-heights';
import { getSeparatorHitzone, topChannelIfInHitzone } from './separator-hitzone';
import { PlacedLanes } from './testing/placed-lanes';

const kGap = 6;

it.each<[subjects: string, visible: number, heights: number[], tops: number[]]>([
  ['AAA', 100, [33, 33, 34], [0, 33, 66]],
  ['AABB', 200, [49, 48, 49, 48], [0, 49, 103, 152]],
  ['AAB', 100, [31, 31, 31], [0, 31, 68]],
  ['ABA', 102, [32, 32, 32], [0, 38, 76]],
  ['AAA', 40, [25, 25, 26], [0, 25, 50]],
])('equal heights for lanes of the subjects %s in %d pixels', (subjects, visible, heights, tops) => {
  const stack = PlacedLanes.of(subjects);
  resetChannelsLayout(stack, visible, kGap, 25);
  expect([stack.heights, stack.tops]).toEqual([heights, tops]);
});

it.each<[what: string, before: number[], travel: number, index: number, after: number[]]>([
  ['those below share what is left', [100, 100, 100, 100], 60, 0, [160, 80, 80, 80]],
  ['in their proportions', [100, 150, 50, 100], -50, 0, [50, 175, 58, 117]],
  ['lanes above stay', [100, 100, 100, 100], 40, 2, [100, 100, 140, 60]],
  ['no lane gets too low', [100, 200, 30, 70], 150, 0, [250, 93, 25, 32]],
  ['nor the dragged one', [100, 100, 100, 100], -300, 0, [25, 125, 125, 125]],
  ['nor higher than the limit', [100, 100, 100, 100], 500, 0, [300, 33, 34, 33]],
  ['lanes that scroll move', [200, 200, 200, 200], 50, 1, [200, 250, 200, 200]],
  ['and fill what would be empty', [150, 150, 150, 50], -100, 0, [50, 150, 150, 50]],
  ['to the last pixel', [250, 100, 50, 50], -200, 0, [50, 175, 88, 87]],
])('a separator is dragged: %s', (_what, before, travel, index, after) => {
  expect(draggingChannelHeights(before, travel, index, 300, 400)).toEqual(after);
});

it('knows the lanes that stand out', () => {
  const found = (...heights: (number | undefined)[]) =>
    indexOfChannelsThatCannotChange(heights.map(height => ({ height })));
  expect(found(100, 400, 100, 100, 100)).toEqual([1]);
  expect(found(75, 75, 75, 76, 75), 'equal but for a pixel').toEqual([]);
  expect([found(50, 60, 70, 80), found(100, 100, 900), found(100, 100, 900, undefined, 0)]).toEqual([[], [], []]);
  const heights = [300, 50, 50, 400];
  expect(areaToUpdateChannelHeights(10, 800, [0, 3], heights, 1)).toBe(100);
  expect(areaToUpdateChannelHeights(-10, 800, [0, 3], heights, 1)).toBe(375);
  expect(areaToUpdateChannelHeights(-10, 800, [], heights, 1)).toBe(800);
});

it.each<[what: string, subjects: string, heights: number[], visible: number[], after: number[]]>([
  ['new lanes are equal', 'AABB', [], [206], [50, 50, 50, 50]],
  ['lanes that fit keep their proportions', 'AAA', [100, 200, 100], [400, 200], [50, 100, 50]],
  ['down to the least height', 'AAA', [100, 260, 40], [400, 100], [25, 50, 25]],
  ['more than fit scroll', 'AAAA', [100, 100, 100, 100], [400, 80], [25, 25, 25, 25]],
])('%s', (_what, subjects, heights, visible, after) => {
  const stack = PlacedLanes.of(subjects, heights);
  for (const height of visible) stack.resize(height);
  expect(stack.heights).toEqual(after);
});

it('equal lanes stay equal but for a pixel, however often the window changes', () => {
  const stack = PlacedLanes.of('AAAAAAAABBBBBBBB');
  for (const visible of [599, 640, 611, 587, 700, 599, 605]) stack.resize(visible);
  expect(Math.max(...stack.heights) - Math.min(...stack.heights)).toBe(1);
});

it('heights that were set by hand come back after a window that was too low for them', () => {
  const stack = PlacedLanes.of('AAA', [100, 100, 100]);
  stack.resize(300);
  const { layoutInteractivity: layout } = stack;
  layout.startDrag(100);
  layout.determineDraggingChannel();
  layout.dragging(200);
  layout.finishDrag();
  expect(stack.heights).toEqual([200, 50, 50]);
  for (const height of [60, 90, 300]) stack.resize(height);
  expect(stack.heights).toEqual([200, 50, 50]);
});

it('lanes that scroll keep their heights until there is room for more', () => {
  const stack = PlacedLanes.of('AAAA', [100, 100, 100, 100]);
  stack.resize(400);
  stack.layoutInteractivity.uaSetChannelHeights([200, 200, 200, 200]);
  stack.resize(300);
  expect(stack.heights).toEqual([200, 200, 200, 200]);
  stack.insert(4, 'A');
  stack.resizeLanes();
  expect(stack.heights).toEqual([200, 200, 200, 200, 200]);
  stack.resize(1200);
  expect(stack.heights).toEqual([240, 240, 240, 240, 240]);
});

it('lanes that are added beside a maximised one get a height', () => {
  const stack = PlacedLanes.of('AAA', [100, 100, 100]);
  stack.resize(300);
  const { layoutInteractivity: layout, lanes } = stack;
  layout.uaToggleMaximumHeightForChannel(lanes[1]);
  stack.insert(3, 'A');
  stack.resizeLanes();
  expect([stack.heights, layout.scrollTop, layout.channelsHeightPixels]).toEqual([[75, 300, 75, 75], 75, 525]);
  layout.uaToggleMaximumHeightForChannel();
  expect(stack.heights).toEqual([75, 75, 75, 75]);
});

it('a lane that was made high stays so when others are added', () => {
  const stack = PlacedLanes.of('AAAAA', [50, 50, 50, 50, 400]);
  stack.resize(600);
  stack.insert(2, 'A');
  stack.resizeLanes();
  expect(stack.heights).toEqual([50, 50, 50, 50, 50, 400]);
});

it.each([
  ['made high', false],
  ['that was made high before its height was kept', true],
])('a lane %s does not grow, however often others come and go', (_what, isFormer) => {
  const stack = PlacedLanes.of('AAAAAAAA');
  stack.resize(750);
  const { layoutInteractivity: layout, lanes } = stack;
  const bottom = lanes[3].topPixel;
  layout.startDrag(bottom);
  layout.determineDraggingChannel();
  layout.dragging(bottom + 100);
  layout.finishDrag();
  if (isFormer) layout.state.heightsSetByHand = {};
  const high = stack.heights[2];
  expect(high).toBeGreaterThan(190);
  const addOne = () => {
    const before = stack.heights;
    stack.insert(4, 'A');
    stack.resizeLanes();
    expect(stack.heights[2]).toBe(high);
    return before;
  };
  const removeOne = () => {
    stack.remove(4);
    stack.resizeLanes();
    return stack.heights;
  };
  const original = addOne();
  for (let round = 0; round < 5; round++) expect(addOne()).toEqual(removeOne());
  expect(removeOne()).toEqual(original);
});

it('one lane is maximised at a time, and goes back to its height', () => {
  const stack = PlacedLanes.of('AAB', [100, 100, 194]);
  stack.resize(400);
  const { layoutInteractivity: layout, lanes } = stack;
  layout.uaToggleMaximumHeightForChannel(lanes[1]);
  expect([stack.heights, layout.scrollTop, layout.channelAtMaximumHeight]).toEqual([[100, 400, 194], 100, lanes[1]]);
  layout.uaToggleMaximumHeightForChannel(lanes[2]);
  layout.onMouseWheel(50);
  expect([stack.heights, layout.scrollTop]).toEqual([[100, 400, 194], 100]);

  stack.resize(794);
  expect([stack.heights, layout.scrollTop]).toEqual([[200, 794, 388], 200]);
  layout.uaToggleMaximumHeightForChannel();
  expect([stack.heights, layout.scrollTop, layout.channelAtMaximumHeight]).toEqual([[200, 200, 388], 0, undefined]);

  layout.uaToggleMaximumHeightForChannel(lanes[0]);
  layout.uaResetChannelHeights();
  expect([stack.heights, layout.channelAtMaximumHeight]).toEqual([[263, 263, 263], undefined]);
});

it('scrolls within the lanes', () => {
  const stack = PlacedLanes.of('AA', [160, 160]);
  const { layoutInteractivity: layout } = stack;
  stack.resize(300);
  layout.uaSetChannelHeights([160, 160]);
  const scrolled = [50, 50, -5, -100].map(delta => {
    layout.onMouseWheel(delta);
    return layout.scrollTop;
  });
  expect(scrolled).toEqual([20, 20, 15, 0]);
  layout.setScrollTop(500);
  expect(layout.scrollTop).toBe(20);
});

it('a separator is dragged from where it was pressed', () => {
  const stack = PlacedLanes.of('AAA');
  const { layoutInteractivity: layout, lanes } = stack;
  stack.resize(300);
  const drag = (...ys: number[]) => {
    const actor = layout.startDrag(ys[0]);
    const moved = ys.slice(1).map(y => {
      layout.determineDraggingChannel();
      return layout.dragging(y);
    });
    layout.finishDrag();
    return [actor, ...moved];
  };
  expect(drag(100, 180, 130)).toEqual(['channels-layout', true, true]);
  expect(stack.heights).toEqual([130, 85, 85]);
  expect([drag(0, 50), drag(50, 90)]).toEqual([
    [undefined, false],
    [undefined, false],
  ]);
  expect(() => layout.setChannelHeights([100, 200])).toThrow();
  expect(stack.heights).toEqual([130, 85, 85]);
  expect(topChannelIfInHitzone(300, lanes)).toBeUndefined();
});

it.each([
  [106, { top: 92, height: 22 }, 91, 92, 114, 115],
  [100, { top: 91, height: 17 }, 90, 91, 108, 109],
])('the separator of a lane at %d can be gripped', (topPixel, zone, ...ys) => {
  const lanes = [
    { topPixel: 0, height: 100 },
    { topPixel, height: 100 },
  ];
  expect(getSeparatorHitzone(lanes[0], lanes[1])).toEqual(zone);
  expect(ys.map(y => topChannelIfInHitzone(y, lanes) !== undefined)).toEqual([false, true, true, false]);
});

it('whatever is done, lanes that fit fill the height exactly', () => {
  let seed = 7;
  const random = (from: number, to: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return from + (seed % (to - from + 1));
  };
  const stack = PlacedLanes.of('AABBCA');
  const { layoutInteractivity: layout } = stack;
  let visible = 600;
  const resize = () => {
    visible = random(300, 1200);
    stack.resize(visible);
  };
  resize();
  const dragSeparator = () => {
    const above = random(0, stack.lanes.length - 2);
    const left = stack.heights.slice(above + 1);
    const room = left.reduce((sum, height) => sum + height - 25, 0);
    const { topPixel, height = 0 } = stack.lanes[above];
    layout.startDrag(topPixel + height);
    layout.determineDraggingChannel();
    layout.dragging(topPixel + height + random(-200, room));
    layout.finishDrag();
  };
  const steps = [
    resize,
    dragSeparator,
    dragSeparator,
    () => {
      layout.uaToggleMaximumHeightForChannel(stack.lanes[random(0, stack.lanes.length - 1)]);
      if (random(0, 1)) resize();
      expect(layout.channelAtMaximumHeight?.height).toBe(visible);
      layout.uaToggleMaximumHeightForChannel();
    },
    () => {
      if (stack.lanes.length > 3) stack.remove(random(0, stack.lanes.length - 1));
      else stack.insert(random(0, 3), 'ABC'[random(0, 2)]);
      stack.resizeLanes();
    },
  ];
  for (let count = 0; count < 2000; count++) {
    steps[random(0, steps.length - 1)]();
    expect([count, layout.channelsHeightPixels, layout.maxScrollTop]).toEqual([count, visible, 0]);
    expect(Math.min(...stack.heights)).toBeGreaterThanOrEqual(25);
  }
});

it('the pointer shows what is dragged', () => {
  setDragCursor('channels-layout');
  expect(document.body.style.cursor).toBe('row-resize');
  setDragCursor();
  expect(document.body.style.cursor).toBe('default');
});
