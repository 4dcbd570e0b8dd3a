/*
 * Gives input nodes an editable description and passes each edit on through the hook that a
 * subclass must implement.
 */
import { action, observable } from 'mobx';
import { NodeStateBase } from './node-state-base';

export abstract class InputNodeStateBase extends NodeStateBase {
  @observable accessor description: string | undefined;

  @action updateDescription(description: string): void {
    this.description = description;
    this.onInfoUpdated();
  }

  /** Tells the definition, which then stores it. */
  abstract onInfoUpdated(): void;
}
