/*
 * Drives the stimulator model through its user actions on simulated devices, and checks what undo
 * and redo restore, what reaches the hardware and what survives writing and reading. Each test
 * starts from a newly opened stimulator in `here`, whose history, outputs and model it uses
 * directly. Small helpers make protocols and condense their outputs or stages into short strings,
 * so that one comparison shows the whole state. The tests walk through the history step by step,
 * so an action added in the middle of one shifts what the later undos reach.
 */
import { simulation } from 'engine/objects/devices/simulation';
import { InhibitFlags, TStimAction } from 'engine/protocol/enums';
import { getUserActionReadWrite } from 'libs/undohistory/user-action-registry';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import type { OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findClash, getOutputButtonProps } from './components/device-configuration-texts';
import { outputRangeToInputRangeText, outputRangeToString } from './output-range-text';
import {
  AddAnnotationsType,
  EnableProtocolIssue,
  OutputMode,
  DeviceOutputConflictResolutionStrategy as Strategy,
} from './stimulator-enums';
import { StimulatorModel, StimulatorModelVersions } from './stimulator-model';
import type { StimulatorProtocol } from './stimulator-protocol';
import { StimulatorProtocolVersions } from './stimulator-protocol-record';
import { openStimulator, type TestStimulator } from './testing/protocols';
import { kStimulatorModelExtensionId } from './util/stimulator-model-access';

// Vitest hoists this call above the imports, so the modules under test already get the silent log
// when they load.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * Replaced before each test. A test may also put another stimulator here, after disposing of the
 * first; the clean-up then takes the new one.
 */
let here: TestStimulator;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  here = await openStimulator();
});
afterEach(async () => {
  // Makes a test fail when an action raised a notification on the way, even if all its own
  // expectations held. On failure the details are shown, not just a count.
  expect(getNotificationsStore().notifications.map(({ options }) => options.details)).toEqual([]);
  await here.dispose();
});

/**
 * Takes indexes into `here.outputs`. Creating and each tie are separate user actions, so
 * `addProtocol(0, 1)` puts three steps into the history, and a test that undoes too far starts to
 * untie these outputs.
 */
async function addProtocol(...outputs: number[]): Promise<StimulatorProtocol> {
  await here.model.uaCreateNewProtocol();
  const protocol = here.model.mostRecentProtocol!;
  for (const index of outputs) await protocol.uaTieOutput(here.outputs[index]!);
  return protocol;
}
/**
 * The array turns into text joined by commas: an enabled protocol with outputs 0 and 1 gives 'on
 * 0,1', and one without outputs gives 'on ' with the space left at its end.
 */
const state = ({ isEnabled, allOutputProxies }: StimulatorProtocol) =>
  `${isEnabled ? 'on' : 'off'} ${allOutputProxies.map(({ outputIndex }) => outputIndex)}`;
const names = ({ stages }: StimulatorProtocol) => stages.map(({ name }) => name).join();

test('an output belongs to one enabled protocol, and undo gives it back', async () => {
  const { history, outputs } = here;
  const first = await addProtocol(0, 1);
  const second = await addProtocol(0);
  const look = () => [state(first), state(second)];
  await first.uaEnable();
  expect(second.hardwareInCorrectStateToEnable()).toMatchObject({ reason: EnableProtocolIssue.InUse });
  // Without a strategy a conflict is refused: the result is false and neither protocol changes.
  expect(await second.protocolOutputs.enable()).toBe(false);
  expect(look()).toEqual(['on 0,1', 'off 0']);

  await second.uaEnable(Strategy.Remove);
  // With Remove the first protocol loses just the output in dispute and stays enabled with the
  // other one.
  expect(look()).toEqual(['on 1', 'on 0']);
  await history.undo();
  expect(look()).toEqual(['on 0,1', 'off 0']);
  await history.redo();
  // After the redo the first protocol holds output 1 and the second holds output 0. The answer
  // names the protocol in the way, so that a caller can tell the user whose output it is.
  expect(second.canTieOutput(outputs[1]!)).toMatchObject({ possible: false, activeProtocol: first });
  await second.uaTieOutput(outputs[1]!, Strategy.Disable);
  // Disable switches the first protocol off but leaves output 1 tied to it. Two protocols may
  // share an output as long as not both are enabled.
  expect(look()).toEqual(['off 1', 'on 0,1']);
  await history.undo();
  expect(look()).toEqual(['on 1', 'on 0']);
  // Undoes the enabling with Remove as well, so that the Disable case below starts from 'on 0,1'
  // and 'off 0' again.
  await history.undo();

  await second.uaEnable(Strategy.Disable);
  expect(look()).toEqual(['off 0,1', 'on 0']);
  await history.undo();
  expect(look()).toEqual(['on 0,1', 'off 0']);
});

