/*
 * Decides whether traces are drawn by WebGL or by the pixel drawer, and hands out drawers to
 * match. Importing the module is enough to register this choice, as its last statement does so.
 * The WebGL context is made on first request and then shared.
 */
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { LaneTraceDrawer } from 'libs/varn-channels/channels-interfaces';
import { setWebGlContextAccess, type WebGlContextAccess } from 'libs/varn-channels/data-driver/web-gl-context-access';
import { hasGraphicsCard } from './graphics-card';
import { PixelContext } from './pixel-context';
import { PixelTraceDrawer } from './pixel-trace-drawer';
import { createTraceDrawer } from './trace-drawer';
import { WebGlContextImpl } from './web-gl-context';

/**
 * Stays empty until the first request, so that importing this module makes no canvas.
 */
let instance: WebGlContextImpl | undefined;

/** The one WebGL context of this window for traces. */
export function getWebGlContext(): WebGlContextImpl {
  instance ??= new WebGlContextImpl();
  return instance;
}

/** Traces are drawn by the graphics card, or without WebGL where there is none. */
export class WebGlContextAccessImpl implements WebGlContextAccess {
  private context: WebGlContextImpl | PixelContext | undefined;

  constructor(private readonly hasCard = hasGraphicsCard) {}

  getInstance(): WebGlContextImpl | PixelContext {
    // The card is asked about once; the answer then holds for all later drawers of this object.
    this.context ??= this.hasCard() ? getWebGlContext() : new PixelContext();
    return this.context;
  }
  createTraceDrawer(lane: ChannelView, signalIndex: number, dataAccess: DatasetDataAccess): LaneTraceDrawer {
    const context = this.getInstance();
    return context instanceof PixelContext
      ? new PixelTraceDrawer(lane, signalIndex, dataAccess, context)
      : createTraceDrawer(lane, signalIndex, dataAccess, context);
  }
}

setWebGlContextAccess(new WebGlContextAccessImpl());
