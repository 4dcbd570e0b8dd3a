import type { PointerEvent, ReactElement } from 'react';
import { clearHelpContent, setHelpContent } from './help-panel-model';

/**
 * Handlers for a control, which shows this help while the pointer is over it, and not over a popup that it has opened: for
 * React that lies inside. Pointer events reach disabled controls, too.
 */
export const hoverHelp = (content: ReactElement) => ({
  onPointerEnter: ({ currentTarget, target }: PointerEvent) => {
    if (currentTarget.contains(target as Node)) setHelpContent(content, currentTarget);
  },
  onPointerLeave: clearHelpContent,
});
