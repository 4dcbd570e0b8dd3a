import { Err, Ok, type Result } from 'libs/utility/result';
import { declareStoredNumbers } from './stored-numbers';

export interface Scaling {
  factor: number;
  offset: number;
}
export interface ValueRange {
  min: number;
  max: number;
}

/**
 * Which part of a signal's default range a lane shows. Both are measured from -0.5 at the bottom to +0.5 at the top: at the
 * height y the lane shows the value offset + factor·y of the default range.
 */
export class LinearScaling implements Scaling {
  /** Shows the default range. Shared: never change it. */
  static readonly identity: Readonly<LinearScaling> = new LinearScaling(1, 0);

  constructor(
    public factor = 1,
    public offset = 0,
  ) {}

  static fromTransform({ factor, offset }: Scaling): LinearScaling {
    return new LinearScaling(factor, offset);
  }

  /** Values at the lane's top and bottom, in the measure above. */
  static scalingFromSymmetricRangeValues(top: number, bottom: number): LinearScaling {
    return new LinearScaling(top - bottom, (top + bottom) / 2);
  }

  static fromSymmetricRange({ min, max }: ValueRange): Result<LinearScaling> {
    if (!Number.isFinite(min) || !Number.isFinite(max)) return Err('The range needs a number for each end.');
    if (min === max) return Err('The range has no height.');
    return Ok(LinearScaling.scalingFromSymmetricRangeValues(max, min));
  }

  /** The range is 0 at the bottom of the default range and 1 at its top. */
  static scalingFromRelativeRange({ min, max }: ValueRange): LinearScaling {
    return LinearScaling.scalingFromSymmetricRangeValues(max - 0.5, min - 0.5);
  }

  static fromUnitsRange(shown: ValueRange, defaultRange: ValueRange): Result<LinearScaling> {
    const { span, middle } = measure(defaultRange);
    const wanted = measure(shown);
    const scaling = new LinearScaling(wanted.span / span, (wanted.middle - middle) / span);
    const isPossible = Number.isFinite(scaling.factor) && Number.isFinite(scaling.offset);
    return isPossible ? Ok(scaling) : Err('The signal has no range to compare with.');
  }

  /** First the other one, then this. */
  appliedAfter(other: Scaling): LinearScaling {
    return new LinearScaling(this.factor * other.factor, this.offset + this.factor * other.offset);
  }
  inversed(): LinearScaling {
    return new LinearScaling(1 / this.factor, -this.offset / this.factor);
  }
  clone(): LinearScaling {
    return LinearScaling.fromTransform(this);
  }

  /** The values that the lane shows, in the units of the default range. */
  scaleDefaultRange(defaultRange: ValueRange): ValueRange {
    const { span, middle } = measure(defaultRange);
    return {
      min: middle + (this.offset - this.factor / 2) * span,
      max: middle + (this.offset + this.factor / 2) * span,
    };
  }
  scaleDefaultRangeEx<Range extends ValueRange & { scaleToUnits: number }>(defaultRange: Range): Range {
    return { ...defaultRange, ...this.scaleDefaultRange(defaultRange) };
  }
  /** The default range with which the lane would show these values. */
  invScaleDefaultRange(shown: ValueRange): ValueRange {
    return this.inversed().scaleDefaultRange(shown);
  }
}

declareStoredNumbers(LinearScaling, 'factor', 'offset');

export const transformsAreEqual = (a: Scaling, b: Scaling): boolean => a.factor === b.factor && a.offset === b.offset;

const measure = ({ min, max }: ValueRange) => ({ span: max - min, middle: (min + max) / 2 });
