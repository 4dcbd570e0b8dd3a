import type { KeyboardEvent } from 'react';

/** The key must not reach the button that gets the focus back: it would open the popup again. */
export const onEnter = (commit: () => void) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  commit();
};
