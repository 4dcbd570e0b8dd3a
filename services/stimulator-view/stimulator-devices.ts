import {
  InhibitFlags,
  InputHWType,
  kOutputIndexAllOutputs,
  RecordMode,
  StimulatorStartMode,
  SysEventType,
  TStimAction,
  TStimOutputStateFlags,
  TStimState,
} from 'engine/protocol/enums';
import type { StimActionFields, StimOutputEntry, StimOutputRef, StimOutputState } from 'engine/protocol/types';
import { ClearAllDevicesAction } from 'libs/device-manager/device-manager-actions';
import type { DeviceManagerEvent } from 'libs/device-manager/device-manager-interfaces';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { localise } from 'libs/localisation/localise';
import { actionExtender } from 'libs/undohistory/action-extender';
import { handleError, handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import type { Recording } from 'libs/varn-recordings/recording';
import {
  getPhysicalDeviceOutputInfoFromProxy,
  type OutputId,
  type OutputProxyInfo,
  outputIdsAreEqual,
  proxyIdsAreEqual,
} from 'libs/zorbel-sys/zorbel-types';
import { action, createAtom, observable, reaction } from 'mobx';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import type { OutputProxy } from './output-proxy';
import { outputRangeToInputRangeText } from './output-range-text';
import type { StimulatorProtocolWaveform } from './protocol-waveform';
import { setStartModeAction } from './stimulator-devices-actions';
import { AddAnnotationsType } from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { findStimulatorModel } from './util/stimulator-model-access';
import { WaveformChanges } from './waveform-changes';

export interface OutputInUse {
  output: OutputProxy;
  enabledProtocol: StimulatorProtocol;
}

/** An input's settings, as far as they concern an output that it reads back. */
interface ReadbackSettings {
  inputHWType: number;
  associatedOutputIndex?: number;
  range: number;
  rangeOptions: readonly { display: string; value: number }[];
  updateRange(value: number): void;
}

export const kStimulatorError = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: 'Stimulator Error',
} as const;

const ClearedOutputsSchema = z.object({
  protocols: z.array(z.object({ id: z.string(), allOutputProxies: z.array(z.unknown()) })),
});

/**
 * Where the stimulator of a recording meets the hardware. It sends what protocols want of their outputs to the engine, starts
 * and stops them with sampling, and tells which enabled protocol has which output. What plays it asks the engine.
 *
 * Only between `begin` and `dispose` it touches outputs. What is still being read, with the steps that are done again after a
 * crash, or has been replaced, does not.
 *
 * What the user has stopped stays stopped: `stays-stopped.test.ts` crosses the ways to stop with all that could bring a stimulus back.
 */
export class StimulatorDevices {
  @observable accessor startMode = StimulatorStartMode.WhenSamplingStarts;
  @observable private accessor life: 'unread' | 'ready' | 'ended' = 'unread';
  private readonly whatPlays = createAtom('stimulator outputs');
  private applyWaveformSuppressed = false;
  private readonly waveformChanges = new WaveformChanges();
  /** Nobody has stopped them since they were started. What of them a run has cut off goes on when its recording does. */
  private readonly started = new Set<OutputProxy>();
  private readonly endFollowingClear: () => void;
  private endFollowing = () => {};

  constructor(
    readonly recording: Recording,
    private readonly protocolsAccess: () => ReadonlyMap<string, StimulatorProtocol>,
  ) {
    this.endFollowingClear = actionExtender.registerSubscriber(recording.deviceManager, {
      actionUuid: (ClearAllDevicesAction as unknown as { _typeId_: string })._typeId_,
      persistenceKey: 'StimulatorDevices',
      schema: ClearedOutputsSchema,
      provideStateBeforeDo: () => ({
        protocols: this.protocols.map(protocol => ({
          ...protocol.serializeOutputProxyInformation(),
          id: protocol.id,
        })),
      }),
      postDo: () => this.removeOrphanedOutputProxies(),
      postUndo: async ({ protocols }) => {
        for (const { id, ...outputs } of protocols) {
          await this.protocolsAccess().get(id)?.deserializeOutputProxyInformation(outputs);
        }
      },
    });
  }

