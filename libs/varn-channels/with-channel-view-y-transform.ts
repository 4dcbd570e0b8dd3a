import type { YRange } from 'engine/protocol/types';
import type { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { partitionTickRangeIntoSubRangesSharingSameUnits } from 'libs/chart-dataset/block-range-queries';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import { LinearScaling, type Scaling, type ValueRange } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { TickPosition, type TickPositionRecord, type TickRange } from 'libs/chart-dataset/types';
import {
  calculateNewCompressionOnMouseWheel,
  calculateYScaleChangeOnZoomButtonClick,
} from 'libs/chart-pane/zoom-scroll';
import { objectNoRefs, varnSerializable } from 'libs/persistence/index';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { action, observableRef, runInAction, when } from 'mobx';
import {
  autoscaleChannel,
  fetchAutoscaleRanges,
  firstBlocksOfUnits,
  type LaneAutoscale,
  partitionSignalsIntoSubsetsSharingSameUnprefixedUnits,
  type SignalAutoscale,
  toLaneTransforms,
} from './autoscale';
import { ChannelScale } from './channel-scale';
import type { ChannelView } from './channel-view';
import type { ChannelViewBase } from './channel-view-base';
import { ChannelViewYState } from './channel-view-state';
import { kChannelAdjustment, kWholeChannel } from './channels-constants';
import type { BlockOrWholeChannel, TransformKind } from './channels-interfaces';
import { animate, interpolateLinearTransform, kTransformAnimationMs } from './transform-animation';
import { scaleAndScrollYRange, scaleRange } from './y-range';

/** Called with the new scales, or with nothing when the lane keeps those it has. */
export type AutoscaleCompletion = (fitted?: LaneAutoscale) => void;

/**
 * One change of a lane's scale that takes a while. Whatever changes the scale after it ends it, so that an undo, for one, is
 * not overwritten by what was under way.
 */
export interface ScaleChange {
  readonly isCurrent: boolean;
  show(transform: Scaling): void;
}

/** Gives a lane its vertical scale: one transform for all blocks, and one for each signal where units differ. */
export function withChannelViewYTransform<Base extends Constructor<ChannelViewBase>>(BaseClass: Base) {
  return class WithChannelViewYTransform extends BaseClass {
    @varnSerializable(objectNoRefs()) @observableRef accessor channelViewYState = new ChannelViewYState();
    readonly scale = new ChannelScale(this);
    latestScaleChange: ScaleChange | undefined;
    private stopWaiting: (() => void) | undefined;
    /** Ends when the lane has the scale that was asked for last, unless that waits for the lane to be shown. */
    fitting: Promise<void> | undefined;

    get activeSignalIndex(): number {
      return this.channelViewYState.activeSignalIndex;
    }
    set activeSignalIndex(index: number) {
      this.channelViewYState.activeSignalIndex = index;
    }

    override dispose(): void {
      this.stopWaiting?.();
      this.latestScaleChange = undefined;
      super.dispose();
    }

    // The transform. Transforms are replaced and never changed.

    userTransform = (_kind: TransformKind): LinearScaling => this.channelViewYState.transform;

    @action setTransform(_kind: TransformKind, transform: LinearScaling): void {
      this.beginScaleChange().show(transform);
    }
    setYRange(transform: LinearScaling): void {
      this.setTransform(kChannelAdjustment, transform);
    }
    setYZoom(factor: number): void {
      this.setTransform(kChannelAdjustment, this.zoomed(factor));
    }

    /** Ends whatever was changing the scale. */
    beginScaleChange(): ScaleChange {
      this.stopWaiting?.();
      this.channelViewYState.scaleWillChange();
      const lane = this;
      const change: ScaleChange = {
        get isCurrent() {
          return lane.latestScaleChange === change;
        },
        show(transform) {
          if (this.isCurrent) lane.channelViewYState.transform = LinearScaling.fromTransform(transform);
        },
      };
      this.latestScaleChange = change;
      return change;
    }

    /** About the middle of the lane. */
    private zoomed(factor: number): LinearScaling {
      return new LinearScaling(factor, this.channelViewYState.transform.offset);
    }

    // What users do to the scale

    uaZoomIn = (): void => this.uaZoom('in');
    uaZoomOut = (): void => this.uaZoom('out');
    private uaZoom(direction: 'in' | 'out'): void {
      this.requestRange(this.zoomed(calculateYScaleChangeOnZoomButtonClick(direction, this.transform.factor)));
    }

    uaMouseWheelScroll = (mouseY: number, deltaY: number): void =>
      this.requestRange(this.calcMouseWheelScroll(mouseY, deltaY));

    /** What is under the mouse stays there. */
    calcMouseWheelScroll(mouseY: number, deltaY: number): LinearScaling {
      const { factor, offset } = this.transform;
      const newFactor = calculateNewCompressionOnMouseWheel(deltaY, factor);
      const heightOfMouse = 1 - mouseY / this.dataHeight;
      const valueUnderMouse = offset + (heightOfMouse - 0.5) * factor;
      return new LinearScaling(newFactor, valueUnderMouse - (newFactor / factor) * (valueUnderMouse - offset));
    }

    uaScaleAndScrollYRange = (deltaPixels: number, ratio: number): void =>
      this.requestRange(scaleAndScrollYRange(this.transform, deltaPixels, ratio, this.dataHeight));

    uaSetYRange = (symmetricRange: ValueRange): void => {
      const result = LinearScaling.fromSymmetricRange(symmetricRange);
      if (result.isError) throw new Error(`Bad scaling transform: ${result.error}`);
      this.requestRange(result.value);
    };

    uaSetDefaultScale = (): void => {
      this.userActionHandler('set-default-scale', this.asLane, this.originalRange());
    };

    /** Over what can be seen. */
    uaAutoScale = (): void => {
      const { left, right } = this.visibleRange();
      const inputs = { ...this.originalRange(), leftTickPos: left, rightTickPos: right };
      this.userActionHandler('set-auto-scale', this.asLane, inputs);
    };

    /** Not undoable. */
    zoom(direction: 'in' | 'out'): void {
      this.requireDescriptor();
      if (this.scale.getDefaultRange(kWholeChannel).isNone) return;
      this.setYZoom(calculateYScaleChangeOnZoomButtonClick(direction, this.transform.factor));
    }

    private requestRange(newRangeTransform: LinearScaling): void {
      this.userActionHandler('set-y-range', this.asLane, { ...this.originalRange(), newRangeTransform });
    }
    private originalRange() {
      return { channelDescriptorId: this.requireDescriptor().id, originalRangeTransform: this.transform };
    }
    private requireDescriptor() {
      const { descriptor } = this;
      if (!descriptor) throw new Error('No channel descriptor found');
      return descriptor;
    }
    private get transform(): LinearScaling {
      return this.channelViewYState.transform;
    }
    private get asLane(): ChannelView {
      return this as unknown as ChannelView;
    }

    // Autoscale

    /** The lane's signals can be asked for their data. */
    get signalsAreReady(): boolean {
      return this.empty || this.signals.some(({ id }) => id.zorbelId !== undefined);
    }
    /** There is nothing to fit the scale to. */
    get showDefaultEmptyRange(): boolean {
      return this.empty;
    }

    /**
     * Glides to the scale that shows all data between the two positions, by default those at the borders of the view, once
     * the lane has its signals, and a width where the borders count. With a completion the lane keeps its scale, and the
     * caller gets the new one.
     */
    autoScale(left?: TickPositionRecord, right?: TickPositionRecord, onComplete?: AutoscaleCompletion): void {
      if (!onComplete) this.beginScaleChange();
      const isReady = () => (this.blocksView.width > 0 || Boolean(left && right)) && this.signalsAreReady;
      if (isReady()) {
        this._autoScale(left, right, onComplete);
        return;
      }
      this.stopWaiting?.();
      const stop = when(isReady, () => {
        this.stopWaiting = undefined;
        this._autoScale(left, right, onComplete);
      });
      this.stopWaiting = () => {
        this.stopWaiting = undefined;
        stop();
        onComplete?.();
      };
    }

    _autoScale(left?: TickPositionRecord, right?: TickPositionRecord, onComplete?: AutoscaleCompletion): void {
      if (this.showDefaultEmptyRange || !this.blocksView.hasData) {
        onComplete?.();
        return;
      }
      const visible = this.visibleRange();
      const { blockHeaderTypes, dataAccess } = this.dataset;
      const range = { left: left ?? visible.left, right: this.withinData(right ?? visible.right) };
      this.fitting = this.fetchAllAutoscaleRanges(range, blockHeaderTypes, dataAccess, onComplete);
    }

    private visibleRange(): TickRange {
      const { scrollable } = this.blocksView;
      return {
        left: scrollable?.leftTickPos ?? new TickPosition(0, 0),
        right: scrollable?.rightTickPos ?? new TickPosition(),
      };
    }
    /** No position at all stands for the end of the data. */
    private withinData(position: TickPositionRecord): TickPositionRecord {
      return position.blockIndex < 0 ? new TickPosition(this.dataset.getNumberOfBlocks() - 1) : position;
    }

    /** Never fails: a lane whose data cannot be had keeps its scale. */
    async fetchAllAutoscaleRanges(
      tickRange: TickRange,
      blockHeaderTypes: readonly BlockHeaderType[],
      dataAccess: Pick<DatasetDataAccess, 'getAutoscaledRangeImpl'>,
      onComplete?: AutoscaleCompletion,
    ): Promise<void> {
      const { signals, latestScaleChange } = this;
      const signalIds = signals.map(({ id }) => id);
      try {
        const fetched = await Promise.all(
          partitionTickRangeIntoSubRangesSharingSameUnits(tickRange, blockHeaderTypes).map(part =>
            fetchAutoscaleRanges(dataAccess, { signalIds, tickRange: part }),
          ),
        );
        if (!onComplete && latestScaleChange !== this.latestScaleChange) return;
        const blocks = firstBlocksOfUnits(tickRange, blockHeaderTypes);
        const groups = partitionSignalsIntoSubsetsSharingSameUnprefixedUnits(signals, blocks);
        const ranges = autoscaleChannel(signals, blockHeaderTypes, tickRange, fetched);
        const results = signals.flatMap((signal, index) => {
          const yRangeRel = ranges[index]?.unwrapOrUndefined();
          const siblings = groups.find(group => group.includes(signal)) ?? [signal];
          return yRangeRel ? [{ signal, yRangeRel, siblings }] : [];
        });
        this.applyAutoScaleChannelResult(results, tickRange.left.blockIndex, onComplete);
      } catch (error) {
        console.warn('A channel keeps its scale, since its data could not be read', error);
        onComplete?.();
      }
    }

    applyAutoScaleChannelResult(
      results: readonly SignalAutoscale[],
      leftBlockIndex: number,
      onComplete?: AutoscaleCompletion,
    ): void {
      const reference = this.activeOrfirstSignalWithDataInBlock(leftBlockIndex).unwrapOrUndefined();
      const fitted = toLaneTransforms(results, reference, leftBlockIndex);
      if (onComplete) {
        onComplete(fitted);
        return;
      }
      this.fitSignals(fitted);
      const { transform } = fitted;
      if (!Number.isFinite(transform.factor)) return;
      const change = this.latestScaleChange ?? this.beginScaleChange();
      if (this.blocksView.width === 0) {
        runInAction(() => change.show(transform)); // nobody sees it glide
        return;
      }
      const { dataset, channelsRef, descriptorId } = this;
      // Several stacks may show the same channel.
      const key = [this._typeId_, dataset.id, 'channelViewYState.transform', descriptorId, channelsRef.id].join('.');
      const show = (next: Scaling) => change.show(next);
      animate<Scaling>(this.transform, transform, kTransformAnimationMs, interpolateLinearTransform, show, key);
    }

    // Signals among others

    signalTransform(signal: SignalKey): LinearScaling | undefined {
      const key = keyOf(signal);
      return key ? this.channelViewYState.signalTransforms.get(key) : undefined;
    }
    /** To the lane's own new scale, for which they were worked out. */
    @action fitSignals({ signalTransforms }: LaneAutoscale): void {
      for (const { signal, transform } of signalTransforms) this.setSignalTransform(signal.id, transform);
    }
    private setSignalTransform(signal: SignalKey, transform: LinearScaling): void {
      const key = keyOf(signal);
      if (!key) return;
      this.channelViewYState.signalTransforms.set(key, transform);
      this.channelViewYState.fits.delete(key);
    }
    /** For blocks with mixed units; the range is a part of the signal's default range. */
    setSignalYRange(signal: Signal, relativeRange: ValueRange): void {
      const wanted = LinearScaling.scalingFromRelativeRange(relativeRange);
      this.setSignalTransform(signal, wanted.appliedAfter(this.transform.inversed()));
    }

    areBlockUnitsMixed(block: BlockOrWholeChannel): boolean {
      if (typeof block !== 'number') return false;
      let name: string | undefined;
      for (const signal of this.signals) {
        const unit = signal.getUnit(block).unwrapOrUndefined();
        if (!unit) continue;
        name ??= unit.unprefixedUnitName;
        if (unit.unprefixedUnitName !== name) return true;
      }
      return false;
    }
    getUnitName(block: BlockOrWholeChannel): string {
      if (typeof block !== 'number') return '';
      if (this.areBlockUnitsMixed(block)) return kMixedUnits;
      const reference = this.activeOrfirstSignalWithDataInBlock(block);
      return reference.andThen(signal => signal.getUnit(block)).unwrapOrUndefined()?.unitName ?? '';
    }

    firstSignalWithDataInBlock(block: BlockOrWholeChannel): Maybe<Signal> {
      return typeof block === 'number' ? maybe(this.signals.find(signal => hasScale(signal, block))) : None();
    }
    /** Whose units and default range the scale shows. */
    activeOrfirstSignalWithDataInBlock(block: BlockOrWholeChannel): Maybe<Signal> {
      const active = this.signals[this.activeSignalIndex];
      return active && typeof block === 'number' && hasScale(active, block)
        ? Some(active)
        : this.firstSignalWithDataInBlock(block);
    }

    /** What the lane shows at its default scale, in the units of the signal, or else of the reference. */
    channelDefaultYRangeInPrefixedUnits(block: BlockOrWholeChannel, signal?: Signal): Maybe<YRange> {
      return this.channelDefaultYRangeInPrefixedUnitsImpl(block, signal, this.areBlockUnitsMixed(block));
    }
    channelDefaultYRangeInPrefixedUnitsImpl(
      block: BlockOrWholeChannel,
      signal: Signal | undefined,
      isMixed: boolean,
    ): Maybe<YRange> {
      if (typeof block !== 'number') return None();
      const reference = this.activeOrfirstSignalWithDataInBlock(block).unwrapOrUndefined();
      const range = isMixed ? undefined : reference?.getDefaultRange(block).unwrapOrUndefined();
      if (!range) return (signal ?? reference)?.getDefaultRange(block) ?? None();
      const scaleToUnits = signal?.getDefaultRange(block).unwrapOrUndefined()?.scaleToUnits ?? range.scaleToUnits;
      return Some({ ...scaleRange(range, range.scaleToUnits / scaleToUnits), scaleToUnits });
    }

    /** The values of the signal at the lane's bottom and top. */
    channelYRangeInPrefixedUnits(block: BlockOrWholeChannel, signal: Signal): Maybe<YRange> {
      const isMixed = this.areBlockUnitsMixed(block);
      return this.channelDefaultYRangeInPrefixedUnitsImpl(block, signal, isMixed).map(range => ({
        ...range,
        ...this.transformRange(range, signal, isMixed),
      }));
    }
    transformRange(range: ValueRange, signal: SignalKey, isMixed: boolean): ValueRange {
      const own = isMixed ? this.signalTransform(signal) : undefined;
      return this.transform.scaleDefaultRange(own ? own.scaleDefaultRange(range) : range);
    }
  };
}

export const kMixedUnits = 'mixed units';

type SignalKey = SignalId | Pick<Signal, 'id'>;

/** The same for copies of the signal, and before and after the engine knows it. */
const keyOf = (signal: SignalKey): string => (signal instanceof SignalId ? signal : signal.id).localId;

const hasScale = (signal: Signal, block: number): boolean =>
  signal.getDefaultRange(block).isSome && signal.getUnit(block).isSome;
