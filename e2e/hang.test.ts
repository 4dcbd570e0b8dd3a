import { expect, test } from 'vitest';
import { startApp } from './harness';

test('a window that hangs can be restarted from a notice', async () => {
  const app = await startApp();
  await app.page.evaluate('void setTimeout(() => { for (;;); })');
  const target = await app.browser.waitForTarget(candidate => candidate.url().endsWith('/notice.html'), {
    timeout: 30_000,
  });
  const notice = await target.page();
  if (!notice) throw new Error('The notice has no page.');
  await app.seeText('Varnel Tarvix is not responding.', notice);
  await app.picture('notice', notice);
  const restarted = new Promise(done => app.page.once('load', done));
  await app.click('Restart window', 'button', notice);
  await restarted;
  await app.findMainPage();
  expect(await app.page.evaluate('__varnelMainWindow.shell.host.facts.restartedAfter')).toBe('hang');
});
