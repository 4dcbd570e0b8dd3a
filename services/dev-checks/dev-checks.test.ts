/*
 * Clicks the two menu items for the recording mode and reads the result from a plain object in
 * place of a device manager.
 */
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { RecordMode } from 'libs/zorbel-sys/zorbel-enums';
import { expect, it } from 'vitest';
import { ServiceImpl } from './dev-checks-service';

it('switches the recording in the chart between recording and monitoring', () => {
  const [monitor, record] = new ServiceImpl('Dev Checks').getMenu()[0].submenu?.[0].submenu ?? [];
  setProjectManager(undefined);
  // There is no project manager yet: the click has to do nothing, and an exception would fail the
  // test here.
  monitor.click?.();
  const deviceManager = { recordMode: RecordMode.kRecord };
  const activeProject: object = { createSession() {}, activeChartView: { recording: { deviceManager } } };
  setProjectManager({ activeProject, showProjectDialog() {} });
  monitor.click?.();
  expect(deviceManager.recordMode).toBe(RecordMode.kMonitor);
  record.click?.();
  expect(deviceManager.recordMode).toBe(RecordMode.kRecord);
});
