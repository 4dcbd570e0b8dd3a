import { computed, observable, reaction, runInAction } from 'mobx';
import type { BlocksView } from './blocks-view';
import { ScrollOrigin } from './scroll-origin';
import type { ScrollableBlocksViewBase } from './scrollable-blocks-view-base';

/**
 * Keeps a scrollbar and a view in step. A scrollbar also reports scrolls that only echo a move of the view, as when the view
 * follows a recording: those must not count as the user's, or they would end the following.
 */
export class BlocksViewScrollbar {
  /** The view was moved by others since the scrollbar last moved it. */
  @observable accessor needScrollbarUpdate = true;
  /** Where the view went when the scrollbar last moved it. */
  @observable accessor lastPositionFromMyself: number | undefined;
  private autorunDisposer: (() => void) | undefined;

  /** Fails for a view that does not scroll. */
  constructor(readonly blocksView: BlocksView) {
    this.reactToProgrammaticLeftEdgeChanges();
    this.lastPositionFromMyself = this.scrollable.leftEdgeVirtualPixel;
  }

  get scrollable(): ScrollableBlocksViewBase {
    const { scrollable } = this.blocksView;
    if (!scrollable) throw new Error();
    return scrollable;
  }

  reactToProgrammaticLeftEdgeChanges(): void {
    this.dispose();
    this.autorunDisposer = reaction(
      () => this.scrollable.leftEdgeVirtualPixel,
      leftEdge => this.externalScroll(leftEdge),
      { fireImmediately: true },
    );
  }

  dispose(): void {
    this.autorunDisposer?.();
    this.autorunDisposer = undefined;
  }

  /** Whether the scrollbar stands where it should without being told. */
  @computed get lastPositionChangeWasFromMe(): boolean {
    return (
      !this.needScrollbarUpdate &&
      this.lastPositionFromMyself === this.scrollable.leftEdgeVirtualPixel &&
      !this.scrollable.isRecordingAndAutoscroll()
    );
  }

  beginDrag(): void {
    this.scrollable.userDragStartedOrStopped(true);
  }
  endDrag(): void {
    this.scrollable.userDragStartedOrStopped(false);
  }

  /** Without a pixel: a scroll that the user did not make, wherever it led. */
  externalScroll(virtualPixel?: number): void {
    if (virtualPixel === undefined || virtualPixel !== this.lastPositionFromMyself) this.needScrollbarUpdate = true;
  }

  userScroll(virtualPixel: number): void {
    runInAction(() => {
      const origin = this.needScrollbarUpdate ? ScrollOrigin.Programmatic : ScrollOrigin.UserDriven;
      this.scrollable.uaSetLeftEdge(virtualPixel, origin);
      this.lastPositionFromMyself = this.scrollable.leftEdgeVirtualPixel;
      this.needScrollbarUpdate = false;
    });
  }
}
