/**
 * What the simulated inputs show. Each signal is one cycle of volts at the input, computed once and played round and round.
 * They fill a good part of the first range of their inputs, so that a new user sees their shapes.
 * All signals of the heart and the breath share a cycle of 20 s (24 beats, 5 breaths), so they keep step with each other.
 */
import { beatTimes, breathAt, kBreathCycle, kHeartCycle } from './body-rhythm';

export interface SignalCycle {
  samplesPerSec: number;
  volts: Float32Array;
  /** The level about which it moves; what zeroing takes away. */
  mean: number;
  /** Largest distance from the mean; noise is a thousandth of it. */
  amplitude: number;
}

const kBuilders = {
  ecg: () => ecg(0.0025),
  emg,
  pulse: () => scaled(pulseWave(0.2), -0.02, 0.05),
  /** 120 over 80 mmHg; one volt is 300 mmHg. */
  arterialPressure: () => scaled(pulseWave(0.12), 80 / 300, 120 / 300),
  airFlow: () => fromFunction(kBreathCycle, 500, t => breathAt(t).flow / 10),
  chestMovement: () => fromFunction(kBreathCycle, 500, t => 0.012 * breathAt(t).volume - 0.003),
  skinConductance: () => fromFunction(20, 100, t => (5 + 1.2 * skinResponse(t)) / 40),
  acidity: () => slow(120, t => (7.4 + 0.02 * Math.sin(t)) / 14),
  probeTemperature: () => slow(300, t => (37 + 0.1 * Math.sin(t)) / 50),
  bodyTemperature: () => slow(300, t => (37 + 0.1 * Math.sin(t + 1)) / 50),
  /** 21 % breathed in, 16 % breathed out. */
  oxygen: () => fromFunction(kBreathCycle, 200, t => (21 - 5 * breathAt(t).expired) / 25),
  carbonDioxide: () => fromFunction(kBreathCycle, 200, t => (5 * breathAt(t).expired) / 10),
  force: () => fromFunction(8, 200, forceRamp),
  amplifiedEcg: () => ecg(1),
  amplifiedRespiration: () => fromFunction(kBreathCycle, 500, t => 16 * breathAt(t).volume - 4),
  squareWave: () => fromFunction(1, 20_000, t => (t < 0.5 ? 1 : -1)),
  sineWave: () => fromFunction(1, 20_000, t => Math.sin(10 * Math.PI * t)),
  silence: () => fromFunction(1, 1, () => 0),
} satisfies Record<string, () => SignalCycle>;

export type SignalName = keyof typeof kBuilders;

const built = new Map<SignalName, SignalCycle>();

export function signalCycle(name: SignalName): SignalCycle {
  const known = built.get(name);
  if (known) return known;
  const cycle = kBuilders[name]();
  built.set(name, cycle);
  return cycle;
}

function finished(samplesPerSec: number, volts: Float32Array): SignalCycle {
  let sum = 0;
  for (const value of volts) sum += value;
  const mean = sum / volts.length;
  let amplitude = 0;
  for (const value of volts) amplitude = Math.max(amplitude, Math.abs(value - mean));
  return { samplesPerSec, volts, mean, amplitude };
}

function fromFunction(seconds: number, samplesPerSec: number, at: (seconds: number) => number): SignalCycle {
  const volts = new Float32Array(seconds * samplesPerSec);
  for (let i = 0; i < volts.length; i++) volts[i] = at(i / samplesPerSec);
  return finished(samplesPerSec, volts);
}

/** A drift given over one turn of 2π. */
function slow(seconds: number, at: (angle: number) => number): SignalCycle {
  return fromFunction(seconds, 10, t => at((2 * Math.PI * t) / seconds));
}

function scaled(cycle: SignalCycle, least: number, greatest: number): SignalCycle {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const value of cycle.volts) {
    min = Math.min(min, value);
    max = Math.max(max, value);
  }
  const factor = (greatest - least) / (max - min);
  return finished(
    cycle.samplesPerSec,
    cycle.volts.map(value => least + (value - min) * factor),
  );
}

/** A hump after (or before) each beat: delay and width in seconds, height relative to the R peak. */
type Hump = [delay: number, width: number, height: number];

function humpsOnBeats(samplesPerSec: number, humps: readonly Hump[]): Float32Array {
  const volts = new Float32Array(kHeartCycle * samplesPerSec);
  for (const beat of beatTimes()) {
    for (const [delay, width, height] of humps) {
      const centre = (beat + delay) * samplesPerSec;
      const reach = Math.ceil(4.5 * width * samplesPerSec);
      for (let i = Math.floor(centre) - reach; i <= centre + reach; i++) {
        const distance = (i - centre) / (width * samplesPerSec);
        const place = (i + volts.length) % volts.length;
        volts[place] = (volts[place] ?? 0) + height * Math.exp(-0.5 * distance * distance);
      }
    }
  }
  return volts;
}

function ecg(peak: number): SignalCycle {
  const p: Hump = [-0.16, 0.022, 0.13];
  const q: Hump = [-0.026, 0.008, -0.13];
  const r: Hump = [0, 0.01, 1.08];
  const s: Hump = [0.028, 0.009, -0.24];
  const t: Hump[] = [
    [0.25, 0.05, 0.2],
    [0.29, 0.032, 0.14],
  ];
  const samplesPerSec = 4000;
  const volts = humpsOnBeats(samplesPerSec, [p, q, r, s, ...t]);
  return finished(
    samplesPerSec,
    volts.map(value => value * peak),
  );
}

/** Steep rise, reflected wave, dicrotic notch and the run-off of diastole; `delay` is from R peak to foot. */
function pulseWave(delay: number): SignalCycle {
  const volts = humpsOnBeats(1000, [
    [delay + 0.11, 0.045, 1],
    [delay + 0.2, 0.06, 0.8],
    [delay + 0.31, 0.05, 0.38],
    [delay + 0.42, 0.055, 0.56],
    [delay + 0.54, 0.09, 0.38],
    [delay + 0.7, 0.1, 0.16],
  ]);
  return finished(1000, volts);
}

/** Bursts of 0.8 s every 3 s, no two of the five alike. */
function emg(): SignalCycle {
  const samplesPerSec = 4000;
  const volts = new Float32Array(15 * samplesPerSec);
  let seed = 12_345;
  let low = 0;
  let high = 0;
  for (let i = 0; i < volts.length; i++) {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) | 0;
    const white = seed / 2 ** 31;
    // Keeps some 30 to 400 Hz, where surface electrodes see muscle.
    low += 0.45 * (white - low);
    high += 0.045 * (low - high);
    const inBurst = (i / samplesPerSec) % 3;
    const envelope = inBurst < 0.8 ? Math.sin((Math.PI * inBurst) / 0.8) ** 0.7 : 0.015;
    volts[i] = (low - high) * envelope;
  }
  return scaled(finished(samplesPerSec, volts), -0.0025, 0.0025);
}

function skinResponse(t: number): number {
  const since = t - 3;
  return since < 0 ? 0 : 1.9 * (Math.exp(-since / 3.2) - Math.exp(-since / 0.75));
}

function forceRamp(t: number): number {
  if (t < 3) return (0.8 * t) / 3;
  if (t < 4.5) return 0.8;
  return t < 5.5 ? 0.8 * (5.5 - t) : 0;
}
