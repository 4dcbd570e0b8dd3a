import {
  type Placement,
  type ReferenceType,
  type UseFloatingReturn,
  type UseInteractionsReturn,
  useClick,
  useInteractions,
  useRole,
} from '@floating-ui/react';
import { type RefObject, useId, useMemo, useState } from 'react';
import { type OpenControl, type OpenState, useAnchored, useOpenState } from '../floating-open-state';
import type { OverlayOptions } from '../floating-overlay-wrapper';

export interface PopoverOptions {
  placement?: Placement;
  /** Only the popover takes focus. Otherwise the focus may leave, and the popover closes when it does. */
  modalFocus?: boolean;
  overlay?: OverlayOptions;
  control?: OpenControl;
  showDefaultCloseButton?: boolean;
  /** Least pixels between the content and the window's edges. */
  paddingFromContainerEdge?: number;
}

export interface PopoverState
  extends OpenState,
    UseInteractionsReturn,
    Pick<UseFloatingReturn<ReferenceType>, 'context' | 'refs' | 'floatingStyles' | 'middlewareData' | 'placement'> {
  modalFocus: boolean;
  overlay: OverlayOptions;
  showDefaultCloseButton: boolean;
  arrowRef: RefObject<SVGSVGElement | null>;
  /** For a trigger without an id. It names a popover that has no heading. */
  triggerId: string;
  /** The ids of a heading and of a text inside, for screen readers. */
  labelId?: string;
  descriptionId?: string;
  setLabelId(id?: string): void;
  setDescriptionId(id?: string): void;
}

/** All that the parts of a popover share. */
export function usePopover({
  placement: wantedPlacement = 'bottom',
  modalFocus = true,
  overlay = { active: true, lockScroll: false },
  control = { controlled: false },
  showDefaultCloseButton = true,
  paddingFromContainerEdge = 5,
}: PopoverOptions = {}): PopoverState {
  const { open, setOpen } = useOpenState(control);
  const [labelId, setLabelId] = useState<string>();
  const [descriptionId, setDescriptionId] = useState<string>();
  const triggerId = useId();

  const { floating, arrowRef } = useAnchored(
    { open, setOpen },
    { placement: wantedPlacement, fallbackSide: 'end', padding: paddingFromContainerEdge },
  );
  const { context, refs, floatingStyles, middlewareData, placement } = floating;
  const interactions = useInteractions([useClick(context, { enabled: !control.controlled }), useRole(context)]);

  return useMemo(
    () => ({
      open,
      setOpen,
      ...interactions,
      context,
      refs,
      floatingStyles,
      middlewareData,
      placement,
      modalFocus,
      overlay,
      showDefaultCloseButton,
      arrowRef,
      triggerId,
      labelId,
      descriptionId,
      setLabelId,
      setDescriptionId,
    }),
    [open, setOpen, interactions, floating, overlay, modalFocus, labelId, descriptionId, showDefaultCloseButton],
  );
}