  @action begin(): void {
    if (this.life !== 'unread') return;
    this.life = 'ready';
    const { deviceManager, dataset } = this.recording;
    deviceManager.register(this.onDeviceManagerEvent);
    dataset.registerSysEventObserver(this.onSysEvent);
    const ends = [this.followDevices(), this.followSubjects()];
    this.endFollowing = () => {
      for (const end of ends) end();
    };
    void this.synchroniseWithDevices();
  }
  /** It leaves its outputs at rest. */
  @action dispose(): void {
    this.endFollowingClear();
    if (this.isInUse) {
      if (this.anyProtocolsAreStimulating) this.stopStimulus();
      this.endFollowing();
      this.recording.deviceManager.unregister(this.onDeviceManagerEvent);
      this.recording.dataset.unregisterSysEventObserver(this.onSysEvent);
    }
    this.life = 'ended';
  }
  get isInUse(): boolean {
    return this.life === 'ready';
  }
  get hasEnded(): boolean {
    return this.life === 'ended';
  }

  // Protocols and devices

  get protocols(): StimulatorProtocol[] {
    return [...this.protocolsAccess().values()];
  }
  get enabledProtocols(): StimulatorProtocol[] {
    return this.protocols.filter(({ isEnabled }) => isEnabled);
  }
  /** Also one that has lost its device and plays on: it can be stopped. */
  get activeProtocols(): StimulatorProtocol[] {
    return this.enabledProtocols.filter(({ isActive, isStimulating }) => isActive || isStimulating);
  }
  /** Those that are to begin with the next recording, and to be heard. Some of their outputs, or all, may stay silent. */
  get protocolsToStart(): StimulatorProtocol[] {
    if (this.startMode !== StimulatorStartMode.WhenSamplingStarts) return [];
    if (!this.deviceProxies.some(({ canSample }) => canSample)) return [];
    return this.enabledProtocols.filter(
      ({ isActive, isMuted, silentOutputs }) => !isMuted && (isActive || silentOutputs.length > 0),
    );
  }
  private get allOutputs(): OutputProxy[] {
    return this.protocols.flatMap(({ allOutputProxies }) => allOutputProxies);
  }
  get deviceProxies(): readonly DeviceProxy[] {
    return this.recording.deviceManager.deviceProxies;
  }
  /** Nobody knows yet which devices there are. */
  get deviceProxiesLoading(): boolean {
    const { status, devices } = this.recording.deviceManager;
    return status !== 'ready' || devices?.searchStatus.type === 'started';
  }
  get recordingIsSampling(): boolean {
    return this.recording.isSampling;
  }
  get otherSamplingRecording(): { name: string } | undefined {
    const project = getProject();
    return project && recordingsOf(project).otherThatSamples(this.recording);
  }
  get aDifferentRecordingIsSampling(): boolean {
    return this.otherSamplingRecording !== undefined;
  }
  /** Its stimuli can be seen and stopped only where it is shown. */
  get otherStimulatingRecording(): { name: string } | undefined {
    const other = this.otherSamplingRecording;
    return other && findStimulatorModel(other)?.devices.anyProtocolsAreStimulating ? other : undefined;
  }
  /** Its outputs stay as they are set up until the other recording ends. */
  get unitSamplesElsewhere(): boolean {
    return this.recording.deviceManager.anyDeviceInUseByAnotherRecording;
  }

  getEnabledProtocolOutputInfo(id: OutputId): OutputInUse | undefined {
    for (const enabledProtocol of this.enabledProtocols) {
      const output = enabledProtocol.allOutputProxies.find(own => outputIdsAreEqual(own, id));
      if (output) return { output, enabledProtocol };
    }
    return undefined;
  }
  /** The first output of each unit, for the first protocol of a recording. */
  getPrimaryDeviceOutputs(): OutputProxyInfo[] {
    return this.deviceProxies
      .filter(
        ({ isAPrimaryDevice, lastUsedPhysicalDeviceInfo }) =>
          isAPrimaryDevice && lastUsedPhysicalDeviceInfo.numAnalogOutputs > 0,
      )
      .map(device => ({
        deviceProxyId: device.id,
        lastUsedPhysicalOutputDescriptor: getPhysicalDeviceOutputInfoFromProxy(device, 0),
        outputIndex: 0,
        internalIsoStim: false,
      }));
  }
  removeOrphanedOutputProxies(): void {
    for (const { protocolOutputs } of this.protocols) protocolOutputs.removeOrphanedOutputProxies();
  }

