import { kMaxAmperage, LimitType, TOutputType, TStimOutputMode } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { Recording } from 'libs/varn-recordings/recording';
import { isLegacyIsoStimFamily } from 'libs/zorbel-sys/zorbel-enums';
import {
  type OutputId,
  type OutputProxyInfo,
  outputIdsAreEqual,
  type PhysicalOutputDescriptor,
} from 'libs/zorbel-sys/zorbel-types';
import { action, observable, observableRef } from 'mobx';
import { OutputProxy, outputsAreIncompatible } from './output-proxy';
import {
  type CollectiveCapabilities,
  collectiveCapabilities,
  commonOutputRanges,
  getHardwareType,
  kDefaultRanges,
  modeOfRange,
  removeDuplicatePrimaryRanges,
} from './output-ranges';
import type { ProtocolWaveformOfOutputs } from './protocol-waveform';
import type { OutputInUse, StimulatorDevices } from './stimulator-devices';
import {
  type AddAnnotationsType,
  type CurrentLimit,
  EnableProtocolIssue,
  OutputMode,
  DeviceOutputConflictResolutionStrategy as Strategy,
} from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import type { ScriptWaveform, Support } from './util/stimulator-script-accessors';
import { primaryRangesMaxAreEqual, rangesAreEqual } from './util/stimulator-types-and-utilities';

export interface OutputChangeCallbacks {
  onAddedOutput(output: OutputId): void;
  onRemovedOutput(output: OutputId): void;
}

/** What the outputs ask of the protocol that has them. */
export interface ProtocolOfOutputs {
  getWaveform(): ProtocolWaveformOfOutputs;
  getCurrentLimit(): CurrentLimit | undefined;
  getContext(): { protocolName: string };
  getAddAnnotations(): AddAnnotationsType;
}

export interface StoredOutputs {
  isEnabled: boolean;
  outputProxies: readonly unknown[];
  selectedOutputRange?: OutputRange | undefined;
}

/** What an enable has taken from another protocol. */
export interface ChangedOutput {
  outputInfo: OutputProxyInfo;
  activeProtocol: StimulatorProtocol;
}

export type HardwareState =
  | { possible: true }
  | {
      possible: false;
      reason: EnableProtocolIssue.ModeIncompatible | EnableProtocolIssue.RangeIncompatible;
      outputs: OutputProxy[];
    }
  | { possible: false; reason: EnableProtocolIssue.InUse; outputsInConflict: OutputInUse[] };

export type TieState =
  { possible: true } | { possible: false; output: OutputProxy; activeProtocol: StimulatorProtocol };

const kModes = [OutputMode.Voltage, OutputMode.Current];

export const getOutputMode = ({
  internalIsoStim,
  lastUsedPhysicalOutputDescriptor,
}: Pick<OutputProxyInfo, 'internalIsoStim' | 'lastUsedPhysicalOutputDescriptor'>): TStimOutputMode =>
  internalIsoStim || isLegacyIsoStimFamily(lastUsedPhysicalOutputDescriptor.type)
    ? TStimOutputMode.kSOMLegacyIsoStim
    : TStimOutputMode.kSOMAnalogDAC;

/** The place of the range in what the output offers, which is its number for the hardware; −1 when it has none like it. */
export function findRangeIndexInOutput(range: OutputRange, output: OutputProxyInfo): number {
  const { outputRanges } = output.lastUsedPhysicalOutputDescriptor;
  const exact = outputRanges.findIndex(other => rangesAreEqual(range, other));
  return exact >= 0 ? exact : outputRanges.findIndex(other => primaryRangesMaxAreEqual(range, other));
}

/**
 * The outputs of a protocol, whether it is enabled, and the range and mode that the user chose for them. An output is used by
 * one enabled protocol at most: enabling a protocol and adding an output to it ask what is to become of the other one.
 *
 * All protocols concerned change in the same turn, and the hardware follows: what the user does meanwhile finds the new state, as it
 * does when it is done again after a crash.
 */
export class StimulatorProtocolOutputs {
  @observable accessor isEnabled = false;
  @observable accessor isMuted = false;
  @observable accessor selectedOutputMode = OutputMode.Voltage;
  @observableRef accessor selectedOutputRange: OutputRange | undefined;
  @observableRef private accessor outputs: readonly OutputProxy[] = [];
  /** For the outputs that the first protocol of a recording gets by itself. */
  awaitsDevices = false;
  /** Its mode, range or limit is not that of the protocol: volts could come out as amperes. */
  private hardwareHasRefused = false;

