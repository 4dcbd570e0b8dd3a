import type { MouseEvent } from 'react';

type Click = MouseEvent<HTMLButtonElement>;

/**
 * For the button that ends a form. What one of the form's fields refuses would silently stay as it was: instead the field gets the
 * keyboard and says why.
 */
export const unlessRefused = (end?: (event: Click) => void) => (event: Click) => {
  const form = event.currentTarget.closest('dialog, [role="dialog"], [role="tabpanel"]');
  const refused = form?.querySelector<HTMLElement>('[data-refused]');
  if (refused) refused.focus();
  else end?.(event);
};
