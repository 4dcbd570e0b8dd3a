/*
 * Runs the shutdown service against a test engine and counts the leak lines that reach
 * console.warn. One recording stays unreleased through the whole first test, so a shutdown that
 * reports leaks adds one line to the count.
 */
import { ProjectSys } from 'engine/objects/zorbel';
import type { SessionResult } from 'engine/protocol/types';
import { startEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ServiceImpl } from './shutdown-zorbel-service';

const onWarn = vi.spyOn(console, 'warn').mockImplementation(() => {});
const onError = vi.spyOn(console, 'error').mockImplementation(() => {});
/**
 * Calls pile up within a test, so the expected lengths below are running totals: 0, 1, 1, 2, 2.
 */
const leaks = () => onWarn.mock.calls.flat().filter(text => String(text).includes('Recording Recordings/'));

let engine: ReturnType<typeof startEngine>;
beforeEach(() => {
  engine = startEngine();
  vi.clearAllMocks();
});
afterEach(() => engine.stop());

it('lists what is still alive at once when asked, and at the end only when the user chose so', async () => {
  const service = new ServiceImpl('Shutdown Zorbel');
  service.init();
  const { recording, rootStorage } = await new Promise<SessionResult>(resolve =>
    new ProjectSys(engine.folder).createNewRecording((_error, result) => result && resolve(result)),
  );
  // The menu is built anew at each call, because getMenu reads the checkbox state when it makes
  // the entry.
  const items = () => service.getMenu()[0]!.submenu[0]!.submenu;

  await service.uninitAsync();
  expect(leaks()).toHaveLength(0);
  items()[1]?.click();
  expect(leaks()).toHaveLength(1);
  // The count stays at 1, because listing at once has set reporting back to the stored choice,
  // which is off.
  await service.uninitAsync();
  expect(leaks()).toHaveLength(1);

  expect(items()[0]?.checked).toBe(false);
  items()[0]?.click();
  expect(items()[0]?.checked).toBe(true);
  await service.uninitAsync();
  expect(leaks()).toHaveLength(2);
  items()[0]?.click();
  await service.uninitAsync();
  expect(leaks()).toHaveLength(2);
  recording?.release();
  rootStorage?.release();
});

it('lets the window close when the engine does not answer', async () => {
  // The throw must end in the catch of uninitAsync, which logs it once and lets the promise
  // resolve.
  vi.spyOn(engine.connection, 'request').mockImplementation(() => {
    throw new Error('gone');
  });
  await new ServiceImpl('Shutdown Zorbel').uninitAsync();
  expect(onError).toHaveBeenCalledOnce();
  vi.mocked(engine.connection.request).mockRestore();
});
