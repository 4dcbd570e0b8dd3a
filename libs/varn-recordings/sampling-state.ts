/** As the engine's devices go through a run. Others compare the numbers: never change one. */
export enum SamplingState {
  kIdle = 1,
  /** Not answered yet. */
  kStartSamplingRequested = 2,
  kPreparing = 3,
  /** Data arrives. */
  kRunning = 4,
  kStopSamplingRequested = 5,
  /** The devices have stopped, and are still prepared. */
  kPaused = 6,
}
