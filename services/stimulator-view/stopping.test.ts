/** What a subject gets: nothing after a stop, and never more than the protocol shows. */
import { simulation } from 'engine/objects/devices/simulation';
import { Stimulator } from 'engine/objects/devices/stimulator';
import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { AlertTypes, InhibitFlags, LimitType, TStimAction, TStimState, UnitPrefix } from 'engine/protocol/enums';
import { getDevices } from 'libs/varn-devices/devices';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectRecording } from 'libs/varn-project/recording-interfaces';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import type { OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { autorun, runInAction } from 'mobx';
import { samplingControlWindowId } from 'modules/sampling/sampling-control-constants';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  getStartStopButtonDisabledState,
  getStopButtonDisabledState,
  kDisabledReasonLeftOut,
} from './components/disabled-states';
import { getAlerts } from './components/stimulator-alerts';
import { AddAnnotationsType, OutputMode } from './stimulator-enums';
import { StimulatorModel } from './stimulator-model';
import type { StimulatorProtocol } from './stimulator-protocol';
import { addWaveforms } from './testing/load-waveforms';
import { openProtocol, type TestStimulator } from './testing/protocols';
import { describeMissingPause } from './waveform-timing';

// Vitest moves this call above the imports, so the modules under test get the silent log although
// the call stands below them.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * Names of the signals from which given() reads the current that flows at the first and the second
 * output.
 */
const kCurrentReadback = '5';
const kSecondCurrentReadback = '7';
let here: TestStimulator;
let protocol: StimulatorProtocol;
// Each test gets its own recording and protocol. The helpers below read these variables when they
// are called, so they also follow a test that puts another protocol in place of this one.
beforeEach(async () => {
  ({ here, protocol } = await openProtocol());
});
afterEach(() => here.dispose());

/**
 * The start is not awaited at once: the engine's clock is moved by 0 first, so that what the start
 * waits for can run. The further 0.1 s give the recording samples, which given() needs, and let a
 * stimulus of less than 0.1 s come to its end.
 */
async function sample(): Promise<void> {
  const started = here.recording.setSampling(true);
  await here.engine.clock.advance(0);
  await started;
  await here.engine.clock.advance(0.1);
}
/**
 * Asks the device system and not the protocol, so that tests can compare what the hardware does
 * with what isStimulating claims. The two differ on purpose for a muted stimulus, for one example,
 * which is inhibited but still counts as stimulating.
 */
const plays = (): boolean => {
  const { sys, deviceProxies } = here.recording.deviceManager;
  const output = { deviceProxySys: deviceProxies[0]!.sys, outputIndex: 0 };
  const { inhibited } = sys.getStimulatorState(output, TStimState.kInhibitedState);
  return inhibited === InhibitFlags.kNotInhibited;
};
/**
 * The log of the simulated unit, with the enum's numbers turned into names. It grows over the
 * whole test, so tests compare its end or what was added since an earlier length.
 */
const actions = () => simulation.stimulatorLog('RSER-0002').map(({ action }) => TStimAction[action]);
/** The latest, in milliamperes. */
function given(readback = kCurrentReadback): number {
  // Reads the last sample of the last block, so there must have been a call of sample() before.
  // The signal is in amperes: a level of 5 V gives 0.005 A in the simulation, which times 1000 is
  // 5. That is why tests can expect the number of volts back as milliamperes.
  const { datasetSys, blockLengths } = here.recording.dataset;
  const block = blockLengths.length - 1;
  return datasetSys.getSignalValue(0, readback, block, blockLengths[block]! - 1) * 1000;
}
/**
 * A level of 60 s outlasts the test, so the latest sample shows its height whenever it is read.
 * With pulses the sample could fall into a pause and be 0 although the output plays.
 */
async function playLevel(): Promise<void> {
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  parameter('duration').uaSetValue(60);
}
/**
 * Looks in the waveform that is active at the time of the call. After a change of stage or
 * waveform, the same name gives another parameter, while one that a test has kept in a variable
 * still belongs to the former waveform. An unknown name gives undefined, which fails at its first
 * use.
 */
const parameter = (name: string) => protocol.activeStage.activeWaveformSettings!.get(name)!;

// Every row is another way to end a stimulus. All have to win against waveforms that were asked
// for earlier but arrive later, since a late arrival would otherwise start the output again.
test.each<[string, () => unknown]>([
  ['is stopped', () => protocol.stopStimulus()],
  ['is disabled', () => protocol.protocolOutputs.disable()],
  ['is deleted', () => here.model.removeProtocol(protocol)],
  ['loses its output', () => protocol.allOutputProxies[0]!.detach()],
  ['is stopped with all others', () => here.model.devices.stopStimulus()],
])('a protocol that %s while it gets another waveform stays silent', async (_how, stop) => {
  await sample();
  expect(plays()).toBe(true);
  // Neither change is awaited, so the stop comes while both are on their way. The second also
  // replaces the first before that has arrived. The check of isStimulating makes sure that the
  // protocol still counts as running at the stop, without which the test would prove nothing.
  const change = protocol.activeStage.selectWaveform('Constant');
  const another = protocol.activeStage.selectWaveform('Sine');
  expect(protocol.isStimulating).toBe(true);
  await stop();
  await Promise.all([change, another]);
  expect([plays(), protocol.isStimulating]).toEqual([false, false]);
});

test('a waveform that is chosen when a stimulus has just ended is not given, though the window has not heard of the end', async () => {
  await playLevel();
  parameter('duration').uaSetValue(0.05);
  // With take doing nothing, the report of the end does not reach the protocol. The stimulus lasts
  // 0.05 s and sample() runs for 0.1 s, so the output is at 0 while isStimulating is still true. A
  // change of waveform that trusted isStimulating would now begin a stimulus that nobody has
  // started.
  const late = vi.spyOn(Stimulator.prototype, 'take').mockImplementation(() => {});
  await sample();
  expect([given(), protocol.isStimulating]).toEqual([0, true]);
  await protocol.activeStage.uaSetWaveformCalculation('Sine');
  // From here on reports get through again, and the protocol learns that it has ended. Sine has
  // been taken over as the waveform, but it waits for the explicit start below.
  late.mockRestore();
  await here.engine.clock.advance(0.1);
  expect([given(), plays(), protocol.isStimulating]).toEqual([0, false, false]);
  protocol.startStimulus();
  expect(plays()).toBe(true);
});

test('a start waits for the waveform that is on its way, and a mute holds', async () => {
  await sample();
  protocol.stopStimulus();
  const change = protocol.activeStage.selectWaveform('Constant');
  // The start comes before the new waveform has arrived. Playing at once would give the old
  // waveform, so the start is held back and follows the waveform and its scaling, as the order of
  // the last three actions shows.
  protocol.startStimulus();
  expect(plays()).toBe(false);
  await change;
  expect([plays(), actions().slice(-3)]).toEqual([true, ['kSetWaveform', 'kSetOutputScaling', 'kStart']]);
  const another = protocol.activeStage.selectWaveform('Sine');
  // Muted while a waveform is on its way: the arrival must not lift the mute. The protocol goes on
  // counting as stimulating, so that taking the mute away makes the output play without another
  // start.
  protocol.muteStimulus(true);
  await another;
  expect([plays(), protocol.isStimulating]).toEqual([false, true]);
  // Also in the next run.
  await here.recording.setSampling(false);
  await sample();
  expect([plays(), protocol.isStimulating]).toEqual([false, true]);
  protocol.muteStimulus(false);
  expect(plays()).toBe(true);
});

