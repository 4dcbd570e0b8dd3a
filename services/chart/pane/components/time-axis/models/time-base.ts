import { SysTimeMode } from 'engine/protocol/enums/time';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { requireFullProject } from 'libs/varn-project/project-interfaces';

/** What a time axis and its readouts read of the lanes that they belong to. */
export interface LanesOverTime {
  readonly dataset: Dataset;
  readonly blocksView: BlocksView;
  readonly isMouseOver: boolean;
  readonly widthPixels: number;
  /** The lane whose data are at this height. */
  dataLaneAt(y: number): object | undefined;
}

/** Times are written as the project says, or always in the mode given. Without either they count from the block's start. */
export class TimeModelBase {
  readonly project: object | undefined;
  readonly timeModeOverride: SysTimeMode | undefined;

  constructor(
    readonly lanes: LanesOverTime,
    projectOrTimeMode?: object | SysTimeMode,
  ) {
    if (typeof projectOrTimeMode === 'number') this.timeModeOverride = projectOrTimeMode;
    else this.project = projectOrTimeMode;
  }

  get timeMode(): SysTimeMode {
    if (this.timeModeOverride !== undefined) return this.timeModeOverride;
    if (!this.project) return SysTimeMode.kFromStartOfBlock;
    const mode: SysTimeMode | undefined = requireFullProject(this.project).timeDisplayMode;
    if (mode === undefined) {
      throw new Error('timeMode() failed because project did not define the required time display mode');
    }
    return mode;
  }

  get fromStartOfBlock(): boolean {
    return this.timeMode === SysTimeMode.kFromStartOfBlock;
  }
  get isTimeOfDay(): boolean {
    return this.timeMode === SysTimeMode.kTimeOfDay;
  }
}
