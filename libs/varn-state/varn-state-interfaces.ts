import type { AnyUIStore } from './ui-store-access';
import type { OwnsPopup } from './ui-store-mixins';

/** Decides what the main window shows. */
export enum AppStatus {
  /** Starting, or a project is being opened. */
  Initialize = 0,
  Ready = 1,
  /** A project is being saved or closed. */
  SaveAndClose = 2,
  NoProject = 3,
  Error = 4,
}

export const hasUIStoreAccess = (object: object): object is { uiStore: AnyUIStore } =>
  Boolean((object as { uiStore?: unknown }).uiStore);

export const hasOwnsPopup = (object: object | undefined): object is OwnsPopup =>
  Boolean((object as Partial<OwnsPopup> | undefined)?.setActivePopup);

export const ownsPopup = (object: object | undefined): OwnsPopup | undefined =>
  hasOwnsPopup(object) ? object : undefined;