  /** Its failures lead to a fresh look at the devices, and keep nothing from the other protocols. */
  async synchroniseWithDevices(): Promise<void> {
    this.stopUnseen();
    for (const protocol of this.protocols) await protocol.followHardware();
  }

  /** Also when the user switches a device on. One that he switches off stops. */
  private followDevices(): () => void {
    return reaction(
      () => {
        const { deviceProxies, deviceProxiesLoading } = this;
        return JSON.stringify([
          deviceProxiesLoading,
          deviceProxies.map(({ maybeId, enabled, isAPrimaryDevice, physicalDevice }) => [
            maybeId.unwrapOrUndefined(),
            enabled,
            isAPrimaryDevice,
            physicalDevice?.info.serial,
          ]),
        ]);
      },
      () => {
        if (this.deviceProxiesLoading) return;
        const left = reachableOutputsOf(this.protocols).filter(one => one.isStimulating && one.isSwitchedOff);
        if (left.length > 0) this.stopStimulus(left);
        this.stopUnseen();
        for (const protocol of this.protocols) if (protocol.isActive) void protocol.followHardware();
      },
    );
  }

  /** What belongs to no enabled protocol, as after a crash of the window, could be neither seen nor stopped. */
  private stopUnseen(): void {
    if (this.deviceProxiesLoading) return;
    const { sys } = this.recording.deviceManager;
    const shown = this.enabledProtocols.flatMap(({ allOutputProxies }) => allOutputProxies.map(toEngineOutput));
    const stopped = handleError(() => sys.stopOtherStimuli(shown), kStimulatorError) ?? [];
    for (const outputIndex of stopped) {
      this.reportError(
        localise(
          'stimulator.unseen-stimulus',
          'The stimulus of output ${0} was stopped: no enabled protocol uses that output any more.',
          outputIndex + 1,
        ),
      );
    }
  }

  // What the engine is told

  /** False when nothing was done: there was no output, or the engine has refused. */
  stimulatorAction(kind: TStimAction, outputs: readonly OutputProxy[], fields: StimActionFields = {}): boolean {
    const list = this.toEntries(outputs, fields);
    if (list.length === 0 || !this.isInUse) return false;
    const { sys } = this.recording.deviceManager;
    return handleError(() => sys.stimulatorAction(kind, list), kStimulatorError) ?? false;
  }
  /** What is written about stimuli differs between the outputs of a protocol in one thing: whom they belong to. */
  private toEntries(outputs: readonly OutputProxy[], fields: StimActionFields): StimOutputEntry[] {
    const { metadata } = fields;
    return outputs.map(output => {
      const entry = { ...fields, output: toEngineOutput(output) };
      if (!metadata) return entry;
      return { ...entry, metadata: { properties: { ...metadata.properties, subject: this.subjectOf(output) } } };
    });
  }
  private subjectOf({ deviceProxyId, outputIndex }: OutputProxy): string {
    return this.recording.dataset.subjects.getSubjectForMarksOfOutput(deviceProxyId, outputIndex);
  }
  private followSubjects(): () => void {
    return reaction(
      () => JSON.stringify(this.allOutputs.map(output => this.subjectOf(output))),
      () => {
        for (const protocol of this.enabledProtocols) protocol.syncMetadata();
      },
    );
  }
  reportError(text: string): void {
    handleError(() => {
      throw new Error(text);
    }, kStimulatorError);
  }
  private async stimulatorAsyncAction(kind: TStimAction, list: StimOutputEntry[]): Promise<boolean> {
    if (list.length === 0) return false;
    const { sys } = this.recording.deviceManager;
    const act = () =>
      new Promise<boolean>((resolve, reject) => {
        sys.stimulatorAsyncAction(kind, list, (errorMessage, success) =>
          errorMessage ? reject(new Error(errorMessage)) : resolve(success),
        );
      });
    return (await handleErrorAsync(act, kStimulatorError)) ?? false;
  }

