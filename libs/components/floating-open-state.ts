/** What popovers and tooltips share: who owns their open state, how they are placed, and what closes them. */
import {
  arrow,
  autoUpdate,
  type FloatingContext,
  flip,
  hide,
  type MiddlewareState,
  type OpenChangeReason,
  offset,
  type Placement,
  shift,
  type UseFloatingReturn,
  useFloating,
} from '@floating-ui/react';
import { useLayoutEffect, useRef, useState } from 'react';
import { layersOf, useLayer } from './layers';
import { getMenuBarHeight } from './menu-bar-height';

export type OpenControl =
  | { controlled: false; initialOpen?: boolean }
  /** The caller hears every request to open or close, and decides. */
  | { controlled: true; open: boolean; onOpenChange?: (open: boolean) => void };

export interface OpenState {
  open: boolean;
  /** Absent when the caller decides and does not want to know. */
  setOpen?: (open: boolean) => void;
}

export function useOpenState(control: OpenControl): OpenState {
  const [ownOpen, setOwnOpen] = useState(!control.controlled && (control.initialOpen ?? false));
  return control.controlled
    ? { open: control.open, setOpen: control.onOpenChange }
    : { open: ownOpen, setOpen: setOwnOpen };
}

interface PlacementOptions {
  placement: Placement;
  /** Which side comes next when neither the wanted one nor its opposite has room. */
  fallbackSide: 'start' | 'end';
  /** Pixels to the window's edges that the content keeps while it slides along its side. */
  padding: number;
  /** Beside which the content stands; the trigger when absent. */
  anchor?: Element | null | undefined;
}

const kGapPixels = 5;
const kEdgePixels = 5;

/** The edges of the window, of which the menu bar takes the upper one. */
const keepingClear =
  <Options extends object>(padding: number, options?: Options) =>
  ({ elements }: MiddlewareState) => {
    const top = padding + getMenuBarHeight(elements.floating.ownerDocument);
    return { ...options, padding: { top, right: padding, bottom: padding, left: padding } };
  };

export function useAnchored(
  { open, setOpen }: OpenState,
  { placement, fallbackSide, padding, anchor }: PlacementOptions,
) {
  const arrowRef = useRef<SVGSVGElement>(null);
  const isAligned = placement.includes('-');
  const floating: UseFloatingReturn = useFloating({
    open,
    onOpenChange: (isOpen, event, reason) => {
      if (!isOpen && reason === 'focus-out' && isFocusInLayerAbove(floating.elements.floating, event)) return;
      setOpen?.(isOpen);
    },
    placement,
    strategy: 'fixed',
    transform: false,
    middleware: [
      offset(kGapPixels),
      flip(
        keepingClear(kEdgePixels, {
          crossAxis: isAligned,
          flipAlignment: isAligned,
          fallbackAxisSideDirection: fallbackSide,
        }),
      ),
      shift(keepingClear(padding)),
      arrow({ element: arrowRef, padding: 8 }),
      hide(),
    ],
    whileElementsMounted: autoUpdate,
  });
  const { setPositionReference } = floating.refs;
  useLayoutEffect(() => {
    if (anchor) setPositionReference(anchor);
  }, [anchor, setPositionReference]);
  return { floating, arrowRef };
}

/** A popup that was opened from inside takes the focus, and all stays open below it. */
function isFocusInLayerAbove(element: Element | null, event: Event | undefined): boolean {
  const target = (event as FocusEvent | undefined)?.relatedTarget;
  return !!element && !!target && layersOf(element.ownerDocument).isAbove(element, target as Node);
}

/** For the content of a floating element, which exists only while that is open. A hint lets the keys pass. */
export function useFloatingLayer({ elements, onOpenChange }: FloatingContext, isHint = false): void {
  useLayer(
    {
      // Around it may lie an overlay, which takes the presses beside it.
      element: () => elements.floating?.closest('[data-floating-ui-portal]'),
      anchor: () => elements.domReference,
      close: isHint ? undefined : (reason: OpenChangeReason, event) => onOpenChange(false, event, reason),
    },
    elements.domReference?.ownerDocument,
  );
}

export const isReferenceHidden = ({ middlewareData }: Pick<UseFloatingReturn, 'middlewareData'>): boolean =>
  middlewareData.hide?.referenceHidden ?? false;