test('stages are made, deleted and chosen, each as it was after undo', async () => {
  const { history, model } = here;
  const protocol = await addProtocol();
  for (const name of ['B', undefined, 'C']) await protocol.uaCreateStage(name);
  // The stage without a name becomes 'Stage (1)' because 'Stage' is taken. Four stages have used
  // the ids 0 to 3, so the counter stands at 4.
  expect([names(protocol), protocol.activeStage.name, protocol.stageIdCounter]).toEqual([
    'Stage,B,Stage (1),C',
    'C',
    4,
  ]);
  // Spaces around a name and its case do not count, so ' b ' clashes with 'B'. The refused call
  // leaves no step in the history: the undo that follows takes away 'C'.
  await expect(async () => protocol.uaCreateStage(' b ')).rejects.toThrow('invalid name');
  await history.undo();
  expect([names(protocol), protocol.stageIdCounter]).toEqual(['Stage,B,Stage (1)', 3]);
  await history.redo();
  // Undo had set the counter back to 3, so the redone stage has its former id, and later actions
  // that name it still fit.
  expect(protocol.stages.at(-1)!.id).toBe('3');
  await protocol.uaSelectActiveStage(1);
  await protocol.uaDeleteSelectedStage();
  // Deleting the active stage at index 1 makes the one before it active. Undo has to restore both
  // the place in the list and the selection.
  expect([names(protocol), protocol.activeStage.name]).toEqual(['Stage,Stage (1),C', 'Stage']);
  await history.undo();
  expect([names(protocol), protocol.activeStage.name]).toEqual(['Stage,B,Stage (1),C', 'B']);

  const other = await addProtocol();
  await other.uaCreateStage('c');
  for (const one of [protocol, other]) await one.uaEnable();
  await other.uaSelectActiveStage(0);
  await model.uaSelectStageOnEnabledProtocols('C');
  const active = () => [protocol, other].map(({ activeStage }) => activeStage.name);
  // One name selects a stage in both protocols although one spells it 'C' and the other 'c'. Undo
  // must then return them to different stages, 'B' and 'Stage'.
  expect(active()).toEqual(['C', 'c']);
  await history.undo();
  expect(active()).toEqual(['B', 'Stage']);

  const only = await addProtocol();
  await expect(async () => only.uaDeleteSelectedStage()).rejects.toThrow('last stage');
  only.activeStage.setName(' STAGE ');
  await only.createNewStage('1');
  expect(names(only)).toBe('STAGE');
  await only.createNewStage('1', 'stage'); // done again, after the other one got its name
  expect(names(only)).toBe('STAGE,Stage');
  only.setName(` ${other.name.toUpperCase()}`);
  expect([only.name === other.name, model.validatePotentialProtocolName(' ')]).toEqual([
    false,
    { success: false, error: 'emptyProtocolName' },
  ]);
});

test('protocols are deleted and duplicated, and renames of two do not become one', async () => {
  const { history, model } = here;
  const a = await addProtocol(0);
  const b = await addProtocol();
  // Successive renames of one protocol merge into a single step, while the rename of `b` stays
  // apart. The history after creation is therefore: rename `a`, rename `b`, duplicate, delete. The
  // four undos below take back exactly these.
  a.uaSetName('A');
  a.uaSetName('Aa');
  b.uaSetName('B');
  await model.uaDuplicateProtocol(a);
  const all = () => model.protocols.map(({ name, id }) => `${id} ${name}`);
  expect([all(), state(model.mostRecentProtocol!)]).toEqual([['0 Aa', '1 B', '2 Aa (1)'], 'off 0']);
  await model.uaDeleteProtocol(a);
  await history.undo();
  // The restored protocol keeps id 0 but stands last, since undo adds it anew.
  expect(all()).toEqual(['1 B', '2 Aa (1)', '0 Aa']);
  await history.undo();
  await history.undo();
  await history.undo();
  expect(all()).toEqual(['1 Protocol (1)', '0 Protocol']);
  // Undoing the duplicate gave its id 2 back, so the next protocol gets 2 again.
  expect(model.protocolIdCounter).toBe(2);
});

