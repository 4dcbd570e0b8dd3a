import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { calcScroll, type ScrollDirection } from 'libs/blocks-view/calc-scroll';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { makeTickPosition, TickPosition, TickPositionHelpers } from 'libs/chart-dataset/types';
import { inPages } from 'libs/observable-extensions/in-pages';
import { Persistable, persistableClass } from 'libs/persistence/index';
import { navigationUserAction } from 'libs/undohistory/navigation-history';
import { action, autorun, compareShallow, computed, observableRef, untracked } from 'mobx';
import type { ChannelView } from '../channel-view';
import type { Channels } from '../channels';
import { kAllLanes } from '../channels-constants';
import type { LanesAnnotations } from '../channels-interfaces';
import type { DragActor } from '../layout/drag-cursor';
import { getTickPosLimitedToRecordedData } from '../recorded-data';
import { AnnotationCluster } from './annotation-cluster';
import {
  kAnnotationHalfWidthPixels,
  kAnnotationStemHalfWidthPixels,
  kAnnotationStemWidthPixels,
  kMaxUnclusteredAnnotations,
} from './annotation-constants';
import { type AnnotationStore, getAnnotationStore, type LaneAnnotation } from './annotation-store';
import { type AnnotationVertical, getAnnotationVerticals } from './annotation-verticals';
import { ZoomToClusterAction } from './zoom-to-cluster-action';

/** What the annotations need of the lanes in which they stand. */
export type AnnotatedLanes = Pick<
  Channels,
  'blocksView' | 'clearSelection' | 'dataset' | 'laneAtY' | 'lanes' | 'shownSelection'
>;

/** An annotation with its place, which is read once and not for each question. */
interface Placed {
  readonly annotation: LaneAnnotation;
  readonly tickPos: TickPosition;
  readonly signalIds: readonly SignalId[];
}

export interface AnnotationPositions {
  /** Of the line, in pixels of the view. */
  left: number;
  width: number;
  verticals: AnnotationVertical[];
}

/**
 * The annotations of a recording as the lanes of one chart show them: which are in view, which of them crowd into clusters, where
 * their lines run, and what the pointer does with them. Give it its lanes with `setDependencies`. Places are in pixels of the
 * lanes area.
 */
@persistableClass('ChannelsAnnotations')
export class ChannelsAnnotations extends Persistable implements LanesAnnotations {
  /** A copy that follows the pointer. */
  @observableRef accessor draggingAnnotation: LaneAnnotation | undefined;
  /** From the pointer to the annotation as it was taken, which a drag keeps. */
  private pixelsFromPointer = 0;
  @observableRef accessor hoveredAnnotation: LaneAnnotation | undefined;
  @observableRef accessor hoveredAnnotationLane: ChannelView | undefined;
  /** Half the least distance at which two annotations have heads of their own. */
  minAnnotationGapPixelsBeforeClustering = kAnnotationHalfWidthPixels;

  @observableRef private accessor lanesRef: AnnotatedLanes | undefined;
  @observableRef private accessor store: AnnotationStore | undefined;
  private stopFollowing: (() => void) | undefined;

  constructor(lanes?: AnnotatedLanes, annotations?: AnnotationStore) {
    super();
    this.lanesRef = lanes;
    this.store = annotations;
  }

  @action setDependencies(lanes: AnnotatedLanes): void {
    this.lanesRef = lanes;
    this.store = getAnnotationStore(lanes.dataset) ?? this.store;
  }

  // What is in view is always right, and is worked out when somebody asks. Who asks often without observing it can have it kept.

  setupReactions(): void {
    this.disposeReactions();
    this.stopFollowing = autorun(() => this.updateVisibleAnnotations());
  }
  disposeReactions(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
  }
  updateVisibleAnnotations(): void {
    void this.visibleAnnotations;
  }
  suspend(): void {
    this.disposeReactions();
  }
  resume(): void {
    this.setupReactions();
  }
  dispose(): void {
    this.disposeReactions();
  }

  get lanes(): AnnotatedLanes {
    return existing(this.lanesRef);
  }
  get annotations(): AnnotationStore {
    return existing(this.store);
  }
  get dataset(): Dataset {
    return this.lanes.dataset;
  }
  get blocksView(): BlocksView {
    return this.lanes.blocksView;
  }
  get blockPixelMap(): BlockPixelMap {
    return this.blocksView.blockPixelMap;
  }
  /** 0 when the pointer has not been there. */
  get cursorX(): number {
    return this.blocksView.cursorX;
  }
  get active(): LaneAnnotation | undefined {
    return this.draggingAnnotation ?? this.annotations.active;
  }
  private isActive({ id }: LaneAnnotation): boolean {
    return id === this.active?.id;
  }

