/*
 * Compiles an expression once into nested closures and then calls the outermost for each sample,
 * so the text is parsed only while the kernel is made, and that is also when a faulty one throws.
 * The parser descends from sums through products, signs and powers to operands, and each level
 * joins the closures of the level below. All of them read one array of inputs, which the kernel
 * refills before each call.
 */
import { finite, type Kernel, pointwise } from './kernel';

type Formula = (inputs: Float64Array) => number;

const kInputNames = 'ABCDEFGH';
/** A text must not be able to exhaust the stack. */
const kDeepest = 200;
/**
 * A long chain such as A+A+A… doesn't nest in the parser, but each operator wraps the closure
 * before it, so the call depth of the result grows with the operands.
 */
const kMostOperands = 1000;

const kOneArgument: Record<string, (x: number) => number> = {
  abs: Math.abs,
  sqrt: Math.sqrt,
  exp: Math.exp,
  ln: Math.log,
  log10: Math.log10,
};
const kTwoArguments: Record<string, (x: number, y: number) => number> = { min: Math.min, max: Math.max };

/** The place of the first character that does not belong, counted from 1. */
export class FormulaError extends Error {
  constructor(readonly character: number) {
    super(`The expression has an error at character ${character}.`);
  }
}

/** Arithmetic(Expression, A … H) */
export function arithmetic([expression]: readonly unknown[]): Kernel {
  const formula = parseFormula(String(expression));
  // A letter beyond the last source reads 0, as its place is never written.
  const inputs = new Float64Array(kInputNames.length);
  return pointwise((sources, from, to, results, at) => {
    for (let k = from; k < to; k++) {
      let isGap = false;
      for (let i = 0; i < sources.length; i++) {
        const value = sources[i].data[k - sources[i].first];
        inputs[i] = value;
        // Checked apart from the formula, because NaN ** 0 is 1. A gap in a source that the
        // expression doesn't name counts too.
        if (Number.isNaN(value)) isGap = true;
      }
      results[at + k - from] = isGap ? Number.NaN : finite(formula(inputs));
    }
  });
}

/** Numbers, A … H, + - * / ^, parentheses and a few functions. `^` binds tightest and to the right; -2^2 is −4. */
export function parseFormula(text: string): Formula {
  const parser = new Parser(text);
  const formula = parser.sum();
  // Without this, "A B" would pass as A.
  parser.expectEnd();
  return formula;
}

class Parser {
  private at = 0;
  private depth = 0;
  private operands = 0;

  constructor(private readonly text: string) {}

  expectEnd(): void {
    if (this.peek() !== '') this.fail();
  }

  sum(): Formula {
    // Recursion passes through here or `signed`, so these two count. A pair of parentheses takes
    // one of each: 99 pairs can nest.
    if (++this.depth > kDeepest) this.fail();
    let left = this.product();
    for (;;) {
      // A new constant for each turn: a closure over `left` itself would end up calling itself.
      const first = left;
      if (this.take('+')) {
        const second = this.product();
        left = inputs => first(inputs) + second(inputs);
      } else if (this.take('-')) {
        const second = this.product();
        left = inputs => first(inputs) - second(inputs);
      } else {
        this.depth--;
        return left;
      }
    }
  }

  private product(): Formula {
    let left = this.signed();
    for (;;) {
      const first = left;
      if (this.take('*')) {
        const second = this.signed();
        left = inputs => first(inputs) * second(inputs);
      } else if (this.take('/')) {
        const second = this.signed();
        left = inputs => first(inputs) / second(inputs);
      } else {
        return left;
      }
    }
  }

  private signed(): Formula {
    if (++this.depth > kDeepest) this.fail();
    const isNegative = this.take('-');
    const value = isNegative ? this.signed() : this.power();
    this.depth--;
    return isNegative ? inputs => -value(inputs) : value;
  }

  private power(): Formula {
    const base = this.operand();
    if (!this.take('^')) return base;
    // Taking a signed value here allows 2^-1 and groups to the right: 2^3^2 is 2^9 = 512.
    const exponent = this.signed();
    return inputs => base(inputs) ** exponent(inputs);
  }

  private operand(): Formula {
    if (++this.operands > kMostOperands) this.fail();
    if (this.take('(')) {
      const inner = this.sum();
      this.expect(')');
      return inner;
    }
    // `take` has skipped blanks by now, so the patterns begin at the operand itself.
    const start = this.at;
    const [number] = /^(\d+\.?\d*|\.\d+)(e[+-]?\d+)?/i.exec(this.text.slice(this.at, this.at + 400)) ?? [];
    if (number) {
      this.at += number.length;
      const value = Number(number);
      return () => value;
    }
    const [name] = /^[a-z]\w*/i.exec(this.text.slice(this.at, this.at + 20)) ?? [];
    if (!name) return this.fail();
    this.at += name.length;
    // The length is tested first because `indexOf` would also find "AB", at 0.
    const input = name.length === 1 ? kInputNames.indexOf(name) : -1;
    if (input >= 0) return inputs => inputs[input];
    // Own keys only, or inherited names such as "toString" would count as functions.
    const isOne = Object.hasOwn(kOneArgument, name);
    if (!isOne && !Object.hasOwn(kTwoArguments, name)) {
      // Goes back so that the error points at the name's beginning: character 3 in "A+foo".
      this.at = start;
      return this.fail();
    }
    this.expect('(');
    const first = this.sum();
    if (isOne) {
      this.expect(')');
      return inputs => kOneArgument[name](first(inputs));
    }
    this.expect(',');
    const second = this.sum();
    this.expect(')');
    return inputs => kTwoArguments[name](first(inputs), second(inputs));
  }

  private peek(): string {
    while (/\s/.test(this.text.charAt(this.at))) this.at++;
    return this.text.charAt(this.at);
  }

  private take(character: string): boolean {
    if (this.peek() !== character) return false;
    this.at++;
    return true;
  }

  private expect(character: string): void {
    if (!this.take(character)) this.fail();
  }

  private fail(): never {
    throw new FormulaError(this.at + 1);
  }
}