test('outputs can be stopped while devices are searched, and stop when theirs is switched off', async () => {
  const { deviceManager } = here.recording;
  await sample();
  const search = getDevices().searchForDevices();
  // A search makes the protocol inactive for a time, but its output plays on. It therefore has to
  // stay among the active protocols and count as stimulating, or nobody could stop it before the
  // search is over.
  expect([protocol.isActive, protocol.isStimulating, here.model.devices.activeProtocols]).toEqual([
    false,
    true,
    [protocol],
  ]);
  protocol.stopStimulus();
  await here.engine.clock.advance(1);
  await search;
  expect([plays(), protocol.isActive]).toEqual([false, true]);
  protocol.startStimulus();
  expect(plays()).toBe(true);
  // Switching off the device ends the stimulus for the protocol as well. Otherwise it would go on
  // showing a stimulus that no output gives.
  deviceManager.setDeviceEnabled(deviceManager.deviceProxies[0]!.id, false);
  expect([plays(), protocol.isStimulating]).toEqual([false, false]);
});

test('a stimulus does not begin anew because of another device', async () => {
  const { deviceManager } = here.recording;
  // The second device is added before the recording, so that there is one to switch off later that
  // has nothing to do with the protocol.
  deviceManager.addPhysicalDevices(deviceManager.unusedPhysicalDevices.slice(0, 1));
  await here.recording.completeEffects();
  await here.engine.settle();
  await sample();
  const before = actions();
  deviceManager.setDeviceEnabled(deviceManager.deviceProxies[1]!.id, false);
  await here.engine.settle();
  // The whole log is compared: equal lists mean that the unit got no action at all, neither a stop
  // with a new start nor a waveform sent again. Looking at plays() alone would miss a short break.
  expect([plays(), actions()]).toEqual([true, before]);
});

test('a protocol that is enabled while sampling starts plays on', async () => {
  await protocol.uaDisable();
  const started = here.recording.setSampling(true);
  // Enabled before the start of sampling has finished, and neither is awaited yet. Whichever is
  // done first, the protocol has to end up playing, with the protocol and its output agreeing.
  const enabled = protocol.uaEnable();
  await here.engine.clock.advance(0);
  await Promise.all([started, enabled]);
  await here.engine.clock.advance(0.1);
  expect([plays(), protocol.isStimulating]).toEqual([true, true]);
  // Started by the user before it has its waveform.
  await protocol.uaDisable();
  // Here sampling runs already, and the user starts the protocol while it is still being enabled.
  // The start must be remembered until the waveform is there and not be lost or refused.
  const again = protocol.protocolOutputs.enable();
  protocol.startStimulus();
  await again;
  await here.engine.settle();
  expect([plays(), protocol.isStimulating]).toEqual([true, true]);
});

// The default is 5, 0.1 is set before sampling, and 0.2 and 0.3 follow at once while it plays. The
// first undo goes from 0.3 to 0.1 and passes over 0.2, which was there for no time worth
// mentioning. The second undo leaves what was played and reaches 5.
test('undo of a change to what plays leads back to what has played, not to what was set before the start', async () => {
  const amplitude = parameter('amplitude');
  amplitude.uaSetValue(0.1);
  await sample();
  for (const volts of [0.2, 0.3]) amplitude.uaSetValue(volts);
  await here.history.undo();
  expect(amplitude.displayValue).toBe(0.1);
  await here.history.undo();
  expect(amplitude.displayValue).toBe(5);
});

test('undo of a change to what plays leads back to what somebody has felt for a while', async () => {
  const amplitude = parameter('amplitude');
  await sample();
  // Only Date is replaced, so that the time between two changes can be chosen while timers and
  // promises work as usual.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Each pass sets a value that is 0.01 too high for 1 s and then the right one for 2 s: 0.31,
  // 0.3, 0.21, 0.2, 0.11, 0.1. Undo stops at 0.2, 0.3 and 5. So a value that was played for 1 s is
  // passed over, and one that was played for 2 s is a step to return to.
  for (const volts of [0.3, 0.2, 0.1]) {
    amplitude.uaSetValue(volts + 0.01);
    vi.setSystemTime(Date.now() + 1000);
    amplitude.uaSetValue(volts);
    vi.setSystemTime(Date.now() + 2000);
  }
  vi.useRealTimers();
  for (const volts of [0.2, 0.3, 5]) {
    await here.history.undo();
    expect(amplitude.displayValue).toBe(volts);
  }
});

test('the engine writes marks with the subject of their output, so that they need no window', async () => {
  const { dataset } = here.recording;
  const [{ deviceProxyId: deviceId, outputIndex }] = here.outputs as [OutputProxyInfo];
  // Gives the subject both to the channels and to the output, since the marks take theirs from the
  // output. The change of the output stands in an action because the state is observed by MobX.
  const giveTo = (name: string) => {
    dataset.subjects.setAllChannelsSubject(name);
    const output = dataset.subjects.readOutput({ deviceId, outputIndex, subject: { name, version: 4 } });
    runInAction(() => dataset.subjects.setOutputSubjects([output]));
  };
  giveTo('ada');
  protocol.uaAddAnnotations(AddAnnotationsType.WithEachStimulus);
  // Repeats practically without end at 10 Hz make a pulse every 0.1 s. So there are marks in the
  // 0.1 s of sample() as well as in the 0.1 s after the change of subject.
  parameter('commonRepeats').uaSetValue(1e9);
  parameter('frequency').uaSetValue(10);
  await sample();
  giveTo('ben');
  await here.engine.clock.advance(0.1);
  const store = sampledDatasetOf(dataset.datasetSys)?.store ?? 0;
  const marks = here.engine.parts.files.load(store).comments;
  // A Set keeps the order in which values were first added. The list therefore proves not just
  // that both names occur, but also that the marks of ada come before the first one of ben.
  expect([...new Set(marks.map(({ properties }) => properties.subject))]).toEqual(['ada', 'ben']);
});

test('undo does not lead to a default that has come with other outputs since', async () => {
  const { protocolOutputs } = protocol;
  // Without an output the default height is 1, while with it the other tests find 5. The value 0.1
  // is set while 1 is the default, and the output comes back after that.
  await protocolOutputs.untieOutput(here.outputs[0]!);
  const amplitude = parameter('amplitude');
  expect(amplitude.displayValue).toBe(1);
  amplitude.uaSetValue(0.1);
  await protocolOutputs.tieOutput(here.outputs[0]!);
  await sample();
  await here.history.undo();
  // Undo during the stimulus has to lead to the 1 that was shown before the change, and not to the
  // present default of 5, which would be five times as much. The second entry checks that the
  // waveform is computed with the same value that the field shows.
  expect([amplitude.displayValue, protocol.waveformCalculationFunction.getValue('amplitude')]).toEqual([1, 1]);
});

