/*
 * Makes the page or the engine process stop answering and checks what the notice window then
 * offers. A page hangs in an endless loop, an engine is halted by a signal to the process id that
 * `findEngine` reads from `ps`. Tests that restart the window listen for `load` before they click
 * and look up the main page again afterwards. The last two tests disturb the start instead: one
 * delays the loading of the program, the other kills the engine.
 */
import { execFileSync } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { App } from './app';
import { startApp } from './harness';

test('a window that hangs can be restarted from a notice', async () => {
  const app = await startApp();
  // The timer lets `evaluate` return before the loop blocks the page; a loop run directly would
  // never give an answer.
  await app.page.evaluate('void setTimeout(() => { for (;;); })');
  const notice = await app.window('/notice.html');
  await app.seeText('Varnel Tarvix is not responding.', notice);
  await app.picture('notice', notice);
  // Listens before the click, since a `load` that came earlier than the listener would be missed.
  const restarted = new Promise(done => app.page.once('load', done));
  await app.click('Restart window', 'button', notice);
  await restarted;
  await app.findMainPage();
  expect(await app.page.evaluate('__varnelMainWindow.shell.host.facts.restartedAfter')).toBe('hang');
});

test('a window that hangs lets its user stop the stimuli, and the recording goes on', async () => {
  const app = await startApp();
  const recording = '__varn.project?.getActiveRecording()';
  const protocol = `${recording}.accessExtension('StimulatorModel').protocols[0]`;
  await app.page.waitForFunction(`${recording}?.canSample`);
  await app.menu('View', 'Stimulator View');
  await app.click('Toggle protocol enabled state: Off', 'button');
  await app.page.evaluate(`${protocol}.activeStage.activeWaveformSettings.get('commonRepeats').uaSetValue(1e9)`);
  await app.press('Control+Space');
  // Before the first samples the devices need the page.
  await app.page.waitForFunction(`${recording}.dataset.blockLengths[0] > 0 && ${protocol}.isStimulating`);
  await app.page.evaluate('void setTimeout(() => { for (;;); })');
  const notice = await app.window('/notice.html');
  await app.click('Stop stimulus output', 'button', notice);
  await app.loseText('Stop stimulus output', notice);
  const restarted = new Promise(done => app.page.once('load', done));
  await app.click('Restart window', 'button', notice);
  await restarted;
  await app.findMainPage();
  // While the new page has no project yet, the optional chaining gives undefined and the wait goes
  // on.
  await app.page.waitForFunction(`${recording}?.isRecording`);
  expect(await app.page.evaluate(`${protocol}.isStimulating`)).toBe(false);
});

test('an engine that stands still is noticed, and a restarted window has another one', async () => {
  const app = await startApp();
  const engine = findEngine(app.process.pid);
  // A stopped process still exists and keeps its connections, so nothing reports an exit: only the
  // lack of answers can give it away.
  process.kill(engine ?? 0, 'SIGSTOP'); // as a drive does that does not answer
  const notice = await app.window('/notice.html');
  await app.seeText('A drive or a device does not answer', notice);
  const restarted = new Promise(done => app.page.once('load', done));
  await app.click('Restart window', 'button', notice);
  await restarted;
  await app.findMainPage();
  await app.seeText('Open Project...');
  expect(findEngine(app.process.pid)).not.toBe(engine);
});

test('a program that cannot close because the engine stands still can be closed all the same', async () => {
  const app = await startApp();
  await app.page.waitForFunction('__varn.project?.getActiveRecording()?.canSample'); // nothing is searched any more
  process.kill(findEngine(app.process.pid) ?? 0, 'SIGSTOP');
  await app.clickClose();
  const notice = await app.window('/notice.html');
  await app.seeText('It was about to close.', notice);
  await app.picture('notice-closing', notice);
  void app.click('Close', 'button', notice).catch(() => {}); // the window goes before that is answered
  await app.ended();
});

test('a browser that is ready before the program has loaded gets its page', async () => {
  // A module hook that holds back files with `/chunks/program-` in their address for 8 seconds and
  // passes all others on at once.
  const slowLoad = `export async function load(url, context, next) {
    if (url.includes('/chunks/program-')) await new Promise(resolve => setTimeout(resolve, 8000));
    return next(url, context);
  }`;
  const moduleOf = (text: string) => `data:text/javascript,${encodeURIComponent(text)}`;
  // One data URL inside another: the outer module registers the inner one as hooks, and `--import`
  // runs it before the program's own modules. The encoding also removes spaces, at which
  // NODE_OPTIONS would be split.
  const hooks = moduleOf(`import { register } from 'node:module'; register(${JSON.stringify(moduleOf(slowLoad))});`);
  const app = await startApp({ environment: { NODE_OPTIONS: `--import=${hooks}` } });
  await app.seeText('Recording 1');
});

test('a window whose engine dies while it starts has its project all the same', async () => {
  // `startApp` returns only after the start is complete, but the kill has to fall within it, so
  // the test creates and disposes of the app itself.
  const app = new App({ words: ['--suppress-device-search'] });
  onTestFinished(() => app.dispose());
  const started = app.start();
  const engine = await app.until(() => findEngine(app.process.pid), 'the engine');
  process.kill(engine, 'SIGKILL');
  await started;
  await app.seeText('Recording 1');
  expect(findEngine(app.process.pid)).not.toBe(engine);
});

/**
 * Looks for a direct child of `program`, the parent's process id. For 4300, the line " 4312  4300
 * node engine-service" gives 4312. `-ww` keeps long command lines from being cut off before the
 * name, and the `m` flag lets `^` match at each line.
 */
function findEngine(program = 0): number | undefined {
  const processes = execFileSync('ps', ['-ww', '-eo', 'pid=,ppid=,args='], { encoding: 'utf8' });
  const found = new RegExp(`^ *(\\d+) +${program} .*engine-service`, 'm').exec(processes);
  return found ? Number(found[1]) : undefined;
}
