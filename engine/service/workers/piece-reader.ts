/*
 * Joins the fixed description of a signal with a count of its samples that can grow while it is
 * read. Scale, unit and limits are copied once; `samples` and `isFinished` follow what `learn` was
 * told last. Reads go to the access given, and a signal without a piece has no samples to offer.
 */
import type { RangeSignal } from 'engine/functions/ranges/range-samples';
import type { SignalReader } from 'engine/functions/run/signal-reader';
import type { DescribedSignal } from 'engine/protocol/calculation-messages';
import type { UnitPrefix } from 'engine/protocol/enums';
import { noSamples, type SampleSummary } from 'engine/samples/moments';
import type { Known, SampleAccess } from './work';

/** One block of a signal as the mathematics reads it, wherever its samples are. */
export class PieceReader implements RangeSignal {
  readonly samplesPerSec: number;
  readonly startsAt: number;
  readonly factor: number;
  readonly offset: number;
  readonly unit: string;
  readonly prefix: UnitPrefix;
  readonly min: number;
  readonly max: number;
  readonly noise: number;
  readonly readMarks: SignalReader['readMarks'];
  /** What follows this sample is not read ahead. */
  readsUpTo = Number.POSITIVE_INFINITY;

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
    this.noise = described.noise;
    // Stays undefined for a signal without events or without a piece, so callers have to look
    // before they call it.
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
    // Replaces both values at once, so the count and the end always belong together.
    this.known = known;
  }

  summary(first: number, end: number): SampleSummary {
    return this.described.piece ? this.access.summary(this.described.piece, first, end) : noSamples();
  }

  /**
   * Without a piece `into` is filled with NaN, not left as it was.
   */
  read(first: number, into: Float32Array): void {
    const { piece } = this.described;
    // The last argument limits only what is fetched ahead, not this read: with `readsUpTo` at
    // 300,000 and 500,000 samples known, nothing from 300,000 on is asked for early.
    if (piece) this.access.read(piece, first, into, Math.min(this.readsUpTo, this.known.samples));
    else into.fill(Number.NaN);
  }
}
