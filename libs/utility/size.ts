/**
 * Reduces lengths given as plain numbers or as instances to one number first, so that both kinds
 * mix in sums and bounds, and every operation answers with a new instance.
 */
type Length = number | Size;

/**
 * Has to stand before the class, whose static empty already calls it while the class is being set
 * up.
 */
const toValue = (length: Length): number => (typeof length === 'number' ? length : length.value);

/** A length in one direction; it never changes after it was made. */
export class Size {
  static readonly empty = new Size(0);
  readonly value: number;

  constructor(length: Length) {
    this.value = toValue(length);
  }

  /** The sum. */
  static from = (...lengths: Length[]): Size => new Size(lengths.reduce<number>((sum, next) => sum + toValue(next), 0));

  /** Never below zero. */
  static maxOf = (...lengths: Length[]): Size => new Size(Math.max(0, ...lengths.map(toValue)));

  /**
   * The signature asks for at least one length, because the minimum of none would be Infinity.
   */
  static minOf = (first: Length, ...others: Length[]): Size => new Size(Math.min(...[first, ...others].map(toValue)));

  add(length: Length): Size {
    return Size.from(this, length);
  }

  limitTo(maximum: Length): Size {
    return Size.minOf(maximum, this);
  }

  /**
   * A negative minimum acts as zero: -5 padded to -10 gives 0.
   */
  padTo(minimum: Length): Size {
    return Size.maxOf(minimum, this);
  }
}
