/** Says how much of the block that is being sampled is shown, which need not be all that has arrived. */
export interface RecordingTicksUpdater {
  onRecordStart(): void;
  /** Called before `getTicks`, for each frame or less often. */
  onRecordUpdate(): void;
  /** For updaters that go by a clock: compares it with what has arrived, some 20 times a second. */
  udpateScrollRate?(): void;
  /** May hold a fraction of a tick. */
  getTicks(): number;
}

/** The block that is being sampled, as far as its data have arrived. */
export interface SamplingTickSource {
  /** The block's index. */
  readonly block: number;
  readonly secsPerTick: number;
  /** In ticks. Grows in bursts. */
  readonly blockLength: number;
}
