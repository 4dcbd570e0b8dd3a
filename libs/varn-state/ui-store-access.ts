/** The window's user-interface state: what it shows beyond the document. */
import { setUIStoreOfPreferences } from 'app/user-preferences/user-preferences-store';
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { MinimalUIStore } from './minimal-ui-store';
import { getMinimalUIStore } from './minimal-ui-store-access';
import type { UIStore } from './ui-store';

/** A child window's store has the members of `MinimalUIStore` only. */
export type AnyUIStore = MinimalUIStore & Partial<Omit<UIStore, keyof MinimalUIStore>>;

let uiStore: UIStore | undefined;

/** Returns what puts the store before back. Objects that took a store when they were made keep it. */
export function setUIStore(store: UIStore | undefined): () => void {
  const before = uiStore;
  uiStore = store;
  return () => {
    uiStore = before;
  };
}

/** The full store once there is one, else that of a child window. */
export const getUIStore = (): AnyUIStore | undefined => uiStore ?? getMinimalUIStore();

/** Gives the objects of a class the window's store as `uiStore`. */
export const withDefaultUIStore =
  () =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<{ uiStore: AnyUIStore | undefined }> =>
    class extends BaseClass {
      uiStore = getUIStore();
    };

export const withCustomUIStore =
  (store: AnyUIStore) =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<{ uiStore: AnyUIStore }> =>
    class extends BaseClass {
      uiStore = store;
    };

setUIStoreOfPreferences(() => uiStore);
setErrorDisplay({
  showFatalError: (title, message, projectPaths, description) => {
    uiStore?.onFatalError(title, message, projectPaths, description);
    return uiStore !== undefined;
  },
});
