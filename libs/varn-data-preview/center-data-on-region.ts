/*
 * Scrolls and zooms a preview so that a region of time sits in view with some room around it.
 * After init, a change of the region asks for a delayed centering, while the first positive width
 * of the view centers directly. Both paths end in centerDataOnRegion, which puts itself off during
 * a drag; dispose ends the watching and the waiting.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { compareStructural, reaction, when } from 'mobx';
import { kCenterDataTimeoutMs, kExpandFraction } from './preview-constants';

interface RegionOfTime {
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
}

/** Keeps a region in the middle of a preview. It waits until the region has come to rest, and for the end of any drag. */
export class CenterDataOnRegion {
  private pending: RequestTimeoutHandle | undefined;
  private stops: (() => void)[] = [];

  constructor(
    private readonly lanes: { readonly blocksView: BlocksView },
    private readonly region: RegionOfTime,
    private readonly onDidCenterData?: () => void,
    private readonly requestTimeoutFunc: typeof requestTimeout = requestTimeout,
  ) {}

  init(): void {
    const { blocksView } = this.lanes;
    this.stops = [
      reaction(
        () => [this.region.leftTickPos, this.region.rightTickPos].map(position => ({ ...position })),
        () => this.centerLater(),
        { equals: compareStructural },
      ),
      when(
        () => blocksView.width > 0,
        () => this.centerDataOnRegion(),
      ),
    ];
    this.centerDataOnRegion();
  }

  dispose(): void {
    for (const stop of this.stops) stop();
    clearRequestTimeout(this.pending);
  }

  centerDataOnRegion(): void {
    if ((getUIStore() as { currentMouseAction?: string } | undefined)?.currentMouseAction === 'dragging') {
      // Asks again after each delay until the drag is over.
      this.centerLater();
      return;
    }
    const { scrollable } = this.lanes.blocksView;
    // Nothing is retried here and the callback stays silent.
    if (!scrollable) return;
    scrollable.zoomAndScrollToRange(this.region.leftTickPos, this.region.rightTickPos, kExpandFraction);
    this.onDidCenterData?.();
  }

  private centerLater(): void {
    // The earlier handle goes along with each request and is replaced by the new one.
    this.pending = this.requestTimeoutFunc(() => this.centerDataOnRegion(), kCenterDataTimeoutMs, this.pending);
  }
}
