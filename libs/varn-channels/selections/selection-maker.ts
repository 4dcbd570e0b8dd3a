/*
 * Holds the two ends of a selection in the making and turns them into a Selection on demand. A
 * start and an end are stored, each with a position and a lane; left and right are only views of
 * them, chosen by one direction flag. Reading `asSelection` rounds the positions and keeps their
 * order, so start may lie after end. The maker changes nothing but itself: its user passes the
 * resulting selection on.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { type SelectableChannel, type SelectableChannels, Selection } from 'libs/varn-selection/selection';

/** The lanes that are shown, by whose places the ends of a selection are told. */
export interface SelectableLanes {
  readonly lanes: readonly { readonly descriptor?: SelectableChannel | undefined }[];
}

/**
 * Offsets become whole ticks, so 500.4 in block 0 gives 0:500. The result is a new object, which
 * keeps a finished selection apart from the positions held here.
 */
export const roundTickPos = ({ blockIndex, offsetInBlock }: TickPositionRecord): TickPosition =>
  new TickPosition(blockIndex, Math.round(offsetInBlock));

/**
 * A selection while the pointer makes or changes it: from where it was begun to where the pointer is now. It covers one lane as
 * long as both ends lie in that lane, else all lanes.
 */
export class SelectionMaker {
  startTickPos: TickPosition;
  endTickPos: TickPosition;
  /** Places among the lanes shown; absent for all lanes. */
  startLaneIndex: number | undefined;
  endLaneIndex: number | undefined;
  private createdLeftToRight: boolean;

  constructor(
    readonly dataset: Dataset,
    readonly lanesView: SelectableLanes,
    readonly lanes: SelectableChannels,
    selection?: Selection,
  ) {
    this.startTickPos = selection?.leftTickPos ?? new TickPosition();
    this.endTickPos = selection?.rightTickPos ?? new TickPosition();
    // Worked out only here. Assigning start or end later does not update the flag.
    this.createdLeftToRight = this.startTickPos.isLessThanOrEqualTo(this.endTickPos);
  }

  get wasCreatedLeftToRight(): boolean {
    return this.createdLeftToRight;
  }
  get wasCreatedRightToLeft(): boolean {
    return !this.createdLeftToRight;
  }
  /**
   * Moves no position: it swaps which stored end the left and right accessors mean. Call it before
   * assigning through them. To move the left edge, the flag is set to false, so that left is the
   * end, which later drags move.
   */
  setCreatedLeftToRight(isLeftToRight: boolean): void {
    this.createdLeftToRight = isLeftToRight;
  }

  get leftTickPos(): TickPosition {
    return this.createdLeftToRight ? this.startTickPos : this.endTickPos;
  }
  set leftTickPos(position: TickPosition) {
    if (this.createdLeftToRight) this.startTickPos = position;
    else this.endTickPos = position;
  }
  get rightTickPos(): TickPosition {
    return this.createdLeftToRight ? this.endTickPos : this.startTickPos;
  }
  set rightTickPos(position: TickPosition) {
    if (this.createdLeftToRight) this.endTickPos = position;
    else this.startTickPos = position;
  }
  get leftLaneIndex(): number | undefined {
    return this.createdLeftToRight ? this.startLaneIndex : this.endLaneIndex;
  }
  set leftLaneIndex(index: number | undefined) {
    if (this.createdLeftToRight) this.startLaneIndex = index;
    else this.endLaneIndex = index;
  }
  get rightLaneIndex(): number | undefined {
    return this.createdLeftToRight ? this.endLaneIndex : this.startLaneIndex;
  }
  set rightLaneIndex(index: number | undefined) {
    if (this.createdLeftToRight) this.endLaneIndex = index;
    else this.startLaneIndex = index;
  }

  get isAllChannels(): boolean {
    // Lanes 1 and 1 give one lane; 1 and 2, or 1 and undefined, give all.
    return this.startLaneIndex === undefined || this.startLaneIndex !== this.endLaneIndex;
  }
  get channelsInSelection(): readonly SelectableChannel[] {
    if (this.startLaneIndex === undefined || this.isAllChannels) return this.lanes.all;
    const channel = this.lanesView.lanes[this.startLaneIndex]?.descriptor;
    // Empty when the lane has no channel or the index is past the lanes shown.
    return channel ? [channel] : [];
  }
  get asSelection(): Selection {
    const channels = this.isAllChannels ? 'ALL' : this.channelsInSelection;
    return new Selection(
      this.dataset,
      this.lanes,
      roundTickPos(this.startTickPos),
      roundTickPos(this.endTickPos),
      channels,
    );
  }
}
