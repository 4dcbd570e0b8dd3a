/*
 * Measures calculated signals the way a recording gets them, through the engine and its worker
 * script. An artificial ECG is recorded first; then each case alternates between a plain loop over
 * the same samples and the engine's calculation. The engine's time runs from applying the
 * calculation until a mean over the whole signal has come back and the engine has settled. Each
 * case compares the two, and the plain versions at the end do the corresponding arithmetic in
 * ordinary loops.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { CalculationsSysImpl } from 'engine/objects/zorbel';
import type { DatasetSys } from 'engine/protocol/types';
import { beginBlock, needRecorded } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { against, type Figure } from './figure';

const kRate = 1000;
/**
 * Four hours, 14,400,000 samples.
 */
const kSamples = 4 * 3600 * kRate;
const kRounds = 5;

interface Case {
  name: string;
  call: string;
  /** The same arithmetic in one loop over one array. */
  plainly: (x: Float32Array, y: Float32Array) => void;
}

/**
 * Each call is pasted into the script that compute builds, where the input is named a, so the
 * calls have to use that name.
 */
const kCases: Case[] = [
  { name: 'moving-mean', call: 'SmoothSeconds(a, 0.1)', plainly: (x, y) => meanPlainly(x, y, 50) },
  { name: 'band-pass', call: 'BandPass(a, 0.5, 40, 4)', plainly: bandPassPlainly },
  { name: 'band-pass-no-delay', call: "BandPass(a, 0.5, 40, 4, 'Zero phase')", plainly: bandPassBothWays },
  { name: 'heart-rate', call: "CyclicMeasurement(a, 'Rate', 'Heart - ECG')", plainly: heartRatePlainly },
];

/** A calculated signal of four hours, from its commit until all of it can be read, against a plain loop over the samples. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine({ workerScript: pathToFileURL(path.resolve('dist/current/node/engine-worker.js')) });
  const dataset = (await createRecording(engine)).recording?.getDatasetSys();
  if (!dataset) throw new Error('There is no recording');
  const ecg = Float32Array.from({ length: kSamples }, (_, i) => {
    // Seconds from the middle of a beat, from -0.4 to 0.399. A beat lasts 800 samples, which is 75
    // beats per minute.
    const t = (i % 800) / kRate - 0.4;
    // A narrow peak of height 1 at the middle of the beat, a slow wave of 0.2, and a repeatable
    // ripple below 0.05.
    return Math.exp(-((t / 0.01) ** 2) / 2) + 0.2 * Math.sin(i / 900) + ((i * 7919) % 1000) / 20_000;
  });
  const writer = beginBlock(engine, dataset, [{ value: () => 0 }]);
  // 24 blocks of 600,000 samples, each written out before the next is appended.
  for (let at = 0; at < kSamples; at += 600_000) {
    writer.append(0, ecg.subarray(at, at + 600_000));
    engine.parts.files.writeSamples();
  }
  writer.end();
  await engine.settle();
  needRecorded(dataset, kSamples, tick => ecg[tick]);

  const figures: Figure[] = [];
  const results = new Float32Array(kSamples);
  for (const { name, call, plainly } of kCases) {
    const rounds: { ours: number; limit: number }[] = [];
    // The first round warms up.
    for (let round = 0; round <= kRounds; round++) {
      const start = performance.now();
      plainly(ecg, results);
      // One reading ends the plain loop's time and begins that of the engine.
      const begun = performance.now();
      await compute(engine, dataset, call);
      rounds.push({ ours: performance.now() - begun, limit: begun - start });
    }
    figures.push(against('plain loop', name, 'ms', rounds.slice(1)));
  }
  await engine.stop();
  return figures;
}

/**
 * Kept outside the function so that the numbers go on from one case to the next and no id comes
 * twice in a run.
 */
let lastChannel = 0;

