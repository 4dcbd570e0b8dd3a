import { getUIStore } from 'libs/varn-state/ui-store-access';

/** Of the properties popups that are open, the innermost last. The window's store knows the last one. */
let closers: (() => void)[] = [];

/** Answers what the popup calls when it has closed: then the one around it is the next to close. */
export function registerPopupCloser(close: () => void): () => void {
  closers = [...closers, close];
  getUIStore()?.setActivePopupCloser?.(close);
  return () => {
    closers = closers.filter(other => other !== close);
    const store = getUIStore();
    const isOurs = !store?.activePopupCloser || store.activePopupCloser === close;
    if (isOurs) store?.setActivePopupCloser?.(closers.at(-1));
  };
}
