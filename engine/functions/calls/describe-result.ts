import { UnitPrefix } from 'engine/protocol/enums';
import { keepsPrefix, perTime, powerUnit, productUnit, quotientUnit, squareRootUnit, timesTime } from '../units';
import { type Expression, type ExpressionNode, numberOf } from './expression';

/** How the values of a signal in one block are shown, apart from the values. */
export interface SignalLook {
  /** Unprefixed; '' for none. */
  unit: string;
  /** In which the user sees it. */
  prefix: UnitPrefix;
  /** The y range at first, unprefixed. */
  min: number;
  max: number;
  /** The part of that range that may be mere noise; 0 where the range says nothing about the size of the values. */
  noise: number;
}

/** Of an input. */
export const kNoise = 1 / 1000;
const kPlain: SignalLook = { unit: '', prefix: UnitPrefix.kNoPrefix, min: -1, max: 1, noise: 0 };
const kSameUnit = [
  'Scale',
  'Rectify',
  'Clip',
  'SmoothSeconds',
  'Smoothing',
  'LowPass',
  'HighPass',
  'BandPass',
  'Notch',
  'MovingStatistic',
  'Shift',
  'FToShort',
];

/** Units and ranges that follow from what is measured. */
const kMeasurements: Record<string, [unit: string, min: number, max: number]> = {
  Rate: ['BPM', 0, 200],
  Frequency: ['Hz', 0, 5],
  Period: ['s', 0, 2],
  Count: ['', 0, 100],
};

/**
 * The looks of all nodes of an expression, by their places. They follow from those of the recorded signals, never from the
 * data, or every block would get a scale of its own.
 */
export function describeNodes({ nodes }: Expression, lookOf: (signal: string) => SignalLook | undefined): SignalLook[] {
  const looks: SignalLook[] = [];
  /** For each node the recorded signal from which it is made, the first of several. */
  const origins: SignalLook[] = [];
  for (const node of nodes) {
    if ('signal' in node) {
      const { unit, prefix, min, max, noise } = lookOf(node.signal) ?? kPlain;
      const look = { unit, prefix, min, max, noise };
      looks.push(look);
      origins.push(look);
    } else if ('fn' in node) {
      const first = node.args.find(place => !('value' in nodes[place]));
      const origin = first === undefined ? kPlain : origins[first];
      looks.push(describeCall(node, nodes, looks, origin));
      origins.push(origin);
    } else {
      looks.push({ ...kPlain, min: 0, max: numberOf(node) ?? 1 });
      origins.push(kPlain);
    }
  }
  return looks;
}

function describeCall(
  { fn, args }: { fn: string; args: number[] },
  nodes: readonly ExpressionNode[],
  looks: readonly SignalLook[],
  origin: SignalLook,
): SignalLook {
  const signals = args.filter(place => !('value' in nodes[place])).map(place => looks[place]);
  const source = signals[0] ?? kPlain;
  const optionAt = (input: number) => String((nodes[args[input]] as { value?: unknown }).value);
  if (fn === 'EventRate') return { ...kPlain, unit: 'Hz', min: 0, max: 100, noise: kNoise };
  if (fn === 'CyclicMeasurement') {
    const measurement = kMeasurements[optionAt(1)];
    if (!measurement) return source;
    const [unit, min, max] = measurement;
    return { ...kPlain, unit, min, max, noise: kNoise };
  }
  const gain = gainOf(fn, nodes[args[0]], nodes[args[1]]);
  if (kSameUnit.includes(fn)) return { ...source, noise: source.noise * gain };

  const [a, b] = args.map(place => looks[place]);
  const unit = unitOf(fn, fn === 'MathFunction' ? optionAt(1) : '', a, b, signals);
  const prefix = keepsPrefix(unit, origin.unit) ? origin.prefix : UnitPrefix.kNoPrefix;
  const inSameUnit = [source, origin].find(look => look.unit === unit);
  if (inSameUnit) return { ...inSameUnit, prefix, noise: inSameUnit.noise * gain };
  const most = largestOf(fn, fn === 'MathFunction' ? optionAt(1) : '', a, b);
  return Number.isFinite(most) && most > 0
    ? { ...kPlain, unit, prefix, min: -most, max: most }
    : { ...kPlain, unit, prefix };
}

function unitOf(fn: string, option: string, a: SignalLook, b: SignalLook, signals: readonly SignalLook[]): string {
  switch (fn) {
    case 'Add':
    case 'Subtract':
      // A number is meant in the signal's unit.
      return signals.every(({ unit }) => unit === signals[0].unit) ? (signals[0]?.unit ?? '') : '';
    case 'Multiply':
      return productUnit(a.unit, b.unit);
    case 'Divide':
      return quotientUnit(a.unit, b.unit);
    case 'Derivative':
      return perTime(a.unit);
    case 'Integral':
      return timesTime(a.unit).unit;
    case 'MathFunction':
      if (option === 'Square') return powerUnit(a.unit, 2);
      if (option === 'Square root') return squareRootUnit(a.unit);
      return option === 'Reciprocal' ? quotientUnit('', a.unit) : '';
    default:
      return '';
  }
}

/** How many times larger it makes its source, 0 where that depends on the values. */
function gainOf(fn: string, a: ExpressionNode, b: ExpressionNode): number {
  if (fn === 'Scale' || fn === 'Multiply') return Math.abs(numberOf(b) ?? numberOf(a) ?? 0);
  if (fn === 'Divide') return Math.abs(1 / (numberOf(b) ?? Number.POSITIVE_INFINITY));
  return fn === 'Add' || fn === 'Subtract' || kSameUnit.includes(fn) ? 1 : 0;
}

/** The same operation on the largest values that the sources show; NaN where there is no such rule. */
function largestOf(fn: string, option: string, a: SignalLook, b: SignalLook): number {
  const size = (look: SignalLook) => Math.max(Math.abs(look.min), Math.abs(look.max));
  if (fn === 'Multiply') return size(a) * size(b);
  if (fn === 'Divide') return size(a) / size(b);
  if (option === 'Square') return size(a) ** 2;
  if (option === 'Square root') return Math.sqrt(size(a));
  return option === 'Reciprocal' ? 1 / size(a) : Number.NaN;
}
