/*
 * Keeps one observable flag that two actions set, so that observers follow it.
 */
import { actionBound, observable } from 'mobx';

export class ToggleShowing {
  @observable accessor showing = false;

  @actionBound open(): void {
    this.showing = true;
  }

  @actionBound close(): void {
    this.showing = false;
  }
}
