import { InputAction } from './input-action';
import type { StreamDescription } from './stream-description';

/**
 * A pod's button was pressed. What it did to the hardware alone nothing can take back. When the panel is applied, such a button
 * is pressed again on the devices of the recording; what it changed among the settings comes with them.
 */
export class PodAction extends InputAction {
  readonly value = '0';

  constructor(
    streamDesc: StreamDescription,
    before: string,
    after: string,
    readonly actionId: string,
    private readonly calcDisabled?: (settings: object | undefined) => boolean,
  ) {
    super(streamDesc, before, after);
  }

  /** Whether the button could still be pressed with these settings of the input. */
  validAction(settings: object): boolean {
    return this.calcDisabled?.(settings) !== true;
  }
}
