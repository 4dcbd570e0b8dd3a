import { SignalNode } from './signal-node';
import { EventMark, kSamplesAtOnce, readValues, type SignalReader } from './signal-reader';

export class SourceNode extends SignalNode {
  constructor(private readonly reader: SignalReader) {
    super(reader);
  }

  override needsFrom(place: number): number {
    return place;
  }

  protected make(end: number): void {
    const { reader, samples } = this;
    const { isFinished } = reader;
    const known = Math.min(Math.max(end, samples.end + kSamplesAtOnce), reader.samples);
    while (samples.end < known) {
      const count = Math.min(known - samples.end, kSamplesAtOnce);
      const at = samples.grow(count, this.keepFrom);
      readValues(reader, samples.end, count, samples.data, at);
      samples.end += count;
    }
    this.isEnded = isFinished && samples.end >= reader.samples;
  }
}

/** The events of a signal: 1 at each, 0 elsewhere, NaN at gaps of the signal in which they were found. */
export class MarksNode extends SignalNode {
  constructor(private readonly reader: SignalReader & Required<Pick<SignalReader, 'readMarks'>>) {
    super(reader);
  }

  protected make(end: number): void {
    const { reader, samples } = this;
    const { isFinished } = reader;
    const count = Math.min(end, reader.samples) - samples.end;
    if (count > 0) {
      const marks = new Uint8Array(count);
      reader.readMarks(samples.end, marks);
      const at = samples.grow(count, this.keepFrom);
      for (let i = 0; i < count; i++) samples.data[at + i] = marks[i] === EventMark.kGap ? Number.NaN : marks[i];
      samples.end += count;
    }
    this.isEnded = isFinished && samples.end >= reader.samples;
  }
}