test('what takes the place of a running stimulus begins no higher', async () => {
  parameter('amplitude').uaSetValue(0.1);
  await sample();
  // The new stage would begin with its default of 5. Since it replaces a stimulus of 0.1 that is
  // running, it takes over 0.1 instead. The same holds for another type of waveform: of the two
  // levels of Step, the first begins at 0 and the second at 0.1.
  await protocol.uaCreateStage('Another');
  expect(parameter('amplitude').displayValue).toBe(0.1);
  await protocol.activeStage.uaSetWaveformCalculation('Step');
  expect(['firstLevel', 'secondLevel'].map(name => parameter(name).displayValue)).toEqual([0, 0.1]);
  // Out of range, so the level before it is what is played.
  parameter('secondLevel').uaSetValue(50);
  await protocol.uaCreateStage('After an error');
  expect(parameter('amplitude').displayValue).toBe(0.1);
  // After a stop there is no running stimulus to compare with, so a new stage may begin with its
  // ordinary default of 5.
  protocol.stopStimulus();
  await protocol.uaCreateStage('Silent');
  expect(parameter('amplitude').displayValue).toBe(5);
});

test('changes reach what plays also while its device is searched for', async () => {
  await sample();
  const search = getDevices().searchForDevices();
  const before = actions().length;
  // A new height needs only another scaling and no new waveform, hence the single action in the
  // log. The current limit, by contrast, cannot be set during a search: it throws, and the
  // protocol must go on showing the old limit of 1 A.
  parameter('amplitude').setValue(0.1);
  expect(() => protocol.setCurrentLimit({ type: 1, amperes: 0.00005 })).toThrow('being searched');
  expect([actions().slice(before), protocol.currentLimit.amperes]).toEqual([['kSetOutputScaling'], 1]);
  await protocol.activeStage.selectWaveform('Constant');
  expect(actions().slice(before)).toContain('kSetWaveform');
  parameter('duration').setValue(60);
  await here.engine.clock.advance(1);
  await search;
  // The waveform has changed from pulses to a level since the first call, so this is the height of
  // another parameter. It is set after the search to show that the connection between protocol and
  // output has survived it.
  parameter('amplitude').setValue(0.1);
  await here.engine.clock.advance(0.1);
  expect(given()).toBeCloseTo(0.1);
});

test('a restart of all gives nothing of what another protocol has left at an output', async () => {
  const [, second] = here.outputs;
  await here.model.uaCreateNewProtocol();
  const other = here.model.mostRecentProtocol!;
  await other.uaTieOutput(second!);
  await other.activeStage.uaSetWaveformCalculation('Constant');
  // Enabling puts the level of the other protocol into the second output, and disabling leaves it
  // there. That is the remnant that must not be heard of later.
  await other.uaEnable();
  await other.uaDisable();
  await playLevel();
  parameter('amplitude').uaSetValue(0.5);
  await sample();
  // As it comes back with its device, while the protocol plays.
  protocol.protocolOutputs.addOutputProxy(second!);
  here.model.devices.restartStimulus();
  await here.engine.settle();
  await here.engine.clock.advance(0.1);
  // Both outputs give the 0.5 of this protocol. If the restart had only started the second output,
  // it would play what the other protocol had sent to it.
  expect([given(), given(kSecondCurrentReadback)]).toEqual([expect.closeTo(0.5), expect.closeTo(0.5)]);
});

// A height in volts says nothing about a height in amperes, so it is not converted. One that the
// user has set in volts becomes 0 in the current mode, while one that was left alone becomes the
// default there, here 0.5 mA. In both cases the field and the output must agree.
test.each([
  ['a height that nobody has set', undefined, 0.5, 0.5],
  ['a height in volts', 0.05, 0, 0],
])(
  'after a change to amperes %s is played as it is shown, or not at all',
  async (_what, volts, shown, milliamperes) => {
    const [, , , , smallest] = here.outputs[0]!.lastUsedPhysicalOutputDescriptor.outputRanges;
    await protocol.uaSetOutputRange(smallest!);
    // A wide pulse, so that sample 10 of the first block, which is read below, lies within it.
    parameter('pulseWidth').setValue(50);
    if (volts === undefined) parameter('amplitude').resetValue();
    else parameter('amplitude').setValue(volts);
    protocol.uaSetOutputMode(OutputMode.Current);
    await here.engine.settle();
    expect(parameter('amplitude').displayValue).toBe(shown);
    await sample();
    const { datasetSys } = here.recording.dataset;
    expect(datasetSys.getSignalValue(0, kCurrentReadback, 0, 10) * 1000).toBeCloseTo(milliamperes);
  },
);

test('a height in volts is there again with the volts, also from a record and after undo', async () => {
  const amplitude = parameter('amplitude');
  amplitude.uaSetAmountToIncrementBy(0.01);
  amplitude.uaSetValue(0.05);
  protocol.uaSetOutputMode(OutputMode.Current);
  // The change of mode hides the volts without forgetting them: the field shows 0, and the step
  // width that was set for volts does not count either.
  expect([amplitude.displayValue, amplitude.amountToIncrementBy]).toEqual([0, undefined]);
  // The record is written while the mode is current, yet it must carry the volts along. The copy
  // shows 0 at first and has 0.05 V and the step of 0.01 again when its own mode goes back to
  // voltage.
  const copy = here.model.readProtocol(structuredClone(protocol.write()));
  const copied = copy.activeStage.activeWaveformSettings!.get('amplitude')!;
  expect(copied.displayValue).toBe(0);
  copy.setSelectedOutputMode(OutputMode.Voltage);
  expect([copied.displayValue, copied.amountToIncrementBy]).toEqual([0.05, 0.01]);
  copy.dispose();
  // The same number, but of another unit.
  amplitude.uaSetValue(50);
  expect([amplitude.displayValue, amplitude.displayPrefixedUnit]).toEqual([50, 'mA']);
  // The first undo takes back the 50 mA and the second the change of mode, which brings back the
  // volts.
  await here.history.undo();
  expect(amplitude.displayValue).toBe(0);
  await here.history.undo();
  expect([amplitude.displayValue, amplitude.displayPrefixedUnit]).toEqual([0.05, 'V']);
});

test('a height that has followed a variable keeps what is played', async () => {
  await playLevel();
  const { variables } = protocol;
  variables.uaCreateVariable({ name: 'Height', units: 'A', unitPrefix: UnitPrefix.kMilli });
  const [height] = variables.all;
  protocol.uaSetOutputMode(OutputMode.Current);
  height!.uaSetValue(2);
  parameter('amplitude').uaLinkVariable('Height');
  // In the voltage mode a variable in amperes cannot give the height. It is changed from 2 to 3
  // meanwhile, so that the test can tell whether the return to the current mode picks up the
  // present value or an old one.
  protocol.uaSetOutputMode(OutputMode.Voltage);
  height!.uaSetValue(3);
  protocol.uaSetOutputMode(OutputMode.Current);
  await here.engine.settle();
  await sample();
  // An empty name removes the link. The parameter then has to keep the 3 mA that are being played,
  // and not fall back to a height from before the link, since the stimulus is running.
  parameter('amplitude').uaLinkVariable('');
  await here.engine.clock.advance(0.1);
  expect([parameter('amplitude').displayValue, given()]).toEqual([3, expect.closeTo(3)]);
});

