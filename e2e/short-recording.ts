/** The way to a short recording in the chart, and to what is done with its signals. */
import type { App } from './harness';

/** Where no graphics card draws, samples wait for the drawing. */
export const patiently = { timeout: 60_000 };
export const kChart = `__varn.project.getProjectModelById('Chart')?.chartView`;
export const kSignals = `${kChart}.recording.dataset.signals`;

export async function recordShortly(app: App): Promise<void> {
  const { page } = app;
  await page.waitForFunction(`${kChart}?.recording.canSample`, patiently);
  await app.menu('Commands', 'Start Recording');
  await page.waitForFunction(`${kChart}.recording.dataset.blockLengths[0] > 3000`, patiently);
  await page.evaluate(`${kChart}.recording.setSampling(false)`);
  await page.waitForFunction(`!${kChart}.recording.isSampling`, patiently);
}

/** Through the menu of the lane that shows the signal. */
export async function openSignalPage(app: App, signal: string, page: string): Promise<void> {
  const [label] = await app.page.$$(`::-p-xpath(//*[@data-testid="ui-test-signal" and .="${signal}"])`);
  await label?.click({ button: 'right' });
  await (await app.find(`Edit ${signal}`)).hover();
  await app.click(page);
}

const calculated = (app: App) => app.page.evaluate(`${kSignals}.calculated.map(({ displayName }) => displayName)`);

export const untilCalculated = (app: App, ...names: string[]) =>
  app.until(async () => JSON.stringify(await calculated(app)) === JSON.stringify(names), `the signals ${names}`);

/** On the middle of the window. */
export async function dropFiles(app: App, ...files: string[]): Promise<void> {
  const session = await app.page.createCDPSession();
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 500, y: 300, data });
  }
  await session.detach();
}

/** Something other than empty canvases. */
export async function seeDrawing(app: App, within: string): Promise<void> {
  await app.page.waitForFunction(`[...document.querySelectorAll('${within} canvas')].some(canvas =>
    canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height).data.some(value => value > 0))`);
}
