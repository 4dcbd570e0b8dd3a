import fs from 'node:fs';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
for (const name of ['warn', 'error', 'trace'] as const) vi.spyOn(console, name).mockImplementation(() => {});

const mainWindow = openProjectWindow({ models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }] });
new TestFrames(); // nothing is drawn here

const kSteps: Record<string, (session: OpenedProject, file: string) => Promise<{ isOk: boolean }>> = {
  'made like another one': ({ project, opened }) => project.createSessionFromRecordingAsync(opened[0]!),
  imported: ({ project }, file) => project.importFileAsync(file),
};

test.each(Object.entries(kSteps))(
  'a recording is %s, or everything is as before, wherever the engine dies meanwhile',
  async (name, step) => {
    resetNotificationsStore();
    const engine = await startEngineWithDevices();
    const folder = `${getHost().facts.documents}/${name}`;
    const session = await OpenedProject.open(mainWindow, folder, true);
    const { project, history, recordings } = session;
    await project.createSessionAsync();
    await engine.settle();
    const [first] = session.opened;
    const chart = getChartViewAccess(project)!;
    const file = `${folder}/Mouse.qelcht`;
    fs.copyFileSync(`${folder}/${first!.id}`, file);

    const outcomes: boolean[] = [];
    for (let hasDied = true; hasDied; ) {
      chart.navigateToSubjectSet(new SubjectSet({ recordingId: first!.id }));
      await engine.settle();
      const before = recordings.recordingHolders.map(({ recordingId }) => recordingId);
      const { service } = engine;
      const receive = service.receive.bind(service);
      let numLeft = outcomes.length;
      hasDied = false;
      service.receive = (frame, answer) => {
        if (!hasDied && numLeft-- > 0) return receive(frame, answer);
        if (!hasDied) service.die();
        hasDied = true;
      };
      let isOk: boolean | undefined;
      void step(session, file).then(result => {
        isOk = result.isOk;
      });
      for (const end = Date.now() + 20_000; isOk === undefined && Date.now() < end; ) {
        engine.connection.hurry();
        await engine.clock.advance(0.1);
      }
      expect(isOk, 'it never ends').toBeDefined();
      outcomes.push(isOk === true);
      const now = recordings.recordingHolders.map(({ recordingId }) => recordingId);
      const added = now.slice(before.length);
      expect([now.slice(0, before.length), added.length]).toEqual([before, isOk ? 1 : 0]);
      expect(chart.chartView?.recording?.id).toBe(isOk ? added[0] : first!.id);
      service.receive = receive;
      if (isOk) await history.undo();
      expect(chart.chartView?.recording?.id).toBe(first!.id);
    }
    expect([outcomes[0], outcomes.at(-1)]).toEqual([false, true]);
    await session.workspace.close();
    await engine.stop();
  },
);