  constructor(
    private readonly recording: Recording,
    private readonly outputManager: StimulatorDevices,
    private readonly stimulusManager: StimulatorDevices,
    private readonly callbacks: OutputChangeCallbacks,
    private readonly protocol: ProtocolOfOutputs,
  ) {}

  static create(...args: ConstructorParameters<typeof StimulatorProtocolOutputs>): StimulatorProtocolOutputs {
    return new StimulatorProtocolOutputs(...args);
  }

  static read(
    { isEnabled, outputProxies, selectedOutputRange }: StoredOutputs,
    ...args: ConstructorParameters<typeof StimulatorProtocolOutputs>
  ): StimulatorProtocolOutputs {
    const outputs = new StimulatorProtocolOutputs(...args);
    outputs.setIsEnabled(isEnabled);
    outputs.setOutputs(outputProxies.map(record => outputs.readOutputProxy(record)));
    outputs.setSelectedRange(selectedOutputRange);
    return outputs;
  }

  // The outputs

  get allOutputProxies(): readonly OutputProxy[] {
    return this.outputs;
  }
  get connectedOutputProxies(): OutputProxy[] {
    return this.outputs.filter(output => output.isConnected);
  }
  get disconnectedOutputProxies(): OutputProxy[] {
    return this.outputs.filter(output => !output.isConnected);
  }
  get activeOutputProxies(): OutputProxy[] {
    return this.isEnabled ? this.outputs.filter(output => output.isActive) : [];
  }
  /**
   * Those that may be playing. One whose device is being searched for, has an error or was switched off is not active any more,
   * and plays on all the same: what stops outputs has to reach it.
   */
  get reachableOutputProxies(): OutputProxy[] {
    return this.isEnabled ? this.outputs.filter(output => output.potentialDeviceProxyToReconnectTo) : [];
  }
  /** Those that follow each change: what plays on without being active must not contradict what is shown. */
  get liveOutputProxies(): OutputProxy[] {
    return this.reachableOutputProxies.filter(one => one.isActive || this.outputManager.isOutputStimulating(one));
  }
  /** The run that is on has begun without the device of one of them, and cannot start it. */
  get isLeftOut(): boolean {
    const { deviceManager } = this.recording;
    return this.activeOutputProxies.some(
      ({ connectedDeviceProxy: device }) => device && deviceManager.isLeftOut(device),
    );
  }
  get isStimulating(): boolean {
    return this.outputs.some(({ isStimulating }) => isStimulating);
  }
  get hasOutputProxies(): boolean {
    return this.outputs.length > 0;
  }
  hasOutput(output: OutputId): boolean {
    return this.find(output) !== undefined;
  }
  hasConnectedOutput(output: OutputId): boolean {
    return this.find(output)?.isConnected === true;
  }
  hasDisconnectedOutput(output: OutputId): boolean {
    return this.find(output)?.isConnected === false;
  }
  private find(output: OutputId): OutputProxy | undefined {
    return this.outputs.find(own => outputIdsAreEqual(own, output));
  }

  /** Bound to this protocol, but not one of its outputs yet. */
  createOutputProxy(info: OutputProxyInfo): OutputProxy {
    return new OutputProxy(
      info,
      this.outputManager,
      this,
      output => this.detachOutput(output),
      () => this.isEnabled,
    );
  }
  readOutputProxy(record: unknown): OutputProxy {
    return this.createOutputProxy(OutputProxy.readInfo(record));
  }

  addOutputProxy(output: OutputProxyInfo): void {
    if (this.hasOutput(output)) return;
    this.changeOutputs([...this.outputs, this.createOutputProxy(output)]);
    this.callbacks.onAddedOutput(output);
  }
  removeOutput(output: OutputId): void {
    if (!this.hasOutput(output)) return;
    this.changeOutputs(this.outputs.filter(own => !outputIdsAreEqual(own, output)));
    this.callbacks.onRemovedOutput(output);
  }
  /** The others may have another range then, and the hardware cannot take it while it plays. */
  private changeOutputs(outputs: readonly OutputProxy[]): void {
    const { activeOutputRange: before, isStimulating } = this;
    this.setOutputs(outputs);
    if (isStimulating && !rangesAreEqual(before, this.activeOutputRange)) this.stopStimulus();
  }
  /** Those whose device is gone from the recording. */
  removeOrphanedOutputProxies(): void {
    for (const output of this.outputs.toReversed()) {
      if (!output.potentialDeviceProxyToReconnectTo) this.removeOutput(output);
    }
  }
  private detachOutput(output: OutputId): void {
    // As soon as it is nobody's, a stop does not reach it any more.
    if (this.reachableOutputProxies.some(own => outputIdsAreEqual(own, output))) this.stopStimulus();
    this.removeOutput(output);
  }

