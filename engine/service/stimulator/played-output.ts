import type { PlannedOutput } from 'engine/devices/stimulus-messages';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import { heightsOf } from 'engine/functions/stimulus/heights';
import { toOutput } from 'engine/functions/stimulus/output';
import { AlertTypes } from 'engine/protocol/enums';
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

/** A waveform with the numbers with which it is given. */
class GivenWaveform {
  private numbers: PlannedOutput | undefined;
  /** Of its own samples: nothing is given before this one. */
  private silentTo = 0;

  constructor(
    readonly run: ExpressionRun,
    /** Where it begins in the run of the devices. */
    readonly start: number,
  ) {}

  /** Samples for which it goes on with its numbers, to the end of the pulse that has begun. */
  pulseLeft(planned: PlannedOutput): number {
    return mustCountAtOnce(planned, this.numbers) ? 0 : this.run.pulseLeft(kLongestPulse);
  }

  /** Without its beginning the rest would leave a charge behind. */
  leaveOutPulse(): void {
    this.silentTo = this.run.samples + this.run.pulseLeft(kLongestPulse);
  }

  take(planned: PlannedOutput): void {
    if (this.numbers === planned) return;
    this.numbers = planned;
    for (const node of planned.waveform?.nodes ?? []) {
      if ('variable' in node) this.run.setVariable(node.variable, node.value);
    }
  }

  /** The next samples, and the stimuli that begin there. */
  read(samples: Float32Array, range: PlannedOutput['range']) {
    const { numbers, run, start, silentTo } = this;
    if (!numbers || samples.length === 0) return [];
    const silent = Math.max(0, silentTo - run.samples);
    run.read(samples);
    toOutput(samples, numbers.scaling, range);
    samples.fill(0, 0, silent);
    const { properties } = numbers;
    const given = run.takeMarkers().filter(({ sample }) => sample >= silentTo);
    return given.map(({ sample, name }) => ({ sample: start + sample, name, properties }));
  }
}

/**
 * One output during a run. Its samples are counted from the start of the run, like those of the inputs. It is idle before a
 * start, after a stop, and when its waveform has played all it has.
 *
 * A waveform that takes another's place waits for the end of the pulse that has begun. A stop, a mute and a shutdown wait for nothing;
 * what is no longer muted is heard from the next pulse on.
 */
export class PlayedOutput {
  isMuted = false;
  /** Why it has shut down, as `AlertTypes`; 0 while it works. */
  shutDownBy = 0;
  /** It could not give all that it was told to. */
  hasClipped = false;
  planned: PlannedOutput | undefined;
  /** The time of the latest start. */
  startedAt = 0;
  private waveform: GivenWaveform | undefined;
  /** The rest of a pulse, which is given before anything of `waveform`. */
  private lastPulse: { waveform: GivenWaveform; end: number } | undefined;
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

  get hasShutDown(): boolean {
    return this.shutDownBy !== 0;
  }

  get isStarted(): boolean {
    return this.waveform !== undefined;
  }

  get isPlaying(): boolean {
    return (this.isStarted || this.lastPulse !== undefined) && !this.hasShutDown;
  }
  /** The sample at which another waveform can begin. */
  get freeFrom(): number {
    return this.lastPulse?.end ?? this.next;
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

  /** From this sample on. A waveform that takes another's place is no new start for its comments. */
  play(waveform: ExpressionRun, from = this.next): void {
    this.waveform = new GivenWaveform(waveform, from);
  }

  start(waveform: ExpressionRun, startedAt: number, from = this.next): void {
    this.startedAt = startedAt;
    this.hasCommented = false;
    this.cutOff = undefined;
    this.play(waveform, from);
  }

  /** Where it was cut off. False when it was not, or has had another waveform since. */
  goOn(planned: PlannedOutput): boolean {
    const { cutOff } = this;
    if (!cutOff?.waveform || shapeOf(cutOff.planned) !== shapeOf(planned)) return false;
    const { run } = cutOff.waveform;
    this.start(run, cutOff.startedAt, this.next - run.samples);
    this.hasCommented = cutOff.hasCommented;
    return true;
  }
  get wasCutOff(): boolean {
    return this.cutOff !== undefined;
  }

  stop(): void {
    this.waveform = undefined;
    this.lastPulse = undefined;
  }
  /** Makes room for another waveform: it gives the rest of the pulse that has begun, as it began, and counts as playing until then. */
  finishPulse(): void {
    const { waveform, planned } = this;
    if (waveform && planned && !this.hasShutDown) {
      this.lastPulse ??= { waveform, end: this.next + (this.isMuted ? 0 : waveform.pulseLeft(planned)) };
    }
    this.waveform = undefined;
  }
  mute(): void {
    this.isMuted = true;
    this.lastPulse = undefined;
  }
  unmute(): void {
    if (this.isMuted) this.waveform?.leaveOutPulse();
    this.isMuted = false;
  }
  shutDown(alertFlags = AlertTypes.kDeviceShutdown | AlertTypes.kDeviceOverCurrent): void {
    this.shutDownBy = alertFlags;
    this.lastPulse = undefined;
  }

  /**
   * Limits hold from the next sample on, and so does a 0. Other numbers wait for the end of the pulse that has begun: half of it with
   * others would leave a charge behind, and its comment would tell a stimulus that nobody got.
   */
  adopt(planned: PlannedOutput): void {
    // Without a waveform these are numbers of one that is to come, where a 0 is nobody's wish for silence.
    const mustEnd = this.waveform ? mustCountAtOnce(planned, this.planned) : !haveSameUnit(planned, this.planned);
    if (mustEnd) this.lastPulse = undefined;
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
    const { planned } = this;
    if (!planned || !(this.waveform || this.lastPulse)) return [];

    const samples = new Float32Array(count);
    const stimuli = [...this.readLastPulse(samples, planned), ...this.readWaveform(samples, planned)];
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

  private readLastPulse(samples: Float32Array, planned: PlannedOutput) {
    const { lastPulse } = this;
    if (!lastPulse) return [];
    const { waveform, end } = lastPulse;
    const stimuli = waveform.read(samples.subarray(0, end - this.first), planned.range);
    if (end <= this.next) this.lastPulse = undefined;
    // The first of its start was before.
    return planned.comments === 'all' ? stimuli : [];
  }

  private readWaveform(samples: Float32Array, planned: PlannedOutput) {
    const { waveform } = this;
    if (!waveform || waveform.start >= this.next) return [];
    const own = samples.subarray(Math.max(0, waveform.start - this.first));
    const asBefore = Math.min(own.length, waveform.pulseLeft(planned));
    const stimuli = waveform.read(own.subarray(0, asBefore), planned.range);
    if (asBefore < own.length) {
      waveform.take(planned);
      stimuli.push(...waveform.read(own.subarray(asBefore), planned.range));
    }
    if (waveform.run.isSilent && !this.hasShutDown) this.waveform = undefined;
    return stimuli;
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
        this.shutDown();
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
  if (!given || !haveSameUnit(planned, given)) return true;
  const former = levelsOf(given);
  return levelsOf(planned).some((level, i) => level === 0 && former[i] !== 0);
}

const haveSameUnit = (one: PlannedOutput, other: PlannedOutput | undefined): boolean =>
  one.range.isCurrent === other?.range.isCurrent;

const levelsOf = ({ scaling, waveform }: PlannedOutput): number[] => [
  scaling,
  ...(waveform ? heightsOf(waveform) : []),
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
