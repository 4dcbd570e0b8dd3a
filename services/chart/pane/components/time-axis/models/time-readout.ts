import { type TickPosition, TickPositionHelpers } from 'libs/chart-dataset/types';
import { formatDateForTickPos, formatTimeForTickPos } from 'libs/utility/time';
import { computed } from 'mobx';
import { TimeModelBase } from './time-base';

const kTimeofDayReadoutWidthPix = 100;
/** For times from the start of a block and from the delta reference. */
const kBlockReadoutWidthPix = 60;

/** The time at the cursor and at the end of the data, and where along the axis the cursor's time stands. */
export class TimeReadoutModel extends TimeModelBase {
  get width(): number {
    return this.fromStartOfBlock || this.showsDelta ? kBlockReadoutWidthPix : kTimeofDayReadoutWidthPix;
  }

  private get showsDelta(): boolean {
    const { blocksView, dataset } = this.lanes;
    const deltaBlock = dataset.deltaStart?.position?.blockIndex;
    return deltaBlock !== undefined && deltaBlock === blocksView.cursorTickPosition?.blockIndex;
  }

  /** The middle of the text, which never leaves the view. */
  @computed get textClientX(): number {
    const half = this.width / 2;
    return Math.max(half, Math.min(this.tickClientX, this.lanes.blocksView.width - half));
  }

  @computed get tickClientX(): number {
    return this.lanes.blocksView.dataLimitedCursorClientX;
  }

  get isTimeOfDayMode(): boolean {
    return this.isTimeOfDay;
  }

  /** Empty while the pointer is elsewhere. */
  getFormattedDateTimeAtCursor(option: 'time' | 'date'): string {
    const position = this.whereThereAreData(() =>
      this.lanes.isMouseOver ? this.lanes.blocksView.cursorTickPosition : undefined,
    );
    if (!position) return '';
    if (option === 'time') return formatTimeForTickPos(this.lanes.dataset, position, this.timeMode);
    return option === 'date' ? formatDateForTickPos(this.lanes.dataset, position, this.timeMode) : '';
  }
  get formattedTimeAtCursor(): string {
    return this.getFormattedDateTimeAtCursor('time');
  }
  get formattedDateAtCursor(): string {
    return this.getFormattedDateTimeAtCursor('date');
  }

  get formattedTimeAtEnd(): string {
    const { end } = this;
    // A text whose length changes with every frame of a recording could not be read.
    const decimals = this.fromStartOfBlock ? 'fixed' : 'max';
    return end ? formatTimeForTickPos(this.lanes.dataset, end, this.timeMode, decimals) : '';
  }
  get formattedDateAtEnd(): string {
    const { end } = this;
    return end ? formatDateForTickPos(this.lanes.dataset, end, this.timeMode) : '';
  }

  private get end(): TickPosition | undefined {
    return this.whereThereAreData(() => this.lanes.blocksView.blockPixelMap.worldEndTickPosition);
  }

  private whereThereAreData(getPosition: () => TickPosition | undefined): TickPosition | undefined {
    const { blocksView, dataset } = this.lanes;
    if (!blocksView.scrollable) throw new Error('TimeReadout does not currently support non-scrollable blocks views');
    if (dataset.getNumberOfBlocks() === 0) return undefined;
    const position = getPosition();
    return position && TickPositionHelpers.isValid(position) ? position : undefined;
  }
}