  // What is in view

  // Computed apart from the place of the view, which changes with every frame.
  @computed private get visibleSignalIds(): readonly SignalId[] {
    return this.lanes.lanes.flatMap(({ signalIds }) => signalIds);
  }
  private readonly placedInLanes = inPages<LaneAnnotation, Placed>(
    () => {
      const { items } = this.annotations;
      void items.keys(); // which tells of those that come and go
      return untracked(() => [...items.values()]);
    },
    annotations =>
      annotations
        .filter(({ isValid, signalSet }) => isValid && signalSet.intersects(this.visibleSignalIds))
        .map(annotation => ({ annotation, tickPos: annotation.tickPos, signalIds: annotation.signalSet.ids })),
  );
  /** Those of signals that are shown, in the order of time. */
  @computed private get placed(): readonly Placed[] {
    return this.placedInLanes.get().toSorted((a, b) => compare(a.tickPos, b.tickPos));
  }
  /** Between the edges of the view. Most frames of a moving view have the same ones. */
  @computed({ equals: compareShallow }) private get inView(): readonly Placed[] {
    const { blockPixelMap, blocksView, placed } = this;
    const { scrollable } = blocksView;
    const left = scrollable?.leftTickPos ?? makeTickPosition(0, 0);
    let right = blockPixelMap.worldEndTickPosition;
    if (scrollable) {
      const edge = scrollable.virtualPixToTickPos(scrollable.leftEdgeVirtualPixel + blocksView.width);
      right = TickPositionHelpers.min(edge, right);
    }
    // Those that are added while the block is sampled lie behind what is shown of it.
    if (blockPixelMap.isRecording) right = makeTickPosition(right.blockIndex, Number.POSITIVE_INFINITY);
    const first = countWhile(placed, ({ tickPos }) => compare(tickPos, left) < 0);
    return placed.slice(
      first,
      countWhile(placed, ({ tickPos }) => compare(tickPos, right) <= 0, first),
    );
  }
  @computed get visibleAnnotations(): readonly LaneAnnotation[] {
    return this.inView.map(({ annotation }) => annotation);
  }

  /** Zooming in cannot part them any further. */
  private get isAtMaximumZoom(): boolean {
    const { blockPixelMap, blocksView } = this;
    return blockPixelMap.ticksPerPixel <= blockPixelMap.getMinTicksPerPixel(blocksView.width);
  }
  private get isClustering(): boolean {
    return this.inView.length > kMaxUnclusteredAnnotations && !this.isAtMaximumZoom;
  }
  /** The annotations in view in runs, in which each is too close to the one before. Most of a crowd are not looked at. */
  @computed private get runs(): readonly (readonly Placed[])[] {
    const { blocksView, minAnnotationGapPixelsBeforeClustering: gap, inView } = this;
    const pixelOf = ({ tickPos }: Placed) => blocksView.tickPosToVirtualPix(tickPos);
    const runs: Placed[][] = [];
    for (let start = 0; start < inView.length; ) {
      let end = start + 1;
      for (let known = start; known < end; ) {
        known = end;
        const reach = pixelOf(inView[end - 1]) + 2 * gap;
        end = countWhile(inView, placed => pixelOf(placed) < reach, end);
      }
      runs.push(inView.slice(start, end));
      start = end;
    }
    return runs;
  }

  /** Those with heads of their own. The active one always has, also where it is part of a cluster. */
  get visibleIndividualAnnotations(): readonly LaneAnnotation[] {
    const { visibleAnnotations, active } = this;
    if (!this.isClustering) return visibleAnnotations;
    const alone = this.runs.flatMap(([{ annotation }, ...others]) =>
      others.length === 0 && !this.isActive(annotation) ? annotation : [],
    );
    if (!active) return alone;
    const isLastAlone = alone.length > 0 && alone.at(-1) === visibleAnnotations.at(-1);
    return alone.toSpliced(isLastAlone ? -1 : alone.length, 0, active);
  }
  @computed get visibleAnnotationClusters(): readonly AnnotationCluster[] {
    if (!this.isClustering) return [];
    return this.runs.flatMap(run => {
      if (run.length === 1) return [];
      const annotations = run.map(({ annotation }) => annotation);
      // Most share their lists.
      const signalIds = new Set([...new Set(run.map(placed => placed.signalIds))].flat());
      return new AnnotationCluster(annotations, [...signalIds], this.blocksView);
    });
  }

