/**
 * For tests that use the real program:
 *
 *     const app = await startApp();                       // ends with the test, which fails on errors in the console
 *     await app.menu('File', 'New Project');
 *     await app.answer('OK');
 *     await app.seeText('Untitled');
 *
 * Several may run at once. VARNEL_SCREENSHOTS names a folder for the pictures of `app.picture(name)`.
 */
import { expect, onTestFinished } from 'vitest';
import { App, type StartOptions } from './app';

export { type App, runProgram } from './app';

/** For one test: the program and its folder go when the test ends. */
export async function startApp(options: StartOptions = {}): Promise<App> {
  const app = new App(options);
  onTestFinished(async () => {
    await app.dispose();
    expect(app.errors, 'errors in the console of the program').toEqual([]);
  });
  await app.start();
  return app;
}
