import type { YRange } from 'engine/protocol/types';
import type { LinearScaling, ValueRange } from 'libs/chart-dataset/linear-scaling';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import type { Maybe } from 'libs/utility/maybe';
import { kChannelAdjustment, kWholeChannel } from './channels-constants';
import type { BlockOrWholeChannel, LaneBlocksView, TransformKind } from './channels-interfaces';
import { symmetricRangeFromUnitsRange } from './y-range';

/** The lane as its scale needs it. */
export interface ScaledLane {
  readonly dataHeight: number;
  readonly blocksView: LaneBlocksView;
  userTransform(kind: TransformKind): LinearScaling;
  channelDefaultYRangeInPrefixedUnits(block: BlockOrWholeChannel): Maybe<YRange>;
  getUnitName(block: BlockOrWholeChannel): string;
  uaScaleAndScrollYRange(deltaPixels: number, ratio: number): unknown;
  uaMouseWheelScroll(mouseY: number, deltaY: number): unknown;
  /** The range is symmetric. */
  uaSetYRange(range: ValueRange): unknown;
  uaSetDefaultScale(): unknown;
  uaAutoScale(): unknown;
  uaZoomIn(): unknown;
  uaZoomOut(): unknown;
}

/** A lane's scale as the view beside the lane shows it and hands gestures to it. */
export class ChannelScale {
  readonly menu = new ScaleContextMenu(this);

  constructor(private readonly lane: ScaledLane) {}

  get height(): number {
    return this.lane.dataHeight;
  }
  get transform(): LinearScaling {
    return this.lane.userTransform(kChannelAdjustment);
  }
  getDefaultRange(block: BlockOrWholeChannel): Maybe<YRange> {
    return this.lane.channelDefaultYRangeInPrefixedUnits(this.blockShown(block));
  }
  getUnitName(block: BlockOrWholeChannel): string {
    return this.lane.getUnitName(this.blockShown(block));
  }

  scaleAndScrollYRange(deltaPixels: number, scaleFactor: number): void {
    this.lane.uaScaleAndScrollYRange(deltaPixels, scaleFactor);
  }
  mouseWheelScroll(mouseY: number, deltaY: number): void {
    this.lane.uaMouseWheelScroll(mouseY, deltaY);
  }
  /** In the units that the scale shows. */
  setRange(range: ValueRange): void {
    const defaultRange = this.getDefaultRange(kWholeChannel).unwrapOrUndefined();
    if (defaultRange) this.lane.uaSetYRange(symmetricRangeFromUnitsRange(range, defaultRange));
  }
  setDefault(): void {
    this.lane.uaSetDefaultScale();
  }
  autoscale(): void {
    this.lane.uaAutoScale();
  }
  zoomIn(): void {
    this.lane.uaZoomIn();
  }
  zoomOut(): void {
    this.lane.uaZoomOut();
  }

  /** The units of the lane as a whole are those at the left edge of the view. */
  private blockShown(block: BlockOrWholeChannel): number {
    return block === kWholeChannel ? (this.lane.blocksView.scrollable?.blockContainingUnitsAtLeft ?? 0) : block;
  }
}

export class ScaleContextMenu {
  constructor(private readonly scale: Pick<ChannelScale, 'autoscale'>) {}

  get items(): readonly ContextMenuItem[] {
    return [
      {
        label: 'Autoscale',
        ariaLabel: 'Automatically adjust the scale range',
        enabled: true,
        callback: () => this.scale.autoscale(),
      },
    ];
  }
}
