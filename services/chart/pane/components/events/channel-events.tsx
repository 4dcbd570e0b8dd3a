import { getActiveThemeId } from 'app/theme/active-theme';
import { SysEventType } from 'engine/protocol/enums';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { eventTextureForSignalsInRange } from 'libs/chart-dataset/data-access';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { hasChannelsEventInteractivity } from 'libs/events/channel-events';
import { formatTimeForTickPos } from 'libs/utility/time';
import type { Channels } from 'libs/varn-channels/channels';
import type { ChannelsEventsState } from 'libs/varn-channels/interactivity/channels-events-state';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import styled from 'libs/varn-styled-components';
import { compareStructural, computed, reaction } from 'mobx';
import { useEffect, useRef, useState } from 'react';
import { hasGraphicsCard } from '../../drawers/graphics-card';
import { EventInfoPopup } from './event-info-popup';
import { fillChannelSection, kEventTextureDataOffset, kEventTextureHeight, kEventTextureWidth } from './event-texture';
import { EventsPainter, type PaintsEvents } from './events-painter';
import { eventsInRange, rangeForVisibleEventsToFetch } from './events-sources';
import { PixelEventsPainter } from './pixel-events-painter';

export {
  channelForEventsSource,
  eventRect,
  eventsInRange,
  kEventStemWidthPixels,
  rangeCalcEventsInRange,
  rangeForVisibleEventsToFetch,
} from './events-sources';

/** Half of what a click searches, in pixels. */
export const kEventPixelRange = 4;
const kPointerElsewhere = [-1000, -1000] as const;

const Container = styled.div`
  position: absolute;
  top: 0;
  width: 100%;
  height: 100%;
  overflow: hidden;
  pointer-events: none;
`;
const FillingCanvas = styled.canvas`
  position: absolute;
  width: 100%;
  height: 100%;
`;
const PopupTarget = styled.div`
  position: absolute;
  width: 8px;
  height: 9px;
`;

export type EventsModel = ChannelsEventsState & { readonly channels: Pick<Channels, 'lanes' | 'laneIndexAtY'> };
const blocksViewOf = ({ channels }: EventsModel): BlocksView => (channels as Channels).blocksView;

/** In virtual pixels, from where the engine counts the columns of events. */
export const leftScroll = (eventsModel: EventsModel): number =>
  blocksViewOf(eventsModel).scrollable?.leftEdgeVirtualPixel ?? 0;

interface EventInfo {
  times: string[];
  x: number;
  y: number;
}

function createPainter(canvas: HTMLCanvasElement, bytes: Uint8Array): PaintsEvents | undefined {
  const context = hasGraphicsCard() ? null : canvas.getContext('2d');
  return context ? new PixelEventsPainter(canvas, context, bytes) : EventsPainter.create(canvas, bytes);
}

/** For a model whose marks nobody shows. Written among the others, they would keep the canvas, and with it the whole page. */
const kNoHandlers: Pick<EventsModel, 'onMouseMove' | 'onMouseLeave' | 'onClick'> = {
  onMouseMove() {},
  onMouseLeave() {},
  onClick: () => Promise.resolve(false),
};

