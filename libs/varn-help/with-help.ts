import type { ReactElement } from 'react';
import { clearHelpContent, setHelpContent } from './help-panel-model';

/** Handlers for a control, which shows this help while the pointer is over it. */
export const hoverHelp = (content: ReactElement) => ({
  onMouseEnter: () => setHelpContent(content),
  onMouseLeave: clearHelpContent,
});
