import { QelEnumDataType, UnitPrefix } from 'engine/protocol/enums';
import { type SampleSummary, summarise } from 'engine/samples/moments';
import { CalculationsSysImpl } from '../calls/calculations';
import type { Expression } from '../calls/expression';
import { readOutput } from '../calls/read-argument';
import type { RangeSignal } from '../ranges/range-samples';
import type { GraphOptions } from '../run/graph';
import { ExpressionRun } from '../run/run-expression';

export const calculations = new CalculationsSysImpl();

/** One block of a signal, of which as much is known as the test says. */
export class RecordedSignal implements RangeSignal {
  startsAt = 0;
  unit = 'V';
  prefix = UnitPrefix.kNoPrefix;
  min = -10;
  max = 10;
  noise = 0.001;
  factor = 1;
  offset = 0;
  isFinished = true;
  samples: number;
  readMarks?: (first: number, into: Uint8Array) => void;

  constructor(
    readonly values: ArrayLike<number>,
    readonly samplesPerSec: number,
    members: Partial<Pick<RecordedSignal, 'startsAt' | 'unit' | 'prefix' | 'readMarks' | 'factor'>> = {},
  ) {
    this.samples = values.length;
    Object.assign(this, members);
  }

  read(first: number, into: Float32Array): void {
    for (let i = 0; i < into.length; i++) into[i] = this.values[first + i];
  }

  summary(first: number, end: number): SampleSummary {
    return summarise(
      Float32Array.from({ length: end - first }, (_, i) => this.values[first + i]),
      0,
      end - first,
    );
  }

  /** As a script gets it. */
  get handle() {
    const outputType = this.readMarks ? QelEnumDataType.Event : QelEnumDataType.Float;
    return { term: { signal: idOf(this) }, defaultOutputName: 'ECG', outputType };
  }
}

const ids = new Map<RecordedSignal, string>();
function idOf(signal: RecordedSignal): string {
  const id = ids.get(signal) ?? String(ids.size);
  ids.set(signal, id);
  return id;
}

/** As it arrives in the service. */
export function expressionOf(symbol: unknown): Expression {
  return structuredClone((readOutput(symbol) as { expression: Expression }).expression);
}

export function start(symbol: unknown, options: Partial<GraphOptions> = {}): ExpressionRun {
  const byId = new Map([...ids].map(([signal, id]) => [id, signal]));
  return new ExpressionRun(expressionOf(symbol), { signal: id => byId.get(id), ...options });
}

/** All results that are certain by now, read in pieces. */
export function readAll(run: ExpressionRun, piece = 1000): number[] {
  const results: number[] = [];
  const into = new Float32Array(piece);
  for (let count = run.read(into); count > 0; count = run.read(into)) results.push(...into.subarray(0, count));
  return results;
}

export function compute(symbol: unknown): number[] {
  return readAll(start(symbol));
}

/** Within a millionth of the largest value; gaps at the same places. */
export function expectClose(
  expect: typeof import('vitest').expect,
  results: readonly number[],
  wanted: readonly number[],
): void {
  expect(results.length).toBe(wanted.length);
  const tolerance = 1e-6 * Math.max(...wanted.map(value => Math.abs(value) || 0));
  const wrong = wanted.findIndex((value, i) =>
    Number.isNaN(value) ? !Number.isNaN(results[i]) : !(Math.abs(results[i] - value) <= tolerance),
  );
  if (wrong >= 0) expect({ at: wrong, results }).toEqual({ at: wrong, results: wanted });
}