test('heights of earlier records, which do not tell their unit, are read as they were meant', () => {
  const { variables } = protocol;
  const readEarlier = () => {
    // Takes the units out of the text of the record, as if it had been written before they were
    // stored. The pattern includes the comma in front, so the rest is still valid JSON.
    const record = JSON.stringify(protocol.write()).replace(/,"(user|increment)Units":"[AV]"/g, '');
    const copy = here.model.readProtocol(JSON.parse(record));
    copy.dispose();
    return { copy, amplitude: copy.activeStage.activeWaveformSettings!.get('amplitude')! };
  };
  protocol.uaSetOutputMode(OutputMode.Current);
  // Without a unit, the height is read in the mode of the record: 10 was set in amperes, the mode
  // is current, and so 10 mA come back.
  parameter('amplitude').uaSetValue(10);
  expect(readEarlier().amplitude.displayValue).toBe(10);
  protocol.uaSetOutputMode(OutputMode.Voltage);
  variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
  variables.all[0]!.uaSetValue(50);
  // Here the height came from a variable in volts, and the mode was changed afterwards. Once the
  // link is gone, its 50 mV must not turn into 50 mA, so the copy shows 0.
  parameter('amplitude').uaLinkVariable('Height');
  protocol.uaSetOutputMode(OutputMode.Current);
  const { copy, amplitude } = readEarlier();
  copy.variables.changeConnectionToConsumer(amplitude, undefined);
  expect([amplitude.displayValue, amplitude.displayPrefixedUnit]).toEqual([0, 'mA']);
});

// The columns are mode, index of the range, name and value of the parameter that is set, and the
// height expected at the end. In the second row the height itself is never set, so it has to be
// the 0.5 that is the default in that range.
test.each([
  ['milliamperes', OutputMode.Current, 2, 'amplitude', 10, 10],
  ['a height that was stored with another value', OutputMode.Voltage, 1, 'pulseWidth', 3, 0.5],
])(
  'after a kill %s come back, though steps are done again before the outputs are there',
  async (_what, mode, range, name, value, height) => {
    const { history, outputs } = here;
    const [output] = outputs;
    protocol.uaSetOutputMode(mode);
    await protocol.uaSetOutputRange(output!.lastUsedPhysicalOutputDescriptor.outputRanges[range]!);
    parameter(name).uaSetValue(value);
    parameter(name).uaSetAmountToIncrementBy(2);
    // As many undos as there were changes above: mode, range, value and step width. The output is
    // untied before they are done again, so the steps run without knowing its ranges, and it is
    // tied only after the last one.
    for (let i = 0; i < 4; i++) await history.undo();
    await protocol.protocolOutputs.untieOutput(output!);
    for (let i = 0; i < 4; i++) await history.redo();
    await protocol.protocolOutputs.tieOutput(output!);
    expect([parameter('amplitude').displayValue, parameter(name).amountToIncrementBy]).toEqual([height, 2]);
  },
);

test.each<[string, () => unknown]>([
  [
    'a range that the hardware has refused',
    async () => {
      const [widest] = here.outputs[0]!.lastUsedPhysicalOutputDescriptor.outputRanges;
      const { sys } = protocol.allOutputProxies[0]!.connectedDeviceProxy!;
      // The device refuses the wider range. The protocol may then not show the default of that
      // range, because the output still works with the one before.
      const busy = vi.spyOn(sys, 'setStimOutputRangeIndex').mockImplementation(() => {
        throw new Error('The hub is busy.');
      });
      await expect(protocol.protocolOutputs.setOutputRange(widest)).rejects.toThrow('busy');
      busy.mockRestore();
    },
  ],
  [
    'an output that is not there, and has fewer ranges',
    async () => {
      await protocol.protocolOutputs.setOutputRange(undefined);
      const absent = structuredClone(here.outputs[1]!);
      const { lastUsedPhysicalOutputDescriptor: descriptor } = absent;
      // The absent output has just one range, the second of the usual ones. It narrows what both
      // outputs have in common to that range although it cannot be asked itself.
      Object.assign(descriptor, { serial: 'another', outputRanges: descriptor.outputRanges.slice(1, 2) });
      await protocol.uaTieOutput(absent);
    },
  ],
])('a default is played as it is shown after %s', async (_what, change) => {
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  await protocol.uaSetOutputRange(here.outputs[0]!.lastUsedPhysicalOutputDescriptor.outputRanges[1]!);
  await change();
  await sample();
  // Both cases end in the range up to 1, whose default height is 0.5. Field and output are
  // compared with the same number, so it would be noticed if one of them used the default of 5
  // from the widest range.
  expect([parameter('amplitude').displayValue, given()]).toEqual([0.5, expect.closeTo(0.5)]);
});

test('a stimulus stops when its range changes with an output that comes or goes', async () => {
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  const { outputRanges } = here.outputs[0]!.lastUsedPhysicalOutputDescriptor;
  await protocol.uaSetOutputRange(outputRanges[1]!);
  const absent = structuredClone(here.outputs[1]!);
  // Another index makes it an output of a device that does not exist. The object is a clone, so
  // the output of the recording keeps its own data.
  absent.deviceProxyId.indexInClass = 9;
  absent.lastUsedPhysicalOutputDescriptor.outputRanges = outputRanges.slice(0, 1);
  // Gives the upper end of the range, the height shown and whether the output plays. The height is
  // a default throughout, and it follows the range: 0.5 for a range up to 1, and 5 for one up to
  // 10.
  const look = () => [protocol.activeOutputRange.max, parameter('amplitude').displayValue, plays()];
  await sample();
  expect(look()).toEqual([1, 0.5, true]);
  // The absent output knows only the range up to 10, so the range of the protocol changes and the
  // height goes from 0.5 to 5. Playing on would mean ten times the stimulus without anybody asking
  // for it. Even a start is refused until the next recording.
  await protocol.protocolOutputs.tieOutput(absent);
  protocol.startStimulus();
  expect(look()).toEqual([10, 5, false]);
  await here.recording.setSampling(false);
  await sample();
  expect([...look(), given()]).toEqual([10, 5, true, expect.closeTo(5)]);
  // The way back lowers the height from 5 to 0.5, but it is a change of range as well, so the rule
  // is the same: the stimulus stops and cannot be started in this recording.
  protocol.allOutputProxies[1]!.detach();
  await here.engine.settle();
  protocol.startStimulus();
  expect(look()).toEqual([1, 0.5, false]);
});

test('outputs with other settings than the protocol shows do not start, until they have taken them', async () => {
  const { sys } = protocol.allOutputProxies[0]!.connectedDeviceProxy!;
  const busy = vi.spyOn(sys, 'setStimOutputLimit').mockImplementation(() => {
    throw new Error('The hub is busy.');
  });
  const before = protocol.currentLimit;
  expect(() => protocol.setCurrentLimit({ type: 1, amperes: 0.01 })).toThrow('busy');
  // The limit must be the very same object as before, so a refused change leaves nothing behind in
  // the protocol.
  expect(protocol.currentLimit).toBe(before);
  // The devices are given the settings again and refuse again. This leaves the output with
  // settings that differ from those shown, which is what blocks both the automatic start and the
  // one by hand.
  await protocol.protocolOutputs.syncWithDevice();
  await sample();
  const { notifications } = getNotificationsStore();
  expect([plays(), notifications.at(-1)?.options.details]).toEqual([
    false,
    expect.stringMatching('could not be set to its range or current limit'),
  ]);
  protocol.startStimulus();
  expect(plays()).toBe(false);
  await here.recording.setSampling(false);
  // Now the unit accepts its settings, and the beginning of the next recording sends them once
  // more. The block is therefore not permanent and needs no action of the user.
  busy.mockRestore();
  await sample();
  expect(plays()).toBe(true);
});

