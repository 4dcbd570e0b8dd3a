/*
 * Makes windows fail to start on purpose, then removes the cause and checks that trying again
 * works. The main window is broken by tampering with its script requests, the child window by a
 * function that throws. Each test empties the collected errors once the failure has been seen.
 */
import type { HTTPRequest } from 'puppeteer-core';
import { test } from 'vitest';
import { startApp } from './harness';

const words = 'This window could not be opened';

// Without a replacement text the request is aborted; with one, the script loads but throws.
test.each([
  ['does not load', '/assets/main-', undefined],
  ['loads another one that fails', '/assets/main-page-parts-', 'throw new Error("broken")'],
])('a window whose script %s says so, and can be tried again', async (_, script, text) => {
  const app = await startApp();
  const breakScript = (request: HTTPRequest) => {
    // Matching is by substring, so '/assets/main-' also catches the page-parts script, while the
    // longer pattern lets the main script through.
    if (!request.url().includes(script)) void request.continue();
    else if (text === undefined) void request.abort();
    else void request.respond({ contentType: 'text/javascript', body: text });
  };
  // A script taken from the cache might never reach the interception.
  await app.page.setCacheEnabled(false);
  await app.page.setRequestInterception(true);
  app.page.on('request', breakScript);
  // The void drops the result, so the call does not wait for a reload that tears down its own
  // page.
  await app.page.evaluate('void __varnelMainWindow.shell.reload()');
  await app.seeText(words);
  await app.picture('failed-start');
  await app.click('Show log file', 'button');
  app.errors.length = 0; // what the console says of the fault that is made here
  app.page.off('request', breakScript);
  await app.page.setRequestInterception(false);
  await app.click('Try again', 'button');
  await app.findMainPage();
  await app.seeText('Recording 1');
});

test('a child window that does not start says so, and can be tried again', async () => {
  const app = await startApp();
  // The real function is kept in a global, so that it can be put back before the retry.
  await app.page.evaluate(`
    globalThis.preferences = __varnelMainWindow.preferences;
    __varnelMainWindow.preferences = () => { throw new Error('broken'); };
    __varnelMainWindow.shell.messages.send('createWindow', 'readout', 1, { title: 'Readout' });
  `);
  const failed = await app.window('failed-start');
  await app.seeText(words, failed);
  await app.picture('failed-child', failed);
  app.errors.length = 0; // what the console says of the fault that is made here
  await app.page.evaluate('void (__varnelMainWindow.preferences = preferences)');
  await app.click('Try again', 'button', failed);
  // A child element in the root shows that the window has rendered, not merely opened.
  await (await app.window('readout')).waitForSelector('#reactMain > *');
});
