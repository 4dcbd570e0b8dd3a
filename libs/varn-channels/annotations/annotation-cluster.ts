import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { kAnnotationHalfWidthPixels, kEmptyClusterErrorText } from './annotation-constants';
import type { LaneAnnotation } from './annotation-store';

interface VirtualPixels {
  tickPosToVirtualPix(position: TickPositionRecord): number;
}

/** Annotations that stand too close to have heads of their own, in the order of time. */
export class AnnotationCluster {
  constructor(
    readonly annotations: readonly LaneAnnotation[],
    /** Of all of them. */
    readonly signalIds: readonly SignalId[],
    readonly blocksView: VirtualPixels,
  ) {}

  get first(): LaneAnnotation {
    return existing(this.annotations[0]);
  }
  get last(): LaneAnnotation {
    return existing(this.annotations.at(-1));
  }
  /** With the heads, in virtual pixels. */
  get leftPixel(): number {
    return this.blocksView.tickPosToVirtualPix(this.first.tickPos) - kAnnotationHalfWidthPixels;
  }
  get rightPixel(): number {
    return this.blocksView.tickPosToVirtualPix(this.last.tickPos) + kAnnotationHalfWidthPixels;
  }
}

function existing(annotation: LaneAnnotation | undefined): LaneAnnotation {
  if (!annotation) throw new Error(kEmptyClusterErrorText);
  return annotation;
}