test('a start tells of a value that the outputs cannot play', async () => {
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  parameter('amplitude').uaSetValue(3);
  // The range goes up to 1, and the height of 3 was set in a wider one. It is neither cut off at 1
  // nor played: the output stays at 0, and the message says so.
  await protocol.uaSetOutputRange(protocol.compatibleOutputRanges.find(({ max }) => max === 1)!);
  await sample();
  const { notifications } = getNotificationsStore();
  expect([given(), notifications.at(-1)?.options.details]).toEqual([0, expect.stringMatching('cannot be played')]);
});

test('a start tells of a waveform whose plug-in fails', async () => {
  // Fails when the waveform is computed and not when it is loaded, so the fault shows up only with
  // the start. The message has to pass on the text of this error.
  const apply = () => {
    throw new Error('Out of order');
  };
  const waveform = { type: 'Stimulator Waveform', name: 'Broken', inputs: [], outputs: [{ name: 'Waveform' }], apply };
  addWaveforms({ features: () => [waveform] });
  await protocol.activeStage.uaSetWaveformCalculation('Broken');
  await sample();
  const { notifications } = getNotificationsStore();
  expect([given(), notifications.at(-1)?.options.details]).toEqual([
    0,
    expect.stringMatching('stay at 0.*Out of order'),
  ]);
});

test('what plays though no enabled protocol has its output is stopped, and told', async () => {
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  await sample();
  expect(plays()).toBe(true);
  // As after a crash whose last steps were lost.
  protocol.protocolOutputs.setIsEnabled(false);
  await here.model.devices.synchroniseWithDevices();
  const { notifications } = getNotificationsStore();
  expect([plays(), notifications.at(-1)?.options.details]).toEqual([
    false,
    expect.stringMatching('output 1 was stopped'),
  ]);
});

// Both changes are made through the device manager, without the stimulator being asked. The
// stimulus has to end all the same, at the output as well as in the protocol.
test.each<[string, () => unknown]>([
  ['is removed', () => here.recording.deviceManager.clearAllDevices()],
  [
    'gets other hardware',
    () => {
      const { deviceManager } = here.recording;
      const [other] = deviceManager.unusedPhysicalDevices;
      deviceManager.switchHardwareForDevice(deviceManager.deviceProxies[0]!.id, other!.info);
    },
  ],
])('a stimulus ends when its device %s, whoever did it', async (_what, change) => {
  await playLevel();
  await sample();
  expect(given()).toBeCloseTo(5);
  await change();
  await here.engine.settle();
  await here.engine.clock.advance(0.1);
  expect([given(), protocol.isStimulating]).toEqual([0, false]);
});

test('the start of all begins anew what plays, and begins what was stopped', async () => {
  await here.model.uaCreateNewProtocol();
  const other = here.model.mostRecentProtocol!;
  await other.uaTieOutput(here.outputs[1]!);
  for (const { activeStage } of [protocol, other]) {
    await activeStage.uaSetWaveformCalculation('Constant');
    activeStage.activeWaveformSettings!.get('duration')!.uaSetValue(60);
  }
  await other.uaEnable();
  await sample();
  // One protocol is stopped and the other plays, so that a single call has to deal with both
  // cases. The current is read at the first output, which belongs to the stopped one.
  protocol.stopStimulus();
  expect([protocol.isStimulating, other.isStimulating]).toEqual([false, true]);
  here.model.devices.stimulateAll();
  await here.engine.clock.advance(0.1);
  expect([protocol.isStimulating, other.isStimulating, given()]).toEqual([true, true, expect.closeTo(5)]);
});

// At 100 Hz a period is 10 ms: a pulse of 20 fills it and one of 9 leaves a pause. The second row
// has the wide pulse too, but without the many repeats. A double pulse has no pause when the
// interval of 5 equals the width of 5. In a train, 60 pulses at 10 Hz take 6 s, longer than the
// interval of 5 s, while 10 pulses take 1 s.
test.each([
  ['Pulse', { frequency: 100, pulseWidth: 20, commonRepeats: 1e9 }, true],
  ['Pulse', { frequency: 100, pulseWidth: 20 }, false],
  ['Pulse', { frequency: 100, pulseWidth: 9, commonRepeats: 5 }, false],
  ['BiphasicPulse', { frequency: 100, pulseWidth: 10, commonRepeats: 5 }, true],
  ['DoublePulse', { interval: 5, pulseWidth: 5 }, true],
  ['PulseTrain', { frequency: 10, pulses: 60, trainInterval: 5, commonRepeats: 2 }, true],
  ['PulseTrain', { frequency: 10, pulses: 10, trainInterval: 5, commonRepeats: 2 }, false],
])('%s with %o has no pause: %s', async (waveform, values, hasNone) => {
  await protocol.activeStage.uaSetWaveformCalculation(waveform);
  for (const [name, value] of Object.entries(values)) parameter(name).uaSetValue(value);
  expect(describeMissingPause(protocol.activeStage) !== undefined).toBe(hasNone);
});

test('an output that has shut down is not enabled again with a waveform that is not shown any more', async () => {
  const { sys, deviceProxies } = here.recording.deviceManager;
  await playLevel();
  await sample();
  simulation.alert('RSER-0002', AlertTypes.kDeviceShutdown, 0);
  await here.engine.settle();
  // Answers the next action of the device with a failure through its callback, once. The change to
  // Sine is thus shown in the window, while the output still holds the level of 5.
  const refuse = (...[, , done]: Parameters<typeof sys.stimulatorAsyncAction>) => done('refused', false);
  vi.spyOn(sys, 'stimulatorAsyncAction').mockImplementationOnce(refuse);
  await protocol.activeStage.uaSetWaveformCalculation('Sine');
  // Enabling the output again would resume what it holds. That is no longer what the protocol
  // shows, so the output has to stay silent.
  deviceProxies[0]!.sys.reEnableStoppedOutput(0);
  await here.engine.clock.advance(0.1);
  expect([plays(), given()]).toEqual([false, 0]);
});

test('a stimulus that waits for its output to be enabled again can be stopped', async () => {
  const { deviceProxies } = here.recording.deviceManager;
  await playLevel();
  await sample();
  simulation.alert('RSER-0002', AlertTypes.kDeviceShutdown, 0);
  await here.engine.settle();
  // The two values differ in meaning: after the shutdown nothing is given, so isStimulating is
  // false, yet the stop button must stay usable because the stimulus would resume with the output.
  // After the stop the button is disabled, as nothing is left to be stopped.
  const look = () => [protocol.isStimulating, getStopButtonDisabledState(protocol, here.model.devices).disabled];
  expect(look()).toEqual([false, false]);
  protocol.stopStimulus();
  expect(look()).toEqual([false, true]);
  deviceProxies[0]!.sys.reEnableStoppedOutput(0);
  await here.engine.clock.advance(0.1);
  expect([plays(), given()]).toEqual([false, 0]);
});

