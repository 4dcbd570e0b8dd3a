/*
 * Takes one stimulator protocol from setup to recovery, and judges each step by the voltage that
 * its output really gives. Each recording goes through record(), which samples for 200 ms of
 * engine time and turns the newest block into text such as '3V 5, 0V 15'. The steps build on each
 * other: the history left by one is what the next undoes or redoes, so their order matters. At the
 * end the study is opened twice, once as it was saved and once from a copy of its folder that was
 * taken with later, unsaved changes.
 */
import fs from 'node:fs';
import { UnitPrefix } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { makeOutputProxyInfos } from 'libs/zorbel-sys/zorbel-types';
import { openStudy } from 'services/device-recording/testing/open-study';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { StimulatorProtocol } from './stimulator-protocol';
import { loadShippedWaveformsHere } from './testing/load-waveforms';
import { kStimulatorService } from './testing/protocols';
import { getStimulatorModel, getStimulatorViewAccess } from './util/stimulator-model-access';

// Vitest lifts this above the imports, so the modules under test get the silent log from the
// start.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
let engine: TestEngine;
const mainWindow = openProjectWindow(kStimulatorService);
beforeAll(async () => {
  loadShippedWaveformsHere();
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

const open = (folder: string, isNew: boolean) => openStudy(mainWindow, engine, folder, isNew);
/**
 * Undo of a change in what is stimulated goes through here only once the view counts as visible
 * and the protocol as being edited; both are set for that.
 */
const showEditor = (project: FullProject, protocol: StimulatorProtocol) => {
  vi.spyOn(getStimulatorViewAccess(project)!, 'viewVisible', 'get').mockReturnValue(true);
  protocol.setBeingEdited(true);
};

/** Of what the first output gave out in a new block: levels with the milliseconds for which they lasted. */
async function record(recording: Recording, during: () => unknown = () => {}): Promise<string> {
  // The start is not awaited at once: the clock has to be advanced by 0 first, so that the start
  // can go on.
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(0.1);
  await during();
  await engine.clock.advance(0.1);
  await recording.setSampling(false);
  const { blockLengths, datasetSys } = recording.dataset;
  // Each recording adds a block, so the last one belongs to this call even after earlier
  // recordings.
  const block = blockLengths.length - 1;
  const runs: [number, number][] = [];
  for (let tick = 0; tick < blockLengths[block]!; tick++) {
    // Rounding to two decimals keeps tiny differences from splitting a level into several runs.
    const level = Number(datasetSys.getSignalValue(0, '4', block, tick).toFixed(2));
    const last = runs.at(-1);
    // A tick is one millisecond, as 0.2 s give 200 of them. Ticks of 3, 3, 3, 0, 0 become [3, 3]
    // and [0, 2], written '3V 3, 0V 2'.
    if (last?.[0] === level) last[1]++;
    else runs.push([level, 1]);
  }
  return runs.map(([level, ms]) => `${level}V ${ms}`).join(', ');
}

/**
 * Looks in the stage that is active at the time of the call. The same name therefore means another
 * setting after a stage is created or selected: 'amplitude' is linked once for each of the two
 * stages below.
 */
const parameter = ({ activeStage }: StimulatorProtocol, name: string) => activeStage.activeWaveformSettings!.get(name)!;

test('a protocol plays its stages while its recording samples, and comes back with the project', async () => {
  const folder = `${getHost().facts.documents}/Study`;
  getHost().makeFolder(folder, 'make');
  const { workspace, project, recording, history } = await open(folder, true);
  const { deviceManager } = recording;
  // With only this one device left, the first proxy and its first output below are certain to be
  // its own.
  await deviceManager.uaClearAllDevices();
  await deviceManager.uaAddDevices(
    deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'RSER-0002'),
  );
  await engine.settle();
  const protocol = getStimulatorModel(recording).protocols[0]!;
  await protocol.uaTieOutput(makeOutputProxyInfos(deviceManager.deviceProxies[0]!)[0]!);
  expect([protocol.name, protocol.allOutputProxies.map(output => output.reconnectionStatus)]).toEqual([
    'Default protocol',
    [{ status: 'Connected' }],
  ]);

  // A pulse of 5 ms three times, 20 ms apart, and a second stage with another waveform. One variable sets both heights.
  protocol.variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
  const [height] = protocol.variables.all;
  // The variable counts in millivolts, so 3000 is the 3V in the expected text.
  height!.uaSetValue(3000);
  for (const [name, value] of Object.entries({ frequency: 50, pulseWidth: 5, commonRepeats: 3 })) {
    parameter(protocol, name).uaSetValue(value);
  }
  parameter(protocol, 'amplitude').uaLinkVariable('Height');
  await protocol.uaCreateStage('Plateau');
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  // This one is in seconds: 0.03 gives the 30 ms of '3V 30', whereas pulseWidth above takes 5 for
  // 5 ms.
  parameter(protocol, 'duration').uaSetValue(0.03);
  parameter(protocol, 'amplitude').uaLinkVariable('Height');
  expect(await record(recording)).toBe('0V 200'); // it is not enabled
  await protocol.uaEnable();
  // The stage created last is the active one, so the plateau plays and not the pulses.
  expect(await record(recording)).toBe('3V 30, 0V 170');

  await protocol.uaSelectActiveStage(0);
  // 50 Hz makes a period of 20 ms: 5 ms high and 15 ms low, with the rest of the 200 ms low after
  // the third pulse.
  const pulses = '3V 5, 0V 15, 3V 5, 0V 15, 3V 5, 0V 155';
  expect(await record(recording)).toBe(pulses);
  // Nothing would show that the next recording gives something else.
  await history.undo();
  // The undo was refused: the first stage is still active, and the history says why.
  expect([protocol.activeStage.name, history.nextUndoCandidate?.blockUndoRedo]).toEqual([
    'Stage',
    expect.stringContaining('will stimulate'),
  ]);
  showEditor(project, protocol);
  // The same undo now goes through and brings back the plateau, which the next recording shows.
  await history.undo();
  expect(await record(recording)).toBe('3V 30, 0V 170');
  await history.redo();

  // Without end, and changed while it plays: its height at once, its length with the next pulse.
  parameter(protocol, 'commonRepeats').uaSetValue(1e9);
  // The change comes after 100 ms, just as a period begins. Five periods of the old pulse are
  // therefore followed by five of the new one, 10 ms high and 10 ms low.
  const changed = record(recording, () => {
    expect(protocol.isStimulating).toBe(true);
    height!.uaSetValue(1500);
    parameter(protocol, 'pulseWidth').uaSetValue(10);
  });
  expect(await changed).toBe([...Array(5).fill('3V 5, 0V 15'), ...Array(5).fill('1.5V 10, 0V 10')].join(', '));
  // Three steps for three changes: the repeats, the height and the pulse width.
  for (let i = 0; i < 3; i++) await history.undo();
  expect([protocol.activeStage.name, await record(recording)]).toEqual(['Stage', pulses]);
  for (let i = 0; i < 3; i++) await history.redo();
  const endless = Array(10).fill('1.5V 10, 0V 10').join(', ');
  expect(await record(recording)).toBe(endless);
  // Taken at the moment of saving, to be compared with what the reopened study holds.
  const before = getStimulatorModel(recording).write();
  await workspace.save();
  // As the folder would be found if the program had ended after these.
  await protocol.uaSelectActiveStage(1);
  await protocol.uaDeleteSelectedStage();
  parameter(protocol, 'amplitude').uaLinkVariable('');
  await engine.settle();
  // The copy has to be made before the undos below, since it must hold the three changes that came
  // after the save.
  fs.cpSync(folder, `${folder} 2`, { recursive: true });
  for (let i = 0; i < 3; i++) await history.undo();
  await workspace.save();
  await workspace.close({ isSaved: true });

  const again = await open(folder, false);
  again.recording.resume();
  await again.recording.completeEffects();
  expect(getStimulatorModel(again.recording).write()).toEqual(before);
  // Nothing enables the protocol again, so this also shows that it came back enabled.
  expect(await record(again.recording)).toBe(endless);
  await again.workspace.close({ isSaved: true });

  const recovered = await open(`${folder} 2`, false);
  recovered.recording.resume();
  await recovered.recording.completeEffects();
  const [kept] = getStimulatorModel(recovered.recording).protocols;
  showEditor(recovered.project, kept!);
  const look = () => [
    kept!.stages.map(({ name }) => name),
    kept!.activeStage.name,
    kept!.variables.all.map(({ consumers }) => consumers.length),
  ];
  expect(look()).toEqual([['Stage'], 'Stage', [0]]);
  // Two steps bring back the link and the deleted stage. The third change, the selection of the
  // plateau, is left in place, so that stage is active.
  await recovered.history.undo();
  await recovered.history.undo();
  expect(look()).toEqual([['Stage', 'Plateau'], 'Plateau', [2]]);
  // The plateau has its 30 ms again, at the 1500 mV that the variable had when the folder was
  // copied.
  expect(await record(recovered.recording)).toBe('1.5V 30, 0V 170');
  expect(mainWindow.getReports()).toEqual([]);
  await recovered.workspace.close();
});
