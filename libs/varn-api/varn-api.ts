/**
 * The window's store of named objects and functions, through which other code and scripts reach them without importing
 * them. A value is held as it is; only its replacement is observed, also by those who asked before it was published.
 */
import { observable, runInAction } from 'mobx';

export interface VarnApi {
  name: string;
  api: unknown;
}

declare global {
  interface Window {
    __varn?: Record<string, unknown>;
  }
}

/** Fails only where there is no window. */
export function addToVarnStore({ name, api }: VarnApi): void {
  const store = getStore();
  runInAction(() => {
    store[name] = api;
  });
}

export const addVarnApi = addToVarnStore;

export const getVarnApi = (name: string): unknown => getStore()[name];

function getStore(): Record<string, unknown> {
  window.__varn ??= observable.object<Record<string, unknown>>({}, {}, { deep: false });
  return window.__varn;
}