test('a start tells of an output that has shut down', async () => {
  await sample();
  // Two flags in one alert: the output has shut down, and the cause was too much current. A start
  // by hand afterwards cannot make it play, and the user has to be told instead of seeing nothing
  // happen.
  simulation.alert('RSER-0002', AlertTypes.kDeviceShutdown | AlertTypes.kDeviceOverCurrent, 0);
  await here.engine.settle();
  protocol.startStimulus();
  const { notifications } = getNotificationsStore();
  expect([plays(), notifications.at(-1)?.options.details]).toEqual([false, expect.stringMatching('stopped by itself')]);
});

test('a unit that was missing when the recording began says why it cannot stimulate', async () => {
  const { deviceManager } = here.recording;
  // The other unit is there so that sampling can begin while the first one is unplugged.
  deviceManager.addPhysicalDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'Q8-0001'));
  await here.recording.completeEffects();
  simulation.unplug('RSER-0002');
  await here.engine.settle();
  await sample();
  simulation.replug('RSER-0002');
  await here.engine.settle();
  // The unit is back, and the protocol counts as active, so that alone would enable the button.
  // But the unit was left out when this recording began and does not sample in it, which is why a
  // reason of its own is shown.
  expect([protocol.isActive, getStartStopButtonDisabledState(protocol, here.model.devices).disabledReason]).toEqual([
    true,
    kDisabledReasonLeftOut,
  ]);
  here.model.devices.stimulateAll();
  const { notifications } = getNotificationsStore();
  expect(notifications.at(-1)?.options.details).toMatch('does not sample');
});

test('an output whose device has no input that is on is said to stay silent', async () => {
  const { deviceManager } = here.recording;
  const reasons = () => protocol.silentOutputs.map(({ why }) => why);
  expect(reasons()).toEqual([]);
  // Switches off inputs 0 to 7 of the first device one by one. The setting is given as text, hence
  // 'false' in quotes.
  for (const input of Array(8).keys()) {
    deviceManager.sys.setSetting(`.deviceClasses.QuellanClass.devices.0.streams.${input}.enabled.value`, 'false');
  }
  await here.recording.completeEffects();
  expect(reasons()).toEqual([expect.stringContaining('All inputs of its device are off')]);
});

/** A window with all views, of which nothing is shown yet. */
function openWindow() {
  // Plain objects take the place of the window and the view: a test changes their fields to open
  // or close something. The same view is returned for every model that is asked for, whatever its
  // identifier, and getShown lets a test select another recording.
  const samplingControl = { isOpen: false };
  const windows = new Map([[samplingControlWindowId, samplingControl]]);
  const project = Object.assign(getProject() as FullProject, { windows });
  const view = { viewVisible: false };
  vi.spyOn(project, 'getProjectModelById').mockImplementation(() => view as never);
  const getShown = vi.spyOn(project, 'getActiveRecording').mockReturnValue(here.recording as ProjectRecording);
  return { samplingControl, view, getShown };
}
/**
 * Asks anew at each call, since the reason depends on what is open at that moment. It is undefined
 * if undo is free to go ahead or there is no step.
 */
const whyNot = () => here.history.nextUndoCandidate?.blockUndoRedo;

test('undo changes no stimulus whose values are not shown, neither now nor in the next recording', async () => {
  const { samplingControl, view, getShown } = openWindow();
  const amplitude = parameter('amplitude');
  amplitude.uaSetValue(9);
  await sample();
  amplitude.uaSetValue(0.5);
  // Each entry starts from the state that the one before has left, so their order matters. Step by
  // step more is opened, but the value is not visible in any of them. The last column is the
  // advice that the reason has to contain.
  const looks: [string, () => void, string][] = [
    ['no view', () => {}, 'Open the Stimulator Control'],
    ['the list of protocols', () => Object.assign(view, { viewVisible: true }), 'Open the editor of "Protocol"'],
    [
      'a collapsed tile',
      () => {
        Object.assign(view, { viewVisible: false });
        Object.assign(samplingControl, { isOpen: true });
        protocol.setPanelTileExpanded(false);
      },
      'Open "Protocol"',
    ],
    [
      'a tile in which parameters are chosen',
      () => {
        protocol.setPanelTileExpanded(true);
        protocol.setTileBeingConfigured(true);
      },
      'Open "Protocol"',
    ],
    [
      'a tile without this value',
      () => {
        protocol.setTileBeingConfigured(false);
        amplitude.toggleParameterHidden();
      },
      'Only the editor of "Protocol"',
    ],
    [
      'another recording',
      () => {
        amplitude.toggleParameterHidden();
        getShown.mockReturnValue({} as ProjectRecording);
      },
      'Select that recording',
    ],
  ];
  for (const [name, look, wayOut] of looks) {
    look();
    // Undo is really tried and must leave 0.5 in place, as going back to 9 would be felt by a
    // subject while nobody sees the value.
    await here.history.undo();
    expect([amplitude.displayValue, whyNot()], name).toEqual([0.5, expect.stringContaining(`stimulates. ${wayOut}`)]);
  }
  // With the right recording selected, the open tile shows the value, since it is expanded, not
  // being configured and the parameter is not hidden. Now the same step goes through.
  getShown.mockReturnValue(here.recording as ProjectRecording);
  await here.history.undo();
  expect(amplitude.displayValue).toBe(9);

  // When the step is older than the last recording.
  await here.recording.setSampling(false);
  Object.assign(samplingControl, { isOpen: false });
  // A step of its own, whose undo would enable the protocol again. Nothing is being sampled, but
  // it would stimulate in the next recording, so this is blocked as well while nothing is open.
  await protocol.uaDisable();
  Object.assign(here.history, { hasDataSince: () => true });
  await here.history.undo();
  expect([protocol.isEnabled, whyNot()]).toEqual([false, expect.stringContaining('will stimulate. Open')]);
  // Enabled by a call that does not stand for an action of the user. The change of the amplitude
  // to 1 would count in the next recording, so its undo is blocked. Once the protocol is disabled,
  // the same undo succeeds with everything closed.
  await protocol.protocolOutputs.enable();
  amplitude.uaSetValue(1);
  await here.history.undo();
  expect(amplitude.displayValue).toBe(1);
  await protocol.protocolOutputs.disable();
  await here.history.undo();
  expect(amplitude.displayValue).toBe(9);
});

test('undo takes no limit, range or mode from a stimulus, and between two recordings only where it is seen', async () => {
  const { samplingControl, view } = openWindow();
  Object.assign(samplingControl, { isOpen: true });
  const limited = { type: LimitType.kOverCurrentLimit, amperes: 0.0005 };
  protocol.uaSetCurrentLimit(limited);
  protocol.setBeingEdited(true);
  await sample();
  await here.history.undo();
  // The editor is open and shows the limit, yet the undo is refused: during sampling it does not
  // help to see the value. Taking it back would raise the limit from 0.5 mA to 1 A.
  expect([protocol.currentLimit, whyNot()]).toEqual([limited, 'Action is disabled while sampling']);
  await here.recording.setSampling(false);
  protocol.setBeingEdited(false);
  Object.assign(here.history, { hasDataSince: () => true });
  // Between two recordings visibility decides. The open tile does not count, because only the
  // editor shows a limit, so the reason sends the user there.
  await here.history.undo();
  expect([protocol.currentLimit, whyNot()]).toEqual([
    limited,
    expect.stringMatching(/will stimulate\. Only the editor of "Protocol"/),
  ]);
  Object.assign(view, { viewVisible: true });
  expect(whyNot()).toMatch(/will stimulate\. Open the editor of "Protocol"/);
  protocol.setBeingEdited(true);
  await here.history.undo();
  expect(protocol.currentLimit.amperes).toBe(1);
});

