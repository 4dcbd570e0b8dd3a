/**
 * The language of calculated columns: columns of the table, each named between backquotes by region type, signal, unit and
 * calculation, joined by + - * / and parentheses.
 */
import { list, object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { action, observable, observableRef } from 'mobx';

/** Between these, the expression box completes what is typed. A backquote begins what it completes. */
export const kDelimiters = '+-*/() ';

export interface ColumnReference {
  readonly regionType: string;
  readonly channelName: string;
  readonly unit: string;
  /** As shown. */
  readonly calcName: string;
}

/** Of what would end a name, or begin the next one. */
const escapeName = (name: string): string => name.replace(/\\(?=[\\:`]|$)|:(?=:|$)|`/g, '\\$&');
const unescapeName = (text: string): string => text.replace(/\\([\\:`])/g, '$1');

/** How an expression names a column. */
export const writeReference = ({ regionType, channelName, unit, calcName }: ColumnReference): string =>
  `\`${[regionType, channelName, unit, calcName].map(escapeName).join('::')}\``;

const kCharacter = /(?:\\[\\:`]|[^`\\]|\\(?![\\:`]))/.source;
const kNamesOfColumn = new RegExp(`\`(${kCharacter}+?)::(${kCharacter}+?)::(${kCharacter}*?)::`, 'g');

type NamesOfColumn = readonly [regionType: string, channelName: string, unit: string];

/** The same expression after region types or signals have got other names, or signals another unit. */
export const renameInExpression = (text: string, rename: (...names: NamesOfColumn) => NamesOfColumn): string =>
  text.replace(kNamesOfColumn, (_, regionType: string, channelName: string, unit: string) => {
    const names = rename(unescapeName(regionType), unescapeName(channelName), unescapeName(unit));
    return `\`${names.map(escapeName).join('::')}::`;
  });

class StoredColumnReference implements ColumnReference {
  @varnSerializable() accessor regionType = '';
  @varnSerializable() accessor channelName = '';
  @varnSerializable() accessor unit = '';
  @varnSerializable() accessor calcName = '';

  static from({ regionType, channelName, unit, calcName }: ColumnReference): StoredColumnReference {
    return Object.assign(new StoredColumnReference(), { regionType, channelName, unit, calcName });
  }
}

const kOperators = '+-*/';

/** A part of an expression: an operator or parenthesis, or a column. */
@persistableClass('CalculatedColumnToken')
export class CalculatedColumnToken extends Persistable {
  @varnSerializable() accessor operatorValue: string | undefined;
  @varnSerializable(object(StoredColumnReference)) accessor columnValue: ColumnReference | undefined;

  constructor(value?: string | ColumnReference) {
    super();
    if (typeof value === 'string') this.operatorValue = value;
    else if (value) this.columnValue = StoredColumnReference.from(value);
  }
  get value(): string | ColumnReference {
    const value = this.operatorValue ?? this.columnValue;
    if (value === undefined) throw new Error('Invalid token');
    return value;
  }
  get isNotAdditive(): boolean {
    return this.operatorValue !== undefined && !'+-'.includes(this.operatorValue);
  }
  override toString(): string {
    const { value } = this;
    if (typeof value === 'string') return value;
    return [value.regionType, value.channelName, value.unit, value.calcName].join('::');
  }
  clone(): CalculatedColumnToken {
    return new CalculatedColumnToken(this.value);
  }
}

/** Reads an expression from left to right. Who comes first is settled when it is evaluated. */
export class Parser {
  private position = 0;

  constructor(
    private readonly text: string,
    private readonly emit: (token: CalculatedColumnToken) => void,
  ) {}

  parse(): void {
    this.skipSpaces();
    this.parseExpression();
    // Only a parenthesis that closes nothing can be left.
    if (this.current !== '') this.failAtCurrent();
  }

  private get current(): string {
    return this.text.charAt(this.position);
  }
  private skipSpaces(): void {
    while (this.current === ' ') this.position++;
  }

  private parseExpression(): void {
    for (;;) {
      this.parseOperand();
      this.skipSpaces();
      if (this.current === ')' || this.current === '') return;
      if (!kOperators.includes(this.current)) throw new Error('Incomplete expression: expected operator');
      this.emit(new CalculatedColumnToken(this.current));
      this.position++;
      this.skipSpaces();
    }
  }
  private parseOperand(): void {
    if (this.current === '(') {
      this.emit(new CalculatedColumnToken('('));
      this.position++;
      this.skipSpaces();
      this.parseExpression();
      this.require(')', 'Incomplete expression');
      this.emit(new CalculatedColumnToken(')'));
    } else if (this.current === '`') {
      this.position++;
      this.emit(new CalculatedColumnToken(this.parseColumn()));
    } else this.failAtCurrent();
  }
  private failAtCurrent(): never {
    throw new Error(`Invalid expression: unexpected character '${this.current}'`);
  }
  /** Ratios and counts have an empty unit. */
  private parseColumn(): ColumnReference {
    const names = [this.parseName()];
    while (names.length < 4) {
      this.require(':', kIncompleteColumn);
      this.require(':', kIncompleteColumn);
      names.push(names.length === 2 && this.text.startsWith('::', this.position) ? '' : this.parseName());
    }
    this.require('`', kIncompleteColumn);
    const [regionType = '', channelName = '', unit = '', calcName = ''] = names;
    return { regionType, channelName, unit, calcName };
  }
  /** At least one character, whatever it is. */
  private parseName(): string {
    const start = this.position;
    do this.position += /^\\[\\:`]/.test(this.text.slice(this.position, this.position + 2)) ? 2 : 1;
    while (this.current !== '' && this.current !== '`' && !this.text.startsWith('::', this.position));
    return unescapeName(this.text.slice(start, this.position));
  }
  private require(character: string, problem: string): void {
    if (this.current !== character) throw new Error(`${problem}: expected '${character}'`);
    this.position++;
  }
}

const kIncompleteColumn = 'Incomplete column descriptor';

@persistableClass('CalculatedColumnExpression')
export class CalculatedColumnExpression extends Persistable {
  /** As typed. */
  @varnSerializable() @observable accessor calculationInput = '';
  /** None after a failure. */
  @varnSerializable(list(object(CalculatedColumnToken)))
  @observableRef
  accessor tokens: readonly CalculatedColumnToken[] = [];
  @varnSerializable() @observable accessor valid = true;
  @varnSerializable() @observable accessor errorMessage = '';

  setCalculationInput(text: string): void {
    this.parseInput(text);
  }
  @action private parseInput(text: string): void {
    this.calculationInput = text;
    const tokens: CalculatedColumnToken[] = [];
    try {
      new Parser(text, token => tokens.push(token)).parse();
      calculate(tokens, Array(countColumns(tokens)).fill(1));
      this.tokens = tokens;
      this.valid = true;
    } catch (error) {
      this.tokens = [];
      this.valid = false;
      this.errorMessage = (error as Error).message;
    }
  }

  get columnIdentifiers(): ColumnReference[] {
    return this.tokens.flatMap(({ columnValue }) => columnValue ?? []);
  }
  get isAdditive(): boolean {
    return !this.tokens.some(({ isNotAdditive }) => isNotAdditive);
  }
  override toString(): string {
    return this.tokens.join('');
  }
  /** Of one value for each column, in the order of the text. Nothing for an expression that has not been written. */
  evaluate(values: readonly number[]): number | undefined {
    const value = this.calculate(values);
    return value === undefined ? undefined : roundResult(value);
  }
  /** The same before it is rounded. */
  calculate(values: readonly number[]): number | undefined {
    return calculate(this.tokens, values);
  }
  clone(): CalculatedColumnExpression {
    const copy = new CalculatedColumnExpression();
    copy.calculationInput = this.calculationInput;
    copy.valid = this.valid;
    copy.errorMessage = this.errorMessage;
    copy.tokens = this.tokens.map(token => token.clone());
    return copy;
  }
}

const countColumns = (tokens: readonly CalculatedColumnToken[]): number =>
  tokens.filter(({ columnValue }) => columnValue).length;

function calculate(tokens: readonly CalculatedColumnToken[], values: readonly number[]): number | undefined {
  const expected = countColumns(tokens);
  if (values.length !== expected) {
    throw new Error(`Incorrect number of arguments provided, received ${values.length}, expected ${expected}`);
  }
  return tokens.length === 0 ? undefined : combine(tokens, values, join);
}

function join(operator: string, a: number, b: number): number {
  if (operator === '+') return a + b;
  if (operator === '-') return a - b;
  return operator === '*' ? a * b : a / b;
}

/** Joins what stands for the columns in the usual order: parentheses first, then products, each from left to right. */
export function combine<Value>(
  tokens: readonly CalculatedColumnToken[],
  columns: readonly Value[],
  join: (operator: string, a: Value, b: Value) => Value,
): Value {
  let next = 0;
  let column = 0;

  function series(operators: string, part: () => Value): Value {
    let result = part();
    for (;;) {
      const operator = tokens[next]?.operatorValue;
      if (!operator || !operators.includes(operator)) return result;
      next++;
      result = join(operator, result, part());
    }
  }
  const sum = (): Value => series('+-', product);
  const product = (): Value => series('*/', operand);
  function operand(): Value {
    const isGroup = tokens[next++]?.operatorValue === '(';
    if (!isGroup) return columns[column++] as Value;
    const result = sum();
    next++;
    return result;
  }
  return sum();
}

/** To four significant digits; whole numbers stay. What is less than a ten-thousandth is nothing. */
export const roundResult = (value: number): number => (Math.abs(value) < 1e-4 ? 0 : toFourDigits(value));

export const toFourDigits = (value: number): number =>
  !Number.isFinite(value) || Number.isInteger(value) ? value : Number(value.toPrecision(4));
