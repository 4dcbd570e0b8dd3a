import type { RecordMode } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import type { Recording } from 'libs/varn-recordings/recording';

/** All that a step has set going in the recording, and what follows from that. */
export async function settleRecording(engine: TestEngine, recording: Recording): Promise<void> {
  for (let round = 0; round < 2; round++) {
    await recording.dataset.completeEffects();
    await recording.completeEffects();
    await engine.settle();
  }
}

/** One block, which takes no time. */
export async function recordFor(
  engine: TestEngine,
  recording: Recording,
  seconds: number,
  mode?: RecordMode,
): Promise<void> {
  const started = recording.setSampling(true, mode);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(seconds);
  await recording.setSampling(false);
}
