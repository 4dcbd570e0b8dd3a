import type { SysTimeMode } from 'engine/protocol/enums/time';
import { getIndicatorDeltaUnits } from 'libs/graph-scale/beautiful-indicators';
import { computed } from 'mobx';
import { getTimeLabels, type TimeLabel } from '../time-labels';
import { type LanesOverTime, TimeModelBase } from './time-base';
import { TimeReadoutModel } from './time-readout';

// The least room for a label.
const kMinTimeOfDayLabelAllowancePix = 35;
const kMinFromBlockStartLabelAllowancePix = 20;

/** The time axis along a pane of lanes. */
export class TimeAxisModel extends TimeModelBase {
  readonly readout: TimeReadoutModel;

  constructor(lanes: LanesOverTime, projectOrTimeMode?: object | SysTimeMode) {
    super(lanes, projectOrTimeMode);
    this.readout = new TimeReadoutModel(lanes, projectOrTimeMode);
  }

  /** While the pointer is over the data of a lane. */
  @computed get showReadout(): boolean {
    const { lanes } = this;
    return lanes.isMouseOver && lanes.dataLaneAt(lanes.blocksView.cursorPosition.y) !== undefined;
  }

  @computed get widthPixels(): number {
    return this.lanes.widthPixels;
  }

  /** In view, for the axis and the grid of the lanes. */
  @computed get labels(): readonly TimeLabel[] {
    return getTimeLabels(this);
  }

  /** The time between two labels, in seconds. */
  getDeltaUnitsForBlockInPane(blockIndex: number): number {
    const { dataset, blocksView, widthPixels } = this.lanes;
    const secondsPerPixel = dataset.datasetSys.secsPerTick(blockIndex) * blocksView.blockPixelMap.ticksPerPixel;
    const allowance = this.isTimeOfDay ? kMinTimeOfDayLabelAllowancePix : kMinFromBlockStartLabelAllowancePix;
    const type = this.isTimeOfDay ? 'time' : 'duration';
    return getIndicatorDeltaUnits(widthPixels, secondsPerPixel, allowance, type, false).major;
  }
}
