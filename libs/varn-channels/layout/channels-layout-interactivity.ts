import { map, object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { runUntrackedUserAction } from 'libs/undohistory/untracked-user-action';
import { action, computed, observable, observableRef } from 'mobx';
import {
  ResetChannelHeightsAction,
  SetAllChannelHeightsAction,
  ToggleMaximizeChannelHeightAction,
} from '../channel-height-actions';
import type { ChannelView } from '../channel-view';
import type { Channels } from '../channels';
import {
  draggingChannelsLayout,
  findTopAndBottomChannelsFromSeparator,
  getHeightToFill,
  keyOf,
  maximizeChannelsLayout,
  resetChannelsLayout,
} from './channels-layout';
import type { DragActor } from './drag-cursor';
import { draggingChannelHeights, sum } from './lane-heights';
import { topChannelIfInHitzone } from './separator-hitzone';

/** Of the visible height, for a lane whose separator is dragged. */
const kMaxPartOfDraggedLane = 0.75;

/** What is stored of it. */
@persistableClass('ChannelsLayoutState')
export class ChannelsLayoutState extends Persistable {
  /** The channel rather than the lane: lanes are made anew. */
  @varnSerializable() @observable accessor channelDescriptorAtMaximumHeightId: string | undefined;
  /** Of the maximised lane before. */
  @varnSerializable() @observable accessor preMaxChannelHeight = 0;
  /** As it was set: how far the lanes scroll may change later. */
  @varnSerializable() @observable accessor _scrollTop = 0;
  /** Without it, lanes that were meant to scroll could not be told from those of a window that was higher. */
  @varnSerializable() accessor previousVisibleChannelsHeight = 0;
  /** By the keys of their channels, also of some that are gone and may come back. No step of the history tells of it. */
  @varnSerializable(map()) @observableRef accessor heightsSetByHand: Readonly<Record<string, number>> = {};

  constructor(channelAtMaximumHeight?: ChannelView) {
    super();
    this.channelDescriptorAtMaximumHeightId = channelAtMaximumHeight?.descriptorId;
  }
}

/**
 * The heights of the lanes of one chart as the user changes them: by dragging separators, maximising a lane or making all equal;
 * and how far the lanes are scrolled. None of it can be undone. Heights are in pixels from the top of the first lane.
 */
@persistableClass('ChannelsLayoutInteractivity')
export class ChannelsLayoutInteractivity extends Persistable {
  @varnSerializable(object(ChannelsLayoutState)) @observableRef accessor state: ChannelsLayoutState;
  @observableRef accessor channels: Channels | undefined;
  /** Lanes that were read have heights, but no places until they are laid out. */
  areLanesUnplaced = false;
  @observable private accessor _visibleChannelsHeight = 0;

  /** The lane above the separator. */
  draggingSeparator: ChannelView | undefined;
  /** The lane that gets higher or lower, once the drag moves. */
  draggingChannel: ChannelView | undefined;
  mouseStartDragPosY: number | undefined;
  channelHeightsStateAtStartDrag: readonly number[] | undefined;

  constructor(channelAtMaximumHeight?: ChannelView) {
    super();
    this.state = new ChannelsLayoutState(channelAtMaximumHeight);
  }

  /** After reading. */
  init(lanes: Channels): void {
    this.areLanesUnplaced = true;
    this.setExternalDependencies(lanes);
  }
  @action setExternalDependencies(lanes: Channels): void {
    this.channels = lanes;
  }
  private get stack(): Channels {
    if (!this.channels) throw new Error('The layout is used before it has lanes');
    return this.channels;
  }
  private get lanes(): readonly ChannelView[] {
    return this.channels?.lanes ?? [];
  }

  // Heights

  get visibleChannelsHeight(): number {
    return this._visibleChannelsHeight;
  }
  set visibleChannelsHeight(height: number) {
    // While the chart is hidden it has none.
    if (this._visibleChannelsHeight > 0) this.previousVisibleChannelsHeight = this._visibleChannelsHeight;
    this._visibleChannelsHeight = height;
  }
  /** For which the lanes were laid out last: tells whether they filled it. */
  get previousVisibleChannelsHeight(): number {
    return this.state.previousVisibleChannelsHeight;
  }
  set previousVisibleChannelsHeight(height: number) {
    this.state.previousVisibleChannelsHeight = height;
  }
  get channelHeights(): number[] {
    return this.lanes.map(({ height }) => height ?? 0);
  }
  /** Of all lanes with the gaps between them, and 0 until they are laid out. */
  @computed get channelsHeightPixels(): number {
    const last = this.lanes.at(-1);
    return last?.height ? last.topPixel + last.height || 0 : 0;
  }

  uaResetChannelHeights(): void {
    runUntrackedUserAction(new ResetChannelHeightsAction(this));
  }
  @action resetAllChannelHeights(): void {
    this.channelAtMaximumHeight = undefined;
    const { gapBetweenSubjectsYPix, minChannelHeight } = this.stack.options;
    resetChannelsLayout(this.stack, this.visibleChannelsHeight, gapBetweenSubjectsYPix, minChannelHeight);
    this.noteHeights();
  }
  /** Lanes that are not shown now, or gone, stay as high beside the others as they were. */
  noteHeights(): void {
    const { heightsSetByHand: before } = this.state;
    const now = Object.fromEntries(this.lanes.flatMap(lane => (lane.height ? [[keyOf(lane), lane.height]] : [])));
    const known = Object.keys(now).filter(key => before[key]);
    const growth = sum(known.map(key => now[key])) / sum(known.map(key => before[key])) || 1;
    const grown = Object.entries(before).map(([key, height]) => [key, height * growth]);
    this.state.heightsSetByHand = { ...Object.fromEntries(grown), ...now };
  }

  uaSetChannelHeights(heights: readonly number[]): void {
    runUntrackedUserAction(new SetAllChannelHeightsAction(this, heights));
  }
  setChannelHeights(heights: readonly number[]): void {
    const { gapBetweenSubjectsYPix, minChannelHeight } = this.stack.options;
    draggingChannelsLayout(heights, this.stack, gapBetweenSubjectsYPix, minChannelHeight);
  }

  // The maximised lane

  @computed get channelAtMaximumHeight(): ChannelView | undefined {
    const id = this.state.channelDescriptorAtMaximumHeightId;
    return id === undefined ? undefined : this.lanes.find(({ descriptorId }) => descriptorId === id);
  }
  set channelAtMaximumHeight(lane: ChannelView | undefined) {
    this.state.channelDescriptorAtMaximumHeightId = lane?.descriptorId;
  }
  get preMaxChannelHeight(): number {
    return this.state.preMaxChannelHeight;
  }
  set preMaxChannelHeight(height: number) {
    this.state.preMaxChannelHeight = height;
  }

  uaToggleMaximumHeightForChannel(lane?: ChannelView): void {
    runUntrackedUserAction(new ToggleMaximizeChannelHeightAction(this, lane));
  }
  /** While one lane is maximised, no other can be. */
  toggleMaximumHeightForChannel(lane?: ChannelView): void {
    const maximised = this.channelAtMaximumHeight;
    if (!maximised && lane) this.setMaximizedChannel(lane);
    else if (maximised && (!lane || lane === maximised)) this.clearMaximizedChannel();
  }
  /** The lane fills the visible height, scrolled to its top. */
  @action setMaximizedChannel(lane: ChannelView): void {
    const { visibleChannelsHeight, stack } = this;
    this.setScrollTop(lane.topPixel);
    if (lane.height !== undefined && lane.height <= visibleChannelsHeight) this.preMaxChannelHeight = lane.height;
    this.channelAtMaximumHeight = lane;
    maximizeChannelsLayout(lane, visibleChannelsHeight, stack, stack.options.gapBetweenSubjectsYPix);
  }
  @action clearMaximizedChannel(): void {
    const { channelAtMaximumHeight: lane, stack } = this;
    if (lane) maximizeChannelsLayout(lane, this.preMaxChannelHeight, stack, stack.options.gapBetweenSubjectsYPix);
    this.channelAtMaximumHeight = undefined;
  }

  // Dragging a separator

  channelSeparatorAt(y: number): ChannelView | undefined {
    return topChannelIfInHitzone(y, this.lanes);
  }
  get activeDraggingChannel(): ChannelView | undefined {
    return this.draggingChannel;
  }

  /** Answers whether there is a separator. */
  startDrag(y?: number): DragActor | undefined {
    if (!y) return undefined;
    this.channelHeightsStateAtStartDrag = this.channelHeights;
    this.mouseStartDragPosY = y;
    this.draggingSeparator = this.channelSeparatorAt(y);
    return this.draggingSeparator && 'channels-layout';
  }
  determineDraggingChannel(): void {
    const { draggingSeparator, draggingChannel, mouseStartDragPosY } = this;
    if (!draggingSeparator || draggingChannel || mouseStartDragPosY === undefined) return;
    this.draggingChannel = findTopAndBottomChannelsFromSeparator(draggingSeparator, this.lanes).top;
  }
  /** Each step starts from the heights at the start of the drag. False when no separator is dragged. */
  dragging(y: number): boolean {
    const { draggingSeparator, draggingChannel, channelHeightsStateAtStartDrag: heights, stack } = this;
    if (!draggingSeparator || !draggingChannel || !heights) return false;
    const { top } = findTopAndBottomChannelsFromSeparator(draggingChannel, stack.lanes);
    const { visibleChannelsHeight: visible } = this;
    this.uaSetChannelHeights(
      draggingChannelHeights(
        heights,
        y - (this.mouseStartDragPosY ?? y),
        stack.lanes.indexOf(top),
        kMaxPartOfDraggedLane * visible,
        getHeightToFill(stack, visible, stack.options.gapBetweenSubjectsYPix),
      ),
    );
    return true;
  }
  @action finishDrag(): void {
    if (this.draggingChannel) this.noteHeights();
    this.draggingSeparator = undefined;
    this.draggingChannel = undefined;
    this.mouseStartDragPosY = undefined;
    this.channelHeightsStateAtStartDrag = undefined;
  }

  // Scrolling

  @computed get maxScrollTop(): number {
    return Math.max(0, this.channelsHeightPixels - this.visibleChannelsHeight);
  }
  get scrollTop(): number {
    return Math.min(this.maxScrollTop, this.state._scrollTop);
  }
  set scrollTop(offset: number) {
    this.state._scrollTop = offset;
  }
  @action setScrollTop(offset: number): void {
    this.scrollTop = offset;
  }
  onScrollY(offset: number): void {
    this.setScrollTop(offset);
  }
  onMouseWheel(delta: number): void {
    if (this.channelAtMaximumHeight) return;
    this.setScrollTop(Math.max(0, Math.min(this.scrollTop + delta, this.maxScrollTop)));
  }
}
