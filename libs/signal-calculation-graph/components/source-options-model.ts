import { ToggleShowing } from 'libs/utility/toggle-showing';
import type { SourceNodeState } from '../node-types/source-node-state';

/** The popup in which the settings of a source are changed. Each source has its own. */
export class SourceOptionsModel extends ToggleShowing {
  constructor(readonly source: SourceNodeState) {
    super();
  }
}
