import { action, observableRef } from 'mobx';
import type { ComponentType } from 'react';

/** What the main window's modal host is told. */
export interface AppModalOptions {
  /** Names a modal that others ask about. */
  modalId?: string;
  showCloseButton?: boolean;
  /** Darkens what lies behind more than usual. */
  useStrongSneezeguard?: boolean;
  /** What lies behind gets no mouse events. */
  blockMouseEvents?: boolean;
  isModal?: boolean | (() => boolean);
}

/** Of the element that names the modal to screen readers. */
export const kAppModalHeadingId = 'app-modal-heading';

/** The list of the user's projects. */
export const kProjectDialogModalId = 'projectDialog';

export interface ActiveAppModal {
  activeModel: object;
  // biome-ignore lint/suspicious/noExplicitAny: each modal's view takes a model of its own
  ActiveComponentClass: ComponentType<any>;
  options: AppModalOptions;
}

/** The one dialog that covers the main window, and the one popup that closes when such a dialog opens. */
export class AppModalAccess {
  @observableRef accessor active: ActiveAppModal | undefined;
  private waiting: ActiveAppModal[] = [];
  private activeSetter: ((isOpen: boolean) => void) | undefined;

  /** A dialog is open that must not make way for files from outside, as the list of projects does. */
  get isBusy(): boolean {
    return this.active !== undefined && this.active.options.modalId !== kProjectDialogModalId;
  }

  /** Replaces the modal that is shown. What belongs to that one ends with its view. */
  @action setActiveModal(
    activeModel: object,
    ActiveComponentClass: ActiveAppModal['ActiveComponentClass'],
    options: AppModalOptions = {},
  ): void {
    this.clearActiveSetter();
    this.active = { activeModel, ActiveComponentClass, options };
  }

  /** For what the user has to know, but did not ask for: it comes when the modals before it are dismissed. */
  @action setNextModal(...[activeModel, ActiveComponentClass, options = {}]: Parameters<this['setActiveModal']>): void {
    if (this.active) this.waiting.push({ activeModel, ActiveComponentClass, options });
    else this.setActiveModal(activeModel, ActiveComponentClass, options);
  }

  @action dismissActiveModal(): void {
    this.active = this.waiting.shift();
    this.clearActiveSetter();
  }

  /** Also those that wait. */
  @action dismissAll(): void {
    this.waiting = [];
    this.dismissActiveModal();
  }

  /** Of the popup that opened last. One registered before stays open. */
  setActiveModalSetter(setter?: (isOpen: boolean) => void): void {
    this.activeSetter = setter;
  }

  clearActiveSetter(): void {
    const close = this.activeSetter;
    this.activeSetter = undefined;
    close?.(false);
  }
}