  // What they can do

  get outputCapabilities(): PhysicalOutputDescriptor[] {
    return this.outputs.map(output => output.lastUsedPhysicalOutputDescriptor);
  }
  /**
   * What limits the stimulus. What plays does not hear of a new limit by itself: whoever changes one calls
   * `updateWaveformWithOutputCapabilities` and `apply`, or stops the stimulus.
   */
  get collectiveOutputCapabilities(): CollectiveCapabilities | undefined {
    return collectiveCapabilities(this.outputCapabilities, this.activeOutputMode);
  }
  getHardwareType = getHardwareType;
  removeDuplicatePrimaryRanges = removeDuplicatePrimaryRanges;
  commonOutputRanges = commonOutputRanges;

  get commonRanges(): OutputRange[] {
    return removeDuplicatePrimaryRanges(commonOutputRanges(...this.outputCapabilities));
  }
  /** Those on offer. */
  get outputRanges(): OutputRange[] {
    const { commonRanges } = this;
    return commonRanges.length > 0 ? commonRanges : [this.selectedOutputRange ?? kDefaultRanges[this.activeOutputMode]];
  }
  get compatibleOutputRanges(): OutputRange[] {
    const mode = this.activeOutputMode;
    return this.outputRanges.filter(range => modeOfRange(range) === mode);
  }
  /** The one in force. */
  get activeOutputRange(): OutputRange {
    const { compatibleOutputRanges: compatible, selectedOutputRange: selected } = this;
    const [first] = compatible;
    const range = compatible.find(one => primaryRangesMaxAreEqual(one, selected)) ?? first ?? this.outputRanges[0];
    return range ?? kDefaultRanges[this.activeOutputMode];
  }

  get supportedModes(): OutputMode[] {
    const { commonRanges } = this;
    return kModes.filter(mode => commonRanges.some(range => modeOfRange(range) === mode));
  }
  get activeOutputMode(): OutputMode {
    const [only, another] = this.supportedModes;
    return only && !another ? only : this.selectedOutputMode;
  }
  get defaultOutputMode(): OutputMode {
    return this.supportedModes[0] ?? OutputMode.Voltage;
  }
  get selectedOutputRangeMismatchesMode(): boolean {
    const { selectedOutputRange: selected } = this;
    return selected !== undefined && modeOfRange(selected) !== this.activeOutputMode;
  }
  get displayOutputRangeWarning(): boolean {
    const { selectedOutputRange: selected } = this;
    if (!selected) return false;
    if (this.selectedOutputRangeMismatchesMode) return true;
    return this.hasOutputProxies && !this.commonRanges.some(range => primaryRangesMaxAreEqual(range, selected));
  }

  /** All outputs of a protocol fit together, so the first stands for them. */
  outputIsIncompatibleWithOtherOutputs(descriptor: PhysicalOutputDescriptor | undefined): string | undefined {
    const [first] = this.outputs;
    return first && descriptor && outputsAreIncompatible(first.lastUsedPhysicalOutputDescriptor, descriptor);
  }
  waveformIsCompatibleWithOutputs({ supportsCapabilities }: Pick<ScriptWaveform, 'supportsCapabilities'>): Support {
    const answers = this.outputCapabilities.map(output => supportsCapabilities?.(output) ?? { supported: true });
    return answers.find(({ supported }) => !supported) ?? { supported: true };
  }

  // Range and mode

  async setOutputRange(range: OutputRange | undefined): Promise<void> {
    const { selectedOutputRange: former } = this;
    this.changeSettings(
      () => this.setSelectedRange(range),
      () => this.setSelectedRange(former),
    );
    await this.synchroniseWithDevices();
  }
  setSelectedOutputMode(mode: OutputMode): void {
    const { selectedOutputMode: former } = this;
    this.changeSettings(
      () => this.chooseMode(mode),
      () => this.chooseMode(former),
    );
    void this.protocol.getWaveform().apply();
  }
  /** Fails, and nothing has changed, when the hardware is busy: outputs must not get numbers for a range that they do not have. */
  private changeSettings(change: () => void, takeBack: () => void): void {
    change();
    try {
      this.applySettings();
    } catch (error) {
      takeBack();
      throw error;
    }
    this.protocol.getWaveform().updateWaveformWithOutputCapabilities();
  }
  /** For a protocol that is being read. */
  @action chooseMode(mode: OutputMode): void {
    this.selectedOutputMode = mode;
  }

