import type { Samples } from '../signals/samples';

/** The events and gaps in a signal of marks, which are few, by the numbers of their samples. */
export class FoundMarks {
  readonly events: number[] = [];
  /** First and end of each, one after the other. */
  readonly gaps: number[] = [];

  /** Looks at what follows the samples that it has seen. */
  take({ data, first }: Samples, from: number, to: number): void {
    const { events, gaps } = this;
    for (let i = from - first; i < to - first; i++) {
      const mark = data[i];
      if (mark === 0) continue;
      const sample = i + first;
      if (mark === 1) events.push(sample);
      else if (gaps.at(-1) === sample) gaps[gaps.length - 1] = sample + 1;
      else gaps.push(sample, sample + 1);
    }
  }
}
