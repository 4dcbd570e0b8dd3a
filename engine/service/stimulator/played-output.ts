import type { PlannedOutput } from 'engine/devices/stimulus-messages';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import { toOutput } from 'engine/functions/stimulus/output';
import type { SampleSource } from '../devices/unit';

const kSamplesPerSec = 20_000;
/** What simulated outputs drive. */
const kOhms = 1000;
const kSilence = new Float32Array(0);
/** What is given in so many samples, half a second, has the numbers with which it began. */
const kLongestPulse = kSamplesPerSec / 2;

/** A stimulus that gets a comment. */
export interface CommentedStimulus {
  /** Since the run began. */
  seconds: number;
  name: string;
  properties: PlannedOutput['properties'];
}

/**
 * One output during a run. Its samples are counted from the start of the run, like those of the inputs. It is idle before a
 * start, after a stop, and when its waveform has played all it has.
 */
export class PlayedOutput {
  isMuted = false;
  hasShutDown = false;
  /** It could not give all that it was told to. */
  hasClipped = false;
  planned: PlannedOutput | undefined;
  /** Its numbers are given. */
  private given: PlannedOutput | undefined;
  /** The time of the latest start. */
  startedAt = 0;
  private waveform: ExpressionRun | undefined;
  private waveformStart = 0;
  private hasCommented = false;
  private next = 0;
  /** Where the last stretch begins, its amperes as far as there are any, and the value before it. */
  private first = 0;
  private amperes = kSilence;
  private before = 0;
  /** What the same output played when an earlier run ended. */
  private cutOff: PlayedOutput | undefined;

  /** `former`: of the run before, if there was one. */
  constructor(former?: PlayedOutput) {
    this.cutOff = former?.isPlaying ? former : former?.cutOff;
  }

  get isStarted(): boolean {
    return this.waveform !== undefined;
  }

  get isPlaying(): boolean {
    return this.isStarted && !this.hasShutDown;
  }

  /** Of the current through it, or the voltage that this makes. */
  readback(quantity: 'voltage' | 'current', samplesPerSec: number): SampleSource {
    const factor = quantity === 'voltage' ? kOhms : 1;
    return {
      fill: (out, count, firstSample) => {
        for (let i = 0; i < count; i++) {
          const sample = Math.floor(((firstSample + i) / samplesPerSec) * kSamplesPerSec + 1e-6) - this.first;
          out[i] = factor * (sample < 0 ? this.before : (this.amperes[sample] ?? 0));
        }
      },
    };
  }

  /** From the next sample on. A waveform that takes another's place is no new start for its comments. */
  play(waveform: ExpressionRun): void {
    this.waveform = waveform;
    this.waveformStart = this.next;
    this.takeNumbers();
  }

  start(waveform: ExpressionRun, startedAt: number): void {
    this.startedAt = startedAt;
    this.hasCommented = false;
    this.cutOff = undefined;
    this.play(waveform);
  }

  /** Where it was cut off. False when it was not, or has had another waveform since. */
  goOn(planned: PlannedOutput): boolean {
    const { cutOff } = this;
    if (!cutOff?.waveform || shapeOf(cutOff.planned) !== shapeOf(planned)) return false;
    this.start(cutOff.waveform, cutOff.startedAt);
    this.waveformStart -= cutOff.waveform.samples;
    this.hasCommented = cutOff.hasCommented;
    return true;
  }
  get wasCutOff(): boolean {
    return this.cutOff !== undefined;
  }

  stop(): void {
    this.waveform = undefined;
  }

  /**
   * Limits hold from the next sample on, and so does a 0. Other numbers wait for the end of the pulse that has begun: half of it with
   * others would leave a charge behind, and its comment would tell a stimulus that nobody got.
   */
  adopt(planned: PlannedOutput): void {
    this.planned = planned;
  }

