// @vitest-environment jsdom
import 'libs/varn-recordings/all-recording-parts';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { openRecordedChart, type RecordedChart } from 'libs/varn-channels/interactivity/testing/recorded-chart';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DeltaStart } from '../delta-start';
import { Delta } from './delta';
import { DeltaPreview } from './delta-preview';

let engine: TestEngine;
let chart: RecordedChart;
let delta: DeltaStart;
let endLayout: () => void;
// The layout is faked before anything renders, and endLayout takes that back after each test. The
// delta reference is tied to the recording before a test sets it.
beforeEach(async () => {
  document.body.innerHTML = '<div id="portal"></div>';
  endLayout = fakeLayout();
  engine = startEngine();
  chart = await openRecordedChart(engine);
  delta = chart.dataset.deltaStart as DeltaStart;
  delta.registerChannel(chart.recording);
});
// Components are unmounted first, while the engine that their data comes from still runs.
afterEach(async () => {
  cleanup();
  await engine.stop();
  vi.unstubAllGlobals();
  endLayout();
});

/**
 * Reads '42px' as 42. The index that map also hands over is ignored by parseFloat.
 */
const placeOf = ({ style: { left, top, height } }: HTMLElement) => [left, top, height].map(Number.parseFloat);

it('the marker stands in its lane or over all, while its whole head is in view, and can be cleared', async () => {
  const { lanes } = chart;
  const head = () => screen.queryByLabelText('Delta reference');
  const { container } = renderInTheme(<Delta channels={lanes} blocksView={lanes.blocksView} />);
  expect(head()).toBeNull();
  // Ten ticks are a pixel.
  const set = (offsetInBlock: number, channel?: number) =>
    act(() =>
      delta.setPosition(
        { blockIndex: 0, offsetInBlock },
        channel === undefined ? undefined : chart.channelDescriptors.all[channel],
      ),
    );
  const { internalTopPixel: top, internalDataHeight: height } = lanes.lanes[1]!;
  set(500, 1);
  // Tick 500 lies at pixel 50, and half of the 16 pixel head is 8, so the head begins at 42.
  expect(placeOf(head()!).slice(0, 2)).toEqual([42, top]);
  // The line is the first child. It begins below the 14 pixel head and is shorter by as much.
  expect(placeOf(container.firstElementChild as HTMLElement)).toEqual([50, top + 14, height - 14]);
  set(500);
  // Over all lanes the top is 0, so the line begins at 14. A precision of -1 accepts a height less
  // than 5 pixels off.
  expect(placeOf(container.firstElementChild as HTMLElement)).toEqual([50, 14, expect.closeTo(386, -1)]);
  // Tick 79 lies at pixel 7.9, which would put the edge of the head at -0.1 and hide it. Tick 80
  // gives exactly 0, which still shows.
  set(79);
  expect(head()).toBeNull();
  set(80);
  fireEvent.contextMenu(head()!.firstElementChild!);
  fireEvent.click(await screen.findByText('Clear delta reference'));
  expect([delta.position, head(), chart.history.nextUndo?.shortDescription]).toEqual([
    undefined,
    null,
    'Clear delta reference',
  ]);
});

it('the preview stands at a tick that a drop can take', () => {
  const { lanes } = chart;
  act(() => lanes.blocksView.scrollable?.zoomAndScrollToTick(0.1, { blockIndex: 0, offsetInBlock: 0 }, 0));
  const { container } = renderInTheme(
    <DeltaPreview blocksView={lanes.blocksView} channel={lanes.lanes[0]!} mouseX={47} offsetX={3} offsetY={5} />,
  );
  // A tick is now ten pixels wide, so pixel 47 is tick 4.7, which goes to the whole tick 5 at
  // pixel 50. The offsets then add 3 to the left and 5 to the top.
  expect(placeOf(container.firstElementChild as HTMLElement).slice(0, 2)).toEqual([53, 5]);
});
