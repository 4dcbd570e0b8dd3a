/*
 * Runs the handler with a test engine: a change added before the search has to wait, and one added
 * after it is applied at once.
 */
import { startEngine } from 'engine/testing/start-engine';
import { getDevices } from 'libs/varn-devices/devices';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import { DefaultDeviceHandler } from './default-device-handler';

test('changes wait until a search has found a device', async () => {
  const engine = startEngine({ speed: 1 });
  const handler = new DefaultDeviceHandler();
  // This project knows no models, so no shown recording is found and `activeRecording` is none.
  handler.onCreate(partialImpl<FullProject>({ getProjectModelById: () => undefined }));
  const done: number[] = [];
  handler.changes.add(() => done.push(1));
  expect([done, handler.activeRecording.isNone]).toEqual([[], true]);
  await getDevices().searchForDevices();
  expect(done).toEqual([1]);
  handler.changes.add(() => done.push(2));
  expect(done).toEqual([1, 2]);
  handler.dispose();
  await engine.stop();
});
