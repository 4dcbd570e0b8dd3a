import type { PointerEvent, ReactElement } from 'react';
import { clearHelpContent, setHelpContent } from './help-panel-model';

/** Handlers for a control, which shows this help while the pointer is over it. Pointer events reach disabled ones, too. */
export const hoverHelp = (content: ReactElement) => ({
  onPointerEnter: ({ currentTarget }: PointerEvent) => setHelpContent(content, currentTarget),
  onPointerLeave: clearHelpContent,
});