  getClusterPositioning(cluster: AnnotationCluster, pad = 0): { left: number; width: number } {
    const [first, last] = this.getClusterEnds(cluster);
    return {
      left: Math.max(0, first - pad),
      width: Math.min(this.blockPixelMap.getWorldLengthInVirtualPixels(), last - first + 2 * pad),
    };
  }
  /** Where the lines of its annotations would run. */
  getClusterVerticals({ signalIds: ids }: AnnotationCluster): AnnotationVertical[] {
    return getAnnotationVerticals({ ids }, this.lanes);
  }
  private getClusterEnds({ first, last }: AnnotationCluster): [first: number, last: number] {
    return [this.blocksView.tickPosToClientPix(first.tickPos), this.blocksView.tickPosToClientPix(last.tickPos)];
  }

  /** Nothing for a line out of view; the active annotation always has one, so that the pointer finds it. */
  getPositionsForAnnotation(annotation: LaneAnnotation): AnnotationPositions | undefined {
    const left = this.blocksView.tickPosToClientPix(annotation.tickPos) - kAnnotationStemHalfWidthPixels;
    const width = kAnnotationStemWidthPixels;
    const isInView = left + width >= 0 && left <= this.blocksView.width;
    if (!isInView && !this.isActive(annotation)) return undefined;
    return { left, width, verticals: getAnnotationVerticals(annotation.signalSet, this.lanes) };
  }

  /** The neighbours in view, which limit the room for a name. */
  getFirstAnnotationToLeftOf(annotation: LaneAnnotation): LaneAnnotation | undefined {
    return this.getNeighbour(annotation, -1);
  }
  getFirstAnnotationToRightOf(annotation: LaneAnnotation): LaneAnnotation | undefined {
    return this.getNeighbour(annotation, 1);
  }
  private getNeighbour({ id }: LaneAnnotation, step: 1 | -1): LaneAnnotation | undefined {
    const { inView } = this;
    // One that is dragged has left its place among the others.
    const annotation = this.annotations.items.get(id);
    if (!annotation) return undefined;
    let index = countWhile(inView, ({ tickPos }) => compare(tickPos, annotation.tickPos) < 0);
    while (index < inView.length && inView[index].annotation !== annotation) index++;
    return index < inView.length ? inView[index + step]?.annotation : undefined;
  }

  // What lies under the pointer

  getLaneFromY(y: number): ChannelView | undefined {
    const lane = this.lanes.laneAtY(y);
    return lane === kAllLanes ? undefined : lane;
  }
  getClusterAtX(x: number): AnnotationCluster | undefined {
    const gap = this.minAnnotationGapPixelsBeforeClustering;
    return this.visibleAnnotationClusters.find(cluster => {
      const [first, last] = this.getClusterEnds(cluster);
      return first - gap <= x && x < last + gap;
    });
  }

  /** In the lane at y, or in any lane. Of several the active one counts, so that it can be dragged, or else the uppermost. */
  getAnnotationAt(x: number, y?: number): LaneAnnotation | undefined {
    const { blocksView } = this;
    if (blocksView.clientPixToTickPos(x).blockIndex < 0) return undefined;
    const near = this.annotations.getAnnotationsInRange(
      blocksView.clientPixToTickPos(x - kAnnotationHalfWidthPixels),
      blocksView.clientPixToTickPos(x + kAnnotationHalfWidthPixels),
    );
    const signalIds = y === undefined ? undefined : (this.getLaneFromY(y)?.signalIds ?? []);
    const found = signalIds ? near.filter(({ signalSet }) => signalSet.intersects(signalIds)) : near;
    return found.find(annotation => this.isActive(annotation)) ?? found.at(-1);
  }
  getAnnotationAtX(x: number): LaneAnnotation | undefined {
    return this.getAnnotationAt(x);
  }
  annotationOrClusterAtPosition(x: number): LaneAnnotation | AnnotationCluster | undefined {
    const annotation = this.getAnnotationAtX(x);
    return annotation && this.isActive(annotation) ? annotation : (this.getClusterAtX(x) ?? annotation);
  }
  /** One that has a head of its own. */
  annotationAtPosition(x: number): LaneAnnotation | undefined {
    const found = this.annotationOrClusterAtPosition(x);
    return found instanceof AnnotationCluster ? undefined : found;
  }
  @action setAnnotationHovered(annotation: LaneAnnotation | undefined, y: number): void {
    this.hoveredAnnotation = annotation;
    this.hoveredAnnotationLane = annotation && this.getLaneFromY(y);
  }

  // Clicks

