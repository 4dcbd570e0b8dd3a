import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { makeTickPosition, TickPositionHelpers, type TickPositionRecord } from 'libs/chart-dataset/types';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import { kAllLanes } from 'libs/varn-channels/channels-constants';
import type { LanesY } from 'libs/varn-channels/channels-interfaces';
import type { InteractiveRegions } from 'libs/varn-channels/interactivity/with-standard-channels-regions';
import type { DragActor } from 'libs/varn-channels/layout/drag-cursor';
import { getTickPosLimitedToRecordedData } from 'libs/varn-channels/recorded-data';
import type { Selection } from 'libs/varn-selection/selection';
import { kRegionPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, computed, observableRef } from 'mobx';
import type { DatasetRegions } from './dataset-regions';
import { getDatasetRegions } from './dataset-regions-access';
import { type DraggingTicks, dragRegion, snapRegionToEndOfRecordedData } from './drag-region';
import { makeEvenTicks } from './even-ticks';
import type { ReadonlyRegion } from './readonly-region';
import type { Region } from './region';
import { getPositioningForRegion, type RegionRectangle } from './region-positioning';

/** Of each edge by which a region is dragged, inwards. */
export const kRegionHandleWidthPixels = 5;
/** Of the bar by which the active region is moved, from the top of a lane. */
export const kDragbarHeightPixels = 16;
const kLegendWidthPix = 19;
const kLegendHeightPix = 15;

interface HandleHit {
  type: 'left' | 'right' | 'gripper';
  /** In pixels from where the handle begins. */
  offset: number;
}

interface DraggingRegion extends HandleHit {
  /** A copy: the region itself is moved when the drag ends. */
  region: Region;
}

export interface SignalLabel {
  signal: Signal;
  position: RegionRectangle;
}

const signalIdsOf = ({ descriptor }: Pick<ChannelView, 'descriptor'>): readonly SignalId[] =>
  descriptor?.signalIds ?? [];

/** Generated regions are new objects at every query. */
const isSameRegion = (a: ReadonlyRegion, b: ReadonlyRegion): boolean =>
  a === b ||
  (!a.editable &&
    !b.editable &&
    a.id === b.id &&
    a.typeId === b.typeId &&
    TickPositionHelpers.isEqualTo(a.leftTickPos, b.leftTickPos) &&
    TickPositionHelpers.isEqualTo(a.rightTickPos, b.rightTickPos) &&
    a.signalSet.isEqualTo(b.signalSet));
const areSameRegions = (a: readonly ReadonlyRegion[], b: readonly ReadonlyRegion[]): boolean =>
  a.length === b.length && a.every((region, index) => isSameRegion(region, b[index] as ReadonlyRegion));

/** The regions of a recording in one stack of lanes: which can be seen, where they lie, and what the pointer does with them. */
export class ChannelsRegions implements InteractiveRegions {
  @observableRef accessor draggingRegion: DraggingRegion | undefined;

  constructor(readonly lanes: Channels) {}

  get blocksView(): BlocksView {
    return this.lanes.blocksView;
  }
  get blockPixelMap(): BlockPixelMap {
    return this.blocksView.blockPixelMap;
  }
  get cursorX(): number {
    return this.blocksView.cursorPosition.x;
  }
  get cursorY(): number {
    return this.blocksView.cursorPosition.y;
  }
  get dataset(): Dataset {
    return this.lanes.dataset;
  }
  get regions(): DatasetRegions {
    return getDatasetRegions(this.dataset);
  }
  get selection(): Selection | undefined {
    return this.lanes.selection;
  }

  // What is shown

