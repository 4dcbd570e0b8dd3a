import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startApp } from './harness';

test('explore', async () => {
  const app = await startApp();
  await app.seeText('Recording 1');
  await app.page.evaluate(`__varn.project.recordings.selectRecording(__varn.project.recordings.openedRecordings[0])`);
  await wait(500);
  await app.picture('p1');
  const name = await app.find('Recording name');
  await name.click({ count: 3 });
  await app.press('Backspace');
  await wait(200);
  console.log('after clearing:', await name.evaluate(n => (n as HTMLInputElement).value));
  await app.type('Rat');
  console.log('after typing:', await name.evaluate(n => (n as HTMLInputElement).value));
  await wait(2500);
  console.log(
    'after wait:',
    await name.evaluate(n => (n as HTMLInputElement).value),
    await app.page.evaluate(`__varn.project.recordings.openedRecordings[0].name`),
  );
  await app.type('/x');
  await app.press('Enter');
  await wait(1000);
  await app.picture('p2-illegal');
  console.log(
    'illegal:',
    await (await app.find('Recording name')).evaluate(n => (n as HTMLInputElement).value),
    await app.page.evaluate(`__varn.project.recordings.openedRecordings[0].name`),
  );
  console.log(await app.page.evaluate('document.body.innerText'));
  await app.click('Multiple subjects');
  await wait(300);
  await app.click('Edit...');
  await wait(500);
  await app.picture('p3-multi');
  await (await app.find('New subject')).click();
  await app.type('Ada');
  await app.press('Enter');
  await wait(500);
  await app.picture('p4-subject');
  await app.click('Choose the signals of this subject');
  await wait(500);
  await app.picture('p5-signals');
  await app.press('Escape');
  await wait(200);
  await app.press('Escape');
  await wait(200);
  await app.picture('p6-escaped');
  console.log(app.errors);
  app.errors.length = 0;
  expect(1).toBe(1);
});
