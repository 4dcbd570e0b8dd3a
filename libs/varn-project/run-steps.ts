import { type HowToHandle, handleErrorAsync } from 'libs/varn-errors/handle-error';

/** What is done, as its failure is reported. */
export type Step = readonly [howToReport: HowToHandle, work: () => unknown];

/** Runs each step once, in order and awaited. One that fails is reported, and the next one follows. Answers whether none did. */
export async function runSteps(steps: Iterable<Step>): Promise<boolean> {
  let isComplete = true;
  for (const [howToReport, work] of steps) {
    await handleErrorAsync(work, howToReport, () => {
      isComplete = false;
    });
  }
  return isComplete;
}
