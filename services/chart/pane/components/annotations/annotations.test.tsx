// @vitest-environment jsdom
import 'libs/varn-recordings/all-recording-parts';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { dragDropStore } from 'libs/components/hoc/drag-drop-store';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import { openRecordedChart, type RecordedChart } from 'libs/varn-channels/interactivity/testing/recorded-chart';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import type { DeltaStart } from 'libs/varn-delta/delta-start';
import { runInAction } from 'mobx';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { InteractiveAnnotationBar, LaneAnnotations } from './index';
import { getLabelSpace } from './label-space';

let engine: TestEngine;
let chart: RecordedChart;
let model: ChannelsAnnotations;
/**
 * Does nothing until a test puts in a fake layout, so afterEach can call it in any case. It is not
 * set back, so the function must bear being called again after later tests.
 */
let endLayout = () => {};
beforeEach(async () => {
  // Also clears away what an earlier test left in the body.
  document.body.innerHTML = '<div id="portal"></div>';
  engine = startEngine();
  chart = await openRecordedChart(engine);
  model = chart.lanes.annotations as ChannelsAnnotations;
});
afterEach(async () => {
  // Components go first, while the engine they observe still runs.
  cleanup();
  endLayout();
  await engine.stop();
  vi.unstubAllGlobals();
});

/** Ten ticks are a pixel. */
function add(name: string, tick: number, channels?: number[], source = 'user') {
  // An empty name makes displayName empty too, and only the source 'user' gives an annotation that
  // can be moved.
  const more = { name, displayName: name, colorIndex: 1, source, canBeMoved: source === 'user' };
  const annotation = runInAction(() => chart.annotations.add(tick, 0, channels));
  // Bound before clone is replaced below; calling annotation.clone from the new one would never
  // end. The replacement makes a copy carry the same name, source and canBeMoved.
  const copy = annotation.clone.bind(annotation);
  return Object.assign(annotation, more, { clone: () => Object.assign(copy(), more) });
}

/**
 * The extra props come last and so win over the defaults.
 */
const drawBar = (more: Partial<ComponentProps<typeof InteractiveAnnotationBar>> = {}) =>
  renderInTheme(
    <InteractiveAnnotationBar
      model={model}
      showAnnotations
      annotationLabelState="horizontal"
      clusterPadPixels={4}
      {...more}
    />,
  );
/**
 * Gives name and pixel in document order: "Grip 10" for tick 100. A head without a name leaves the
 * leading blank, as in " 150".
 */
const heads = () =>
  screen.queryAllByTestId('annotation-head-container').map(({ style, textContent }) => {
    return `${textContent} ${style.transform.replace(/translateX\((.*)px\)/, '$1')}`;
  });

it('shows a head for each annotation, the active one last and also when the others are hidden', () => {
  const [first] = [add('Grip', 100), add('Release', 500, [1]), add('', 1500)];
  const { unmount } = drawBar();
  expect(heads()).toEqual(['Grip 10', 'Release 50', ' 150']);
  act(() => chart.annotations.setActive(first));
  expect([heads(), screen.getAllByTestId('active-annotation-icon').length]).toEqual([
    ['Release 50', ' 150', 'Grip 10'],
    1,
  ]);
  // The queries search the whole body, so the first bar must go before a second is drawn.
  unmount();
  drawBar({ showAnnotations: false });
  expect(heads()).toEqual(['Grip 10']);
});

// Ticks 200 and 400 are 20 pixels apart and leave 3 for a horizontal name, which is just enough;
// at 390 only 2 are left and the name is dropped. A vertical name hangs left of its line, so its
// room is counted from the annotation before it: 33 - 20 = 13, again just enough.
it.each([
  ['horizontal', [200, 400], 0, 3],
  ['horizontal', [200, 390], 0, 2],
  ['horizontal', [200], 0, 183],
  ['vertical', [200, 330], 1, 13],
  ['vertical', [0], 0, 0],
] as const)('in %s form annotations at %j leave name %d a room of %d pixels', (state, ticks, index, space) => {
  // All are added before any room is measured, since the neighbours decide it.
  const added = ticks.map(tick => add('Grip', tick));
  expect(getLabelSpace(state, model, added[index]!)).toBe(space);
  drawBar({ annotationLabelState: state });
  expect(heads()[index]).toMatch(space < (state === 'vertical' ? 13 : 3) ? /^ / : /^Grip/);
});

it('a press chooses an annotation and a drag moves it, with its line', () => {
  const frames = new TestFrames();
  endLayout = fakeLayout(); // the bar begins at 100
  const annotation = add('Grip', 100);
  drawBar();
  drawLines();
  const bar = screen.getByTestId('annotation-bar');
  fireEvent.mouseOver(bar);
  // Pixel 12 of the bar, 2 to the right of the annotation at 10. The drag keeps this distance: the
  // pointer at 60 puts the head at 58, and the line half a pixel less.
  fireEvent.mouseDown(bar, { clientX: 112 });
  expect(model.active?.id).toBe(annotation.id);
  fireEvent.mouseMove(bar, { clientX: 160, clientY: 110, movementX: 48 });
  act(() => frames.show());
  // The head and the line follow the pointer while moves is still empty; the move to tick 580 is
  // recorded only when the button is let go.
  expect([heads(), lines()[0]?.split(' ')[0], annotation.moves]).toEqual([['Grip 58'], 'translateX(57.5px)', []]);
  fireEvent.mouseUp(bar, { clientX: 160 });
  expect(annotation.moves).toEqual(['0:580']);
  fireEvent.doubleClick(bar, { clientX: 120 });
  expect(chart.annotations.created).toBe(1);
});