test('range, mode and limit reach the hardware', async () => {
  const { history, outputs } = here;
  const protocol = await addProtocol(0);
  await protocol.uaEnable();
  const { sys } = protocol.allOutputProxies[0]!.connectedDeviceProxy!;
  // The spies call through to the simulated device, so the model still gets real answers while the
  // arguments are recorded.
  const setRange = vi.spyOn(sys, 'setStimOutputRangeIndex');
  const setLimit = vi.spyOn(sys, 'setStimOutputLimit');
  const ranges = outputs[0]!.lastUsedPhysicalOutputDescriptor.outputRanges;
  // The order matters: the hardware is addressed by the index in this list, so index 1 below is ±1
  // V and index 2 is ±100 mA.
  expect(ranges.map(outputRangeToString)).toEqual(['±10 V', '±1 V', '±100 mA', '±10 mA', '±1 mA']);
  expect(outputRangeToInputRangeText(ranges[2]!)).toEqual({ primary: '100 mA', secondary: '10 V' });

  const amplitude = () => protocol.activeStage.activeWaveformSettings!.get('amplitude')!;
  expect([protocol.supportedModes, amplitude().displayValue]).toEqual([[OutputMode.Voltage, OutputMode.Current], 5]);
  await protocol.uaSetOutputRange(ranges[1]!);
  // The amplitude follows the range: 5 at ±10 V becomes 0.5 at ±1 V, half of the range both times.
  // The call holds output 0 and range index 1.
  expect([setRange.mock.lastCall, amplitude().displayValue]).toEqual([[0, 1], 0.5]);
  protocol.uaSetCurrentLimit({ type: 1, amperes: 0.05 });
  expect(setLimit.mock.lastCall).toEqual([0, 1, 0.05]);
  protocol.uaSetOutputMode(OutputMode.Current);
  // Changing to current picks the first current range, index 2, and sends the limit again, now
  // with 1 in place of the 0.05 amperes set for voltage.
  expect([setRange.mock.lastCall, setLimit.mock.lastCall, amplitude().displayPrefixedUnit]).toEqual([
    [0, 2],
    [0, 1, 1],
    'mA',
  ]);
  // Takes back mode, limit and range, in that order. The protocol ends with no selected range, as
  // it began, and the hardware is then given index 0.
  for (let i = 0; i < 3; i++) await history.undo();
  expect([setRange.mock.lastCall, setLimit.mock.lastCall, protocol.selectedOutputRange]).toEqual([
    [0, 0],
    [0, 1, 1],
    undefined,
  ]);
});

test('a muted protocol stays silent through changes, and one that is disabled stops', async () => {
  const { engine, recording, model } = here;
  const protocol = await addProtocol(0);
  await protocol.uaEnable();
  protocol.uaAddAnnotations(AddAnnotationsType.OnlyFirstStimulus);
  // The promise is kept and awaited only after the clock has been advanced, because the test moves
  // the simulated time itself.
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(0.1);
  const [output] = protocol.allOutputProxies;
  const flag = () => model.devices.getStimOutputInhibitedFlag(output!);
  protocol.muteStimulus(true);
  // Indexing the numeric enum with a value gives its name, which keeps a failure readable. The log
  // is read anew at each call, so `before` marks where the new entries begin.
  const log = () => simulation.stimulatorLog('RSER-0002').map(({ action }) => TStimAction[action]);
  const before = log().length;
  await protocol.activeStage.uaSetWaveformCalculation('Sine');
  // A new waveform during a run stops the output, loads waveform and scaling and starts it again.
  // The flag has to be still kMuted after that restart, or the change would make a muted output
  // audible in the recording.
  expect([log().slice(before), flag()]).toEqual([
    ['kStop', 'kSetWaveform', 'kSetOutputScaling', 'kStart'],
    InhibitFlags.kMuted,
  ]);
  expect([here.history.actions.at(-1)!.canBeUndone, protocol.isStimulating]).toEqual([true, true]);
  await protocol.uaDisable();
  // Disabling replaces the muted flag by the inhibited one, and the model as a whole no longer
  // counts as stimulating.
  expect([flag(), protocol.isStimulating, model.devices.anyProtocolsAreStimulating]).toEqual([
    InhibitFlags.kInhibited,
    false,
    false,
  ]);
  await recording.setSampling(false);
});