  startStimulus(outputs: readonly OutputProxy[] = this.outputsToStart()): void {
    this.stimulatorAction(TStimAction.kStart, this.noteStart(outputs));
  }
  noteStarts(outputs: readonly OutputProxy[], areStarted: boolean): void {
    for (const output of outputs) {
      if (areStarted) this.started.add(output);
      else this.started.delete(output);
    }
  }
  /** Answers those that can start at once. */
  private noteStart(outputs: readonly OutputProxy[]): OutputProxy[] {
    this.noteStarts(outputs, true);
    return this.waveformChanges.start(outputs);
  }
  /** Of protocols that can be played as they are shown. */
  private outputsToStart(protocols = this.activeProtocols): OutputProxy[] {
    return activeOutputsOf(protocols.filter(protocol => protocol.canStart()));
  }
  /** They stay silent until somebody starts them, or another recording. */
  stopStimulus(outputs: readonly OutputProxy[] = reachableOutputsOf(this.protocols)): void {
    this.noteStarts(outputs, false);
    this.endStimulus(outputs);
  }
  private endStimulus(outputs: readonly OutputProxy[]): void {
    this.waveformChanges.stop(outputs);
    this.stimulatorAction(TStimAction.kStop, outputs);
  }
  restartStimulus(outputs?: readonly OutputProxy[]): void {
    const stimulating = this.activeProtocols.filter(({ isStimulating }) => isStimulating);
    this.stimulatorAction(TStimAction.kRestart, this.noteStart(outputs ?? this.outputsToStart(stimulating)));
  }
  /** Those that play begin anew, the others begin. */
  stimulateAll(): void {
    this.restartStimulus(this.outputsToStart());
  }
  muteStimulus(outputs: readonly OutputProxy[], isMuted: boolean): void {
    this.stimulatorAction(isMuted ? TStimAction.kMute : TStimAction.kUnmute, outputs);
  }
  setAutoAnnotations(outputs: readonly OutputProxy[], choice: AddAnnotationsType): void {
    this.stimulatorAction(TStimAction.kSetAutoAnnotations, outputs, {
      autoAnnotationsOn: choice !== AddAnnotationsType.Off,
      ...(choice === AddAnnotationsType.OnlyFirstStimulus && { onlyFirst: true }),
    });
  }

  // Waveforms

  suppressApplyWaveform(): void {
    this.applyWaveformSuppressed = true;
  }
  allowApplyWaveform(): void {
    this.applyWaveformSuppressed = false;
  }
  applyWaveformForMultipleProtocols(protocols: readonly StimulatorProtocol[]): Promise<boolean> {
    return this.applyWaveform(protocols.map(({ waveform }) => waveform));
  }

  /**
   * Answers whether the outputs have the waveforms. Those that play end the pulse that has begun and begin anew, unless somebody has
   * stopped them meanwhile. When the engine refuses a waveform they stay stopped: the old one would contradict what the protocol shows.
   */
  async applyWaveform(given: StimulatorProtocolWaveform | readonly StimulatorProtocolWaveform[]): Promise<boolean> {
    if (this.applyWaveformSuppressed || !this.isInUse) return false;
    const waveforms = [given].flat() as StimulatorProtocolWaveform[];
    const outputsOf = (some: readonly StimulatorProtocolWaveform[]) =>
      some.flatMap(({ activeOutputs }) => activeOutputs);
    const outputs = outputsOf(waveforms);
    const change = this.waveformChanges.begin(outputs, this.finishPulses(outputs));
    const list = waveforms
      .filter(({ activeOutputs }) => activeOutputs.length > 0)
      .flatMap(({ activeOutputs, metadata, waveformCalculationFunction }) =>
        this.toEntries(activeOutputs, { calcSymbol: waveformCalculationFunction.resultFromApply, metadata }),
      );
    const isSet = await this.stimulatorAsyncAction(TStimAction.kSetWaveform, list);
    for (const waveform of waveforms) {
      waveform.isRefused = !isSet && list.length > 0;
      if (isSet) waveform.onWaveformSet();
    }
    // The user may have done other things while the engine took its time.
    const playable = outputsOf(waveforms.filter(({ canBePlayed }) => isSet && canBePlayed));
    const goingOn = this.waveformChanges.end(change).filter(output => playable.includes(output));
    // Those that have shut down begin anew when they are enabled again, and must not do so with the former waveform.
    const refused = outputs.filter(output => !playable.includes(output));
    this.noteStarts(
      refused.filter(output => !this.waveformChanges.willPlay(output)),
      false,
    );
    this.stimulatorAction(TStimAction.kStop, refused, { finishesPulse: true });
    this.stimulatorAction(TStimAction.kStart, goingOn);
    return isSet;
  }

