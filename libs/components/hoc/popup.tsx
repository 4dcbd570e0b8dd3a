/** An open popup: its box beside the anchor, the arrow between them, and all that closes it. */
import { isTypeableElement } from '@floating-ui/react/utils';
import type { Pos2d, Rect2d } from 'libs/geometry';
import styled, { useTheme } from 'libs/varn-styled-components';
import {
  type ComponentType,
  type CSSProperties,
  type ReactNode,
  type SyntheticEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { constrainTab } from '../focus-in-layers';
import { useLayer } from '../layers';
import { getMenuBarHeight } from '../menu-bar-height';
import { ModalOverlay } from '../modal-overlay';
import { PopoverErrorBoundary } from '../popover-error';
import PopupArrow from '../popup-arrow';
import { useResizeObserver } from '../use-resize-observer';
import { type CloseDescriptor, ModalCloseButton } from './close-descriptor';
import {
  type AppearFrom,
  calcBottom,
  calcLeft,
  calcRight,
  calcTop,
  calculatePopupPosition,
  mapAppearFromToDirection,
  type PopupStyle,
  popupMaxHeight,
} from './popup-placement';

/** Lengths are in pixels. */
export interface PopupProps {
  show?: boolean;
  /** Where the anchor is taken to begin, as for a menu at the pointer. */
  at?: Pos2d;
  /** Of the whole layer of popups and dialogs. */
  zIndex?: number;
  appearFrom?: AppearFrom;
  /** Keeps the side though the popup does not fit there. */
  appearFromIsFixed?: boolean;
  offsetX?: number;
  offsetY?: number;
  /** The size until it was measured. */
  expectedWidth?: number;
  expectedHeight?: number;
  hasArrow?: boolean;
  hasSmallArrow?: boolean;
  arrowColor?: string;
  /** A popup on a transparent ground has no border and no shadow either: its content draws them. */
  backgroundColor?: string;
  /** A dropdown sits right under its anchor; the others leave room for an arrow. */
  popupStyle?: PopupStyle;
  shadowOffsetY?: number;
  close?: CloseDescriptor;
  /** While it answers true, a press outside does not close the popup. */
  isModal?(): boolean;
  passthroughMouseEvents?: boolean;
  /** Also from a field in which the user types, whose keys otherwise stay there. */
  takesFocus?: boolean;
  /** The id of the box. */
  popupId?: string;
  /** The id of the element that names the box to screen readers. */
  headingId?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

interface OpenPopupProps extends Omit<PopupProps, 'show' | 'at' | 'zIndex'> {
  placementRect: Rect2d;
  WrappedComponent: ComponentType<object>;
  /** Of the anchor, when that is not in this window. */
  page?: Document;
}

const stop = (event: SyntheticEvent) => event.stopPropagation();

export function Popup({
  placementRect,
  WrappedComponent,
  page = document,
  appearFrom = 'top left',
  appearFromIsFixed,
  offsetX,
  offsetY,
  expectedWidth,
  expectedHeight,
  hasArrow,
  hasSmallArrow,
  arrowColor,
  backgroundColor,
  popupStyle,
  shadowOffsetY = 8,
  isModal,
  passthroughMouseEvents,
  takesFocus,
  popupId,
  headingId,
  style,
  close,
  ...content
}: OpenPopupProps) {
  const theme = useTheme();
  const box = useRef<HTMLDialogElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const [measured, setContentArea] = useResizeObserver();
  const view = page.defaultView ?? window;

  useLayer(
    {
      // With the overlay, whose presses are its own business. One that lets them through lies outside.
      element: () => (passthroughMouseEvents ? box.current : frame.current?.parentElement?.parentElement),
      close:
        close || !passthroughMouseEvents
          ? reason => {
              const isEscape = reason === 'escape-key';
              if (isEscape || passthroughMouseEvents) close?.onClose(isEscape);
            }
          : undefined,
      box: () => box.current,
      // A list of suggestions leaves the focus in the field, and a mere hint leaves it wherever it is.
      takesKeyboard: !passthroughMouseEvents && (takesFocus || !isTypeableElement(page.activeElement)),
    },
    page,
  );
  useLayoutEffect(() => keepInWindow(box.current, view));

  const width = measured.width ?? expectedWidth ?? 0;
  const height = measured.height ?? expectedHeight ?? 0;
  const { positioningBox, calculatedAppearFrom, hideArrow, extraRequiredOffsetX } = calculatePopupPosition(
    placementRect,
    appearFrom,
    { allowPopupToObscureAnchor: !appearFromIsFixed, width, height },
    view,
  );
  const isBlocking = isModal?.() ?? false;
  const showsArrow = !hideArrow && (hasArrow || hasSmallArrow);
  const positioningElementSize = { w: placementRect.width, h: placementRect.height };
  // The rules count from the anchor's left edge, and so do offsets that owners give.
  const isOverMiddle = calculatedAppearFrom === 'top' || calculatedAppearFrom === 'bottom';
  const ownOffsetX = offsetX ?? (isOverMiddle ? placementRect.width / 2 : 0);
  const edges = {
    theme,
    appearFrom: calculatedAppearFrom,
    offsetX: ownOffsetX + extraRequiredOffsetX,
    offsetY,
    expectedWidth: width,
    expectedHeight: height,
    popupStyle,
    positioningElementSize,
    hasSmallArrow: !hideArrow && hasSmallArrow,
  };

  return (
    <ModalOverlay
      box={positioningBox}
      isCenter={appearFrom === 'center'}
      passthroughMouseEvents={passthroughMouseEvents}
      isModal={isBlocking}
      onOverlayClick={() => !isBlocking && close?.onClose()}
    >
      <Frame ref={frame}>
        <AnchorCover
          style={{ pointerEvents: passthroughMouseEvents ? 'none' : 'auto' }}
          onMouseDown={stop}
          onClick={event => {
            event.stopPropagation();
            close?.onClose();
          }}
        />
        <Box
          ref={box}
          open
          tabIndex={-1}
          id={popupId}
          aria-labelledby={headingId}
          data-appear-from={calculatedAppearFrom}
          $background={backgroundColor}
          $shadowOffsetY={shadowOffsetY}
          style={{ ...edgesOf(edges), ...style }}
          onClick={stop}
          onMouseDown={stop}
          onKeyDown={event => box.current && constrainTab(box.current, event.nativeEvent)}
        >
          <ContentArea
            ref={setContentArea}
            style={{
              maxHeight: popupMaxHeight(view),
              overflow: backgroundColor === 'transparent' ? 'visible' : 'auto',
            }}
          >
            <PopoverErrorBoundary>
              <WrappedComponent {...{ ...content, close }} />
            </PopoverErrorBoundary>
          </ContentArea>
          <ModalCloseButton {...close} />
        </Box>
        {showsArrow && (
          <PopupArrow
            direction={mapAppearFromToDirection(calculatedAppearFrom)}
            small={hasSmallArrow}
            offsetY={offsetY}
            color={arrowColor ?? backgroundColor ?? theme.popupBackground}
            positioningElementSize={positioningElementSize}
          />
        )}
      </Frame>
    </ModalOverlay>
  );
}

/** Where the rules give two opposite edges, the one at the anchor's side holds. */
function edgesOf(props: Parameters<typeof calcTop>[0]): CSSProperties {
  const isAtLeft = props.appearFrom.startsWith('right');
  const isBottomAligned = props.appearFrom === 'right bottom';
  return {
    top: isBottomAligned ? 'unset' : calcTop(props),
    bottom: calcBottom(props),
    left: isAtLeft ? 'unset' : calcLeft(props),
    right: calcRight(props),
  };
}

const kLeastPixelsToEdge = 4;

/** Expected sizes and offsets may still lead over the edge of the window, or behind the menu bar. */
function keepInWindow(box: HTMLElement | null, { innerWidth, innerHeight }: Window): void {
  if (!box) return;
  box.style.translate = '';
  const { left, right, top, bottom } = box.getBoundingClientRect();
  const menuBarHeight = getMenuBarHeight(box.ownerDocument);
  const inside = (from: number, to: number, start: number, end: number) =>
    Math.max(start + kLeastPixelsToEdge - from, Math.min(0, end - kLeastPixelsToEdge - to));
  const x = inside(left, right, 0, innerWidth);
  const y = inside(top, bottom, menuBarHeight, innerHeight);
  const isOutside = left < 0 || top < menuBarHeight || right > innerWidth || bottom > innerHeight;
  if (isOutside) box.style.translate = `${x}px ${y}px`;
}

const Frame = styled.div`
  position: relative;
  width: 100%;
  height: 100%;
  && {
    pointer-events: none;
  }
  & > * {
    pointer-events: auto;
  }
`;

const AnchorCover = styled.div`
  width: 100%;
  height: 100%;
`;

const Box = styled.dialog<{ $background?: string; $shadowOffsetY: number }>`
  position: absolute;
  z-index: 1;
  box-sizing: border-box;
  width: max-content;
  max-width: calc(100vw - 40px);
  height: max-content;
  margin: 0;
  padding: 0;
  border: 1px solid ${({ theme, $background }) => $background ?? theme.chromeBorderColor};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme, $background }) => $background ?? theme.popupBackground};
  box-shadow: ${({ theme, $shadowOffsetY }) => theme.popupShadow.replace(/^0 \S+/, `0 ${$shadowOffsetY}px`)};
  color: ${({ theme }) => theme.textColor(3)};

  &:focus {
    outline: none;
  }
  &:focus-visible {
    border-color: ${({ theme }) => theme.focusColor};
  }
  ${({ $background }) => $background === 'transparent' && 'border: 0; box-shadow: none;'}
`;

const ContentArea = styled.div`
  box-sizing: border-box;
  border-radius: inherit;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