  // Enabling

  @action setIsEnabled(isEnabled: boolean): void {
    this.isEnabled = isEnabled;
    for (const output of this.outputs) output.isPrepared = false;
    this.outputManager.noteStarts(this.outputs, false);
  }

  get outputsInConflict(): OutputInUse[] {
    return this.outputs.flatMap(output => output.inConflict || []);
  }

  /** False, and nothing has changed, when another protocol uses an output and nobody said what is to become of it. */
  async enable(strategy = Strategy.Cancel): Promise<boolean> {
    if (this.isEnabled) return true;
    const conflicts = this.outputsInConflict;
    if (conflicts.length > 0 && strategy === Strategy.Cancel) return false;
    const yielded = conflicts.map(conflict => yieldOutput(conflict, strategy));
    this.setIsEnabled(true);
    await Promise.all(yielded);
    await this.syncWithDeviceAfterEnableChange();
    return true;
  }
  async disable(): Promise<void> {
    if (this.isEnabled) this.stopStimulus();
    this.setIsEnabled(false);
    await this.syncWithDeviceAfterEnableChange();
  }
  disableForConflict(): Promise<void> {
    return this.disable();
  }

  /** What `enable` would change. */
  getConflictingOutputsToUpdate(strategy: Strategy): OutputInUse[] {
    return strategy === Strategy.Cancel ? [] : this.outputsInConflict;
  }
  async undoEnable(outputsChanged: readonly ChangedOutput[], strategy: Strategy): Promise<void> {
    const disabled = this.disable();
    const givenBack = outputsChanged.map(one => giveBack(one.outputInfo, one.activeProtocol, strategy));
    await Promise.all([disabled, ...givenBack]);
  }

  async syncWithDeviceAfterEnableChange(): Promise<void> {
    await this.syncWithDevice();
    if (!this.recording.isSampling) return;
    // The start of sampling, or the user, may have started some meanwhile: preparing would silence them.
    const silent = this.activeOutputProxies.filter(output => !this.outputManager.isOutputStimulating(output));
    this.stimulusManager.prepareStimulusForSampling(silent);
  }
  /** A failure leads to a fresh look at the devices. */
  async syncWithDevice(): Promise<void> {
    try {
      await this.synchroniseWithDevices();
    } catch (error) {
      this.refreshAfterFailure('Could not apply protocol outputs to device(s)', error);
    }
  }

  /** With further outputs that it would get. */
  hardwareInCorrectStateToEnable(additionalOutputInfos: readonly OutputProxyInfo[] = []): HardwareState {
    const additional = additionalOutputInfos.map(info => this.createOutputProxy(info));
    if (additional.length === 0 && !this.hasOutputProxies) return { possible: true };
    const examined = this.isEnabled ? additional : [...this.connectedOutputProxies, ...additional];
    const { activeOutputRange } = this;
    const refuses = (
      output: OutputProxy,
      ask: (device: NonNullable<OutputProxy['connectedDeviceProxy']>) => boolean,
    ) => {
      const device = output.connectedDeviceProxy;
      try {
        return device !== undefined && !ask(device);
      } catch {
        return false;
      }
    };
    const ofOtherMode = examined.filter(output =>
      refuses(output, device => device.canSetStimOutputMode(output.outputIndex, getOutputMode(output))),
    );
    if (ofOtherMode.length > 0) {
      return { possible: false, reason: EnableProtocolIssue.ModeIncompatible, outputs: ofOtherMode };
    }
    const ofOtherRange = examined.filter(output => {
      const index = findRangeIndexInOutput(activeOutputRange, output);
      return index >= 0 && refuses(output, device => device.canSetStimOutputRangeIndex(output.outputIndex, index));
    });
    if (ofOtherRange.length > 0) {
      return { possible: false, reason: EnableProtocolIssue.RangeIncompatible, outputs: ofOtherRange };
    }
    const { outputsInConflict } = this;
    if (outputsInConflict.length > 0) return { possible: false, reason: EnableProtocolIssue.InUse, outputsInConflict };
    return { possible: true };
  }