  /**
   * Answers those that are to go on with another waveform. The engine tells it with its answer: some may have come to their end since
   * this window last heard of them, and must not begin anew; nor must those that are only ending a pulse.
   */
  private finishPulses(outputs: readonly OutputProxy[]): OutputProxy[] {
    const playing = outputs.filter(output => this.isOutputStimulating(output));
    this.stimulatorAction(TStimAction.kStop, playing, { finishesPulse: true });
    return playing.filter(output => this.started.has(output) && this.isOutputStimulating(output));
  }

  // Stimulation

  getStimOutputInhibitedFlag(output: OutputProxy): InhibitFlags {
    return this.getOutputState(output).inhibited;
  }
  /** As the engine knows it. */
  getOutputState(output: OutputProxy): StimOutputState {
    this.whatPlays.reportObserved();
    const { sys } = this.recording.deviceManager;
    const state = sys.getStimulatorState(toEngineOutput(output), TStimState.kInhibitedState);
    if (state.inhibited === undefined) throw new Error('The engine did not tell the inhibited state of an output');
    return state;
  }
  /** Also while it is muted, and while it waits for another waveform. */
  isOutputStimulating(output: OutputProxy): boolean {
    if (this.waveformChanges.willPlay(output)) return true;
    if (!output.potentialDeviceProxyToReconnectTo) return false;
    const inhibited = this.getStimOutputInhibitedFlag(output);
    return inhibited === InhibitFlags.kNotInhibited || inhibited === InhibitFlags.kMuted;
  }
  private wasCutOff(output: OutputProxy): boolean {
    return this.waveformChanges.willPlay(output) || this.getOutputState(output).wasCutOff === true;
  }
  /** Its run has cut it off, and nobody has stopped it since. */
  mayGoOn(output: OutputProxy): boolean {
    return this.started.has(output) && this.wasCutOff(output);
  }
  get anyProtocolsAreStimulating(): boolean {
    return this.enabledProtocols.some(({ isStimulating }) => isStimulating);
  }
  /** Whoever observes what plays looks again. */
  updateAnyProtocolsAreStimulating(): void {
    this.whatPlays.reportChanged();
  }

  // Sampling

  prepareOutputsForSampling(startMode: StimulatorStartMode): void {
    for (const { sys } of this.deviceProxies) {
      try {
        sys.setStimOutputState(kOutputIndexAllOutputs, TStimOutputStateFlags.kStimOutputStopped);
      } catch {
        // It has no outputs.
      }
    }
    const active = activeOutputsOf(this.protocols);
    for (const { connectedDeviceProxy } of active) connectedDeviceProxy?.setStimulatorStartMode(startMode);
    this.prepareStimulusForSampling(active);
  }
  /** Outputs forget with it that they are muted. */
  prepareStimulusForSampling(outputs: readonly OutputProxy[]): void {
    this.stimulatorAction(TStimAction.kPrepareForSampling, outputs);
    const muted = activeOutputsOf(this.protocols.filter(({ isMuted }) => isMuted));
    this.stimulatorAction(
      TStimAction.kMute,
      muted.filter(output => outputs.includes(output)),
    );
  }

