import { type Placement, safePolygon, useFocus, useHover, useInteractions, useRole } from '@floating-ui/react';
import { useMemo } from 'react';
import { type OpenControl, useAnchored, useOpenState } from './floating-open-state';

export interface TooltipOptions {
  placement?: Placement;
  /** What it must not cover; its trigger when absent. */
  anchor?: Element | null;
  control?: OpenControl;
  /** Milliseconds before it opens over its trigger, and before it closes. */
  delay?: number;
  /** The pointer may move from the trigger onto the tooltip. Any other tooltip lets it through to what lies below. */
  keepContentOpenOnMouseOver?: boolean;
}

/** All that the parts of a tooltip share. */
export function useTooltip({
  placement = 'top',
  anchor,
  control = { controlled: false },
  delay = 0,
  keepContentOpenOnMouseOver = false,
}: TooltipOptions = {}) {
  const { open, setOpen } = useOpenState(control);
  const { floating, arrowRef } = useAnchored(
    { open, setOpen },
    { placement, fallbackSide: 'start', padding: 5, anchor },
  );
  const { context } = floating;
  const interactions = useInteractions([
    useHover(context, {
      enabled: !control.controlled,
      delay,
      move: false,
      handleClose: keepContentOpenOnMouseOver ? safePolygon() : null,
    }),
    useFocus(context, { enabled: !control.controlled }),
    useRole(context, { role: 'tooltip' }),
  ]);
  return useMemo(
    () => ({ open, setOpen, ...interactions, ...floating, arrowRef, keepContentOpenOnMouseOver }),
    [open, setOpen, interactions, floating, keepContentOpenOnMouseOver],
  );
}
