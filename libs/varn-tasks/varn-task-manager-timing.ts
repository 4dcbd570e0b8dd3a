export const kPollingFrequencyMs = 10;
/** A task stays at least this long, so that it is seen. */
export const kMinimumTaskLengthMs = 1000;
/** How long the end of a task is shown. */
export const kFinishWaitLengthMs = 20_000;
