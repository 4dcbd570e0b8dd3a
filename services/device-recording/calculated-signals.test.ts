import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import type { TestEngine } from 'engine/testing/start-engine';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openStudy } from './testing/open-study';
import { openProjectWindow } from './testing/project-window';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
let engine: TestEngine;
const mainWindow = openProjectWindow();
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

async function open(folder: string, isNew: boolean) {
  const study = await openStudy(mainWindow, engine, folder, isNew);
  return { ...study, dataset: study.recording.dataset };
}

/** Names and values of the calculated signals, which are computed as soon as somebody asks for them. */
async function look({ signals, datasetSys }: Dataset) {
  const read = (id: string | undefined) => datasetSys.getSignalValue(0, id ?? '', 0, 1500);
  for (const { id } of signals.calculated) {
    try {
      read(id.zorbelId);
    } catch {
      await engine.settle();
    }
  }
  return signals.calculated.map(({ displayName, id, colorIndex }) => [displayName, colorIndex, read(id.zorbelId)]);
}

test('calculated signals come back with their project, and so do the steps that changed them', async () => {
  const folder = `${getHost().facts.documents}/Study`;
  getHost().makeFolder(folder, 'make');
  const { workspace, recording, dataset, history } = await open(folder, true);
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(2);
  await recording.setSampling(false);

  const [source] = dataset.signals.recorded;
  const first = await defineSignalCalculation().simple('LowPass', [source!], [40]).build(dataset).commit();
  const [filtered] = first.lastCalc.outputSignals;
  await defineSignalCalculation().simple('Scale', [filtered!], [2]).build(dataset).commit();
  await engine.settle();
  const before = await look(dataset);
  await workspace.save();
  await first.lastCalc.uaUseCalculationDefinition(
    defineSignalCalculation().simple('HighPass', [source!], [5]).definition,
  );
  await engine.settle();
  const after = await look(dataset);
  expect([before, after].map(signals => signals.map(([name]) => name))).toEqual([
    ['ECG low-pass', 'ECG low-pass scaled'],
    ['ECG high-pass', 'ECG high-pass scaled'],
  ]);
  await history.undo();
  await engine.settle();
  expect(await look(dataset)).toEqual(before);
  // As the folder would be found if the program had ended now.
  fs.cpSync(folder, `${folder} 2`, { recursive: true });
  await workspace.save();
  await workspace.close({ isSaved: true });

  const again = await open(folder, false);
  expect(await look(again.dataset)).toEqual(before);
  await again.workspace.close({ isSaved: true });
  const recovered = await open(`${folder} 2`, false);
  await recovered.history.redo();
  await engine.settle();
  expect(await look(recovered.dataset)).toEqual(after);
  await recovered.history.undo();
  await engine.settle();
  expect(await look(recovered.dataset)).toEqual(before);
  expect(getSignalCalculations(recovered.dataset).all.map(({ definition }) => definition.displayName)).toEqual([
    'LowPass',
    'Scale',
  ]);
  await recovered.workspace.close();
});
