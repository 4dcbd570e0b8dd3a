import { expect, test } from 'vitest';
import { startApp } from './harness';

test('a window that hangs can be restarted from a notice', async () => {
  const app = await startApp();
  await app.page.evaluate('void setTimeout(() => { for (;;); })');
  const notice = await app.window('/notice.html');
  await app.seeText('Varnel Tarvix is not responding.', notice);
  await app.picture('notice', notice);
  const restarted = new Promise(done => app.page.once('load', done));
  await app.click('Restart window', 'button', notice);
  await restarted;
  await app.findMainPage();
  expect(await app.page.evaluate('__varnelMainWindow.shell.host.facts.restartedAfter')).toBe('hang');
});
