import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/** Presses the button of the sampling toolbar for the last recording, when its devices are there. Answers its blocks. */
const toggleSampling = (app: App): Promise<unknown> =>
  app.page.evaluate(`(async () => {
    const recording = __varn.project.recordings.openedRecordings.at(-1);
    while (!recording.canSample) await new Promise(done => setTimeout(done, 10));
    await recording.toggleRecording();
    return [...recording.dataset.blockLengths];
  })()`);

test('a recording that was sampled is there with its block when the program starts again', async () => {
  const app = await startApp();
  // While units are searched for, the program asks before it closes a project.
  await app.page.waitForFunction('__varn.project?.recordings.openedRecordings.at(-1)?.canSample');
  await app.menu('File', 'New Project');
  await app.page.waitForFunction(`document.title.startsWith('Untitled project 2')`);
  await app.click('New recording', 'button');
  await app.seeText('Recording 2');

  await toggleSampling(app);
  await app.seeText('1 block, 8 recorded signals');
  await app.picture('recording-samples');
  const blocks = await toggleSampling(app);
  expect(blocks).toEqual([expect.any(Number)]);
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);

  await app.start();
  await app.page.waitForFunction(`document.title.startsWith('Untitled project 2')`);
  await app.seeText('1 block, 8 recorded signals');
  expect(
    await app.page.evaluate('[...__varn.project.recordings.get("Recordings/Recording 2.vtxrec").dataset.blockLengths]'),
  ).toEqual(blocks);
});
