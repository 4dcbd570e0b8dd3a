/** Changes of the heights of lanes, of which no history tells. The layout of the lanes makes them. */
import { UntrackedUserAction } from 'libs/undohistory/index';
import type { ChannelView } from './channel-view';

interface Layout {
  setChannelHeights(heights: readonly number[]): void;
  toggleMaximumHeightForChannel(lane?: ChannelView): void;
  resetAllChannelHeights(): void;
}

/** While a separator is dragged: one height for each lane. */
export class SetAllChannelHeightsAction extends UntrackedUserAction {
  constructor(
    private readonly layout: Pick<Layout, 'setChannelHeights'>,
    private readonly heights: readonly number[],
  ) {
    super();
  }
  do(): void {
    this.layout.setChannelHeights(this.heights);
  }
}

export class ToggleMaximizeChannelHeightAction extends UntrackedUserAction {
  constructor(
    private readonly layout: Pick<Layout, 'toggleMaximumHeightForChannel'>,
    private readonly laneUnderCursor: ChannelView | undefined,
  ) {
    super();
  }
  do(): void {
    this.layout.toggleMaximumHeightForChannel(this.laneUnderCursor);
  }
}

export class ResetChannelHeightsAction extends UntrackedUserAction {
  constructor(private readonly layout: Pick<Layout, 'resetAllChannelHeights'>) {
    super();
  }
  do(): void {
    this.layout.resetAllChannelHeights();
  }
}
