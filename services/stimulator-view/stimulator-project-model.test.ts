/*
 * Tests how the stimulators of a project follow their recordings as these are created, deleted,
 * copied and sampled. openStimulator supplies a recording with its model, outputs and engine,
 * while partialImpl gives the project just the members that a test needs. Actions are handed to
 * StimulatorProjectModel directly, and the models are then looked up on the recording, where they
 * are kept as an extension. What the user would read is checked through static markup, rendered
 * again for each look.
 */
import { darkTheme } from 'app/theme/dark-theme';
import type { DeviceModel } from 'engine/devices/device-model';
import { kSimulatedUnits } from 'engine/devices/simulated-units';
import { StimulatorStartMode } from 'engine/protocol/enums';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { getProject } from 'libs/varn-project/project-access';
import type { RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import {
  makePropertiesAreaViewDescriptor,
  makeTabPanelForPropertiesView,
} from 'libs/varn-properties/models/view-descriptor';
import type { Recording } from 'libs/varn-recordings/recording';
import { ThemeProvider } from 'libs/varn-styled-components';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { makeProxyModel } from 'libs/window-manager/child-window/proxy-models';
import { ProxyState } from 'libs/window-manager/proxy-state';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { expect, test, vi } from 'vitest';
import { ActiveOutputs } from './components/active-outputs';
import { useStimulatorModel } from './components/use-stimulator-model';
import { StimulatorModel } from './stimulator-model';
import { StimulatorProjectModel } from './stimulator-project-model';
import { ServiceImpl } from './stimulator-view-service';
import { openStimulator } from './testing/protocols';
import { getStimulatorModel, hasUnreadableStimulator } from './util/stimulator-model-access';
import { kStimulatorViewIdentifier, kStimulatorViewKey } from './util/stimulator-types-and-utilities';

test('a recording that leaves and comes back has its protocols in a new model', async () => {
  const { recording, model, dispose } = await openStimulator();
  await model.uaCreateNewProtocol();
  const project = partialImpl<FullProject>({});
  const stimulators = new StimulatorProjectModel(project);
  const shown = { recording: { id: 'another' } as { id: string } | undefined };
  let closed = 0;
  // Own properties on the instance shadow the members of the class, among them a getter that a
  // plain assignment could not replace. The count in closed then shows whether the view would have
  // been closed.
  Object.defineProperties(stimulators, {
    stimulatorViewModel: { get: () => shown },
    closeView: { value: () => closed++ },
  });
  const tell = (type: RecordingAction['type'], phase: 'do' | 'undo' | 'redo') =>
    stimulators.onAction({ type, recording }, { type: phase });

  expect(stimulators.write()).toEqual({ _typeId_: 'StimulatorProjectModel' }); // stored
  // Taken while the model is still alive, so that the later comparisons show that disposing it and
  // reading it again, twice, loses nothing.
  const before = model.write();
  tell('CreateRecordingDefaultSettingsAction', 'do');
  expect(stimulators.findStimulatorModel(recording)).toBe(model);
  // The view shows "another" here, so undoing the creation disposes the model but leaves the view
  // open.
  tell('CreateRecordingDefaultSettingsAction', 'undo');
  expect(closed).toBe(0);
  tell('CreateRecordingDefaultSettingsAction', 'redo');
  const second = stimulators.findStimulatorModel(recording);
  expect([second === model, second?.write()]).toEqual([false, before]);
  // Now the view shows the recording itself, so its deletion has to close the view.
  shown.recording = recording;
  tell('DeleteRecordingAction', 'do');
  expect(closed).toBe(1);
  tell('DeleteRecordingAction', 'undo');
  const third = stimulators.findStimulatorModel(recording);
  expect([third === second, third?.write()]).toEqual([false, before]);
  third?.dispose();
  await dispose();
});

test('a new recording with the settings of another one has its protocols, for itself', async () => {
  const { recording, model, outputs, dispose } = await openStimulator();
  await model.uaCreateNewProtocol();
  const [protocol] = model.protocols;
  await protocol!.uaTieOutput(outputs[0]!);
  await protocol!.uaEnable();
  const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(false, 'Copy');
  const clone = await recording.clone({ newName: 'Copy', zorbelRecording: copy! });
  await clone.completeEffects();
  const copied = StimulatorModel.fromId('0', undefined, clone);
  // The model found by id must be the extension of the clone, must belong to the clone and not to
  // the source, and must write the same record as the source.
  expect([copied === getStimulatorModel(clone), copied.recording === clone, copied.write()]).toEqual([
    true,
    true,
    model.write(),
  ]);
  expect(copied.protocols[0]!.isActive).toBe(true);
  await clone.dispose();
  rootStorage?.release();
  await dispose();
});

/** A recording, and a copy of it whose protocols cannot be read. */
async function openUnreadable() {
  const { recording, model, dispose } = await openStimulator();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const stored = model.write();
  // No upgrade step starts from 9999 and the protocol schema takes only the latest version, so the
  // clone gets a record that cannot be read. The source model stays intact, as only what it writes
  // is replaced.
  vi.spyOn(model, 'write').mockReturnValue(partialImpl({ ...stored, protocolMap: { 0: { version: 9999 } } }));
  const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(false, 'Copy');
  const clone = await recording.clone({ newName: 'Copy', zorbelRecording: copy! });
  await clone.completeEffects();
  const disposeAll = async () => {
    // The clone goes before the storage that its recording was copied into, and the source goes
    // last.
    await clone.dispose();
    rootStorage?.release();
    await dispose();
  };
  return { recording, clone, dispose: disposeAll };
}

// A newly created recording drops the unreadable record and gets a fresh model; one that is added
// to the project keeps the record, so that nothing stored is lost.
test.each([
  ['CreateRecordingAction', false],
  ['AddRecordingToProjectAction', true],
] as const)('protocols that cannot be read stay with %s: %s', async (type, stay) => {
  const { clone, dispose } = await openUnreadable();
  // Checked first, since a clone that could be read would let the first case pass without testing
  // anything.
  expect(hasUnreadableStimulator(clone)).toBe(true);
  const stimulators = new StimulatorProjectModel(partialImpl<FullProject>({}));
  stimulators.onAction({ type, recording: clone }, { type: 'do' });
  expect(hasUnreadableStimulator(clone)).toBe(stay);
  stimulators.disposeStimulatorModel(clone);
  await dispose();
});

/**
 * Turns the answer of the hook into text. A string such as "unreadable" is shown as it is; a
 * missing model would read "undefined protocols", so it cannot pass for a model with no protocols.
 */
function Shown({ host, of }: { host: StimulatorProjectModel; of: Recording }) {
  const found = useStimulatorModel(host, of);
  return typeof found === 'string' ? found : `${found?.protocols.length} protocols`;
}

test('a child window, which has only stand-ins, learns that protocols cannot be read', async () => {
  const { recording, clone, dispose } = await openUnreadable();
  new TestShell();
  const host = new StimulatorProjectModel(partialImpl<FullProject>({}));
  const root = { host, clone, recording };
  const state = new ProxyState('2', root);
  const proxy = makeProxyModel<typeof root>();
  // Static rendering runs no effects, so the hook has to give its answer in the first render, from
  // the proxies.
  const look = (of: Recording) => renderToStaticMarkup(createElement(Shown, { host: proxy.host, of }));
  expect([look(proxy.clone), look(proxy.recording)]).toEqual(['unreadable', '0 protocols']);
  state.dispose();
  await dispose();
});

test('what a recording plays goes on when the panel of the view leaves the sidebar, and is found from another recording', async () => {
  const { engine, recording, model, outputs, dispose } = await openStimulator();
  await model.uaCreateNewProtocol();
  const [protocol] = model.protocols;
  await protocol!.uaTieOutput(outputs[0]!);
  await protocol!.activeStage.uaSetWaveformCalculation('Constant');
  await protocol!.uaEnable();
  // The start is awaited only after the clock has moved, because it is the test that drives the
  // simulated time.
  const started = recording.setSampling(true);
  await engine.clock.advance(0.1);
  await started;
  expect(protocol!.isStimulating).toBe(true);

  // The project looks models up in this map at the time of the call, which lets the host be made
  // from the project first and be entered afterwards.
  const models = new Map<string, object>();
  const project = partialImpl<FullProject>({
    getProjectModelById: id => models.get(id) as never,
    recordings: partialImpl({ openedRecordings: [recording] }),
    createSession: vi.fn(),
    // Some other recording is the active one, so showStimulatingProtocols has to navigate to the
    // recording that plays.
    getActiveRecording: () => partialImpl({ id: 'another' }),
  });
  const host = new StimulatorProjectModel(project);
  models.set(kStimulatorViewIdentifier, host);
  const panels = new ServiceImpl('Stimulator').propertiesPanels;
  const descriptor = makePropertiesAreaViewDescriptor(project, panels, kStimulatorViewKey);
  // Making the panel and disposing it at once is how it leaves the sidebar here; this may end
  // neither the stimulus nor the use of the devices.
  makeTabPanelForPropertiesView(partialImpl({}), descriptor!)!.dispose();
  expect([protocol!.isStimulating, model.devices.isInUse]).toEqual([true, true]);

  const navigateToSubjectSet = vi.fn();
  models.set(kChartViewId, { navigateToSubjectSet });
  // With the view reported as visible, showStimulator opens nothing, and the navigation is what is
  // left to check.
  vi.spyOn(host, 'viewVisible', 'get').mockReturnValue(true);
  host.showStimulatingProtocols();
  expect(navigateToSubjectSet).toHaveBeenCalledWith(expect.objectContaining({ recordingId: recording.id }));
  recording.setSampling(false);
  await engine.settle();
  await dispose();
});

test('what "Start" will stimulate is named before, as long as it will', async () => {
  const units = kSimulatedUnits as DeviceModel[];
  // A second unit of the same kind under another serial number, to which the recording is switched
  // further down.
  units.push({ ...units.find(({ serial }) => serial === 'RSER-0002')!, serial: 'RSER-0003' });
  const { engine, recording, model, outputs, dispose } = await openStimulator();
  await model.uaCreateNewProtocol();
  const protocol = model.protocols[0]!;
  await protocol.uaTieOutput(outputs[0]!);
  const host = new StimulatorProjectModel(
    partialImpl<FullProject>({
      recordings: partialImpl({ openedRecordings: [recording] }),
      createSession: vi.fn(),
      getActiveRecording: () => recording as never,
    }),
  );
  const look = () =>
    renderToStaticMarkup(
      createElement(ThemeProvider, { theme: darkTheme }, createElement(ActiveOutputs, { model: host })),
    );
  expect(look()).toBe('');
  await protocol.uaEnable();
  expect(look()).toContain('Start will stimulate: Protocol');
  // This list belongs to the project from getProject, not to the partial one that the host was
  // given. The entry pushed here is popped again before the next steps.
  const opened = getProject()!.recordings.openedRecordings as Recording[];
  const { deviceProxies } = recording.deviceManager;
  const deviceManager = partialImpl<DeviceManager>({ deviceProxies });
  opened.push(partialImpl<Recording>({ isSampling: true, isBeingStopped: false, deviceManager }));
  expect(look(), 'what another recording samples with is not needed here').toContain('Start will stimulate');
  // It takes sampling being unavailable for the other recording to count as the user of the unit;
  // sharing the devices alone did not hide the text.
  const available = vi.spyOn(recording.deviceManager, 'isSamplingAvailable', 'get').mockReturnValue(false);
  expect(look(), 'another recording has the unit').toBe('');
  available.mockRestore();
  opened.pop();
  await protocol.activeStage.selectWaveform('Elsewhere');
  expect(look()).toMatch(/title="[^"]* not installed: [^"]*".*Start will not stimulate: Protocol/);
  await protocol.activeStage.selectWaveform('Pulse');
  protocol.muteStimulus(true);
  expect(look()).toBe('');
  protocol.muteStimulus(false);
  // A protocol that is started by hand does not begin with the sampling, so "Start" must not
  // promise it.
  model.devices.setStartMode(StimulatorStartMode.Manually);
  expect(look()).toBe('');
  model.devices.setStartMode(StimulatorStartMode.WhenSamplingStarts);

  // Another unit of the same kind: nothing is given before the user says so.
  const other = recording.deviceManager.unusedPhysicalDevices.find(({ info }) => info.serial === 'RSER-0003');
  await recording.deviceManager.uaSwitchHardwareForDevice(deviceProxies[0]!.id, other!.info);
  await engine.settle();
  expect(look()).toMatch(/title="Output 1 of [^"]* does not match.*Start will not stimulate: Protocol/);
  expect(look()).not.toContain('Start will stimulate');
  await protocol.uaReconnectOutputs(protocol.disconnectedOutputProxies);
  // The lookahead refuses a "will not" after the match, so the protocol may not be listed as
  // silent as well.
  expect(look()).toMatch(/Start will stimulate: Protocol(?!.*will not)/);
  const started = recording.setSampling(true);
  await engine.clock.advance(0.1);
  await started;
  // The lookahead at the start refuses "will stimulate" anywhere in the markup: once the protocol
  // plays, the promise has to give way to "Stimulating".
  expect(look()).toMatch(/^(?!.*will stimulate).*Stimulating: Protocol/);
  await recording.setSampling(false);
  await engine.settle();
  await dispose();
});
