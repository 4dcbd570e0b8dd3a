const kMostNumberBytes = 32;
const kZero = 48;
const kPoint = 46;
const kMinus = 45;
/** All of them are exact. */
const kPowers = Float64Array.from({ length: 16 }, (_, exponent) => Number(`1e${exponent}`));
const powerOf = (exponent: number) => kPowers[exponent] as number;

/** Text that grows at its end, as the bytes that go into a file. Numbers are written without a string for each. */
export class TextBuffer {
  private bytes = Buffer.allocUnsafe(1 << 16);
  private length = 0;

  /** Valid until something is added after `clear`. */
  get content(): Buffer {
    return this.bytes.subarray(0, this.length);
  }
  clear(): void {
    this.length = 0;
  }

  addText(text: string): void {
    this.makeRoom(3 * text.length);
    this.length += this.bytes.write(text, this.length);
  }

  /** For a single character of ASCII. */
  addCode(code: number): void {
    this.makeRoom(1);
    this.bytes[this.length++] = code;
  }

  /** The shortest text that means the same 32-bit number; a gap has none. */
  addNumber(value: number): void {
    if (Number.isNaN(value)) return;
    const size = Math.abs(value);
    // Others are written with an exponent, or have no decimals.
    if (!(size >= 1e-6 && size < 1e6)) {
      this.addText(shortestText(value));
      return;
    }
    const exponent = Math.floor(Math.log10(size));
    for (let decimals = 6 - exponent; ; decimals++) {
      const power = powerOf(decimals);
      const scaled = size * power;
      const rounded = Math.floor(scaled + 0.5);
      // Of two that are equally near, the product does not tell which one it is.
      if (Math.abs(Math.abs(scaled - rounded) - 0.5) < 1e-6) {
        this.addText(shortestText(value));
        return;
      }
      if (decimals === 8 - exponent || Math.fround(rounded / power) === size) {
        this.addDecimal(value < 0, rounded, decimals);
        return;
      }
    }
  }

  private addDecimal(isNegative: boolean, digits: number, decimals: number): void {
    this.makeRoom(kMostNumberBytes);
    const { bytes } = this;
    let rest = digits | 0;
    let places = decimals;
    for (; places > 0 && rest % 10 === 0; places--) rest = (rest / 10) | 0;
    if (isNegative) bytes[this.length++] = kMinus;
    let count = 1;
    while (count < 10 && rest >= powerOf(count)) count++;
    // At least one digit stands before the point.
    let at = this.length + Math.max(count, places + 1) + (places > 0 ? 1 : 0);
    const start = this.length;
    this.length = at;
    for (; places > 0; places--) {
      const next = (rest / 10) | 0;
      bytes[--at] = kZero + rest - 10 * next;
      rest = next;
      if (places === 1) bytes[--at] = kPoint;
    }
    while (at > start) {
      const next = (rest / 10) | 0;
      bytes[--at] = kZero + rest - 10 * next;
      rest = next;
    }
  }

  private makeRoom(bytes: number): void {
    if (this.length + bytes <= this.bytes.length) return;
    const larger = Buffer.allocUnsafe(2 * (this.length + bytes));
    this.bytes.copy(larger, 0, 0, this.length);
    this.bytes = larger;
  }
}

function shortestText(value: number): string {
  for (let digits = 7; digits < 9; digits++) {
    const short = Number(value.toPrecision(digits));
    if (Math.fround(short) === value) return String(short);
  }
  return String(Number(value.toPrecision(9)));
}