/** In a channel of its own each time, or the results of the last one would do. */
async function compute(engine: TestEngine, dataset: DatasetSys, call: string): Promise<void> {
  const id = `c${++lastChannel}`;
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { const a = params[0]; const b = Calculations.${call}; return { Out: b }; } }\nnew A;`;
  // Success is judged by the applied value, so the promise also fails where there is neither a
  // value nor an error.
  await new Promise((done, fail) =>
    dataset.applySignalCalculation(
      text,
      new CalculationsSysImpl(),
      [dataset.getCalculationsSys().createCalcSource('0')],
      new Map([['Out', { id, _userName: '', _calcName: '' }]]),
      (error, applied) => (applied ? done(applied) : fail(error)),
    ),
  );
  // A mean over all samples can only be answered once the whole signal is calculated, which makes
  // it the end of the wait. A missing value becomes NaN and is turned into an error below.
  const mean = await new Promise<number>((done, fail) =>
    dataset.dataCalculation('Mean', id, 0, 0, 0, kSamples, (error, value) =>
      error ? fail(error) : done(value ?? Number.NaN),
    ),
  );
  if (Number.isNaN(mean)) throw new Error(`${call} has no values.`);
  await engine.settle();
}

/**
 * Centred moving mean over 2 * half + 1 samples, by a running sum, so the cost does not depend on
 * the width. At the ends the window shrinks: with half 2 and 10 samples, index 0 averages 3
 * values, index 3 averages 5 and index 9 again 3. x and y must be different arrays, as x is still
 * read behind the point already written, and x needs at least half samples.
 */
function meanPlainly(x: Float32Array, y: Float32Array, half: number): void {
  let sum = 0;
  for (let i = 0; i < half; i++) sum += x[i];
  for (let i = 0; i < x.length; i++) {
    if (i + half < x.length) sum += x[i + half];
    if (i > half) sum -= x[i - half - 1];
    y[i] = sum / (Math.min(x.length, i + half + 1) - Math.max(0, i - half));
  }
}

/**
 * The second pass runs over the reversed result, so its delay cancels that of the first; the last
 * reverse restores the order in time. The attenuation is applied twice.
 */
function bandPassBothWays(x: Float32Array, y: Float32Array): void {
  bandPassPlainly(x, y);
  y.reverse();
  bandPassPlainly(y, y);
  y.reverse();
}

function bandPassPlainly(x: Float32Array, y: Float32Array): void {
  // Four sections: two high-pass ones at 0.5 Hz, then two low-pass ones at 40 Hz. The two damping
  // values are those of a fourth-order Butterworth filter split into second-order sections. The
  // high-pass values 1, -2, 1 over d add up to 0, which removes a constant offset.
  const sections = [0.5, 40].flatMap((cutoff, i) =>
    [0.7654, 1.8478].map(damping => {
      const k = Math.tan((Math.PI * cutoff) / kRate);
      const d = 1 + damping * k + k * k;
      const [b0, b1] = i === 0 ? [1 / d, -2 / d] : [(k * k) / d, (2 * k * k) / d];
      return { b0, b1, a1: (2 * (k * k - 1)) / d, a2: (1 - damping * k + k * k) / d };
    }),
  );
  // The sections work in place on this copy, so x stays unchanged unless the caller passes the
  // same array twice, as the backward pass does.
  y.set(x);
  for (let from = 0; from < y.length; from += 8192) {
    for (const section of sections) filterPlainly(section, y.subarray(from, from + 8192));
  }
}

/**
 * One second-order section, in place. Its third b value equals b0 in both kinds of section, so b0
 * is used again for z2.
 */
function filterPlainly({ b0, b1, a1, a2 }: Record<'b0' | 'b1' | 'a1' | 'a2', number>, y: Float32Array): void {
  let z1 = 0;
  let z2 = 0;
  for (let i = 0; i < y.length; i++) {
    const x = y[i];
    const result = b0 * x + z1;
    z1 = b1 * x - a1 * result + z2;
    z2 = b0 * x - a2 * result;
    y[i] = result;
  }
}

/** Looks for peaks in the strength of a signal, above a part of the deviation in the last seconds. */
function heartRatePlainly(x: Float32Array, y: Float32Array): void {
  const strength = new Float32Array(x.length);
  meanPlainly(x, y, 10);
  meanPlainly(x, strength, 60);
  // The difference of a 21-sample and a 121-sample mean keeps what is as quick as a heartbeat's
  // peak; squared, averaged over 101 samples and rooted, it becomes a strength that ignores the
  // sign.
  for (let i = 0; i < x.length; i++) y[i] = (y[i] - strength[i]) ** 2;
  meanPlainly(y, strength, 50);
  for (let i = 0; i < x.length; i++) strength[i] = Math.sqrt(strength[i]);
  // From here y holds the strength's mean over 801 samples, about one beat, as the level that
  // peaks must rise above.
  meanPlainly(strength, y, 400);
  let [sum, squares, height, lowest, highest, peak, event] = [0, 0, Number.POSITIVE_INFINITY, 0, 0, -1, -1];
  for (let i = 0; i < x.length; i++) {
    const value = Math.max(0, strength[i] - y[i]);
    sum += value;
    squares += value * value;
    if (i % (10 * kRate) === 0) {
      // 1.3 standard deviations, from the mean of the squares less the square of the mean. From
      // sample 10,000 on, the sums cover the 10 seconds just passed and start again at 0.
      height = 1.3 * Math.sqrt(squares / (10 * kRate) - (sum / (10 * kRate)) ** 2);
      [sum, squares] = [0, 0];
    }
    // y serves two purposes: ahead of i it still holds the level, behind i the result. The level
    // has to be read before this line overwrites it. NaN remains before the first peak and after
    // the last.
    y[i] = Number.NaN;
    // Two states in turn. With peak at -1 it follows the lowest value until the strength has risen
    // by height; then it follows the highest until the strength has fallen by as much, which
    // confirms the peak.
    if (peak < 0) {
      if (value < lowest) lowest = value;
      if (value - lowest >= height) [highest, peak] = [value, i];
    } else if (value > highest) [highest, peak] = [value, i];
    else if (highest - value >= height) {
      // The rate is known only once the next peak is confirmed, so it is filled in backwards:
      // peaks 800 samples apart give 60,000 / 800 = 75 per minute, from the earlier peak up to but
      // not including the later. The first peak has no predecessor and fills nothing.
      if (event >= 0) y.fill((60 * kRate) / (peak - event), event, peak);
      [event, peak, lowest] = [peak, -1, value];
    }
  }
}
