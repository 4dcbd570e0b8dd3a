import type { ComponentType } from 'react';

/** For the names of wrapped components in error messages and developer tools. */
export const getDisplayName = <P>(component: ComponentType<P>): string =>
  component.displayName || component.name || 'Component';
