import { ActionType, UserAction } from 'libs/undohistory/index';
import { isSameAction } from 'libs/undohistory/owned-actions';
import type { StreamDescription } from './stream-description';

/**
 * A pod's button was pressed in a panel that works on a copy of the devices. Nothing can take that back. When the panel is
 * applied, the button is pressed again on the devices of the recording.
 */
export class PodAction extends UserAction {
  readonly value = '0';

  constructor(
    readonly streamDesc: StreamDescription,
    readonly actionId: string,
    private readonly calcDisabled?: (settings: object | undefined) => boolean,
  ) {
    super();
    this.actionType = this.getActionType();
    this.updateDescriptions();
  }

  getActionType(): ActionType {
    return ActionType.Setting;
  }
  getDescriptions() {
    return { short: '', long: '' };
  }
  isAMatch(other: unknown): boolean {
    return isSameAction(this, other);
  }
  do(): void {}
  undo(): void {}

  /** Whether the button could still be pressed with these settings of the input. */
  validAction(settings: object): boolean {
    return this.calcDisabled?.(settings) !== true;
  }
}
