/** The horizontal scrollbar of a chart, and the steps that its buttons and keys take. None of these steps is kept. */
import { kDefaultThemedScrollbarWidth, kNarrowThemedScrollbarWidth } from 'app/theme/theme-common';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { BlocksViewScrollbar } from 'libs/blocks-view/blocks-view-scrollbar';
import type { ScrollDirection } from 'libs/blocks-view/calc-scroll';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import DetachedScrollbar from 'libs/components/detached-scrollbar';
import { observesResize } from 'libs/components/hoc/observes-resize';
import type { Size2d } from 'libs/geometry';
import styled from 'libs/varn-styled-components';
import { compareStructural, computed, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';

/** Parts of the width of the view. */
export const kSmallNudge = 0.2;
export const kLargeNudge = 0.8;

const SCROLLBAR_INTERNAL_SIZE_LIMIT_POW_2 = 24;

export function nudgeScroll(direction: ScrollDirection, blocksView: BlocksView, factor: number): void {
  const { scrollable, width } = blocksView;
  const left = blocksView.tickPosToVirtualPix(blocksView.clientPixToTickPos(0));
  scrollable?.setLeftEdge(left + width * (direction === 'right' ? factor : -factor));
}

/** The middle of the selection comes to the middle of the view, as far as the data reach. */
export function zoomAroundSelection(
  direction: 'in' | 'out',
  { scrollable }: Pick<BlocksView, 'scrollable'>,
  selection: { readonly leftTickPos: TickPositionRecord; readonly rightTickPos: TickPositionRecord },
): void {
  if (!scrollable) return;
  runInAction(() => {
    if (direction === 'in') scrollable.zoomIn();
    else scrollable.zoomOut();
    scrollable.setAutoScroll(false);
    const left = scrollable.tickPosToVirtualPix(selection.leftTickPos);
    const right = scrollable.tickPosToVirtualPix(selection.rightTickPos);
    scrollable.setLeftEdge((left + right - scrollable.width) / 2);
  });
}

/**
 * Between the recording, which may be longer than any element of a page can be, and the scrollbar, which is shortened by a power
 * of two then. Both ends of the one meet those of the other.
 */
export function makeMapper(worldVirtualPixLength: number, virtualPixelViewportWidth: number, scrollbarWidth: number) {
  const excess = Math.ceil(Math.log2(worldVirtualPixLength)) - SCROLLBAR_INTERNAL_SIZE_LIMIT_POW_2;
  const pixelRatio = scrollbarWidth / virtualPixelViewportWidth;
  const scrollbarDocumentLength = (worldVirtualPixLength * pixelRatio) / 2 ** Math.max(0, excess);
  const travel = scrollbarDocumentLength - scrollbarWidth;
  // Where all data are in view there is nothing to scroll.
  const scale = travel === 0 ? 1 / pixelRatio : (worldVirtualPixLength - virtualPixelViewportWidth) / travel;
  return {
    scrollbarDocumentLength,
    toScrollbarPix: (virtualPix: number) => virtualPix / scale,
    toVirtualPix: (scrollPix: number) => scrollPix * scale,
  };
}

interface PaneScrollbarProps {
  blocksViewScrollbar: BlocksViewScrollbar;
  /** Of the scrollbar itself, once it is measured. */
  size?: Size2d;
  narrow?: boolean;
  className?: string;
}

const PaneScrollbar = observer(function PaneScrollbar(props: PaneScrollbarProps) {
  const { blocksViewScrollbar: scrollbar, size, narrow = false, className } = props;
  const { blocksView } = scrollbar;
  const length = size?.w ?? 0;
  const thumb = useMemo(
    () => computed(() => getVisibleThumb(blocksView, length), { equals: compareStructural }),
    [blocksView, length],
  );
  if (!blocksView.scrollable || !size) return <Place className={className} $narrow={narrow} />;
  return (
    <Place className={className} $narrow={narrow} onMouseDown={() => beginDrag(scrollbar)}>
      <DetachedScrollbar
        direction="horizontal"
        narrow={narrow}
        {...thumb.get()}
        positionChangeWasFromItself={scrollbar.lastPositionChangeWasFromMe}
        onScroll={(offset, isBeforeFirstUpdate) => {
          if (!isBeforeFirstUpdate) scrollbar.externalScroll();
          scrollbar.userScroll(getVirtualPixelOfThumb(blocksView, length, offset, thumb.get().max));
        }}
      />
    </Place>
  );
});

/** An empty recording has an empty scrollbar. */
const mapperFor = ({ blockPixelMap, width }: BlocksView, length: number) =>
  makeMapper(blockPixelMap.getWorldLengthInVirtualPixels() || 1, width || 1, length);

/**
 * In steps that move the thumb by less than a pixel, at the most. With a recording of some length most frames of a scroll
 * change nothing then, and no scrollbar has to be laid out. While the view follows what is recorded, the thumb stands at the
 * end and only its length can change, which takes much longer. At the beginning of a recording it shrinks so fast that a few
 * steps in each second are enough.
 */
export function getVisibleThumb(blocksView: BlocksView, length: number): { position: number; max: number } {
  const { scrollbarDocumentLength, toScrollbarPix } = mapperFor(blocksView, length);
  const { scrollable } = blocksView;
  const position = toScrollbarPix(scrollable?.leftEdgeVirtualPixel ?? 0);
  const isAtEnd = position >= scrollbarDocumentLength - length - 1;
  const isFollowing = isAtEnd && scrollable?.isRecordingAndAutoscroll();
  const pixelsPerThumbPixel = scrollbarDocumentLength / (length || 1);
  // A thumb that only shrinks may do so by two pixels at once.
  const mostStep = isFollowing
    ? Math.max(2 * pixelsPerThumbPixel ** 2, scrollbarDocumentLength / 16)
    : pixelsPerThumbPixel / 2;
  const step = 2 ** Math.floor(Math.log2(Math.max(1, mostStep)));
  const toStep = (value: number) => (step === 1 ? value : Math.round(value / step) * step);
  const max = toStep(scrollbarDocumentLength);
  return { max, position: isAtEnd ? Math.max(0, max - length) : toStep(position) };
}

/** The ends of the bar are those of the recording, also where the bar is a little longer or shorter than it should be. */
export function getVirtualPixelOfThumb(blocksView: BlocksView, length: number, offset: number, max: number): number {
  const { scrollbarDocumentLength, toVirtualPix } = mapperFor(blocksView, length);
  const stretched = max > length ? (scrollbarDocumentLength - length) / (max - length) : 1;
  return toVirtualPix(offset * stretched);
}

/** The button may be released anywhere, and of a release on the bar itself some browsers tell nobody. */
function beginDrag(scrollbar: BlocksViewScrollbar): void {
  scrollbar.beginDrag();
  const listening = new AbortController();
  const end = () => {
    listening.abort();
    scrollbar.endDrag();
  };
  const { signal } = listening;
  window.addEventListener('mouseup', end, { signal });
  window.addEventListener('mousemove', ({ buttons }) => buttons === 0 && end(), { signal });
}

export const SizedPaneScrollbar = observesResize<PaneScrollbarProps>()(PaneScrollbar);

const Place = styled.div<{ $narrow: boolean }>`
  flex: 1;
  height: ${({ $narrow }) => ($narrow ? kNarrowThemedScrollbarWidth : kDefaultThemedScrollbarWidth)}px;
  background: ${({ theme }) => theme.chromeColor};
`;
