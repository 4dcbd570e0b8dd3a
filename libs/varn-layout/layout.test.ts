/*
 * Checks how stacks divide their room among their children, how splitters and window resizes
 * change that division, and how a layout survives storing and loading. A stack is sized and filled
 * with leaves, each add lays it out again, and the resulting boxes are compared with pixels worked
 * out by hand. The storage tests write a layout to plain data and read it back with a fresh
 * persistence context. Each test builds its own layouts, so none depends on another having run.
 */
import { Persistable } from 'libs/persistence';
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { varnSerialize } from 'libs/persistence/save';
import { expect, test } from 'vitest';
import { type FlowedPanels, FluidStack, HorizontalStack, VerticalStack } from './flowed-panels';
import { LayoutLeafPanel, makeLeafLayoutFromRules } from './layout-leaf-panel';
import type { LayoutRules } from './layout-rules';
import { ProjectLayout } from './project-layout';
import { Resizer } from './resizer';
import { SplitterPanel } from './splitter-panel';

/**
 * Sizes the stack before adding the leaves, so each add already divides the real room. Rules of
 * equal order keep their sequence here.
 */
function filled<Stack extends FlowedPanels>(stack: Stack, rules: Partial<LayoutRules>[], w = 300, h = 100): Stack {
  stack.resize(w, h);
  for (const rule of rules) stack.add(makeLeafLayoutFromRules(rule));
  return stack;
}
const extents = ({ panels }: FlowedPanels) => panels.map(({ bounds: { x, y, w, h } }) => [x, y, w, h]);
/**
 * The detour through JSON text leaves plain data that shares no object with the layout.
 */
const store = (object: unknown) =>
  JSON.parse(JSON.stringify(varnSerialize(null, object, new PersistenceContextImpl())));
const read = <T>(record: unknown) =>
  varnDeserialize(Persistable, record, { persistenceContext: new PersistenceContextImpl() }) as T;

// An only child takes the whole 300 of a row in spite of its w of 50, while a column respects an h
// of 40. With all weights at 0 the share falls back to 1 / 2, so 150 each.
test.each([
  [
    'weights share the room',
    new HorizontalStack(),
    [{ flexRatio: 2 }, {}],
    [
      [0, 0, 200, 100],
      [200, 0, 100, 100],
    ],
  ],
  [
    'fixed sizes come first',
    new HorizontalStack(),
    [{ w: 50 }, {}],
    [
      [0, 0, 50, 100],
      [50, 0, 250, 100],
    ],
  ],
  ['an only child is as wide as its row', new HorizontalStack(), [{ w: 50 }], [[0, 0, 300, 100]]],
  ['and as tall as it wants in a column', new VerticalStack(), [{ h: 40 }], [[0, 0, 300, 40]]],
  [
    'order decides, then the order of adding',
    new VerticalStack(),
    [{ h: 10, order: 2 }, { h: 20 }, { h: 30 }],
    [
      [0, 0, 300, 20],
      [0, 20, 300, 30],
      [0, 50, 300, 10],
    ],
  ],
  [
    'weights of nothing share alike',
    new HorizontalStack(),
    [{ flexRatio: 0 }, { flexRatio: 0 }],
    [
      [0, 0, 150, 100],
      [150, 0, 150, 100],
    ],
  ],
])('%s', (_what, stack, rules, expected) => {
  expect(extents(filled(stack, rules))).toEqual(expected);
});

test('gaps are taken from every child alike, in whole pixels', () => {
  const stack = new HorizontalStack();
  // Setting the gaps lays nothing out, so it comes before the filling. Two gaps make 20, each
  // child bears floor(20 / 3) = 6, and 100 - 6 gives 94.
  stack.setGapBetweenChildren(10, 0);
  filled(stack, [{}, {}, {}]);
  expect(extents(stack)).toEqual([
    [0, 0, 94, 100],
    [104, 0, 94, 100],
    [208, 0, 94, 100],
  ]);
});

test('a stack without a fixed direction follows its longer side', () => {
  // Equal sides count as horizontal; one more pixel of height turns the flow, and 101 / 2 stays
  // unrounded.
  const stack = filled(new FluidStack(), [{}, {}], 100, 100);
  expect(stack.isHorizontal).toBe(true);
  stack.resize(100, 101);
  expect(extents(stack)).toEqual([
    [0, 0, 100, 50.5],
    [0, 50.5, 100, 50.5],
  ]);
});