test('outputs wait for their hardware, and go and come back with the devices', async () => {
  const { recording, history } = here;
  const protocol = await addProtocol(1);
  await protocol.uaEnable();
  const { deviceManager } = recording;
  const [output] = protocol.allOutputProxies;
  const record = output!.write();
  // A deep copy, because the descriptor inside is changed below and `record` has to keep
  // describing the connected device.
  const other = structuredClone(record);
  other.lastUsedPhysicalOutputDescriptor.serial = 'another';
  other.lastUsedPhysicalOutputDescriptor.outputSamplesPerSecond *= 2;
  const statusOf = (stored: object) => protocol.protocolOutputs.readOutputProxy(stored).reconnectionStatus;
  // Another serial number and a doubled sample rate give one warning each. They ask for the user's
  // confirmation but are no error, unlike the missing output below.
  expect([statusOf(record), statusOf(other)]).toMatchObject([
    { status: 'Connected' },
    {
      status: 'User confirmation required',
      warningMessages: [/does not match/, /output sampling rate/].map(text => expect.stringMatching(text)),
    },
  ]);
  // Indexes start at 0, so 2 asks for a third output, which the device does not have.
  other.lastUsedPhysicalOutputDescriptor.outputIndex = 2;
  expect(statusOf(other)).toMatchObject({ errorMessage: 'Connected device has an insufficient number of outputs.' });

  simulation.unplug('RSER-0002');
  await here.engine.settle();
  deviceManager.refreshDevices();
  expect([protocol.isActive, output!.reconnectionStatus]).toEqual([
    false,
    { status: 'Error reconnecting', errorMessage: 'Device not found.' },
  ]);
  simulation.replug('RSER-0002');
  await here.engine.settle();
  deviceManager.refreshDevices();
  // Nobody enabled the protocol again: it becomes active by itself once its device is found.
  expect(protocol.isActive).toBe(true);

  await deviceManager.uaClearAllDevices();
  // Clearing the devices takes the outputs away but leaves the protocol enabled, so undo only has
  // to bring the output back for it to be active.
  expect(state(protocol)).toBe('on ');
  await history.undo();
  expect([state(protocol), protocol.isActive]).toEqual(['on 1', true]);
});

test('the first protocol gets its output also when the program was killed before it had one', async () => {
  const created = new StimulatorModel(here.recording);
  // Deliberately not awaited: the record on the next line is written before the output has been
  // found, as it would be on disk if the program ended at that moment.
  void created.createInitialProtocol();
  const record = structuredClone(created.write());
  await here.engine.settle();
  const [restored, changed] = [1, 2].map(() => StimulatorModel.read(here.recording, record));
  // What the user did next is done again before the hardware is found.
  await changed!.protocols[0]!.protocolOutputs.untieOutput(here.outputs[0]!);
  await here.engine.settle();
  const models = [restored!, changed!];
  // Both models come from the same record. The untouched one gets output 0 when the devices are
  // there; in the other the earlier untie wins over the waiting output.
  expect(models.map(({ protocols }) => protocols.map(state))).toEqual([['off 0'], ['off ']]);
  expect(JSON.stringify(models.map(model => model.write()))).not.toContain('awaitsDevices');
  for (const model of [created, ...models]) model.dispose();
});

test('undo of what was so already changes nothing', async () => {
  const { history, outputs } = here;
  // The protocol is off and has output 0 from the start. Disabling it and tying the same output
  // again each take a step in the history, but undoing them must neither enable it nor untie the
  // output.
  const protocol = await addProtocol(0);
  await protocol.uaDisable();
  await history.undo();
  await protocol.uaTieOutput(outputs[0]!);
  await history.undo();
  expect(state(protocol)).toBe('off 0');
  // Imitates a double click: the second call starts before the first has been awaited. Both are
  // recorded, so the first undo leaves the protocol on and the second turns it off.
  const clicked = protocol.uaEnable();
  await new Promise(resolve => setTimeout(resolve, 0));
  await Promise.all([clicked, protocol.uaEnable()]);
  await history.undo();
  expect(state(protocol)).toBe('on 0');
  await history.undo();
  expect(state(protocol)).toBe('off 0');
});

