/** The window's stack of active popups, as far as its store keeps one. */
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { OwnsPopup } from 'libs/varn-state/ui-store-mixins';
import { ownsPopup } from 'libs/varn-state/varn-state-interfaces';

export type PopupAccess = () => OwnsPopup | undefined;

export const accessUIStorePopups: PopupAccess = () => ownsPopup(getUIStore());