  private readonly onSysEvent = (_error: Error | null, type: SysEventType): void => {
    if (type === SysEventType.kOnOutputsChanged) this.updateAnyProtocolsAreStimulating();
    if (type === SysEventType.kOnSamplingStopped) {
      // What has come to its end, or shut down, is not given again.
      this.noteStarts(
        this.allOutputs.filter(output => !this.wasCutOff(output)),
        false,
      );
      this.endStimulus(reachableOutputsOf(this.protocols));
    }
    const isBefore = type === SysEventType.kOnPrepareForSampling;
    if (isBefore || type === SysEventType.kOnCleanupAfterSampling) {
      for (const { protocolOutputs } of this.enabledProtocols) protocolOutputs.retrySettings();
    }
    if (!isBefore) return;
    const isRecording = this.recording.deviceManager.recordMode === RecordMode.kRecord;
    this.prepareOutputsForSampling(this.startMode);
    if (!isRecording) return;
    const startsAll = this.startMode === StimulatorStartMode.WhenSamplingStarts;
    const { goesOn } = this.recording;
    if (!startsAll || !goesOn) this.started.clear();
    if (!startsAll) return;
    for (const { why, waitsForUser } of this.protocolsToStart.flatMap(({ silentOutputs }) => silentOutputs)) {
      if (waitsForUser) this.reportError(why);
    }
    const outputs = this.outputsToStart().filter(output => this.started.has(output) || !goesOn);
    this.stimulatorAction(TStimAction.kStart, this.noteStart(outputs), { withRun: goesOn ? 'interrupted' : 'new' });
  };

  private readonly onDeviceManagerEvent = async ({ type }: DeviceManagerEvent): Promise<void> => {
    if (type === 'device manager settings arrived' || type === 'hardware scan completed') {
      await this.synchroniseWithDevices();
    }
  };

  @setStartModeAction
  uaSetStartMode(_mode: StimulatorStartMode): void {}
  @action setStartMode(mode: StimulatorStartMode): void {
    this.startMode = mode;
  }

  // Inputs that read an output back

  updateReadbackRangesForOutput(device: DeviceProxy, outputIndex: number, rangeIndex: number): void {
    const range = device.getStimulatorOutputCapabilities(outputIndex, false).outputRanges[rangeIndex];
    if (!range) return;
    const texts = Object.values(outputRangeToInputRangeText(range)).map(withoutSpaces);
    for (const settings of this.getReadbackDeviceStreamSettingsForOutput(outputIndex, device)) {
      for (const text of texts) {
        const option = settings.rangeOptions.find(({ display }) => withoutSpaces(display) === text);
        if (option && option.value !== settings.range) settings.updateRange(option.value);
      }
    }
  }
  getReadbackDeviceStreamSettingsForOutput(outputIndex: number, { id }: DeviceProxy): ReadbackSettings[] {
    return this.recording.dataset.signals.all
      .flatMap(({ streamSettings }) => {
        const deviceId = streamSettings?.deviceId;
        if (!streamSettings || !deviceId || !proxyIdsAreEqual(deviceId, id)) return [];
        return (streamSettings.access().unwrapOrUndefined() as ReadbackSettings | undefined) ?? [];
      })
      .filter(
        ({ inputHWType, associatedOutputIndex }) =>
          inputHWType === InputHWType.kReadback && associatedOutputIndex === outputIndex,
      );
  }
}

const withoutSpaces = (text: string): string => text.replace(/[±\s]/g, '');

const activeOutputsOf = (protocols: readonly StimulatorProtocol[]): OutputProxy[] =>
  protocols.flatMap(({ activeOutputProxies }) => activeOutputProxies);
const reachableOutputsOf = (protocols: readonly StimulatorProtocol[]): OutputProxy[] =>
  protocols.flatMap(({ protocolOutputs }) => protocolOutputs.reachableOutputProxies);

/** The device need not be connected in order: one that has to stop must hear of it. */
const toEngineOutput = ({ potentialDeviceProxyToReconnectTo: device, outputIndex }: OutputProxy): StimOutputRef => ({
  deviceProxySys: device?.sys,
  outputIndex,
});
