import { ToggleShowing } from 'libs/utility/toggle-showing';
import type { OutputNodeState } from '../node-types/output-node-state';

/** The popup in which the settings of an output are changed. Each output has its own. */
export class OutputOptionsModel extends ToggleShowing {
  constructor(readonly output: OutputNodeState) {
    super();
  }
}
