/**
 * What a stack of lanes ("channels model") and its parts know of each other. The parts are made by the factories of
 * `Channels`; each is described here as far as the others use it.
 */

import type { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import type { PixelRangeSTL, TickPositionRecord } from 'libs/chart-dataset/types';
import type { Selection } from 'libs/varn-selection/selection';
import type { ChannelDescriptorList } from './channel-descriptors-interfaces';
import type { ChannelView } from './channel-view';
import type { Channels } from './channels';
import type { kAllLanes, kChannelAdjustment, kWholeChannel } from './channels-constants';
import type { DrawsOnCanvas } from './lane-datas';

/** Fixed for a class of channels models. */
export interface ChannelsOptions {
  laneHeaders: 'full' | 'scale only' | 'none';
  showAnnotations: boolean;
  /** The pointer reaches the marks of events. */
  showEvents: boolean;
  showRegions: boolean;
  showSelection: boolean;
  showSubjectName: boolean;
  canEditChannel: boolean;
  /** Absent counts as none for the lanes area and as complete for lane headers. */
  hasCompleteContextMenu?: boolean;
  gapBetweenSubjectsYPix: number;
  laneBorderSizePix: number;
  minChannelHeight: number;
  initialTicksPerPixel?: number;
  /** Borders of blocks stay narrow also where a scale changes. */
  hideBlockUnitsChanges?: boolean;
}

/** A height in the lanes area, in pixels, or all lanes. */
export type LanesY = number | typeof kAllLanes;
export type TransformKind = typeof kChannelAdjustment;
/** A block by its index, or the lane as a whole. */
export type BlockOrWholeChannel = number | typeof kWholeChannel;

// Changes of a lane's scale. A lane asks for them; whoever owns the lanes decides whether they can be undone.

export interface SetDefaultScaleInputs {
  channelDescriptorId: string;
  originalRangeTransform: LinearScaling;
}
export interface SetYRangeInputs extends SetDefaultScaleInputs {
  newRangeTransform: LinearScaling;
}
export interface AutoScaleInputs extends SetDefaultScaleInputs {
  leftTickPos: TickPositionRecord;
  rightTickPos: TickPositionRecord;
}

export type LaneScaleRequest =
  | [kind: 'set-y-range', lane: ChannelView, inputs: SetYRangeInputs]
  | [kind: 'set-default-scale', lane: ChannelView, inputs: SetDefaultScaleInputs]
  | [kind: 'set-auto-scale', lane: ChannelView, inputs: AutoScaleInputs];

export type LaneUserActionHandler = (...request: LaneScaleRequest) => unknown;

// The time axis

/** A part of a blocks view that scrolls. */
export interface LanesScrollable {
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
  readonly blockContainingUnitsAtLeft: number;
}

/** All that lanes themselves ask of the time axis. */
export interface LaneBlocksView {
  readonly width: number;
  readonly hasData: boolean;
  readonly scrollable?: LanesScrollable | undefined;
}

// Drawing

/** Where a lane's traces go, in pixels of the canvas. */
export interface ClientArea {
  height: number;
  leftPix: number;
  topPix: number;
  width: number;
}

export type DrawInBlock = [
  startClientPixel: number,
  startVirtualPixel: number,
  pixelsToDraw: number,
  blockIndex: number,
  pixelOffsetInBlock: number,
  ticksPerPixel: number,
  devicePixelRatio: number,
  clientArea: ClientArea,
];

/** What a drawer left undrawn for lack of data; `fetcherOk` is false when the running fetches lag too far behind. */
export interface UndrawnRange extends PixelRangeSTL {
  fetcherOk: boolean;
}

export interface LaneTraceDrawer {
  drawInBlock(...place: DrawInBlock): UndrawnRange;
}

export interface MakesTraceDrawers {
  /** Which the drawers read. */
  readonly dataAccess: object;
  createTraceDrawer(lane: ChannelView, signalIndex: number): LaneTraceDrawer;
}

/** Fetches and draws the traces of all lanes. */
export interface LanesData extends DrawsOnCanvas {
  isOverview: boolean;
  init(): void;
  suspend(): void;
  resume(): void;
  dispose(): void;
}

// Parts of the model beside its lanes

export interface LanesAnnotations {
  setDependencies(lanes: Channels): void;
  getAnnotationAt(x: number, y: number): object | undefined;
  selectAnnotation(x: number, y: number): void;
}

export interface LanesRegions {
  readonly regions: { setActiveRegion(regionId?: string): void };
  getAnyRegionAt(x: number, y: number): { readonly id: string } | undefined;
  onEditRegion(y: number): void;
}

/** The marks of events in the lanes. */
export interface LanesEvents {
  readonly state?: object;
  dispose?(): void;
}

// What the lanes need to be of use

export interface ChannelViewDependencies {
  blocksView: LaneBlocksView;
  channels: Channels;
  descriptors: ChannelDescriptorList;
  userActionHandler: LaneUserActionHandler;
}

/** Anything that has lanes in the order in which they are shown. */
export interface LanesAccess {
  readonly lanes: readonly ChannelView[];
}

// The menu of the lanes area

/** What lies under the pointer when the menu opens. Services and menu providers get the same record. */
export interface ChannelsMenuContext {
  type: 'channels';
  channels: Channels;
  /** "display" for previews, which offer only what changes the view. */
  include: 'all' | 'display';
  channelUnderCursor?: ChannelView | undefined;
  selectionUnderCursor?: Selection | undefined;
  annotationUnderCursor?: object | undefined;
  regionUnderCursor?: { readonly id: string } | undefined;
}