test('a splitter moves room between its neighbours until one is at its minimum; their shares stay after that', () => {
  const stack = filled(new HorizontalStack(), [{ id: 'a' }, { id: 'b', order: 2, w: 95 }], 305);
  const splitter = new SplitterPanel(1);
  // Order 1 puts the splitter between a (0) and b (2). It takes 5 and b takes 95, which leaves a
  // 205 of 305.
  stack.add(splitter);
  splitter.init(stack);
  stack.getById('b')?.setMinimumSize(55);
  const widths = () => stack.panels.map(({ dimensions }) => dimensions.w);
  expect(widths()).toEqual([205, 5, 95]);

  splitter.startAdjusting();
  splitter.adjustPos(-20);
  expect(widths()).toEqual([185, 5, 115]);
  // b can shrink only from 95 to 55, so it gives 40 and a ends at 205 + 40 = 245, counted from the
  // start of the drag.
  splitter.adjustPos(100);
  expect(widths()).toEqual([245, 5, 55]);
  splitter.finishAdjusting();
  expect(stack.panels.map(({ w }) => w)).toEqual(['stretch', 'custom', 'stretch']);

  // Both neighbours now stretch by 245 : 55, so the 600 beside the splitter become 490 and 110.
  stack.resize(605, 100);
  const [a = 0, , b = 0] = widths();
  expect(a / b).toBeCloseTo(245 / 55);
});

test('where minimums stay inside, a child that needs its own takes it from the others', () => {
  const stack = filled(new HorizontalStack(), [{ id: 'a', flexRatio: 3 }, { id: 'b' }, { id: 'c', flexRatio: 4 }], 800);
  const widths = () => stack.panels.map(({ dimensions }) => dimensions.w);
  stack.getById('b')?.setMinimumSize(100);
  // The share of b is 400 / 8 = 50, but it takes 100. The others keep 150 and 200, so the children
  // add up to 450.
  stack.resize(400, 100);
  expect(widths()).toEqual([150, 100, 200]);
  stack.keepsMinimumsInside = true;
  // Now b gets its 100 first, and a and c divide the other 280 by 3 : 4.
  stack.resize(380, 100);
  expect(widths()).toEqual([120, 100, 160]);
  stack.resize(800, 100);
  expect(widths()).toEqual([300, 100, 400]);
});

test('starting a resize commits the one before', () => {
  const leaf = makeLeafLayoutFromRules({ w: 10, h: 10 });
  // Without a started resize there are no deltas to return, and adjustSplitter then corrects
  // nothing.
  expect(leaf.adjustSize(5, 5)).toBeUndefined();
  leaf.startResize();
  leaf.adjustSize(5, 0);
  leaf.startResize();
  expect([leaf.lastActualWidth, leaf.dimensions.w]).toEqual([15, 15]);
});

test('the window may change its size many times in a frame', () => {
  const layout = new ProjectLayout();
  layout.init();
  const frames: (() => void)[] = [];
  const resizer = new Resizer(layout);
  let size = { w: 1000, h: 500 };
  for (const w of [1100, 1200]) {
    // The size is read when the frame runs, so the single frame sees the 1200 set after the second
    // request.
    resizer.requestResize(
      () => size,
      frame => frames.push(frame),
    );
    size = { w, h: 500 };
  }
  expect(frames).toHaveLength(1);
  frames[0]?.();
  expect([layout.main.dimensions.w, layout.lastActualWidth]).toEqual([1200, 1366]);
  // Until this call lastActualWidth keeps the 1366 from init, although the areas already follow
  // the window.
  resizer.finishResize();
  expect(layout.lastActualWidth).toBe(1200);
});

test('the window is divided into the main area and the status bar, and comes back as it was stored', () => {
  const layout = new ProjectLayout();
  layout.init();
  expect(extents(layout)).toEqual([
    [0, 0, 1366, 746],
    [0, 746, 1366, 22],
  ]);
  layout.main.add(new LayoutLeafPanel({ id: 'toolbar', w: 37 }));
  const views = new FluidStack({ id: 'views', order: layout.viewsLayoutPanelIndex });
  views.add(makeLeafLayoutFromRules({ id: 'Chart' }));
  views.add(makeLeafLayoutFromRules({ id: 'Regions View' }));
  layout.main.add(views);
  layout.main.add(new SplitterPanel(layout.splitterPanelIndex));
  layout.main.add(new VerticalStack({ id: 'sidebar', w: 375, order: layout.sidebarLayoutPanelIndex }));
  // What the fixed slots leave: 1366 - 37 - 5 - 375.
  expect(views.dimensions.w).toBe(949);

  const again = read<ProjectLayout>(store(layout));
  expect(again).toBeInstanceOf(ProjectLayout);
  expect(extents(again.main)).toEqual(extents(layout.main));
  // Loading removes the child with the id Regions View from every stack.
  expect((again.viewsLayoutPanel as FlowedPanels).panels.map(({ id }) => id)).toEqual(['Chart']);
  expect(again.splitterPanel).toMatchObject({ thickness: 5, parent: undefined });
});

test('layouts of the first version get the names of their areas', () => {
  const layout = new ProjectLayout();
  layout.init();
  const record = store(layout);
  const unnamed = record.panels.map((panel: object) => ({ ...panel, id: '' }));
  const again = read<ProjectLayout>({ ...record, version: 1, panels: unnamed });
  // These getters find areas by id and throw if there is none, so they work only once the upgrade
  // has named the panels by position.
  expect([again.main.dimensions.h, again.statusBar.dimensions.h]).toEqual([746, 22]);
  expect(store(again)).toMatchObject({ _typeId_: 'ProjectLayout', version: 3 });
  expect(() => read({ ...record, version: 4 })).toThrow('product upgrade needed');
});
