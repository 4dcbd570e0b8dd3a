import type { SignalReader } from 'engine/functions/run/signal-reader';
import type { DescribedSignal } from 'engine/protocol/calculation-messages';
import type { UnitPrefix } from 'engine/protocol/enums';
import type { Known, SampleAccess } from './work';

/** One block of a signal as the mathematics reads it, wherever its samples are. */
export class PieceReader implements SignalReader {
  readonly samplesPerSec: number;
  readonly startsAt: number;
  readonly factor: number;
  readonly offset: number;
  readonly unit: string;
  readonly prefix: UnitPrefix;
  readonly min: number;
  readonly max: number;
  readonly extremes: SignalReader['extremes'];
  readonly moments: SignalReader['moments'];
  readonly readMarks: SignalReader['readMarks'];

  constructor(
    private readonly described: DescribedSignal,
    private readonly access: SampleAccess,
    private known: Known = { samples: 0, isFinished: false },
  ) {
    const { piece, hasEvents } = described;
    this.samplesPerSec = described.samplesPerSec;
    this.startsAt = described.startsAt;
    this.factor = described.factor;
    this.offset = described.offset;
    this.unit = described.unit;
    this.prefix = described.prefix;
    this.min = described.min;
    this.max = described.max;
    if (piece) this.extremes = (first, end) => access.extremes(piece, first, end);
    if (piece) this.moments = (first, end) => access.moments(piece, first, end);
    if (piece && hasEvents) this.readMarks = (first, into) => access.readMarks(piece, first, into);
  }

  get samples(): number {
    return this.known.samples;
  }

  get isFinished(): boolean {
    return this.known.isFinished;
  }

  /** More is there, or the end. */
  learn(known: Known): void {
    this.known = known;
  }

  read(first: number, into: Float32Array): void {
    if (this.described.piece) this.access.read(this.described.piece, first, into, this.known.samples);
    else into.fill(Number.NaN);
  }
}