  // Adding and removing outputs

  canTieOutput(output: OutputProxyInfo): TieState {
    if (this.hasConnectedOutput(output) || !this.isEnabled) return { possible: true };
    const conflict = this.createOutputProxy(output).inConflict;
    if (!conflict) return { possible: true };
    return { possible: false, output: conflict.output, activeProtocol: conflict.enabledProtocol };
  }

  /** False, and nothing has changed, when another protocol uses the output and nobody said what is to become of it. */
  async tieOutput(info: OutputProxyInfo, strategy = Strategy.Cancel): Promise<boolean> {
    if (this.hasOutput(info)) return true;
    const state = this.canTieOutput(info);
    if (!state.possible && strategy === Strategy.Cancel) return false;
    const yielded =
      !state.possible && yieldOutput({ output: state.output, enabledProtocol: state.activeProtocol }, strategy);
    this.addOutputProxy(info);
    await yielded;
    try {
      // Also with one that is not there, the others may have another range, and other values in it.
      if (this.connectedOutputProxies.length > 0) await this.synchroniseWithDevices();
    } catch (error) {
      const { modelName } = info.lastUsedPhysicalOutputDescriptor;
      this.refreshAfterFailure('Could not add output to protocol', error, modelName, info.outputIndex);
    }
    return true;
  }
  async undoTieOutput(
    info: OutputProxyInfo,
    otherProtocolChanged: StimulatorProtocol | undefined,
    strategy: Strategy,
  ): Promise<void> {
    const untied = this.untieOutput(info);
    if (otherProtocolChanged) await giveBack(info, otherProtocolChanged, strategy);
    await untied;
  }
  getOtherProtocolsThatWouldChangeWhileTyingOutput(
    info: OutputProxyInfo,
    strategy: Strategy,
  ): StimulatorProtocol | undefined {
    const state = this.canTieOutput(info);
    return state.possible || strategy === Strategy.Cancel ? undefined : state.activeProtocol;
  }