  /** Up to this moment of the run. */
  advance(seconds: number): CommentedStimulus[] {
    const end = Math.ceil(seconds * kSamplesPerSec - 1e-6);
    const count = end - this.next;
    if (count <= 0) return [];
    this.before = this.amperes.at(-1) ?? 0;
    this.amperes = kSilence;
    this.first = this.next;
    this.next = end;
    const { planned, waveform } = this;
    if (!planned || !waveform) return [];

    const samples = new Float32Array(count);
    const asBefore = mustCountAtOnce(planned, this.given) ? 0 : Math.min(count, waveform.pulseLeft(kLongestPulse));
    const stimuli = this.read(waveform, samples.subarray(0, asBefore));
    if (asBefore < count) {
      this.takeNumbers();
      stimuli.push(...this.read(waveform, samples.subarray(asBefore)));
    }
    if (waveform.isSilent && !this.hasShutDown) this.waveform = undefined;
    if (this.isMuted || this.hasShutDown) return [];
    const driven = this.first + this.drive(samples, planned);
    this.amperes = samples;
    const commented = stimuli.filter(({ sample }) => {
      if (sample >= driven) return false;
      const isWanted = planned.comments === 'all' || (planned.comments === 'first' && !this.hasCommented);
      this.hasCommented = true;
      return isWanted;
    });
    return commented.map(({ sample, ...stimulus }) => ({ seconds: sample / kSamplesPerSec, ...stimulus }));
  }

  private takeNumbers(): void {
    if (this.given === this.planned) return;
    this.given = this.planned;
    for (const node of this.given?.waveform?.nodes ?? []) {
      if ('variable' in node) this.waveform?.setVariable(node.variable, node.value);
    }
  }

  /** The next samples, and the stimuli that begin there. */
  private read(waveform: ExpressionRun, samples: Float32Array) {
    const { planned, given } = this;
    waveform.read(samples);
    if (planned && given) toOutput(samples, given.scaling, planned.range);
    const properties = given?.properties ?? {};
    return waveform
      .takeMarkers()
      .map(({ sample, name }) => ({ sample: this.waveformStart + sample, name, properties }));
  }

  /** The current that really flows, until it is more than the output may give. Answers for how many samples. */
  private drive(samples: Float32Array, planned: PlannedOutput): number {
    const { range, mostAmperes = Number.POSITIVE_INFINITY, shutsDownAt = Number.POSITIVE_INFINITY } = planned;
    const factor = range.isCurrent ? 1 : 1 / kOhms;
    const { otherMax = Number.POSITIVE_INFINITY } = range;
    const most = Math.min(mostAmperes, range.isCurrent ? otherMax / kOhms : otherMax);
    // Who sets it to the limit itself may get a step of the converter more.
    const clipped = most + ((range.max - range.min) / range.steps) * factor;
    for (let i = 0; i < samples.length; i++) {
      const wanted = (samples[i] as number) * factor;
      const amperes = Math.min(most, Math.max(-most, wanted));
      if (Math.abs(amperes) > shutsDownAt) {
        this.hasShutDown = true;
        samples.fill(0, i);
        return i;
      }
      if (Math.abs(wanted) > clipped) this.hasClipped = true;
      samples[i] = amperes;
    }
    return samples.length;
  }
}

/** Nobody waits for the end of a pulse to get nothing; and volts are never given as amperes. */
function mustCountAtOnce(planned: PlannedOutput, given: PlannedOutput | undefined): boolean {
  if (!given || planned === given || planned.range.isCurrent !== given.range.isCurrent) return true;
  const former = numbersOf(given);
  return numbersOf(planned).some((number, i) => number === 0 && former[i] !== 0);
}

const numbersOf = ({ scaling, waveform }: PlannedOutput): number[] => [
  scaling,
  ...(waveform?.nodes ?? []).flatMap(node => ('variable' in node ? node.value : [])),
];

/** The numbers of its variables may change while it plays. */
const shapeOf = (planned: PlannedOutput | undefined): string =>
  JSON.stringify([
    planned?.waveform?.nodes.map(node => ('variable' in node ? node.variable : node)),
    planned?.waveform?.result,
  ]);

/** Throws for a waveform that cannot be played. */
export function startWaveform({ waveform }: PlannedOutput): ExpressionRun | undefined {
  return waveform && new ExpressionRun(waveform, { signal: () => undefined, samplesPerSec: kSamplesPerSec });
}