  /** The active region always is. What is not shown is not under the pointer either. */
  private shownOf(regions: readonly ReadonlyRegion[]): readonly ReadonlyRegion[] {
    return this.lanes.displayConfig.showRegions
      ? regions
      : regions.filter(({ id }) => id === this.regions.currentRegionId);
  }
  get leftTickPos(): TickPositionRecord {
    return this.blocksView.scrollable?.leftTickPos ?? makeTickPosition(0, 0);
  }
  get rightTickPos(): TickPositionRecord {
    const { blockLengths } = this.dataset;
    return (
      this.blocksView.scrollable?.rightTickPos ?? makeTickPosition(blockLengths.length - 1, blockLengths.at(-1) ?? 0)
    );
  }
  /** One that is being dragged is shown where the pointer has taken it. */
  @computed({ equals: areSameRegions }) get visibleRegions(): readonly ReadonlyRegion[] {
    const { draggingRegion, regions, blocksView } = this;
    // Of the whole recording, without a look at its length, which changes with all that is sampled.
    const shown = this.shownOf(blocksView.scrollable ? this.findBetweenEdges() : regions.allRegions);
    return draggingRegion
      ? shown.map(region => (region.id === draggingRegion.region.id ? draggingRegion.region : region))
      : shown;
  }
  private findBetweenEdges(): readonly ReadonlyRegion[] {
    const { leftTickPos, rightTickPos } = this;
    if (leftTickPos.blockIndex < 0 || rightTickPos.blockIndex < 0) return [];
    return this.regions.findRegionsInRange(leftTickPos, rightTickPos);
  }
  /** None while another region is dragged. */
  get activeRegion(): ReadonlyRegion | undefined {
    const { draggingRegion, regions } = this;
    if (!draggingRegion) return regions.currentRegion;
    return draggingRegion.region.id === regions.currentRegionId ? draggingRegion.region : undefined;
  }

  getVisibleChannelIds(): SignalId[] {
    return this.lanes.lanes.flatMap(({ signals }) => signals.map(({ id }) => id));
  }
  getPositioningForRegion(region: ReadonlyRegion): RegionRectangle[] {
    const { blocksView, regions, lanes } = this;
    const ids = this.getVisibleChannelIds();
    return getPositioningForRegion(
      region,
      blocksView,
      regions,
      ids,
      lanes.lanes,
      lanes.lanes.map(signalIdsOf),
      new WeakMap(),
    );
  }

  /** One list for each lane of which the region includes some signals and not others. */
  getSignalLabelsForRegion(region: ReadonlyRegion): SignalLabel[][] {
    const { blocksView, dataset, lanes } = this;
    const { signalSet, rightTickPos } = region;
    const left = Math.min(blocksView.tickPosToClientPix(rightTickPos), blocksView.width) - kLegendWidthPix;
    return lanes.lanes.flatMap(lane => {
      const ids = signalIdsOf(lane);
      const included = ids.filter(id => signalSet.has(id));
      if (included.length === 0 || included.length === ids.length) return [];
      const labels = included.flatMap((id, index) => {
        const signal = dataset.signals.get(id);
        const top = lane.internalTopPixel + index * kLegendHeightPix;
        return signal ? { signal, position: { left, top, width: kLegendWidthPix, height: kLegendHeightPix } } : [];
      });
      return [labels];
    });
  }

  // What lies under the pointer

  getAnyRegionAt(x: number, y: LanesY): ReadonlyRegion | undefined {
    return this.getRegionAtTickPos(this.blocksView.clientPixToTickPos(x), this.getRegionsAt(x, y));
  }
  private getRegionsAt(x: number, y: LanesY): readonly ReadonlyRegion[] {
    const lane = this.lanes.laneAtY(y);
    const found = this.shownOf(this.regions.findRegionsAtPosition(this.blocksView.clientPixToTickPos(x)));
    if (lane === kAllLanes) return found;
    const ids = lane ? signalIdsOf(lane) : [];
    return found.filter(({ signalSet }) => signalSet.intersects(ids));
  }
  /** Of several, the one with the edge that is closest. */
  getRegionAtTickPos(
    tickPos: TickPositionRecord,
    allRegionsAtPos: readonly ReadonlyRegion[],
  ): ReadonlyRegion | undefined {
    const [first, ...others] = allRegionsAtPos;
    let closest = first;
    for (const region of others) {
      const isCloser =
        closest &&
        TickPositionHelpers.isCloserThan(
          getClosestEdgeToTickPosition(region, tickPos),
          getClosestEdgeToTickPosition(closest, tickPos),
          tickPos,
        );
      if (isCloser) closest = region;
    }
    return closest;
  }
  @computed get regionUnderMouse(): ReadonlyRegion | undefined {
    return this.getAnyRegionAt(this.cursorX, this.cursorY);
  }
  isSelectionUnderMouse(y: LanesY): boolean {
    const { selection } = this;
    const position = this.blocksView.cursorTickPosition;
    if (!selection || !position) return false;
    const lane = this.lanes.laneAtY(y);
    const isInLane = lane === kAllLanes || (lane !== undefined && selection.signalSet.intersects(signalIdsOf(lane)));
    return (
      isInLane &&
      TickPositionHelpers.isLessThanOrEqualTo(selection.leftTickPos, position) &&
      TickPositionHelpers.isLessThanOrEqualTo(position, selection.rightTickPos)
    );
  }

