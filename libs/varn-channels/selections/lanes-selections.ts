import type { Dataset } from 'libs/chart-dataset/dataset';
import { TickPositionHelpers } from 'libs/chart-dataset/types';
import type { Selection } from 'libs/varn-selection/selection';
import { type AnyUIStore, getUIStore } from 'libs/varn-state/ui-store-access';
import { getAnnotationStore } from '../annotations/annotation-store';
import type { Channels } from '../channels';
import { kAllLanes } from '../channels-constants';
import type { LanesY } from '../channels-interfaces';
import { getClientPixelLimitedToRecordedData } from '../recorded-data';
import { SelectionMaker } from './selection-maker';

/** This near the pointer a selection counts as under it, in pixels. */
export const kSelectionUnderMouseBuffer = 4;

/** What selections need of the lanes in which they are made. */
export type SelectableStack = Pick<
  Channels,
  | 'blocksView'
  | 'collection'
  | 'dataLaneAt'
  | 'dataset'
  | 'laneAtY'
  | 'laneIndexAtY'
  | 'lanes'
  | 'selection'
  | 'setSelection'
>;

/**
 * Makes time selections from what the pointer does in the lanes and on the time axis. Each step changes the selection of the
 * lanes. Places are in pixels of the lanes area; "ALL" in place of a height stands for all lanes. None of it can be undone.
 */
export class LanesSelections {
  /** While a selection is made, and after one was extended: a drag then goes on moving the same edge. */
  selectionMaker: SelectionMaker | undefined;
  /** Where the pointer was pressed, until it moves. */
  originClientCursor: { x: number; y: LanesY } | undefined;

  constructor(
    readonly lanes: SelectableStack,
    readonly uiStore: AnyUIStore | undefined = getUIStore(),
  ) {}

  // Drags in the lanes

  beginDrag(x: number, y: LanesY): void {
    this.startMakingSelection(x, y === kAllLanes || this.lanes.dataLaneAt(y) ? y : kAllLanes);
  }
  drag(x: number, y: LanesY): void {
    this.dragSelectionEnd(x, y);
  }
  /** A click that something else had taken selects its point as well. */
  endDrag(clickedAt?: { x: number; y: LanesY }): void {
    const point = this.selectionMaker || !clickedAt ? undefined : this.makeMakerAt(clickedAt.x, clickedAt.y);
    if (point) this.selectBeside(point.asSelection);
    else this.finishMakingSelection();
  }
  /** Leaves the sidebar to what was clicked, or gone to: the next mark is expected there. */
  selectBeside(point: Selection): void {
    const { lanes } = this;
    if (lanes.selection) lanes.selection.set(point);
    else lanes.setSelection(point);
  }
  /** After the view has scrolled below the pointer. */
  autoScroll(_direction?: string): void {
    const { x, y } = this.lanes.blocksView.cursorPosition;
    this.dragSelectionEnd(this.getClientPixelLimitedToRecordedData(x), y);
  }
  /** The data may move on below a pointer that is held still. */
  onRecordingUpdate(): void {
    const { selectionMaker, originClientCursor: origin } = this;
    if (selectionMaker && origin) {
      this.dragSelectionEnd(this.getClientPixelLimitedToRecordedData(origin.x), origin.y);
    }
  }

  // Steps

  /** Nothing happens where there are no data, and in a lane without signals. */
  startMakingSelection(x: number, y: LanesY): void {
    const maker = this.makeMakerAt(x, y);
    if (!maker) return;
    this.originClientCursor = { x, y };
    this.selectionMaker = maker;
    deactivateAnnotation(this.lanes.dataset);
    this.updateSelection(maker.asSelection);
  }
  private makeMakerAt(x: number, y: LanesY): SelectionMaker | undefined {
    const { blocksView, lanes } = this.lanes;
    const position = blocksView.getDataLimitedClientCursorTickPosition(x);
    if (!position.isValid()) return undefined;
    const laneIndex = this.laneIndexAt(y);
    if (laneIndex !== undefined && !lanes[laneIndex]?.signals.length) return undefined;

    const maker = this.makeMaker();
    maker.startTickPos = position.clone();
    maker.endTickPos = position.clone();
    maker.startLaneIndex = laneIndex;
    maker.endLaneIndex = laneIndex;
    return maker;
  }

  dragSelectionEnd(x: number, y: LanesY): void {
    const { selectionMaker: maker, lanes } = this;
    if (!maker) return;
    this.originClientCursor = undefined;
    maker.endTickPos = lanes.blocksView.getDataLimitedClientCursorTickPosition(x).clone();
    maker.endLaneIndex = this.laneIndexAt(y);
    const selection = maker.asSelection;
    if (lanes.selection && !lanes.selection.isSameAs(selection)) this.updateSelection(selection);
  }

