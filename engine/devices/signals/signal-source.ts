import { type SignalCycle, type SignalName, signalCycle } from './signal-cycles';

const kNoiseMask = 0xffff;
const kNoise = makeNoise();

/**
 * The samples of one simulated input, a pure function of the unit's serial, the input and the time since the run began:
 * however a run is cut into pieces, the same run gives the same samples.
 */
export class SignalSource {
  private readonly cycle: SignalCycle;
  private readonly step: number;
  private readonly offset: number;
  private readonly noiseSeed: number;
  private readonly noiseGain: number;

  constructor(signal: SignalName, serial: string, input: number, samplesPerSec: number) {
    this.cycle = signalCycle(signal);
    this.step = this.cycle.samplesPerSec / samplesPerSec;
    // One offset for the whole unit, so that its pulse goes on following its ECG.
    const unitSeed = hashOf(serial);
    this.offset = ((unitSeed % 2000) / 100) * this.cycle.samplesPerSec;
    this.noiseSeed = hashOf(`${serial}/${input}`);
    this.noiseGain = this.cycle.amplitude / 1000;
  }

  fill(out: Float32Array, count: number, firstSample: number): void {
    const { volts } = this.cycle;
    const length = volts.length;
    const { step, offset, noiseGain, noiseSeed } = this;
    for (let i = 0; i < count; i++) {
      const k = firstSample + i;
      let at = k * step + offset;
      at -= length * Math.floor(at / length);
      const index = at | 0;
      const here = volts[index] as number;
      const next = volts[index + 1 === length ? 0 : index + 1] as number;
      // Another stretch of the table every 65,536 samples, so that the noise does not repeat.
      const place = (k + Math.imul(noiseSeed + Math.floor(k / 65_536), 40_503)) & kNoiseMask;
      out[i] = here + (next - here) * (at - index) + noiseGain * (kNoise[place] as number);
    }
  }
}

function makeNoise(): Float32Array {
  const noise = new Float32Array(kNoiseMask + 1);
  let seed = 1;
  for (let i = 0; i < noise.length; i++) {
    let sum = 0;
    for (let part = 0; part < 4; part++) {
      seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) | 0;
      sum += seed / 2 ** 31;
    }
    noise[i] = sum * 0.87;
  }
  return noise;
}

function hashOf(text: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return hash >>> 0;
}
