/** How a stimulus is made up: segments that follow each other, and how often the whole is repeated. */
import { QelEnumHRESULTs, SpecialSegmentLengths, SpecialTrainParams } from 'engine/protocol/enums';
import type { CalcVariableSys } from 'engine/protocol/types';

export class SegmentParams {
  readonly name: string;
  readonly flags: number;

  constructor(
    readonly input: number | CalcVariableSys = 0,
    readonly duration: number = SpecialSegmentLengths.kSegmentLengthFromSource,
    name?: unknown,
    flags: number = QelEnumHRESULTs.kQelHRSegmentMarker,
  ) {
    this.name = typeof name === 'string' ? name : '';
    this.flags = flags;
  }
}

/** null stands for "without end", and for no shortest period. */
export class TrainParams {
  readonly repeats: number;
  readonly scale: number;
  readonly preScaleOffset: number;
  readonly minPeriodSecs: number;
  readonly repeatLoopStartSegment: number;

  constructor(
    repeats: number | null = 1,
    scale: number | null = 1,
    preScaleOffset: number | null = 0,
    minPeriodSecs: number | null = SpecialTrainParams.kNoMinimumPeriod,
    repeatLoopStartSegment: number | null = 0,
  ) {
    this.repeats = repeats ?? SpecialTrainParams.kUnlimitedRepeats;
    this.scale = scale ?? 1;
    this.preScaleOffset = preScaleOffset ?? 0;
    this.minPeriodSecs = minPeriodSecs ?? SpecialTrainParams.kNoMinimumPeriod;
    this.repeatLoopStartSegment = repeatLoopStartSegment ?? 0;
  }
}
