// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { ChartProjectModel } from '../chart-project-model';
import { getChartViewAccess } from '../models/chart-view-access';
import { kChartViewId } from '../models/chart-view-interfaces';
import { ChartProperties } from './chart-properties';
import { makeChartPropertiesViewModel } from './chart-properties-model';

// The factory replaces the log module for all that this file imports, as vitest lifts the call
// above the imports.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
// The engine's half in Node.js would not take the bytes of a page for bytes.
vi.hoisted(() => {
  // Buffer extends the Uint8Array of Node.js, so its prototype is that very class, whatever the
  // page environment has put in the global. Being hoisted, this runs before the imports are
  // evaluated.
  globalThis.Uint8Array = Object.getPrototypeOf(Buffer);
});
const mainWindow = openProjectWindow({
  models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }],
});
preparePageForPopups();

test('while one subject is shown, only its channels can be removed, and none be added that nobody would see', async () => {
  const engine = await startEngineWithDevices();
  const session = await OpenedProject.open(mainWindow, `${getHost().facts.documents}/Channels`, true);
  const [recording] = session.opened;
  const { id: recordingId, dataset } = recording!;
  dataset.subjects.multiSubject = true;
  // Indexes 0 to 3 go to carl and the rest to dora. The recording has eight channels, so each
  // subject gets four.
  for (const [index, signal] of dataset.signals.all.entries()) {
    signal.setSubject(new SubjectDescriptor(index < 4 ? 'carl' : 'dora'));
  }
  const chart = getChartViewAccess(session.project)!;
  // From here on the chart shows a part of the recording, the four channels of carl.
  chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId, subject: new SubjectDescriptor('carl') }));
  renderInTheme(<ChartProperties model={makeChartPropertiesViewModel(session.project)} />);
  const remove = screen.getByLabelText('Remove the last channel');
  // Reads the whole collection and not the lanes that are shown, so a change to the hidden
  // channels of dora would be noticed.
  const subjectsOf = () => chart.chartView!.main.collection.items.map(({ subject }) => subject.name).join(' ');
  // Accepts both ways in which a control can be marked as disabled.
  const isDisabled = (label: string) => screen.getByLabelText(label).matches(':disabled, [aria-disabled="true"]');

  // The click handler drops its promise, so the asynchronous act gives the removal a chance to
  // finish and render.
  await act(async () => void fireEvent.click(remove));
  // The fourth channel of carl is gone, though the last of the recording belongs to dora.
  expect(subjectsOf()).toBe('carl carl carl dora dora dora dora');
  expect(['Channels', 'Add a new channel'].map(isDisabled)).toEqual([true, true]);
  // A subject set without a subject shows the whole recording again, which must free both
  // controls.
  await act(async () => chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId })));
  expect(['Channels', 'Add a new channel'].map(isDisabled)).toEqual([false, false]);
  // The components go before the project that they read, and the engine stops last.
  cleanup();
  await session.workspace.close();
  await engine.stop();
});