  async untieOutput(output: OutputId): Promise<void> {
    this.awaitsDevices = false; // the user took it away in a session that is done again, before the output is back
    await handleErrorAsync(() => this.detachOutput(output), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'Stimulator Error',
    });
  }

  /** The new one takes the place of the other. Fails before anything has changed when another protocol uses it. */
  async reconnectOutput(disconnected: OutputProxyInfo, connected: OutputProxyInfo): Promise<void> {
    if (!outputIdsAreEqual(disconnected, connected) && !this.canTieOutput(connected).possible) {
      throw new Error('The output is in use by another enabled protocol.');
    }
    const device = this.createOutputProxy(connected).connectedDeviceProxy;
    if (this.outputManager.isInUse) device?.prepareToReconnectOutput(disconnected.outputIndex);
    this.removeOutput(disconnected);
    await this.tieOutput(connected);
  }
  async undoReconnectOutput(disconnected: OutputProxyInfo, connected: OutputProxyInfo): Promise<void> {
    this.detachOutput(connected);
    await this.tieOutput(disconnected);
  }

  /** For the first protocol of a recording. */
  async attachInitialDevices(): Promise<void> {
    try {
      // A new recording may have yet to get its devices.
      await this.recording.completeEffects();
      if (!this.awaitsDevices) return;
      for (const output of this.outputManager.getPrimaryDeviceOutputs()) await this.tieOutput(output);
    } catch (error) {
      log(`Could not automatically attach device output to initial protocol ${error}`);
    } finally {
      this.awaitsDevices = false;
    }
  }

  // The hardware

  stopStimulus(): void {
    const outputs = this.reachableOutputProxies;
    if (outputs.length > 0) this.stimulusManager.stopStimulus(outputs);
  }
  @action setIsMuted(isMuted: boolean): void {
    this.isMuted = isMuted;
  }

  /** The outputs get all that the protocol wants of them. */
  async synchroniseWithDevices(): Promise<void> {
    const active = this.activeOutputProxies;
    // They may be started as soon as they have the waveform, and must not play it with the settings of another protocol.
    this.trySettings();
    if (active.length > 0) {
      this.stimulusManager.muteStimulus(active, this.isMuted);
      this.stimulusManager.setAutoAnnotations(active, this.protocol.getAddAnnotations());
    }
    const isSet = await this.protocol.getWaveform().apply();
    if (this.hardwareHasRefused) this.applySettings();
    for (const output of this.activeOutputProxies) output.isPrepared ||= isSet && active.includes(output);
  }
  /** Before a start: outputs that came while the protocol played have been left alone. */
  catchUp(): void {
    if (this.activeOutputProxies.some(({ isPrepared }) => !isPrepared)) void this.syncWithDevice();
    else this.retrySettings();
  }

  /** Why nothing may be started: the outputs would not give what the protocol shows. */
  get startRefusal(): string | undefined {
    if (this.isLeftOut) {
      const text =
        'A device of "${0}" does not sample: it was missing when the recording began, or all its inputs are off. Stop, and start again to stimulate with it.';
      return localise('stimulator-outputs.left-out', text, this.protocol.getContext().protocolName);
    }
    if (!this.hardwareHasRefused) return undefined;
    return localise(
      'stimulator-outputs.settings-refused',
      'An output of "${0}" could not be set to its range or current limit. Stop sampling, and start it again.',
      this.protocol.getContext().protocolName,
    );
  }
  /** Between runs the hardware takes what it refused during one. */
  retrySettings(): void {
    if (this.hardwareHasRefused) this.trySettings();
  }
  private trySettings(): void {
    try {
      this.applySettings();
    } catch (error) {
      log(
        `[Stimulator] Could not apply protocol outputs to device(s) ${this.protocol.getContext().protocolName} ${error}`,
      );
    }
  }
  private applySettings(): void {
    if (!this.outputManager.isInUse) return;
    this.hardwareHasRefused = true;
    this.applyOutputModes();
    this.applyOutputRangesToDevices();
    this.applyOutputCurrentLimit();
    this.hardwareHasRefused = false;
  }
  private applyOutputModes(): void {
    for (const output of this.activeOutputProxies) {
      output.connectedDeviceProxy?.setStimOutputMode(output.outputIndex, getOutputMode(output));
    }
  }
  applyOutputRangesToDevices(): void {
    const { activeOutputRange } = this;
    for (const output of this.activeOutputProxies) {
      const index = findRangeIndexInOutput(activeOutputRange, output);
      if (index >= 0) output.updateRangeInHardware(index);
    }
  }
  applyOutputCurrentLimit(): void {
    if (!this.outputManager.isInUse) return;
    const chosen = this.protocol.getCurrentLimit();
    const { type, amperes } =
      chosen && this.activeOutputMode !== OutputMode.Current
        ? chosen
        : { type: LimitType.kOverCurrentLimit, amperes: kMaxAmperage };
    for (const output of this.liveOutputProxies) {
      if (output.lastUsedPhysicalOutputDescriptor.type !== TOutputType.RSSv1) continue;
      output.potentialDeviceProxyToReconnectTo?.sys.setStimOutputLimit(output.outputIndex, type, amperes);
    }
  }

  private refreshAfterFailure(what: string, ...details: unknown[]): void {
    this.recording.deviceManager.refreshDevices();
    log(['[Stimulator]', what, this.protocol.getContext().protocolName, ...details].join(' '));
  }

  /** In the order of the hardware: one that is taken away and given back must not leave another one first. */
  @action private setOutputs(outputs: readonly OutputProxy[]): void {
    this.outputs = outputs.toSorted(compareOutputs);
  }
  @action private setSelectedRange(range: OutputRange | undefined): void {
    this.selectedOutputRange = range;
  }
}

const compareOutputs = (
  { deviceProxyId: a, outputIndex }: OutputId,
  { deviceProxyId: b, ...other }: OutputId,
): number =>
  a.classGuid.localeCompare(b.classGuid) || a.indexInClass - b.indexInClass || outputIndex - other.outputIndex;

async function yieldOutput({ output, enabledProtocol }: OutputInUse, strategy: Strategy): Promise<void> {
  if (strategy === Strategy.Disable) await enabledProtocol.disableForConflict();
  else output.detach();
}

async function giveBack(info: OutputProxyInfo, protocol: StimulatorProtocol, strategy: Strategy): Promise<void> {
  const { protocolOutputs } = protocol;
  if (strategy === Strategy.Disable) await protocolOutputs.enable();
  else if (strategy === Strategy.Remove) {
    protocolOutputs.stopStimulus();
    await protocolOutputs.tieOutput(info);
  } else console.warn('No other protocol was changed, so there is nothing to give back');
}
