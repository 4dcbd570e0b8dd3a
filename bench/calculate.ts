/*
 * Measures how fast calculation functions run when their results are read straight from an
 * ExpressionRun, without an engine or files. A call is first turned into an expression by
 * describe; compute then reads all its results over a signal held in memory. The low-pass is timed
 * in turns with a hand-written loop, which gives both its speed and its overhead. The other
 * functions are timed once each over an hour of signal, and only the slowest is reported.
 */
import { CalculationsSysImpl } from 'engine/functions/calls/calculations';
import type { Expression } from 'engine/functions/calls/expression';
import { readOutput } from 'engine/functions/calls/read-argument';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import type { SignalReader } from 'engine/functions/run/signal-reader';
import { against, type Figure, median } from './figure';

const kSamplesPerSec = 1000;
/**
 * 86,400,000 samples, about 346 MB as 32-bit floats; the signal and the plain loop's results each
 * take that much.
 */
const kSamples = 24 * 3600 * kSamplesPerSec;

/**
 * Some methods appear with a short and a long window, such as 11 and 10,001, so that a cost
 * growing with the window shows up in the slowest time.
 */
const kOthers: ((functions: CalculationsSysImpl, source: object) => unknown)[] = [
  ({ Add }, source) => Add(source, 1),
  ({ MathFunction }, source) => MathFunction(source, 'Square'),
  ({ SmoothSeconds }, source) => SmoothSeconds(source, 0.1),
  ({ Smoothing }, source) => Smoothing(source, 'Median', 11),
  ({ Smoothing }, source) => Smoothing(source, 'Median', 10_001),
  ({ Smoothing }, source) => Smoothing(source, 'Triangular', 1001),
  ({ Smoothing }, source) => Smoothing(source, 'Savitzky-Golay', 11),
  ({ Smoothing }, source) => Smoothing(source, 'Savitzky-Golay', 10_001),
  ({ BandPass }, source) => BandPass(source, 0.1, 30, 8, 'Zero phase'),
  ({ Derivative }, source) => Derivative(source, 101),
  ({ Integral }, source) => Integral(source),
  ({ MovingStatistic }, source) => MovingStatistic(source, 'Standard deviation', 1),
  ({ CyclicMeasurement }, source) => CyclicMeasurement(source, 'Rate', 'Heart - ECG'),
];

/** A 50 Hz low-pass over one channel of a day at 1 kHz, against the same arithmetic in a plain loop over one array. */
export default async function measure(): Promise<Figure[]> {
  const signal = new Float32Array(kSamples);
  // A sine of about 8 Hz (one turn in 40π, or 126, samples) plus a ripple from 0 to just under
  // 0.2. The ripple repeats every 1000 samples and uses no random numbers, so every run gets the
  // same input.
  for (let i = 0; i < kSamples; i++) signal[i] = Math.sin(i / 20) + ((i * 7919) % 1000) / 5000;

  const results = new Float32Array(kSamples);
  const lowPass = describe(({ LowPass }, source) => LowPass(source, 50));
  // Side by side, so that whatever else the machine does slows both.
  const rounds = Array.from({ length: 10 }, () => {
    // Ten rounds are run and the first is dropped as warm-up, which leaves nine pairs.
    const limit = time(() => filterPlainly(signal, results));
    return { limit, ours: time(() => compute(lowPass, signal)) };
  }).slice(1);
  const hour = signal.subarray(0, 3600 * kSamplesPerSec);
  // An hour at 1 kHz has 3.6 million samples, a tenth of an hour at 10 kHz, hence the factor 10;
  // this takes the time to grow in step with the number of samples. Building the expression is
  // timed too, unlike for the low-pass.
  const slowest = kOthers.map(call => 10 * time(() => compute(describe(call), hour)));
  // Samples per millisecond divided by 1000 are millions per second: with a median of 1728 ms,
  // 86,400,000 / 1728 / 1000 = 50, above the minimum of 40.
  return [
    {
      name: 'low-pass',
      value: kSamples / median(rounds.map(({ ours }) => ours)) / 1000,
      unit: 'million samples/s',
      budget: 40,
      isMinimum: true,
    },
    against('plain loop', 'low-pass-overhead', 'ms', rounds, 3),
    { name: 'slowest-function', value: Math.max(...slowest) / 1000, unit: 's for an hour at 10 kHz', budget: 10 },
  ];
}

function time(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/**
 * Calls the function on a bare source object for signal "0" and takes the expression out of the
 * output it returns. The assertion holds only for calls that do return an output.
 */
function describe(call: (functions: CalculationsSysImpl, source: object) => unknown): Expression {
  const source = { term: { signal: '0' }, defaultOutputName: 'Input 1' };
  return readOutput(call(new CalculationsSysImpl(), source))!.expression;
}

/**
 * Reads until a read returns 0. The buffer is overwritten each time, as only the count matters: it
 * must equal the signal's length, or a run that stopped early would pass for a fast one.
 */
function compute(expression: Expression, signal: Float32Array): void {
  const source: SignalReader = {
    samplesPerSec: kSamplesPerSec,
    startsAt: 0,
    samples: signal.length,
    isFinished: true,
    factor: 1,
    offset: 0,
    unit: 'V',
    prefix: 1,
    min: -1,
    max: 1,
    noise: 0,
    // Copies the asked range into the caller's array. At the end of the signal subarray gives
    // fewer samples, and the rest of the array stays as it was.
    read: (first, into) => into.set(signal.subarray(first, first + into.length)),
  };
  // Whichever signal the expression asks for, it gets this one source.
  const run = new ExpressionRun(expression, { signal: () => source });
  const results = new Float32Array(64_000);
  let count = 0;
  for (let read = run.read(results); read > 0; read = run.read(results)) count += read;
  if (count !== signal.length) throw new Error(`${count} results instead of ${signal.length}`);
}

/**
 * A second-order Butterworth low-pass at 50 Hz, with k the cutoff warped for the bilinear
 * transform, here about 0.158. The b values add up to the same as 1 + a1 + a2, namely 4k²/d, so a
 * constant signal settles at its own value.
 */
function filterPlainly(signal: Float32Array, results: Float32Array): void {
  const k = Math.tan((Math.PI * 50) / kSamplesPerSec);
  const d = 1 + Math.SQRT2 * k + k * k;
  const [b0, b1, b2] = [(k * k) / d, (2 * k * k) / d, (k * k) / d];
  const [a1, a2] = [(2 * (k * k - 1)) / d, (1 - Math.SQRT2 * k + k * k) / d];
  let z1 = 0;
  let z2 = 0;
  for (let i = 0; i < signal.length; i++) {
    const x = signal[i];
    const y = b0 * x + z1;
    // z1 has to be renewed first, because it needs the z2 of the sample before.
    z1 = b1 * x - a1 * y + z2;
    z2 = b2 * x - a2 * y;
    results[i] = y;
  }
}