test('protocols trade their outputs in one turn: what is done meanwhile finds them traded', async () => {
  const [first, second] = [await addProtocol(0), await addProtocol(0)];
  const look = () => [state(first), state(second)];
  await first.uaEnable();
  const { protocolOutputs } = second;
  // Read before enabling, while the conflict still exists; `undoEnable` needs the output and its
  // former owner later.
  const [conflict] = protocolOutputs.outputsInConflict;
  const enabled = protocolOutputs.enable(Strategy.Disable);
  // Checked before the await on purpose: both protocols must have changed by the time `enable`
  // returns its promise, so no other code can see the output with two owners or with none. Undo is
  // held to the same rule.
  expect(look()).toEqual(['off 0', 'on 0']);
  await enabled;
  const undone = protocolOutputs.undoEnable(
    [{ outputInfo: conflict!.output, activeProtocol: first }],
    Strategy.Disable,
  );
  expect(look()).toEqual(['on 0', 'off 0']);
  await undone;
});

test('actions reach the stored values of a waveform that is not there yet', async () => {
  const { history, recording } = here;
  const protocol = await addProtocol(0);
  const { activeStage: stage } = protocol;
  await stage.uaSetWaveformCalculation('Sine');
  // Written after 'Sine' is chosen but before the three changes below, so that only replaying
  // those actions can bring their values into the model read from it.
  const stored = here.model.write();
  const amplitude = () => stage.activeWaveformSettings!.get('amplitude')!;
  amplitude().uaSetValue(2);
  stage.activeWaveformSettings!.get('frequency')!.uaSetUsePeriod(true);
  amplitude().uaSetAmountToIncrementBy(0.5);
  const expected = stage.write().waveformSettings;

  // As after a crash, with a plug-in that has to be authorised again.
  const isThere = vi.spyOn(getFeaturesStore(), 'get').mockReturnValue(undefined);
  const model = StimulatorModel.read(recording, stored);
  // Actions find their model through the recording, so the restored one has to take the place of
  // the old one before they are replayed.
  recording.removeExtension(kStimulatorModelExtensionId);
  recording.addExtension(kStimulatorModelExtensionId, model);
  for (const action of history.actions.slice(-3)) await action.performDo(true);
  const [again] = model.mostRecentProtocol!.stages;
  expect(again!.activeWaveformSettings).toBeUndefined();
  // It may be saved, and opened again, before somebody authorises the plug-in.
  const reopened = StimulatorModel.read(recording, JSON.parse(JSON.stringify(model.write())));
  // From here on the waveform is available again. The model that got the replayed actions and the
  // one read from its saved text must both show the stored values.
  isThere.mockRestore();
  for (const { mostRecentProtocol } of [model, reopened]) {
    const [found] = mostRecentProtocol!.stages;
    expect(found!.activeWaveformSettings!.get('amplitude')).toMatchObject({ displayValue: 2, error: undefined });
    expect(found!.write().waveformSettings.Sine).toEqual(expected.Sine);
  }
  reopened.dispose();
  model.dispose();
});

test('earlier records are read', async () => {
  const protocol = await addProtocol(0);
  // Takes out the fields that the old form is to lack. What remains is spread first in `old`, so
  // the id, name and version given there win.
  const { stages, variables, currentLimit, addAnnotations, ...common } = protocol.write();
  const old = (id: string, name: string) => ({
    ...common,
    id,
    name,
    isEnabled: true,
    version: StimulatorProtocolVersions.HideControlPanelTile,
    selectedWaveform: 'Pulse',
    userWaveformSettings: {
      Pulse: { frequency: { userValue: 7, hiddenOnStimControlPanel: true, version: 2 } },
      Gone: { level: { userValue: 1 } },
    },
  });
  const record = {
    ...here.model.write(),
    protocolMap: { 0: old('0', 'Stim'), 1: old('1', 'stim') },
    version: StimulatorModelVersions.First,
  };
  const model = StimulatorModel.read(here.recording, record);
  // The names differ only in case, so the second becomes 'stim (1)'. Both protocols share output 0
  // and were stored as enabled, yet both are off once read.
  expect(model.protocols.map(({ name, isEnabled }) => [name, isEnabled])).toEqual([
    ['Stim', false],
    ['stim (1)', false],
  ]);
  const [stage] = model.protocols[0]!.stages;
  const { Pulse, Gone } = stage!.write().waveformSettings;
  // Reading fills up the parameters of 'Pulse' around the stored frequency of 7. The settings of
  // 'Gone', a waveform that is not loaded, are kept as they are instead of being dropped.
  expect([Object.keys(Pulse!), Pulse!.frequency, Gone]).toMatchObject([
    ['amplitude', 'pulseWidth', 'frequency', 'delay', 'commonRepeats'],
    { userValue: 7, hiddenOnStimControlPanel: true },
    { level: { userValue: 1 } },
  ]);
  expect(stage!.unloadedWaveformNames).toEqual(['Gone']);
  model.dispose();
});

