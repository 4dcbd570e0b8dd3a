import type { MinimalUIStore } from './minimal-ui-store';

let minimalUIStore: MinimalUIStore | undefined;

/** For windows that have no full store. */
export function setMinimalUIStore(store: MinimalUIStore): void {
  minimalUIStore = store;
}

export const getMinimalUIStore = (): MinimalUIStore | undefined => minimalUIStore;