  /** Answers whether another annotation became active. Those in clusters are chosen from the cluster's list. */
  selectAnyAnnotationAtPosition(x: number): boolean {
    return !this.getClusterAtX(x) && this.selectAnnotation(x);
  }
  selectAnnotation(x: number, y?: number): boolean {
    const annotation = this.getAnnotationAt(x, y);
    if (!annotation || this.isActive(annotation)) return false;
    this.annotations.setActive(annotation);
    return true;
  }
  /** In a lane, or in the bar with the heads of all lanes. */
  onMouseClicked(x: number, y: number, isAnyLane: boolean, exceptInClusters = false): void {
    if (exceptInClusters && this.getClusterAtX(x)) return;
    this.selectAnnotation(x, isAnyLane ? undefined : y);
  }
  /** Where there is none, the selection gets a new one. */
  doubleClick(x?: number, y?: number): void {
    if (this.dataset.blocks.length === 0) return;
    const annotation = x ? this.getAnnotationAt(x, y) : undefined;
    if (!annotation) {
      this.annotations.uaCreateFromSelection(this.lanes);
      return;
    }
    this.lanes.clearSelection();
    this.annotations.setActive(annotation);
  }

  // Dragging. The annotation itself moves once, at the end.

  /** Only the active annotation can be dragged. */
  @action beginDrag(x: number, y?: number): DragActor | undefined {
    const annotation = this.getAnnotationAt(x, y);
    if (!annotation?.canBeMoved || annotation.id !== this.annotations.active?.id) return undefined;
    this.draggingAnnotation = annotation.clone(true);
    this.pixelsFromPointer = this.blocksView.tickPosToClientPix(annotation.tickPos) - x;
    return 'channels-annotations';
  }
  /** As far as there are recorded data. */
  drag(x: number): boolean {
    const { draggingAnnotation, blocksView, dataset } = this;
    if (!draggingAnnotation || !blocksView.scrollable) return false;
    const position = blocksView.getDataLimitedClientCursorTickPosition(x + this.pixelsFromPointer);
    draggingAnnotation.setTickPos(TickPosition.from(getTickPosLimitedToRecordedData(position, dataset)));
    return true;
  }
  @action endDrag(): void {
    const { draggingAnnotation: copy } = this;
    if (!copy) return;
    this.draggingAnnotation = undefined;
    const annotation = this.annotations.items.get(copy.id);
    if (annotation && !annotation.tickPos.isEqualTo(copy.tickPos)) annotation.uaSetTickPos(copy.tickPos);
  }
  onAnnotationDragged(annotation: LaneAnnotation): void {
    const { cursorX, blocksView } = this;
    if (cursorX !== 0) annotation.uaSetTickPos(blocksView.getDataLimitedClientCursorTickPosition(cursorX));
  }

  /** Where an annotation goes that is dragged when the view scrolls below a pointer that is held beyond its border. */
  getAutoScrollPositionForAnnotation(direction: ScrollDirection): TickPosition {
    const { scrollable, width } = this.blocksView;
    const leftEdge = calcScroll(direction, scrollable?.leftEdgeVirtualPixel ?? 0);
    const position = this.blocksView.virtualPixToTickPos(direction === 'left' ? leftEdge : leftEdge + width);
    return TickPosition.from(getTickPosLimitedToRecordedData(position, this.dataset));
  }
  /** Nothing moves but what is dragged. The scrolling is no part of what can be undone. */
  @action autoScroll(direction: ScrollDirection): boolean {
    const { draggingAnnotation, blocksView } = this;
    if (!draggingAnnotation || !blocksView.scrollable) return false;
    draggingAnnotation.setTickPos(this.getAutoScrollPositionForAnnotation(direction));
    blocksView.scrollable.setLeftEdge(calcScroll(direction, blocksView.scrollable.leftEdgeVirtualPixel));
    return true;
  }

  // Clusters

  @navigationUserAction()
  uaZoomToCluster(cluster: AnnotationCluster, activeAnnotation?: LaneAnnotation) {
    return new ZoomToClusterAction({ lanesAnnotations: this, cluster, activeAnnotation });
  }
  /** A view that does not scroll shows all there is. */
  @action zoomToCluster(left?: TickPosition, right?: TickPosition, activeAnnotation?: LaneAnnotation): void {
    if (left && right) this.blocksView.scrollable?.zoomAndScrollToRange(left, right, 0);
    this.annotations.setActive(activeAnnotation);
  }
}

const compare = (a: TickPosition, b: TickPosition): number =>
  a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock;

/** Where the first one stands, of a sorted list, that does not fulfil it. Those right behind `from` are found soonest. */
function countWhile<Item>(list: readonly Item[], isBefore: (item: Item) => boolean, from = 0): number {
  let low = from;
  let step = 1;
  while (low + step <= list.length && isBefore(list[low + step - 1])) {
    low += step;
    step *= 2;
  }
  let high = Math.min(low + step - 1, list.length);
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isBefore(list[middle])) low = middle + 1;
    else high = middle;
  }
  return low;
}

function existing<Part>(part: Part | undefined): Part {
  if (part === undefined) throw new Error('The annotations are used before they belong to lanes');
  return part;
}
