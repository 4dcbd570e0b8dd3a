import { expect, test } from 'vitest';
import { startApp } from './harness';

test('starts and ends', async () => {
  const before = performance.now();
  const app = await startApp();
  console.log('start', performance.now() - before);
  await app.picture('start');
  expect(await app.stop()).toBe(0);
  console.log(app.said, app.errors);
});