  // Making a region active

  /** Answers whether there was a region. */
  @action onDoubleClick(x: number, y: number): boolean {
    if (!this.getAnyRegionAt(x, y)) {
      this.clearActiveRegion();
      return false;
    }
    this.lanes.clearSelection();
    this.onEditRegion(y);
    return true;
  }
  /** The one under the pointer. */
  @action onEditRegion(y: LanesY): void {
    this.regions.uaSetActiveRegion(this.getAnyRegionAt(this.cursorX, y)?.id);
  }
  @action clearActiveRegion(): void {
    if (this.regions.currentRegionId !== undefined) this.regions.uaSetActiveRegion(undefined);
  }
  isRegionsEditActive(): boolean {
    return getUIStore()?.idOfActiveProperties === kRegionPropertiesId;
  }

  // Dragging

  @action beginDrag(x: number, y: LanesY): DragActor | undefined {
    this.draggingRegion = this.findRegionDragHandle(x, y);
    if (!this.draggingRegion) return undefined;
    return this.draggingRegion.type === 'gripper' ? 'channels-regions-gripper' : 'channels-regions';
  }

  /** Answers whether a region took the movement. Without the event only an edge does. */
  @action drag(x: number, _y: LanesY, event?: unknown): boolean {
    const { draggingRegion } = this;
    if (!draggingRegion) return false;
    if (draggingRegion.type === 'gripper')
      return this.dragWhole(draggingRegion, x, event as PointerMovement | undefined);
    return this.dragEdge(draggingRegion, x);
  }

  /** The edge keeps its distance from the pointer. */
  private dragEdge({ type, offset, region }: DraggingRegion, x: number): boolean {
    const edgeX = x - offset + (type === 'right' ? kRegionHandleWidthPixels : 0);
    const pointedAt = this.blocksView.getDataLimitedClientCursorTickPosition(edgeX);
    const position = getTickPosLimitedToRecordedData(pointedAt, this.dataset);
    if (type === 'left') {
      if (TickPositionHelpers.isGreaterThanOrEqualTo(position, region.rightTickPos)) return false;
      region.setLeftTickPos(position);
    } else {
      if (TickPositionHelpers.isLessThanOrEqualTo(position, region.leftTickPos)) return false;
      region.setRightTickPos(position);
    }
    return true;
  }

  private dragWhole({ offset, region }: DraggingRegion, x: number, movement: PointerMovement | undefined): boolean {
    const { blocksView, dataset } = this;
    const { currentRegion: taken } = this.regions;
    if (!movement?.movementX || !taken || region.id !== taken.id) return false;
    const ticks = makeEvenTicks(dataset);
    // As long as it was taken: with each step, rounding to the ticks of another block would change it a little more.
    const width = ticks.getRangeWidthInTicks(taken.leftTickPos, taken.rightTickPos);
    const { left, right } = dragRegion(
      ticks.getTickPositionsFromRange(region.leftTickPos, 'left', width),
      movement.movementX > 0 ? 'right' : 'left',
      ticks,
      blocksView.getDataLimitedClientToTickPosition(x),
      this.getOffsetTicksWithinRegionHandle(taken, offset, ticks),
      movement.shiftKey,
    );
    const recordedEnd = getTickPosLimitedToRecordedData(right, dataset);
    const moved = TickPositionHelpers.isEqualTo(recordedEnd, right)
      ? { leftTickPos: left, rightTickPos: right }
      : snapRegionToEndOfRecordedData({ leftTickPos: left, rightTickPos: right }, recordedEnd, ticks);
    // Both are known before either changes: they may be the region's own.
    const { blockIndex, offsetInBlock } = moved.rightTickPos;
    region.setLeftTickPos(moved.leftTickPos);
    region.setRightTickPos({ blockIndex, offsetInBlock });
    return true;
  }

