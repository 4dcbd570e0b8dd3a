import { type Scaling, transformsAreEqual } from 'libs/chart-dataset/linear-scaling';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { PromiseWithResolve } from 'libs/utility/promise';
import { NewestWish, type Wish } from 'libs/varn-effects/newest-wish';
import { runInAction } from 'mobx';
import type { LaneAutoscale } from './autoscale';
import type { ChannelView } from './channel-view';
import { kChannelAdjustment } from './channels-constants';
import { throttle } from './throttle';
import { animate, interpolateLinearTransforms, kTransformAnimationMs } from './transform-animation';

const kPeriodMs = 1200;

interface Stack {
  readonly id: number;
  readonly lanes: readonly ChannelView[];
  readonly dataset: { readonly id: string };
}

/** Fits all lanes of a stack to their data together. A newer run replaces the one before. */
export class AllLanesAutoscale {
  private readonly runs = new NewestWish();
  private range: [left?: TickPositionRecord, right?: TickPositionRecord] = [];
  /** Of each lane, when the latest run was asked for: a scale that it was given since then stays. */
  private changesBefore = new Map<ChannelView, unknown>();
  /** Ends when the lanes have the scales of the latest run. Only for a range that was given: the view may have none yet. */
  fitting: Promise<void> | undefined;

  constructor(private readonly stack: Stack) {}

  /** One that has to wait for its turn is done with the range that was asked for last. */
  request(left?: TickPositionRecord, right?: TickPositionRecord): void {
    this.range = [left, right];
    this.changesBefore = new Map(this.stack.lanes.map(lane => [lane, lane.latestScaleChange]));
    this.run();
  }
  private readonly run = throttle(() => {
    const fitting = new PromiseWithResolve();
    const run = this.runs.begin(() => {
      clearTimeout(timer);
      fitting.resolve();
    });
    this.fitting = this.range.every(position => position !== undefined) ? fitting.promise : undefined;
    // The borders of the view may just be changing.
    const timer = setTimeout(() => void this.fit(run, ...this.range).then(() => fitting.resolve()));
  }, kPeriodMs);

  /** Of a request that waits for its turn. */
  beginNow(): void {
    this.run.hurry();
  }

  /** Also drops a request that waits for its turn. */
  cancel(): void {
    this.run.cancel();
    this.runs.giveUp();
  }

  private async fit(run: Wish, left?: TickPositionRecord, right?: TickPositionRecord): Promise<void> {
    try {
      const { dataset, id } = this.stack;
      const { changesBefore } = this;
      const lanes = this.stack.lanes.filter(
        lane => !changesBefore.has(lane) || changesBefore.get(lane) === lane.latestScaleChange,
      );
      const changes = lanes.map(lane => lane.beginScaleChange());
      // The next run may have been asked for already.
      for (const lane of lanes) changesBefore.set(lane, lane.latestScaleChange);
      const fitted = await Promise.all(lanes.map(lane => fitLane(lane, left, right)));
      if (!run.isNewest) return;
      const before = lanes.map(lane => lane.userTransform(kChannelAdjustment));
      const after = before.map((transform, index) => fitted[index]?.transform ?? transform);
      if (!after.every(({ factor }) => Number.isFinite(factor))) return;

      runInAction(() => {
        lanes.forEach((lane, index) => {
          const scales = fitted[index];
          if (scales) lane.fitSignals(scales);
        });
      });
      const show = (transforms: readonly Scaling[]) => {
        transforms.forEach((transform, index) => {
          if (!transformsAreEqual(transform, before[index] ?? transform)) changes[index]?.show(transform);
        });
      };
      if (lanes.every(({ blocksView }) => blocksView.width === 0)) {
        runInAction(() => show(after)); // nobody sees them glide
        return;
      }
      const key = [id, dataset.id, 'channels.transform'].join('.');
      animate<readonly Scaling[]>(before, after, kTransformAnimationMs, interpolateLinearTransforms, show, key);
    } catch (error) {
      console.warn('autoscaleAll Transforms rejected', error);
    }
  }
}

/** A lane that the engine does not know yet must not keep the others waiting. */
const fitLane = (
  lane: ChannelView,
  left: TickPositionRecord | undefined,
  right: TickPositionRecord | undefined,
): Promise<LaneAutoscale | undefined> =>
  lane.signalsAreReady ? new Promise(resolve => lane.autoScale(left, right, resolve)) : Promise.resolve(undefined);