type Play = Record<string, (...args: unknown[]) => unknown>;
/**
 * The default applies until a value is set. Among the properties, stimulatorAmplitude marks an
 * input as a height, which the tests below rely on.
 */
interface OwnInput {
  name: string;
  unit?: string;
  default: number;
  properties?: string[];
}

/** As a laboratory writes its plug-in, or changes it. */
function loadOwn(
  inputs: OwnInput[],
  play: (play: Play, inputs: Record<string, unknown>) => unknown,
  file?: string,
): void {
  // The version before is removed first, since the new one has the same name and type.
  const former = getFeaturesStore().get('Own', 'Stimulator Waveform');
  if (former) getFeaturesStore().remove(former);
  // The values arrive as a list in the order of the inputs and are turned into an object by name.
  // So play can be written with names, and a version with its inputs in another order still gets
  // the right ones.
  const apply = (params: unknown[], functions: Play) => ({
    Waveform: play(functions, Object.fromEntries(inputs.map(({ name }, i) => [name, params[i]]))),
  });
  const outputs = [{ name: 'Waveform' }];
  addWaveforms({ features: () => [{ type: 'Stimulator Waveform', name: 'Own', inputs, outputs, apply }] }, file);
}
/**
 * A level of the given height for the given seconds. Further inputs are declared but do not
 * influence the shape, so a test can change the inputs and the shape independently.
 */
const loadLevel = (height: number, ...more: OwnInput[]) =>
  loadOwn([{ name: 'seconds', default: 600 }, ...more], (play, { seconds }) => play.Segment!(height, seconds));
/**
 * Rounded to one decimal, so that the reading can stand in a list that is compared exactly.
 */
async function givenSoon(): Promise<number> {
  await here.engine.settle();
  await here.engine.clock.advance(0.1);
  return Number(given().toFixed(1));
}

test('a waveform whose plug-in was changed has its new shape and inputs once its outputs are silent, and not before it is shown', async () => {
  const values = () => [...protocol.activeStage.activeWaveformSettings!.values()].map(one => one.displayValue);
  loadLevel(2);
  await protocol.activeStage.uaSetWaveformCalculation('Own');
  parameter('seconds').uaSetValue(500);
  await sample();
  loadLevel(1, { name: 'rest', default: 600 });
  // While the old version plays, beginning anew must repeat it: 2 is given and the inputs stay as
  // they were. Otherwise a restart would bring a shape and an input that the user has not seen
  // yet.
  for (const begin of [() => protocol.restartStimulus(), () => here.model.devices.stimulateAll()]) {
    begin();
    expect([await givenSoon(), values()]).toEqual([2, [500]]);
  }
  protocol.stopStimulus();
  expect([await givenSoon(), values()]).toEqual([0, [500, 600]]);
  // The value is the default already, but typing it confirms the new version. The start after that
  // gives its level of 1.
  parameter('rest').uaSetValue(600);
  protocol.startStimulus();
  expect(await givenSoon()).toBe(1);

  // The way back leads to something else than before.
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  expect(protocol.isStimulating).toBe(true);
  // Changed while another waveform is active. Undo leads back to the name Own, but to a level of 9
  // where 2 and 1 were given before. As a stimulus is running, it must end in silence with a
  // message and wait for the user to confirm a value.
  loadLevel(9);
  await here.history.undo();
  const { notifications } = getNotificationsStore();
  expect([await givenSoon(), protocol.isStimulating, notifications.at(-1)?.options.details]).toEqual([
    0,
    false,
    expect.stringMatching('"Own" has changed'),
  ]);
  parameter('seconds').uaSetValue(500);
  protocol.startStimulus();
  expect(await givenSoon()).toBe(9);
});

test('another version of a plug-in gives what the one before gave, or nothing until the user has set a value', async () => {
  const height = { name: 'height', default: 0, properties: ['stimulatorAmplitude'] };
  const load = (...inputs: OwnInput[]) =>
    loadOwn(inputs, (play, { height = 1, width }) => play.Segment!(height, width));
  const { activeStage: stage } = protocol;
  load(height, { name: 'width', default: 600 });
  await stage.uaSetWaveformCalculation('Own');
  const untouched = () => stage.getWaveformSettings('Own')!.get('height')!.displayValue;
  expect(untouched()).toBe(0);
  // Only the defaults differ. The values that the user has left alone stay at 0 and 600 and do not
  // move to 1 and 0.01, so the result is the same as before and there is no reason for silence.
  load({ ...height, default: 1 }, { name: 'width', default: 0.01 });
  await here.engine.settle();
  expect([untouched(), parameter('width').displayValue, protocol.silence]).toEqual([0, 600, undefined]);

  parameter('height').uaSetValue(2);
  // One input has gone and a new one has come, so it is not known whether the waveform still gives
  // the same. The reason names both, and the output stays at 0.
  load(height, { name: 'duration', default: 600 });
  await here.engine.settle();
  const why = /has changed: "duration" is new, "width" is gone\. .* stay at 0/;
  // Written and read as text, as for a new recording. The last protocol is the copy, and the lack
  // of confirmation has to survive in it.
  expect(protocol.silence).toMatch(why);
  // A new recording has a copy.
  const [copy] = StimulatorModel.read(here.recording, JSON.parse(JSON.stringify(here.model.write()))).protocols.slice(
    -1,
  );
  expect(copy!.silence).toMatch(why);
  await sample();
  expect([await givenSoon(), getNotificationsStore().notifications.at(-1)?.options.details]).toEqual([
    0,
    expect.stringMatching(why),
  ]);
  // What the field shows may be right: typed once more, it counts.
  expect(parameter('height').isSetTo(2)).toBe(false);
  parameter('height').uaSetValue(2);
  expect([await givenSoon(), protocol.silence]).toEqual([0, undefined]);
  protocol.startStimulus();
  expect([await givenSoon(), protocol.silence, parameter('height').isSetTo(2)]).toEqual([2, undefined, true]);
});

test('a waveform with other inputs is given once it was chosen anew, not when a variable changes; one of the program at once', async () => {
  const load = (names: string[], file?: string) =>
    loadOwn(
      names.map(name => ({ name, default: 600 })),
      play => play.Segment!(2, 600),
      file,
    );
  const { activeStage: stage, variables } = protocol;
  load(['width', 'rest']);
  await stage.uaSetWaveformCalculation('Own');
  variables.uaCreateVariable({ name: 'Width', units: '', unitPrefix: UnitPrefix.kNoPrefix });
  parameter('width').uaLinkVariable('Width');
  load(['width', 'rest', 'more']);
  // The variable changes the value of the linked input, which follows to 400. This is no
  // confirmation, since whoever changes a variable may not be looking at this waveform.
  variables.all[0]!.uaSetValue(400);
  expect([parameter('width').displayValue, protocol.silence]).toEqual([400, expect.stringMatching(/"more" is new/)]);
  // The comparison is made with the version that was confirmed, which had width and rest, and not
  // with the one in between. So "rest" is reported as gone, and "more" is not mentioned.
  load(['width']);
  variables.all[0]!.uaSetValue(500);
  expect([parameter('width').displayValue, protocol.silence]).toEqual([500, expect.stringMatching(/"rest" is gone/)]);

  load([]); // nothing is left that could be typed
  expect(protocol.silence).toMatch(/chosen the waveform anew/);
  // Going to another waveform and back counts as choosing it anew, and this confirms the version
  // that is loaded now.
  await stage.uaSetWaveformCalculation('Pulse');
  await stage.uaSetWaveformCalculation('Own');
  expect(protocol.silence).toBeUndefined();
  // The file makes it a waveform that comes with the program. Its inputs may change without a
  // confirmation by the user.
  load(['more'], 'plugins/Own/Own.js');
  expect(protocol.silence).toBeUndefined();
});

