import { expect, test } from 'vitest';
import { startApp } from './harness';

/** Stands for the main window's models: answers a child window from plain objects. */
const openPanel = `(async () => {
  const { shell } = __varnelMainWindow;
  const recording = { dataset: { metadata: { name: 'Recording 3' } } };
  globalThis.project = { createSession() {}, active: recording, getActiveRecording() { return this.active; } };
  const model = { project, widgets: [], hiddenWidgets: new Set() };
  const objects = [model];
  const answer = ([, { type, objectId, property, args }]) => {
    const target = objects[objectId ? Number(objectId.split(':')[2]) : 0];
    const value = type === 'function' ? target[property](...args) : target[property];
    if (typeof value === 'function') return { type: 2 };
    if (typeof value !== 'object') return { type: 0, value };
    if (!objects.includes(value)) objects.push(value);
    const id = '2:obj:' + objects.indexOf(value);
    return Array.isArray(value) ? { type: 3, objectId: id, arrayLength: value.length } : { type: 1, objectId: id };
  };
  shell.messages.on('win-request:2', answer);
  const loaded = new Promise(resolve => shell.messages.on('window-events:2', event => {
    (globalThis.events ??= []).push(event.type);
    resolve();
  }));
  const start = { componentPath: 'modules/sampling/sampling-control/sampling-control-panel', themeId: 'LIGHT' };
  const additionalArguments = ['--varn-child-window=' + encodeURIComponent(JSON.stringify(start))];
  await shell.messages.request('open-win', { width: 520, height: 300, webPreferences: { additionalArguments } });
  await loaded;
})()`;

test('the sampling control window shows the active recording, in the theme of the main window', async () => {
  const app = await startApp();
  // Returns only after the first event from the new window has arrived.
  await app.page.evaluate(openPanel);
  const child = await app.window('child-window');
  await app.seeText('Recording 3', child);
  await app.picture('sampling-control-light', child);
  const theme = () => child.evaluate('document.documentElement.dataset.theme');
  expect(await theme()).toBe('light');
  // The request is sent from the main window, yet the change is looked for in the child.
  await app.page.evaluate(`__varnelMainWindow.shell.messages.request('theme-change', 'DEFAULT')`);
  await app.until(async () => (await theme()) === 'dark', 'the dark theme');
  await app.picture('sampling-control-dark', child);
  await app.click('Close window', 'button', child);
  // The page script keeps collecting event types in a global list, which is where the closing
  // shows up.
  await app.until(() => app.page.evaluate(`events.includes('closed')`), 'the end of the window');
});
