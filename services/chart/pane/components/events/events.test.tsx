// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { getActiveTheme } from 'app/theme/active-theme';
import { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { ThemeProvider } from 'libs/varn-styled-components';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { type EventsModel, EventsRenderer, findEventsAt } from './channel-events';
import { EventInfoPopup } from './event-info-popup';
import { fillChannelSection, kEventTextureDataOffset } from './event-texture';
import { rangeForVisibleEventsToFetch } from './events-sources';

afterEach(() => {
  cleanup();
  setGlobalProjectInstance(undefined);
});

const rows = (lanes: { topPixel: number; height: number }[], stride = 100) => {
  const bytes = new Uint8Array(kEventTextureDataOffset);
  fillChannelSection(bytes, lanes, stride);
  return bytes;
};

test('rows of the canvas belong to the data of a lane, or to none', () => {
  const bytes = rows([
    { topPixel: 0, height: 100 },
    { topPixel: 100, height: 10 },
    { topPixel: 110.5, height: 30 },
  ]);
  expect([bytes[9], bytes[10], bytes[99], bytes[105], bytes[119], bytes[120], bytes[140]]).toEqual([
    255, 0, 0, 255, 255, 2, 255,
  ]);
});

test('lanes for whose events there is no room show none', () => {
  const many = Array.from({ length: 300 }, (_, i) => ({ topPixel: i * 12, height: 12 }));
  expect([rows(many)[254 * 12 + 10], rows(many)[255 * 12 + 10]]).toEqual([254, 255]);
  expect([rows(many, 10_000)[103 * 12 + 10], rows(many, 10_000)[104 * 12 + 10]]).toEqual([103, 255]);
});

function openModel(offsets: number[]) {
  const channel = { signalIds: [new SignalId('1')] };
  const dataset = {
    blockLengths: [10_000],
    blockHeaderTypes: [BlockHeaderType.FirstBlockInDataset],
    signals: { get: () => ({ eventDisplayMode: 3 }) },
    datasetSys: { secsPerTick: () => 0.001, QelPositionToSeconds: (_: number, offset: number) => offset / 1000 },
    dataAccess: {
      getEventDataImpl: async (_: SignalId, blockIndex: number, start: number, end: number) => ({
        events: offsets
          .filter(offset => start <= offset && offset <= end)
          .map(offsetInBlock => ({ position: { blockIndex, offsetInBlock } })),
      }),
    },
  };
  const blocksView = new ScrollableBlocksViewBase();
  blocksView.blockPixelMap = new BlockPixelMap(dataset, { ticksPerPixel: 10 });
  blocksView.setWidth(200);
  const lanes = [{ topPixel: 0, height: 50, descriptor: channel, signalIds: channel.signalIds }, { topPixel: 50 }];
  const channels = { id: 1, lanes, blocksView, laneIndexAtY: (y: number) => (y > 50 ? 1 : 0) };
  const model = partialImpl<EventsModel>({ channels, dataset, visibleEventSignals: [], closeEventPopup() {} });
  setGlobalProjectInstance({ timeDisplayMode: 0 });
  return { model, blocksView };
}

test.each([
  ['one event is pointed at itself', [1020], 100, { x: 102, count: 1 }],
  ['several are shown where the click was', [980, 1020], 100, { x: 100, count: 2 }],
  ['the first tick of a block counts', [0], 2, { x: 0, count: 1 }],
  ['nothing opens when none is near', [500], 100, undefined],
])('a click on events: %s', async (_, offsets, x, expected) => {
  const { model } = openModel(offsets);
  const show = vi.fn();
  expect(await findEventsAt(model, x, 20, show)).toBe(true);
  const info = show.mock.calls[0]?.[0];
  expect(info && { x: info.x, count: info.times.length }).toEqual(expected);
});

test('a click on an empty lane is no answer', async () => {
  const { model } = openModel([1000]);
  expect(await findEventsAt(model, 100, 60, vi.fn())).toBe(false);
});

test('events are fetched for what is in view and as much on either side, within the data', () => {
  const { blocksView } = openModel([]);
  const offsets = () =>
    Object.values(rangeForVisibleEventsToFetch(blocksView)).map(({ offsetInBlock }) => offsetInBlock);
  expect(offsets()).toEqual([0, 4000]);
  blocksView.leftEdgeVirtualPixel = 700;
  expect(offsets()).toEqual([5000, 10_000]);
});

test.each([
  [1, '1 event', 86],
  [15, '15 events', 86],
  [16, '16 events', 258],
])('%s events have their times in a popup', (count, heading, width) => {
  onTestFinished(fakeLayout());
  const timeValues = Array.from({ length: count }, (_, i) => `${i} s`);
  render(
    <ThemeProvider theme={getActiveTheme()}>
      <div id="portal" />
      <div>
        <EventInfoPopup timeValues={timeValues} onClose={() => {}} />
      </div>
    </ThemeProvider>,
  );
  expect(screen.getByText(heading).parentElement?.style.width).toBe(`${width}px`);
  expect(screen.getAllByText('t:')).toHaveLength(count);
});

test('without WebGL the layer stays empty and leaves clicks alone', () => {
  const { model } = openModel([]);
  const onClick = vi.fn();
  model.onClick = onClick;
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  render(
    <ThemeProvider theme={getActiveTheme()}>
      <EventsRenderer eventsModel={model} />
    </ThemeProvider>,
  );
  expect(warn).toHaveBeenCalledWith('Unable to access gl context');
  expect(model.onClick).toBe(onClick);
});