  finishMakingSelection(): void {
    const { selectionMaker: maker } = this;
    if (!maker) return;
    this.forgetSelectionMaker();
    this.lanes.setSelection(maker.asSelection);
  }
  /** For drags of something else. */
  forgetSelectionMaker(): void {
    this.selectionMaker = undefined;
    this.originClientCursor = undefined;
  }

  /**
   * Moves the edge that is nearer to the pointer, the right one when both are equally near. The selection goes on covering one
   * lane only when the pointer is in that lane. Where there are no data it stays as it is.
   */
  adjustSelection(x: number, y: LanesY, selection: Selection): Selection {
    const { blocksView, collection, lanes } = this.lanes;
    const position = blocksView.getDataLimitedClientCursorTickPosition(x).clone();
    if (!position.isValid()) return selection;
    const laneIndex = this.laneIndexAt(y);
    const channel = laneIndex === undefined ? undefined : lanes[laneIndex]?.descriptor;
    const { channelsInSelection: selected } = selection;
    // All channels may also be listed one by one.
    const isListOfAll = selected.length > 1 && selected.length === collection.descriptorsRef.all.length;
    const ownChannel = selection.isAllChannels || isListOfAll ? undefined : selected[0];

    const maker = this.makeMaker(selection);
    if (channel && channel.id === ownChannel?.id) maker.startLaneIndex = laneIndex;
    const left = blocksView.tickPosToClientPix(maker.leftTickPos);
    const right = blocksView.tickPosToClientPix(maker.rightTickPos);
    if (left === right ? x < left : Math.abs(x - left) < Math.abs(x - right)) {
      maker.setCreatedLeftToRight(false);
      maker.rightTickPos = selection.rightTickPos;
      maker.leftTickPos = position;
      maker.leftLaneIndex = laneIndex;
    } else {
      maker.rightTickPos = position;
      maker.rightLaneIndex = laneIndex;
    }
    this.selectionMaker = maker;
    this.originClientCursor = undefined;
    const adjusted = maker.asSelection;
    this.updateSelection(adjusted);
    return adjusted;
  }

  updateSelection(selection: Selection): void {
    this.lanes.setSelection(selection);
    this.uiStore?.showSelectionPropertiesInSidebar?.();
  }

  // What lies under the pointer

  /** Both ends belong to the selection. */
  isWithinSelection(x: number, y: LanesY): boolean {
    const { blocksView, selection } = this.lanes;
    const position = blocksView.getDataLimitedClientCursorTickPosition(x);
    if (!selection || !position.isValid()) return false;
    return (
      selection.leftTickPos.isLessThanOrEqualTo(position) &&
      selection.rightTickPos.isGreaterThanOrEqualTo(position) &&
      this.coversLaneAt(selection, y)
    );
  }

  selectionUnderMouse(y: LanesY): Selection | undefined {
    const { blocksView, selection } = this.lanes;
    if (!selection || (y !== kAllLanes && !this.lanes.dataLaneAt(y))) return undefined;
    const { x } = blocksView.cursorPosition;
    const aroundCursor = {
      left: blocksView.clientPixToTickPos(x - kSelectionUnderMouseBuffer),
      right: blocksView.clientPixToTickPos(x + kSelectionUnderMouseBuffer),
    };
    const selected = { left: selection.leftTickPos, right: selection.rightTickPos };
    const isUnderMouse = this.coversLaneAt(selection, y) && TickPositionHelpers.rangesIntersect(aroundCursor, selected);
    return isUnderMouse ? selection : undefined;
  }
  isSelectionUnderMouse(y: LanesY): boolean {
    return this.selectionUnderMouse(y) !== undefined;
  }

  getClientPixelLimitedToRecordedData(x: number): number {
    return getClientPixelLimitedToRecordedData(x, this.lanes.blocksView, this.lanes.dataset);
  }

  private coversLaneAt(selection: Selection, y: LanesY): boolean {
    const lane = this.lanes.laneAtY(y);
    return lane === kAllLanes || (lane !== undefined && selection.signalSet.intersects(lane.signalIds));
  }
  private laneIndexAt(y: LanesY): number | undefined {
    const index = this.lanes.laneIndexAtY(y);
    return index === kAllLanes ? undefined : index;
  }
  private makeMaker(selection?: Selection): SelectionMaker {
    const { dataset, collection } = this.lanes;
    return new SelectionMaker(dataset, this.lanes, collection.descriptorsRef, selection);
  }
}

/** The sidebar shows either an annotation or the selection. */
function deactivateAnnotation(dataset: Dataset): void {
  const annotations = getAnnotationStore(dataset);
  if (annotations?.active) annotations.setActive(undefined);
}
