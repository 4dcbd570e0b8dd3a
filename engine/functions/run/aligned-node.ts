import { isSameTiming, type Reader, SignalNode } from './signal-node';

/** Positions nearer to a sample than this part of a sample's length are on it. */
const kOnSample = 1e-6;

/**
 * A signal at the sample positions of another one: interpolated between its samples, held before the first and after the
 * last. Between a sample and a gap there is no value.
 */
export class AlignedNode extends SignalNode {
  private readonly reader: Reader;
  /** Sample k of the lead stands at k · step + shift of the source. */
  private readonly step: number;
  private readonly shift: number;

  constructor(
    private readonly source: SignalNode,
    private readonly lead: SignalNode,
  ) {
    super(lead.timing);
    this.reader = source.addReader();
    const isSame = isSameTiming(source.timing, lead.timing);
    this.step = isSame ? 1 : source.timing.samplesPerSec / lead.timing.samplesPerSec;
    this.shift = isSame ? 0 : (lead.timing.startsAt - source.timing.startsAt) * source.timing.samplesPerSec;
  }

  /** Positions between samples are not worth finding: with another rate it begins with the block. */
  override needsFrom(place: number): number {
    return this.step === 1 && this.shift === 0 ? this.source.needsFrom(place) : 0;
  }

  override skipTo(place: number): void {
    super.skipTo(place);
    this.source.skipTo(place);
  }

  protected make(end: number): void {
    const { source, lead, samples, step, shift } = this;
    lead.supply(end);
    const to = Math.min(end, lead.samples.end);
    if (to > samples.end) {
      // The first one too, however late it comes: it is held before its time.
      source.supply(Math.max(1, Math.floor((to - 1) * step + shift) + 2));
      const from = samples.end;
      const at = samples.grow(to - from, this.keepFrom);
      const { data, first, end: sourceEnd } = source.samples;
      const last = sourceEnd - 1;
      let k = from;
      if (step === 1 && shift === 0 && sourceEnd > from) {
        k = Math.min(to, sourceEnd);
        samples.data.set(data.subarray(from - first, k - first), at);
      }
      for (; k < to; k++) {
        const position = k * step + shift;
        const left = Math.floor(position + kOnSample);
        const part = position - left;
        let value: number;
        if (left < 0) {
          if (last < 0 && !source.isEnded) break;
          value = last < 0 ? Number.NaN : data[0 - first];
        } else if (left < last || (left === last && part < kOnSample)) {
          value = data[left - first];
          if (part >= kOnSample) value += (data[left + 1 - first] - value) * part;
        } else {
          if (!source.isEnded) break;
          value = last < 0 ? Number.NaN : data[last - first];
        }
        samples.data[at + k - from] = value;
      }
      samples.end = k;
      this.reader.from = Math.max(0, Math.min(Math.floor(k * step + shift), last));
    }
    this.isEnded = lead.isEnded && samples.end >= lead.samples.end;
  }
}