  /** Only now the region itself moves, in one step that can be undone. A mere click makes none: what was undone would be lost. */
  @action endDrag(): void {
    const { draggingRegion } = this;
    if (!draggingRegion) return;
    const { type, region: copy } = draggingRegion;
    const region = this.regions.getRegion(copy.id)?.editable;
    const { isEqualTo } = TickPositionHelpers;
    const hasMoved =
      region && !(isEqualTo(region.leftTickPos, copy.leftTickPos) && isEqualTo(region.rightTickPos, copy.rightTickPos));
    if (hasMoved) {
      if (type === 'left') void region.uaSetLeftTickPos(copy.leftTickPos);
      else if (type === 'right') void region.uaSetRightTickPos(copy.rightTickPos);
      else void region.uaMoveRegion(copy.leftTickPos, copy.rightTickPos);
    }
    this.draggingRegion = undefined;
  }

  /**
   * Any region has edges and a middle, but only the active one moves as a whole: in the others the lanes select. The bar of the
   * active one comes before all that lies under it.
   */
  findRegionDragHandle(x: number, y: LanesY): DraggingRegion | undefined {
    const active = this.regions.currentRegion?.editable;
    const ofActive = active && this.getHandle(active, x);
    if (ofActive?.type === 'gripper' && y !== kAllLanes && this.isAtDragBar(y)) return ofActive;
    const region = this.getAnyRegionAt(x, y)?.editable;
    const closest = region && this.getHandle(region, x);
    if (closest && closest.type !== 'gripper') return closest;
    return active && this.getRegionsAt(x, y).includes(active) ? ofActive : closest;
  }
  private getHandle(region: Region, x: number): DraggingRegion | undefined {
    const hit = this.getXOffsetWithinRegionHandle(region, x);
    return hit && { ...hit, region: region.clone() };
  }
  private isAtDragBar(y: number): boolean {
    const lane = this.lanes.laneAtY(y);
    if (!lane || lane === kAllLanes) return false;
    return lane.internalTopPixel < y && y < lane.internalTopPixel + kDragbarHeightPixels;
  }

  getXOffsetWithinRegionHandle(
    region: Pick<ReadonlyRegion, 'leftTickPos' | 'rightTickPos'>,
    x: number,
  ): HandleHit | undefined {
    const left = this.blocksView.tickPosToClientPix(region.leftTickPos);
    const right = this.blocksView.tickPosToClientPix(region.rightTickPos);
    const [leftHandleEnd, rightHandleStart] = [left + kRegionHandleWidthPixels, right - kRegionHandleWidthPixels];
    if (left <= x && x < leftHandleEnd) return { type: 'left', offset: x - left };
    if (rightHandleStart <= x && x < right) return { type: 'right', offset: x - rightHandleStart };
    if (leftHandleEnd <= x && x < rightHandleStart) return { type: 'gripper', offset: x - left };
    return undefined;
  }
  getOffsetTicksWithinRegionHandle(
    { leftTickPos }: Pick<ReadonlyRegion, 'leftTickPos'>,
    offsetClientX: number,
    ticks: DraggingTicks,
  ): number {
    const { blocksView } = this;
    const gripX = blocksView.tickPosToClientPix(leftTickPos) + offsetClientX;
    return ticks.getRangeWidthInTicks(leftTickPos, blocksView.getDataLimitedClientToTickPosition(gripX));
  }
}

interface PointerMovement {
  readonly movementX: number;
  readonly shiftKey: boolean;
}

const getClosestEdgeToTickPosition = (
  { leftTickPos, rightTickPos }: ReadonlyRegion,
  position: TickPositionRecord,
): TickPositionRecord =>
  TickPositionHelpers.isCloserThan(leftTickPos, rightTickPos, position) ? leftTickPos : rightTickPos;
