/*
 * Waits for the visible range to stop moving before it calls back. A MobX reaction watches the
 * left and right tick positions, and each change asks for the timeout anew with the previous
 * handle, so that one request is pending at a time. init() starts the watching; dispose() ends it
 * and clears what is pending.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import { compareStructural, reaction } from 'mobx';
import { kAutoscaleDataTimeoutMs } from './preview-constants';

/** Autoscales lanes whenever the range of time that they show has come to rest. */
export class ContinuousAutoscalerImpl {
  private autoscaleTimeout: RequestTimeoutHandle | undefined;
  private stopObserving: (() => void) | undefined;

  constructor(
    private readonly lanes: { readonly blocksView: BlocksView },
    private readonly autoscaleLanes: () => void,
    private readonly requestTimeoutFunc: typeof requestTimeout = requestTimeout,
  ) {}

  init(): void {
    this.stopObserving = reaction(
      () => {
        const { scrollable } = this.lanes.blocksView;
        // Copies, so that the structural comparison still notices a position that was changed in
        // place.
        return scrollable && [scrollable.leftTickPos, scrollable.rightTickPos].map(position => ({ ...position }));
      },
      () => {
        this.autoscaleTimeout = this.requestTimeoutFunc(
          this.autoscaleLanes,
          kAutoscaleDataTimeoutMs,
          this.autoscaleTimeout,
        );
      },
      { fireImmediately: true, equals: compareStructural },
    );
  }

  dispose(): void {
    clearRequestTimeout(this.autoscaleTimeout);
    this.stopObserving?.();
  }
}
