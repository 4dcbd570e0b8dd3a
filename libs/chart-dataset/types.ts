/**
 * Points and ranges of recorded time: a block, and an offset in it that may hold a fraction of a tick. Everything here
 * takes plain records, so that what the engine answers and what was stored compares like a `TickPosition`.
 */
import type * as Sys from 'engine/protocol/types';
import { declareStoredNumbers } from './stored-numbers';

export interface TickPositionRecord extends Sys.TickPosition {}

export interface TickRange<Position extends TickPositionRecord = TickPositionRecord> {
  left: Position;
  right: Position;
}

/** The block decides before the offset. Only equality rounds, to whole ticks: 10.2 is less than 10.4 and equal to it. */
export const TickPositionHelpers = {
  isEqualTo(a: TickPositionRecord, b: TickPositionRecord): boolean {
    return a.blockIndex === b.blockIndex && Math.round(a.offsetInBlock) === Math.round(b.offsetInBlock);
  },

  isGreaterThan(a: TickPositionRecord, b: TickPositionRecord): boolean {
    return a.blockIndex > b.blockIndex || (a.blockIndex === b.blockIndex && a.offsetInBlock > b.offsetInBlock);
  },

  isLessThan(a: TickPositionRecord, b: TickPositionRecord): boolean {
    return a.blockIndex < b.blockIndex || (a.blockIndex === b.blockIndex && a.offsetInBlock < b.offsetInBlock);
  },

  isGreaterThanOrEqualTo(a: TickPositionRecord, b: TickPositionRecord): boolean {
    return TickPositionHelpers.isGreaterThan(a, b) || TickPositionHelpers.isEqualTo(a, b);
  },

  isLessThanOrEqualTo(a: TickPositionRecord, b: TickPositionRecord): boolean {
    return TickPositionHelpers.isLessThan(a, b) || TickPositionHelpers.isEqualTo(a, b);
  },

  /** One of the two objects given, the second when they are the same point. */
  min<Position extends TickPositionRecord>(a: Position, b: Position): Position {
    return TickPositionHelpers.isLessThan(a, b) ? a : b;
  },

  max<Position extends TickPositionRecord>(a: Position, b: Position): Position {
    return TickPositionHelpers.isGreaterThan(a, b) ? a : b;
  },

  /** Blocks count before ticks. Of two blocks equally far from the point, one on each side, the earlier is closer. */
  isCloserThan(a: TickPositionRecord, b: TickPositionRecord, point: TickPositionRecord): boolean {
    const blocksFromA = Math.abs(a.blockIndex - point.blockIndex);
    const blocksFromB = Math.abs(b.blockIndex - point.blockIndex);
    if (blocksFromA !== blocksFromB) return blocksFromA < blocksFromB;
    if (a.blockIndex !== b.blockIndex) return a.blockIndex < b.blockIndex;
    return Math.abs(a.offsetInBlock - point.offsetInBlock) < Math.abs(b.offsetInBlock - point.offsetInBlock);
  },

  /** False for a point in the header in front of a block, and for a record that lacks a number. */
  isValid({ blockIndex, offsetInBlock }: Partial<TickPositionRecord>): boolean {
    return isCount(blockIndex) && isCount(offsetInBlock);
  },

  /** Nothing when the ranges do not meet; ranges that touch have one point in common. */
  rangeIntersection<Position extends TickPositionRecord>(
    r1: TickRange<Position>,
    r2: TickRange<Position>,
  ): TickRange<Position> | undefined {
    const [earlier, later] = TickPositionHelpers.isLessThan(r1.left, r2.left) ? [r1, r2] : [r2, r1];
    if (TickPositionHelpers.isLessThan(earlier.right, later.left)) return undefined;
    return {
      left: TickPositionHelpers.max(earlier.left, later.left),
      right: TickPositionHelpers.min(earlier.right, later.right),
    };
  },

  rangesIntersect(r1: TickRange, r2: TickRange): boolean {
    return TickPositionHelpers.rangeIntersection(r1, r2) !== undefined;
  },
};

const isCount = (value: number | undefined): boolean => Number.isFinite(value) && Number(value) >= 0;

/** Without arguments no position at all; with a block alone, the end of that block. */
export class TickPosition implements TickPositionRecord {
  constructor(
    public blockIndex = -1,
    public offsetInBlock = Number.MAX_SAFE_INTEGER,
  ) {}

  static from({ blockIndex, offsetInBlock }: TickPositionRecord): TickPosition {
    return new TickPosition(blockIndex, offsetInBlock);
  }

  clone(): TickPosition {
    return TickPosition.from(this);
  }
  write(): TickPositionRecord {
    return writeTickPosition(this);
  }

  set(other?: TickPositionRecord): this {
    if (other) {
      this.offsetInBlock = other.offsetInBlock;
      this.blockIndex = other.blockIndex;
    }
    return this;
  }

  isEqualTo(other: TickPositionRecord): boolean {
    return TickPositionHelpers.isEqualTo(this, other);
  }
  isGreaterThan(other: TickPositionRecord): boolean {
    return TickPositionHelpers.isGreaterThan(this, other);
  }
  isGreaterThanOrEqualTo(other: TickPositionRecord): boolean {
    return TickPositionHelpers.isGreaterThanOrEqualTo(this, other);
  }
  isLessThan(other: TickPositionRecord): boolean {
    return TickPositionHelpers.isLessThan(this, other);
  }
  isLessThanOrEqualTo(other: TickPositionRecord): boolean {
    return TickPositionHelpers.isLessThanOrEqualTo(this, other);
  }
  isCloserThan(other: TickPositionRecord, point: TickPositionRecord): boolean {
    return TickPositionHelpers.isCloserThan(this, other, point);
  }
  isValid(): boolean {
    return TickPositionHelpers.isValid(this);
  }
}

declareStoredNumbers(TickPosition, 'blockIndex', 'offsetInBlock');

export const makeTickPosition = (blockIndex?: number, offsetInBlock?: number): TickPosition =>
  new TickPosition(blockIndex, offsetInBlock);

export const writeTickPosition = ({ blockIndex, offsetInBlock }: TickPositionRecord): TickPositionRecord => ({
  blockIndex,
  offsetInBlock,
});

export class TickPositionRange implements TickRange {
  constructor(
    public left: TickPositionRecord,
    public right: TickPositionRecord,
  ) {}

  static from({ left, right }: TickRange): TickPositionRange {
    return new TickPositionRange(left, right);
  }
}

/** A value of a trace: `x` counts items, or pixels, as the caller says. */
export class Point {
  constructor(
    public x: number,
    public y: number,
  ) {}
}

/** An offset in pixels from the start of a block's data. */
export class PixelPosition {
  constructor(
    public blockIndex: number,
    public offsetInBlock: number,
  ) {}
}

/** Empty unless `left` is less than `right`. */
export class PixelRangeSTL {
  constructor(
    public left = 0,
    public right = 0,
  ) {}
}

export const isEmptyRange = ({ left, right }: { left: number; right: number }): boolean => !(left < right);
