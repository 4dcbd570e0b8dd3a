// @vitest-environment jsdom
import { act, cleanup, createEvent, fireEvent, screen } from '@testing-library/react';
import { SysTimeMode } from 'engine/protocol/enums/time';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { openRecordedChart, type RecordedChart } from 'libs/varn-channels/interactivity/testing/recorded-chart';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TimeAxisModel } from './models/time-axis';
import { InteractiveTimeAxis } from './time-axis';
import { DockDateReadout, DockTimeReadout } from './time-readout';

let engine: TestEngine;
let chart: RecordedChart;
let frames: TestFrames;
beforeEach(async () => {
  engine = startEngine();
  chart = await openRecordedChart(engine);
  frames = new TestFrames();
  // jsdom does no layout and would report empty rectangles. Here an element is 300 by 23 pixels at
  // the origin, so client coordinates need no offset.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 300, 23));
});
afterEach(async () => {
  // Unmounts first, so that no component is still drawn from the chart while the engine stops.
  cleanup();
  await engine.stop();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * The mode is passed directly, so the model needs no project.
 */
const draw = (timeMode = SysTimeMode.kFromStartOfBlock) => {
  const model = new TimeAxisModel(chart.lanes, timeMode);
  return { model, ...renderInTheme(<InteractiveTimeAxis model={model} />) };
};
/**
 * Lists labels in DOM order, hidden ones too, as "text at pixel". That order is also left to
 * right, because drawing moves elements that left the view to the right end.
 */
const labels = () =>
  screen.queryAllByTestId('time-axis-label').map(({ style, textContent }) => {
    return `${textContent} at ${style.transform.replace(/translateX\((.*)px\)/, '$1')}`;
  });

it('labels each block, and the labels follow the view', () => {
  draw();
  // Labels 0.5 s apart stand 50 pixels apart, and the count starts again at pixel 205 with the
  // second block.
  expect(labels()).toEqual(['0 at 0', '0.5 at 50', '1 at 100', '1.5 at 150', '0 at 205', '0.5 at 255']);
  // Half of a 5 pixel character, rounded, gives 3px. It is for the zero of block 0; the zero of
  // the next block has room on its left.
  expect(screen.getAllByTestId('time-axis-number').map(({ style }) => style.marginLeft)).toEqual([
    '3px',
    '0px',
    '0px',
    '0px',
    '0px',
    '0px',
  ]);
  act(() => chart.lanes.scrollable?.setLeftEdge(50));
  expect(labels()).toEqual(['0.5 at 0', '1 at 50', '1.5 at 100', '0 at 155', '0.5 at 205', '1 at 255']);
  const visibilities = screen.getAllByTestId('time-axis-number').map(({ style }) => style.visibility);
  // "0.5" is taken as 15 pixels wide. Centred at 0 it would lose its left half, so it is hidden
  // but keeps its element.
  expect(visibilities, 'a text that would be cut off reads as another time').toEqual(['hidden', '', '', '', '', '']);
});

it.each([SysTimeMode.kFromStartOfBlock, SysTimeMode.kTimeOfDay])(
  'neighbours say different times, however near they are: mode %i',
  timeMode => {
    draw(timeMode);
    act(() => {
      // 300 pixels now span 1.5 ticks, far less than a second, so labels can differ in their
      // fractions alone.
      chart.lanes.blocksView.blockPixelMap.ticksPerPixel = 0.005;
    });
    const fractions = labels().map(text => text.split(' ')[0]?.split('.')[1]);
    expect(new Set(fractions).size).toBe(fractions.length);
    // Steps from 0.0001 s to just under 0.001 s need four decimals: for 0.0002, -log10 is about
    // 3.7, rounded up to 4.
    expect(fractions.map(digits => digits?.length)).toEqual(fractions.map(() => 4));
  },
);

it('a drag selects time in all lanes, and a double click adds an annotation', () => {
  draw();
  const area = screen.getByTestId('with-lanes-events');
  fireEvent.mouseOver(area);
  fireEvent.mouseDown(area, { clientX: 30, clientY: 5 });
  const move = createEvent.mouseMove(area, { clientX: 80, clientY: 5 });
  // jsdom does not take the movement from the event's options, so it is defined on the event
  // itself.
  fireEvent(area, Object.defineProperties(move, { movementX: { value: 50 }, movementY: { value: 0 } }));
  frames.show();
  fireEvent.mouseUp(area, { clientX: 80, clientY: 5 });
  const { selection } = chart.lanes;
  // At 10 ticks per pixel, the drag from 30 to 80 selects offsets 300 to 800.
  expect([
    selection?.isAllChannels,
    selection?.leftTickPos.offsetInBlock,
    selection?.rightTickPos.offsetInBlock,
  ]).toEqual([true, 300, 800]);
  fireEvent.doubleClick(area, { clientX: 80, clientY: 5 });
  expect(chart.annotations.created).toBe(1);
});

it('the time and the date stand beside the overview, of the end of the data while they grow', () => {
  const { readout } = draw().model;
  renderInTheme(<DockTimeReadout readout={readout} isSampling />);
  renderInTheme(<DockDateReadout readout={readout} isSampling />);
  // Not sampling, this one reads the time at the cursor. The pointer is not over the lanes, so the
  // text is empty and no element is drawn, which leaves a single "Time" below.
  renderInTheme(<DockTimeReadout readout={readout} isSampling={false} />);
  expect(screen.getAllByTitle('Time').map(({ textContent }) => textContent)).toEqual([readout.formattedTimeAtEnd]);
  expect(screen.getByTitle('Date').textContent).toBe(readout.formattedDateAtEnd);
});
