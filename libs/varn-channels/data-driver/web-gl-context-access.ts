/**
 * The way from the lanes to what draws their traces. Drawing stands above this library: the module with the graphics context
 * gives its access here as it is loaded.
 */
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { Canvas } from 'libs/varn-canvas/canvas';
import type { ChannelView } from '../channel-view';
import type { ClientArea, LaneTraceDrawer } from '../channels-interfaces';

/** The one canvas of the window on which all traces are drawn before they are copied to where they are seen. */
export interface DrawingContext {
  /** False without WebGL, and while the graphics card has taken the context away: nothing can be drawn. */
  hasContext(): boolean;
  /** In pixels of the canvas. */
  readonly maxHeight: number;
  resizeBiggerIfNeeded(width: number, height: number): void;
  /** Clears the area; what is drawn until the next frame belongs to it, and nothing beside it is touched. */
  prepareForNewFrame(area?: ClientArea): void;
  copyOntoLayer(layer: Canvas, firstColumn: number, columns: number, area: ClientArea): void;
  /** Tells that all has to be drawn again. The returned function ends it. */
  onRestored(listener: () => void): () => void;
}

export interface WebGlContextAccess {
  /** Made on the first call. */
  getInstance(): DrawingContext;
  createTraceDrawer(lane: ChannelView, signalIndex: number, dataAccess: DatasetDataAccess): LaneTraceDrawer;
}

let installed: WebGlContextAccess | undefined;

export const getWebGlContextAccess = (): WebGlContextAccess | undefined => installed;

/** The returned function brings the one before back. */
export function setWebGlContextAccess(access: WebGlContextAccess | undefined): () => void {
  const before = installed;
  installed = access;
  return () => {
    installed = before;
  };
}
