/** What previews show of the chart, which stands above this library and supplies it as it loads. */
import type { SysTimeMode } from 'engine/protocol/enums';
import type { BlocksViewScrollbar } from 'libs/blocks-view/blocks-view-scrollbar';
import type { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';
import type { ComponentType } from 'react';

export interface PreviewParts {
  /** For lanes of the open project, whose time mode holds when there is no other. */
  makeTimeAxis(lanes: LaidOutChannels, timeMode?: SysTimeMode): object;
  timeAxisHeight: number;
  TimeAxis: ComponentType<{ model: object; headerWidth: number }>;
  Scrollbar: ComponentType<{ scrollbar: BlocksViewScrollbar }>;
  /** Lies over the traces: with it the view is scrolled and zoomed. */
  Pointer: ComponentType<{ channels: LaidOutChannels }>;
  /** Below the traces. */
  Regions: ComponentType<{ lanes: LaidOutChannels }>;
  /** Over the traces: lines between blocks, with a new scale where that changes. */
  BlockHeaders: ComponentType<{ lanes: LaidOutChannels }>;
  /** The heads of annotations above the lanes, and their lines through them. */
  AnnotationBar: ComponentType<{ lanes: LaidOutChannels }>;
  Annotations: ComponentType<{ lanes: LaidOutChannels }>;
  /** The marks of events over the traces, in lanes that have a model of them. */
  Events: ComponentType<{ lanes: LaidOutChannels }>;
  /** The values under the pointer. */
  Trackers: ComponentType<{ channelsPane: LaidOutChannels }>;
}

let parts: PreviewParts | undefined;

export const getPreviewParts = (): PreviewParts | undefined => parts;

export function supplyPreviewParts(supplied: PreviewParts): void {
  parts = supplied;
}