test.each([
  ['to choose the waveform', 1],
  ['to type a value', 2],
])('%s confirms the version of then: done again after a kill, it confirms no later one', async (_what, steps) => {
  // The state before the waveform was chosen. After the steps were undone, a protocol read from it
  // takes the place of the first one, as after a kill. The steps are then done again on an object
  // that has not seen them before.
  const stored = JSON.parse(JSON.stringify(protocol.write()));
  const rest = { name: 'rest', default: 600 };
  loadLevel(2, rest);
  await protocol.activeStage.uaSetWaveformCalculation('Own');
  if (steps === 2) parameter('seconds').uaSetValue(500);
  for (let i = 0; i < steps; i++) await here.history.undo();
  here.model.removeProtocol(protocol);
  protocol = here.model.readProtocol(stored);
  await here.model.addProtocol(protocol);
  // A later version with one more input is loaded before the steps are done again. They confirm
  // what was there when the user took them, so "more" counts as new. With the former inputs back,
  // the silence ends without any action.
  loadLevel(9, rest, { name: 'more', default: 600 });
  for (let i = 0; i < steps; i++) await here.history.redo();
  expect(protocol.silence).toMatch(/: "more" is new\./);
  loadLevel(2, rest);
  expect(protocol.silence).toBeUndefined();
});

test('values and links outlast a version of the waveform that does not have their inputs, and what is new there gives nothing', async () => {
  // All inputs except the rate are marked as heights, and the first one gives the level.
  const load = (...names: string[]) =>
    loadOwn(
      names.map(name => ({ name, default: 1, properties: name === 'rate' ? [] : ['stimulatorAmplitude'] })),
      (play, inputs) => play.Segment!(Object.values(inputs)[0], 1),
    );
  const { activeStage: stage, variables } = protocol;
  const look = () => [...stage.activeWaveformSettings!].map(([name, one]) => [name, one.displayValue]);
  load('height', 'rate');
  await stage.uaSetWaveformCalculation('Own');
  parameter('rate').uaSetValue(7);
  variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
  variables.all[0]!.uaSetValue(3000);
  parameter('height').uaLinkVariable('Height');
  const before = look();

  // A misspelt name, as in a plug-in that is being worked on: neither of the known inputs exists
  // for a while. The new one has a default of 1 but shows 0, because nobody has agreed to a height
  // for it.
  load('hieght');
  expect(look()).toEqual([['hieght', 0]]);
  // It may be stored so, and steps undone and done again.
  await here.history.undo();
  await here.history.redo();
  const stored = JSON.parse(JSON.stringify(protocol.write()));
  load('height', 'rate');
  // With the right names back, the 3 V from the variable, which are 3000 mV, and the rate of 7 are
  // there again. The change of the variable below shows that the link itself was kept and not just
  // its last value.
  expect([look(), before]).toEqual([
    before,
    [
      ['height', 3],
      ['rate', 7],
    ],
  ]);
  variables.all[0]!.uaSetValue(1000);
  expect([parameter('height').displayValue, parameter('height').linkedVariableName]).toEqual([1, 'Height']);
  // This record was written while the misspelt version was loaded. It must still contain the
  // values for the inputs that were missing then.
  const copy = here.model.readProtocol(stored);
  expect([...copy.activeStage.activeWaveformSettings!.values()].map(one => one.displayValue)).toEqual([3, 7]);
  copy.dispose();
});

test('pulses of a plug-in become no constant voltage when somebody steps down to 0 and further, or types 0.5', async () => {
  // A pulse of 2 for the given width, repeated every 1/frequency seconds. At frequency 0 the
  // division has no finite result, and at 0 repeats or width there is no pulse left. Those are the
  // cases in which a wrong result could be a level that does not end.
  loadOwn(
    [
      { name: 'frequency', unit: 'Hz', default: 1 },
      { name: 'repeats', default: 1000 },
      { name: 'width', unit: 's', default: 0.5 },
    ],
    (play, { frequency, repeats, width }) =>
      play.Train!(repeats, 1, 0, play.Divide!(1, frequency), 0, play.Segment!(2, width), play.Segment!(0, -3, '', 0)),
  );
  await protocol.activeStage.uaSetWaveformCalculation('Own');
  await sample();
  for (const [name, value] of [
    ['frequency', 1],
    ['repeats', 1],
    ['width', 1],
  ] as const) {
    parameter(name).uaSetValue(value);
    // Begins at 1 and steps down four times, to 0 and as far beyond as the input allows. After
    // each step 1.6 s pass, longer than a period of 1 s and the 0.5 s of a pulse, so a reading of
    // 2 would mean that the voltage has stayed on.
    for (let step = 0; step < 4; step++) {
      parameter(name).incrementCurrentValue(false);
      await here.engine.settle();
      await here.engine.clock.advance(1.6); // the pulse that is due by now comes
      expect(given(), `${name} ${parameter(name).displayValue}`).toBe(0);
    }
    // For the frequency, 0.5 Hz is a proper value, with a pulse every 2 s. After the restart the
    // reading is taken 0.1 s into a pulse of 0.5 s and has to be 2, so the silence before was not
    // a lasting fault.
    parameter(name).uaSetValue(name === 'repeats' ? 1000 : 0.5);
    await here.engine.settle();
    protocol.restartStimulus();
    expect(await givenSoon(), name).toBe(2);
  }
});

test('who has enabled a protocol whose waveform gives nothing reads why before the recording begins', async () => {
  loadOwn([{ name: 'repeats', default: 3 }], (play, { repeats }) =>
    play.Train!(repeats, 1, 0, 1, 0, play.Segment!(2, 0.1)),
  );
  await protocol.activeStage.uaSetWaveformCalculation('Own');
  const seen: string[] = [];
  // Runs once at the beginning and again whenever something that the alerts depend on has changed.
  // The list therefore holds the whole sequence of texts, starting with the empty one, and would
  // also show a wrong alert in between. Nothing is sampled in this test.
  const end = autorun(() =>
    seen.push(
      getAlerts(protocol)
        .map(({ message }) => message)
        .join(),
    ),
  );
  parameter('repeats').uaSetValue(-1);
  await protocol.activeStage.uaSetWaveformCalculation('Elsewhere');
  // Ends the observation before the comparison, so that nothing is added to the list when the
  // protocol is disposed of.
  end();
  expect(seen).toEqual([
    '',
    expect.stringMatching(/"Own" .* cannot be computed: .* 'Repeats' must be 0 or more. 1000000000 is without end/),
    expect.stringMatching(/"Elsewhere" .* not installed/),
  ]);
});