test('the names of stored actions stay', () => {
  const ids = [
    'dc28db56-ed52-4a4e-aac2-e1998c35f2d4',
    'baa08b81-59b5-4dcd-b3a2-a263ac3f46cb',
    '7e172cbb-cac4-41f6-b1f8-d92e365b7e3a',
    '2b261e3c-2eb5-4619-b9d5-512725128b6f',
    '136400e1-2ddb-426d-94bd-fdc87fd6c971',
    '209e0cf6-72e2-4c4a-93ee-d0ea2be87d57',
    '9e0fb815-b6ed-4fca-b5f8-e14e494fa963',
    '101585e9-d7a8-4bdd-ba25-773eba92b2e3',
    'f286ede4-4e05-4321-a24e-48c8968ec612',
    '7d403688-4c27-4632-b789-afde632f59e6',
    'b50c14a5-fae4-420a-aad2-2511ca296681',
    '748f7ba2-1a21-46eb-8b2a-8728895d3b80',
    '543dcb4f-b188-4478-a03f-2c4621bfe331',
    '18bd05c7-c4d9-4e79-972b-77efbbfd1649',
    'a261145b-08b6-44bc-84d0-e4acd43f238a',
    '635a7ef3-a89e-4b1f-8aa9-68c8ba12e7c1',
    '25c91c16-b5e6-41bf-9698-fcd25acbd1d1',
    'f680cf36-0d60-4a3e-8fa6-b10ba56ef563',
    'dc1501f3-87ac-420e-90e9-ea6964ed940d',
    'da8386cc-99a9-4b57-a825-7d9c4ca066d3',
    // Ours
    '2f0f8ab5-6a4e-4b0c-9a53-6f1d27b7c3c1',
    '7c0cd5d3-3d7b-4f0e-8a6f-0d8f3a4f5b52',
    '1b7f1c9e-6e0f-4a52-9d0a-53c4f2a9f7de',
    '0f3c6c2b-8a5b-4f5e-9a2c-4f7e2f6d1a94',
    '5d7c1e0e-2b0d-4b57-8d0b-1e9d6a6c8b13',
    '9a4c7de1-0e0b-4f39-9d28-7d0a3c1f5b66',
    'c6a0f0d6-24ae-4b5c-8e62-8a1f0f6d7b0e',
    '8f2b1a54-95f1-4d5e-a0a3-0f6b1de5c9a2',
    'd4f5e9b7-3c0e-4d4c-9a8e-6b3a2f7c1e85',
  ];
  // Stored actions are found by these ids, so a changed one could no longer be read. Filtering,
  // rather than counting, makes a failure list the ids that are missing.
  expect(ids.filter(id => !getUserActionReadWrite(id))).toEqual([]);
});

test('an output and its isolated stimulator are two choices, of which a protocol has one', async () => {
  // The stimulator opened before the test is closed first, since its place in `here` is about to
  // be taken.
  await here.dispose();
  here = await openStimulator('T4-0001');
  const [plain, isolated] = here.outputs as [OutputProxyInfo, OutputProxyInfo];
  // Tried in both orders, each with a new protocol, because the exclusion has to work from either
  // side.
  for (const [chosen, other] of [
    [plain, isolated],
    [isolated, plain],
  ] as const) {
    const protocol = await addProtocol();
    await protocol.uaTieOutput(chosen);
    const look = (output: OutputProxyInfo) =>
      getOutputButtonProps(output, protocol, false, findClash(output, protocol));
    expect([look(chosen), look(other)]).toEqual([
      { disabled: false, title: expect.stringContaining('Remove output 1') },
      { disabled: true, title: expect.stringContaining('cannot be added') },
    ]);
  }
});