it('lists those of a cluster, to show one of them apart', async () => {
  endLayout = fakeLayout();
  // 22 annotations within 2.1 pixels form a cluster, while Release, about 100 pixels away, keeps a
  // head of its own.
  for (let index = 0; index < 22; index++) add(`Beat ${index}`, 500 + index);
  add('Release', 1500);
  drawBar();
  expect(heads()).toEqual(['Release 150']);
  fireEvent.click(screen.getByLabelText('22 annotations'));
  const entries = await screen.findAllByTitle('Zoom to show annotation');
  expect(entries.map(({ textContent }) => textContent).slice(0, 2)).toEqual(['Beat 0', 'Beat 1']);
  // Read before the click, to compare with the scale after the zoom.
  const { ticksPerPixel } = model.blockPixelMap;
  fireEvent.click(entries[3]!);
  expect(chart.annotations.active).toMatchObject({ name: 'Beat 3' });
  expect(model.blockPixelMap.ticksPerPixel).toBeLessThan(ticksPerPixel);
  expect(screen.queryByTitle('Zoom to show annotation')).toBeNull();
});

it('takes the delta reference, for all channels', () => {
  const delta = chart.dataset.deltaStart as DeltaStart;
  delta.registerChannel(chart.recording);
  // Begins with a channel, so that the undefined at the end shows that the drop took it away.
  delta.setPosition(makeTickPosition(0, 0), chart.channelDescriptors.all[1]);
  drawBar();
  const item = { type: 'delta', delta, blocksView: model.blocksView };
  // Put straight into the store, since nothing is drawn here from which a drag could start.
  act(() => dragDropStore().beginDrag({ item, mode: 'move' }));
  // A MouseEvent carries clientX, and it has to bubble to reach React's listener at the root.
  // There is no fake layout here, so jsdom puts the bar's left edge at 0 and 40 means tick 400.
  fireEvent(screen.getByTestId('annotation-bar'), new MouseEvent('drop', { bubbles: true, clientX: 40 }));
  expect([delta.position, delta.channelId]).toEqual([makeTickPosition(0, 400), undefined]);
});

const drawLines = (more: Partial<ComponentProps<typeof LaneAnnotations>> = {}) =>
  renderInTheme(<LaneAnnotations model={model} showAnnotations clusterPadPix={2} interactive {...more} />);
/**
 * Text comes last and is there only for a line that shows its name; trim removes the blank left by
 * the others.
 */
const lines = () =>
  screen.queryAllByTestId('chart-annotation').map(({ style: { transform, top, height }, textContent }) => {
    return [transform, top, height, textContent].join(' ').trim();
  });

// Grip, on channels 0 and 2, gets one line in each of those lanes. Release was added without
// channels and runs through them all in one piece from the top.
it('lines run through the lanes of their signals, and say their name there', () => {
  const [grip] = [add('Grip', 100, [0, 2]), add('Release', 500)];
  const { unmount } = drawLines();
  const { lanes } = chart.lanes;
  expect(lines()).toEqual([
    `translateX(9.5px) ${lanes[0]!.internalTopPixel}px ${lanes[0]!.internalDataHeight}px`,
    `translateX(9.5px) ${lanes[2]!.internalTopPixel}px ${lanes[2]!.internalDataHeight}px`,
    expect.stringMatching(/^translateX\(49.5px\) 0px 39\dpx$/),
  ]);
  // Height 250 falls in a lane of Grip's signals and 150 does not, so the name goes although Grip
  // is still hovered.
  act(() => model.setAnnotationHovered(grip, 250));
  expect(lines()[0]).toMatch(/Grip$/);
  act(() => model.setAnnotationHovered(grip, 150));
  expect(lines()[0]).not.toMatch(/Grip$/);
  act(() => chart.annotations.setActive(grip));
  unmount();
  drawLines({ showActiveOnly: true });
  // Both are Grip's, one for each of its lanes; Release is left out.
  expect(lines().length).toBe(2);
});

it('a cluster is marked in the lanes of its signals alone', () => {
  // Odd beats belong to channel 0 and even ones to channel 2, so the cluster has signals in both,
  // and the lane between them must stay without a band.
  for (let index = 0; index < 22; index++) add(`Beat ${index}`, 500 + index, index % 2 ? [0] : [2]);
  drawLines();
  const { lanes } = chart.lanes;
  const bands = screen.getAllByTestId('chart-annotation-cluster');
  expect(bands.map(({ style }) => style.top)).toEqual([0, 2].map(index => `${lanes[index]!.internalTopPixel}px`));
});