/** Keeps the marks on the canvas up to date. The returned function ends it. */
function showEvents(canvas: HTMLCanvasElement, eventsModel: EventsModel): (() => void) | undefined {
  const bytes = new Uint8Array(kEventTextureWidth * kEventTextureHeight);
  let painter = createPainter(canvas, bytes);
  if (!painter) return undefined;
  const { channels, dataset } = eventsModel;
  const blocksView = blocksViewOf(eventsModel);
  let areRowsStale = true;
  let isDataStale = true;
  let isFilling = false;
  let isDisposed = false;
  let stride = 0;
  let lastLeft = leftScroll(eventsModel);
  let mouse: readonly [number, number] = kPointerElsewhere;
  let frame = 0;

  let isShown = true;
  /** A layer costs time with each frame, also one on which nothing is to be seen. */
  const showLayer = (shows: boolean) => {
    if (shows !== isShown) canvas.style.visibility = shows ? '' : 'hidden';
    isShown = shows;
  };
  showLayer(false);

  const fill = async () => {
    isDataStale = false;
    const { visibleEventSignals } = eventsModel;
    if (visibleEventSignals.length === 0) {
      showLayer(false);
      return;
    }
    isFilling = true;
    const left = leftScroll(eventsModel);
    const width = Math.ceil(canvas.getBoundingClientRect().width);
    areRowsStale ||= width !== stride;
    stride = width;
    const range = rangeForVisibleEventsToFetch(blocksView);
    const data = bytes.subarray(kEventTextureDataOffset);
    const lanes = { lanes: channels.lanes, blocksView };
    try {
      await eventTextureForSignalsInRange(dataset, lanes, visibleEventSignals, range.left, range.right, stride, data);
    } catch (error) {
      console.warn('The events in view could not be read', error);
    }
    isFilling = false;
    if (isDisposed) return;
    wake();
    lastLeft = left;
    const hasEvents = data.subarray(0, stride * channels.lanes.length).some(strength => strength > 0);
    showLayer(hasEvents);
    if (hasEvents) painter?.uploadDataSection();
  };

  /** Frames are asked for only while there is something to draw or to find out: each costs time, also an empty one. */
  const wake = () => {
    frame ||= requestAnimationFrame(onFrame);
  };
  const onFrame = () => {
    frame = 0;
    if (isDataStale && !isFilling) void fill();
    if (!isShown) return;
    wake();
    if (areRowsStale) {
      areRowsStale = false;
      fillChannelSection(bytes, channels.lanes, stride);
      painter?.uploadChannelSection();
    }
    draw();
  };
  const draw = () => {
    painter?.draw({ mouse, xOffset: leftScroll(eventsModel) - lastLeft, stride, themeId: getActiveThemeId() });
  };

  const onLost = (event: Event) => {
    event.preventDefault(); // else it never comes back
    painter = undefined;
  };
  const onRestored = () => {
    painter = createPainter(canvas, bytes);
  };
  canvas.addEventListener('webglcontextlost', onLost);
  canvas.addEventListener('webglcontextrestored', onRestored);
  const fillAgain = () => {
    isDataStale = true;
    if (isShown || eventsModel.visibleEventSignals.length > 0) wake();
  };
  const onSysEvent = (_error: unknown, type: SysEventType) => {
    if (type === SysEventType.kOnUpdateChannels) fillAgain();
  };
  // A view of many hours has tens of thousands of marks: they are not read anew for less than can be seen.
  const sampledPixels = computed(() => {
    const { recordingBlockTicks: ticks, ticksPerPixel } = blocksView.blockPixelMap;
    return ticks === undefined ? undefined : Math.floor(ticks / ticksPerPixel);
  });
  dataset.registerSysEventObserver(onSysEvent);
  const disposers = [
    () => dataset.unregisterSysEventObserver(onSysEvent),
    // The view may scroll later in the frame than these marks are drawn, and they must stay on their traces.
    reaction(
      () => leftScroll(eventsModel),
      () => isShown && draw(),
    ),
    reaction(
      () => [
        eventsModel.visibleEventSignals,
        blocksView.width,
        leftScroll(eventsModel),
        blocksView.blockPixelMap.ticksPerPixel,
        sampledPixels.get(),
        channels.lanes.map(({ signalIds }) => signalIds.map(({ zorbelId }) => zorbelId)),
      ],
      fillAgain,
    ),
    reaction(
      () => channels.lanes.map(({ topPixel, height }) => [topPixel, height]),
      () => {
        areRowsStale = true;
      },
      { equals: compareStructural },
    ),
  ];
  if (hasChannelsEventInteractivity(eventsModel)) {
    eventsModel.onMouseMove = (x, y) => {
      mouse = [x, y];
    };
    eventsModel.onMouseLeave = () => {
      mouse = kPointerElsewhere;
    };
  }
  wake();

  return () => {
    isDisposed = true;
    cancelAnimationFrame(frame);
    for (const dispose of disposers) dispose();
    canvas.removeEventListener('webglcontextlost', onLost);
    canvas.removeEventListener('webglcontextrestored', onRestored);
    painter?.dispose();
    if (hasChannelsEventInteractivity(eventsModel)) Object.assign(eventsModel, kNoHandlers);
  };
}

/** Answers whether a lane with a channel was clicked, also when there are no events near. */
export async function findEventsAt(
  eventsModel: EventsModel,
  x: number,
  y: number,
  show: (info: EventInfo) => void,
): Promise<boolean> {
  const { channels, dataset } = eventsModel;
  const blocksView = blocksViewOf(eventsModel);
  const { blockIndex, offsetInBlock } = blocksView.clientPixToTickPos(x);
  const reach = kEventPixelRange * blocksView.blockPixelMap.ticksPerPixel;
  const blockLength = dataset.blockLengths[blockIndex] ?? 0;
  const index = channels.laneIndexAtY(y);
  const lane = index === 'ALL' ? undefined : channels.lanes[index];
  const channel = lane?.descriptor;
  if (!channel) return false;

  const left = makeTickPosition(blockIndex, Math.floor(Math.max(0, offsetInBlock - reach)));
  const right = makeTickPosition(blockIndex, Math.ceil(Math.min(offsetInBlock + reach, blockLength)));
  const events = await eventsInRange(dataset, { type: 'channel', channel }, left, right);
  const [first, second] = events;
  if (!first) return true;
  const { timeDisplayMode } = getProjectOrThrow();
  show({
    times: events.map(({ position }) => formatTimeForTickPos(dataset, position, timeDisplayMode)),
    x: second ? x : Math.round(blocksView.tickPosToClientPix(first.position)),
    y: lane.topPixel,
  });
  return true;
}

/** The marks of events over all lanes, and the times of those that were clicked. It covers the lanes area. */
export function EventsRenderer({ eventsModel }: { eventsModel: EventsModel }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [info, setInfo] = useState<EventInfo>();

  useEffect(() => {
    const stop = canvas.current && showEvents(canvas.current, eventsModel);
    if (!stop) return undefined;
    if (hasChannelsEventInteractivity(eventsModel)) {
      eventsModel.onClick = (x, y) => findEventsAt(eventsModel, x, y, setInfo);
    }
    return stop;
  }, [eventsModel]);

  return (
    <Container>
      {/* A canvas whose context was given up never gets another one. */}
      <FillingCanvas key={(eventsModel.channels as Channels).id} ref={canvas} />
      {info && (
        <PopupTarget key={`${info.x} ${info.y} ${info.times[0]}`} style={{ left: info.x - 4, top: info.y - 1 }}>
          <EventInfoPopup timeValues={info.times} onClose={() => setInfo(undefined)} />
        </PopupTarget>
      )}
    </Container>
  );
}
