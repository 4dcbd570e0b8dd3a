import type { InputFilters } from './conditioning';

/** Gives an input's samples in volts, before its electronics. `firstSample` counts from the start of the run. */
export interface SampleSource {
  fill(out: Float32Array, count: number, firstSample: number): void;
}

const kStretch = 1024;

/**
 * What comes out of the filters of an input. They work at the signal's own rate, and samples are taken from the result: so a
 * filter does the same at every sampling rate. Samples are asked for in their order.
 */
export class FilteredSignal implements SampleSource {
  private readonly samples = new Float32Array(kStretch);
  /** Of the samples that were filtered last. */
  private start = 0;
  private end = 0;
  private beforeStart = 0;

  constructor(
    /** At the signal's own rate. */
    private readonly source: SampleSource,
    private readonly filters: InputFilters,
    /** Its samples for one of those handed on. */
    private readonly step: number,
  ) {}

  fill(out: Float32Array, count: number, firstSample: number): void {
    const { step } = this;
    if (this.end === 0) {
      this.start = Math.floor(firstSample * step);
      this.end = this.start;
    }
    // Never further than asked for: what a device measures later is not there yet.
    const last = Math.ceil((firstSample + count - 1) * step);
    for (let i = 0; i < count; i++) {
      const at = (firstSample + i) * step;
      const index = Math.floor(at);
      const here = this.at(index, last);
      out[i] = at === index ? here : here + (this.at(index + 1, last) - here) * (at - index);
    }
  }

  private at(index: number, last: number): number {
    while (index >= this.end) this.filterNext(last);
    return index < this.start ? this.beforeStart : (this.samples[index - this.start] as number);
  }

  private filterNext(last: number): void {
    const count = Math.min(kStretch, last + 1 - this.end);
    this.beforeStart = this.samples[this.end - this.start - 1] ?? 0;
    this.source.fill(this.samples, count, this.end);
    this.filters.apply(this.samples.subarray(0, count));
    this.start = this.end;
    this.end += count;
  }
}
