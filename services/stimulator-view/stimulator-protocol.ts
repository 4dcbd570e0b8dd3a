import { InhibitFlags, TStimAction, type UnitPrefix } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import type { DeviceManagerEvent } from 'libs/device-manager/device-manager-interfaces';
import { getAlertMessagesForOutputs } from 'libs/device-manager/device-output-alerts';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { localise } from 'libs/localisation/localise';
import { requireExists } from 'libs/utility/assert';
import { getDevices } from 'libs/varn-devices/devices';
import { kScheduledRecordingsModelId } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import type { Recording } from 'libs/varn-recordings/recording';
import { type OutputId, type OutputProxyInfo, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { action, observable, observableRef, observableShallow, reaction, runInAction, when } from 'mobx';
import { z } from 'zod';
import type { OutputProxy } from './output-proxy';
import { OutputProxySchema, readInfo } from './output-proxy-record';
import * as actions from './protocol-actions';
import {
  describeMissingWaveform,
  describeReplacedValues,
  describeStimulus,
  describeUnplayableStages,
  findSilentOutputs,
  type SilentOutput,
  type StimulusMetadata,
} from './protocol-descriptions';
import { type OutputChangeCallbacks, type ProtocolOfOutputs, StimulatorProtocolOutputs } from './protocol-outputs';
import { ProtocolStage, type StageLinks } from './protocol-stage';
import { ProtocolVariables } from './protocol-variables';
import { StimulatorProtocolWaveform } from './protocol-waveform';
import type { Stimulator, StimulatorCalculationFunctionModel } from './stimulator-calculation';
import type { ProtocolContext } from './stimulator-context';
import type { StimulatorDevices } from './stimulator-devices';
import {
  AddAnnotationsType,
  type CurrentLimit,
  type OutputMode,
  DeviceOutputConflictResolutionStrategy as Strategy,
} from './stimulator-enums';
import {
  kDefaultCurrentLimit,
  StimulatorProtocolSchema,
  StimulatorProtocolVersions,
  type StoredStimulatorProtocol,
  upgradeProtocol,
  writeRange,
} from './stimulator-protocol-record';
import {
  checkName,
  kDefaultStageName,
  type NameCheck,
  namesAreEqual,
  type ProtocolNameError,
  renamed,
  type StageNameError,
} from './util/stimulator-types-and-utilities';

export interface ProtocolNameValidator {
  validatePotentialProtocolName(name: string): NameCheck<ProtocolNameError>;
}

interface ProtocolInputs {
  id: string;
  name: string;
  stageIdCounter: number;
  currentLimit: CurrentLimit;
}

const OutputProxyInformationSchema = z.object({ allOutputProxies: z.array(OutputProxySchema) });

/** A protocol's outputs and variables ask for it before it is there. */
class Later<T> {
  value: T | undefined;
  readonly get = (): T => requireExists(this.value, 'Protocol used before fully read');
}

/** One stimulus of a recording: what is played in which stage, and on which outputs. */
export class StimulatorProtocol implements Stimulator {
  @observable accessor id: string;
  @observable private accessor currentName: string;
  @observableShallow accessor stages: ProtocolStage[] = [];
  @observable accessor selectedStageIndex = 0;
  @observableRef accessor currentLimit: CurrentLimit;
  @observable accessor addAnnotations = AddAnnotationsType.Off;
  @observableRef accessor viewState = { panelTileIsExpanded: true };
  /** Its editor is on the screen. */
  @observable accessor isBeingEdited = false;
  /** Its tile shows which values it has, in place of the values. */
  @observable accessor isTileBeingConfigured = false;
  /** There while the first protocol of a recording waits for the devices. */
  @observableRef accessor deviceSearchCompleteDisposer: (() => void) | undefined;
  private endAwaitingDevices: (() => void) | undefined;
  stageIdCounter: number;
  readonly waveform: StimulatorProtocolWaveform;
  private readonly endListeningForWaveforms: () => void;
  private endWaitingForSilence: (() => void) | undefined;

  private constructor(
    inputs: ProtocolInputs,
    readonly recording: Recording,
    readonly protocolOutputs: StimulatorProtocolOutputs,
    readonly variables: ProtocolVariables,
    readonly outputManager: StimulatorDevices,
    readonly actionFirer: StimulatorDevices,
    private readonly nameValidator: ProtocolNameValidator,
  ) {
    this.id = inputs.id;
    this.currentName = inputs.name;
    this.stageIdCounter = inputs.stageIdCounter;
    this.currentLimit = inputs.currentLimit;
    this.waveform = new StimulatorProtocolWaveform(this, protocolOutputs, outputManager, () => this.metadata);
    // A subject goes on with what it gets until that is stopped or has ended, also when it begins anew.
    this.endListeningForWaveforms = reaction(
      () => {
        const { [this.selectedStageIndex]: stage } = this.stages;
        return stage && this.waveform.isOutdated(stage) && !this.isStimulating && !this.isToGoOn ? stage : undefined;
      },
      stage => stage && void this.waveform.update(stage),
    );
  }

  // Making, reading and writing

  static create(
    { id, name }: { id: string; name: string },
    recording: Recording,
    outputManager: StimulatorDevices,
    stimulusManager: StimulatorDevices,
    actionFirer: StimulatorDevices,
    nameValidator: ProtocolNameValidator,
    isInitialProtocol = false,
  ): StimulatorProtocol {
    const later = new Later<StimulatorProtocol>();
    const protocol = new StimulatorProtocol(
      { id, name, stageIdCounter: 0, currentLimit: kDefaultCurrentLimit },
      recording,
      StimulatorProtocolOutputs.create(recording, outputManager, stimulusManager, onOutputs(later), linksOf(later)),
      new ProtocolVariables([], 0, () => later.get().context),
      outputManager,
      actionFirer,
      nameValidator,
    );
    later.value = protocol;
    void protocol.createNewStage(protocol.createStageId());
    if (isInitialProtocol) protocol.attachInitialDevices();
    return protocol;
  }

  static read(
    record: unknown,
    recording: Recording,
    outputManager: StimulatorDevices,
    stimulusManager: StimulatorDevices,
    actionFirer: StimulatorDevices,
    nameValidator: ProtocolNameValidator,
  ): StimulatorProtocol {
    const stored = StimulatorProtocolSchema.parse(upgradeProtocol(record));
    const later = new Later<StimulatorProtocol>();
    const outputs = StimulatorProtocolOutputs.read(
      stored,
      recording,
      outputManager,
      stimulusManager,
      onOutputs(later),
      linksOf(later),
    );
    const variables = ProtocolVariables.read(stored.variables, () => later.get().context);
    const protocol = new StimulatorProtocol(
      stored,
      recording,
      outputs,
      variables,
      outputManager,
      actionFirer,
      nameValidator,
    );
    later.value = protocol;
    runInAction(() => {
      protocol.setPanelTileExpanded(stored.panelTileIsExpanded);
      outputs.setIsMuted(stored.isMuted === true);
      // Before the stages: values have the unit that it gives them.
      outputs.chooseMode(stored.selectedOutputMode ?? outputs.defaultOutputMode);
      protocol.stages = stored.stages.map(stage => protocol.readStage(stage));
      protocol.addAnnotations = stored.addAnnotations;
      protocol.selectedStageIndex = stored.selectedStageIndex;
    });
    void protocol.waveform.setProvider(protocol.activeStage);
    if (stored.awaitsDevices) protocol.attachRestoredDevices();
    return protocol;
  }
  static upgrade = upgradeProtocol;

  write(): StoredStimulatorProtocol {
    const { protocolOutputs } = this;
    return {
      version: StimulatorProtocolVersions.Latest,
      id: this.id,
      isEnabled: this.isEnabled,
      name: this.name,
      outputProxies: this.allOutputProxies.map(output => output.write()),
      panelTileIsExpanded: this.panelTileIsExpanded,
      stages: this.stages.map(stage => stage.write()),
      selectedStageIndex: this.selectedStageIndex,
      currentLimit: { ...this.currentLimit },
      selectedOutputRange: protocolOutputs.selectedOutputRange && writeRange(protocolOutputs.selectedOutputRange),
      selectedOutputMode: protocolOutputs.selectedOutputMode,
      stageIdCounter: this.stageIdCounter,
      variables: this.variables.write(),
      addAnnotations: this.addAnnotations,
      ...(protocolOutputs.awaitsDevices && { awaitsDevices: true }),
      ...(this.isMuted && { isMuted: true }),
    };
  }

  get context(): ProtocolContext {
    const { recording, id: protocolId, name: protocolName } = this;
    return { recording, protocolId, protocolName, multipleStages: this.stages.length > 1 };
  }
  /** By property of waveform inputs: values that the protocol decides, not the user. The shipped waveforms have none. */
  get controlledValues(): Readonly<Record<string, number>> {
    return {};
  }

  // Name

  get name(): string {
    return this.currentName;
  }
  @action setName(newName: string): void {
    const validate = (name: string) => this.nameValidator.validatePotentialProtocolName(name);
    const name = renamed(this.name, newName, validate, 'protocol');
    const isOtherName = !this.areNamesEqual(name);
    this.currentName = name;
    if (isOtherName) this.syncMetadata();
  }
  areNamesEqual(name: string): boolean {
    return namesAreEqual(this.name, name);
  }
  @action setId(id: string): void {
    this.id = id;
  }

  // Stages

  /** Always one of them. */
  get activeStage(): ProtocolStage {
    const selected = this.stages[this.selectedStageIndex];
    if (selected) return selected;
    const [first] = this.stages;
    if (!first) {
      throw new Error('A protocol has ended up with no stages when it should always have at least one.');
    }
    console.warn(`The protocol ${this.name} has no stage at index ${this.selectedStageIndex}`);
    return first;
  }
  get stagesContainingErrors(): string[] {
    return this.stages.filter(({ containsError }) => containsError).map(({ name }) => name);
  }
  getStageOrThrow(stageId: string): ProtocolStage {
    const stage = this.stages.find(({ id }) => id === stageId);
    return requireExists(stage, `The protocol ${this.name} has no stage with the id ${stageId}`);
  }

  readonly validatePotentialStageName = (name: string): NameCheck<StageNameError> =>
    checkName(
      name.trim(),
      this.stages.map(stage => stage.name),
      { empty: 'emptyStageName', taken: 'stageAlreadyExists' },
    );
  private get freeStageName(): string {
    return generateUniqueName(
      kDefaultStageName,
      this.stages.map(stage => stage.name),
    );
  }
  createStageName(name?: string): string | undefined {
    const candidate = name?.trim() ?? this.freeStageName;
    const check = this.validatePotentialStageName(candidate);
    if (check.success) return candidate;
    console.warn(`Failed to create stage with error: ${check.error}.`);
    return undefined;
  }
  createStageId(): string {
    return String(this.stageIdCounter++);
  }
  restoreStageId(stageId: string, isUndo: boolean): void {
    this.stageIdCounter = Number(stageId) + (isUndo ? 0 : 1);
  }

  async createNewStage(stageId: string, name?: string, mostHeight?: number): Promise<void> {
    // Another stage may have got the name since the user asked for this one.
    const stageName = this.createStageName(name) ?? (name === undefined ? undefined : this.freeStageName);
    if (stageName === undefined) return;
    const stage = new ProtocolStage(stageId, stageName, this.stageLinks);
    stage.limitHeights(mostHeight);
    this.insertStage(stage);
    await this.selectActiveStage(this.stages.length - 1);
  }
  /** Not one of the protocol's yet. */
  readStage(record: unknown): ProtocolStage {
    return ProtocolStage.read(record, this.stageLinks);
  }
  @action insertStage(stage: ProtocolStage, index = this.stages.length): void {
    this.stages.splice(index, 0, stage);
  }
  /** When it was the active one, another one is played at once: the stage before it, unless the caller knows better. */
  async removeStage(stage: ProtocolStage, nextIndex?: number): Promise<void> {
    const index = this.stages.indexOf(stage);
    const wasSelected = index === this.selectedStageIndex;
    runInAction(() => {
      this.stages.splice(index, 1);
      if (index <= this.selectedStageIndex) this.selectedStageIndex = Math.max(0, this.selectedStageIndex - 1);
    });
    stage.dispose();
    if (wasSelected) await this.selectActiveStage(nextIndex ?? this.selectedStageIndex);
  }

  async selectActiveStage(index: number): Promise<void> {
    if (!Number.isInteger(index) || index < 0 || index >= this.stages.length) {
      console.warn(`There is no stage at index ${index}: the last one is at ${this.stages.length - 1}`);
      return;
    }
    runInAction(() => {
      this.selectedStageIndex = index;
    });
    await this.waveform.setProvider(this.activeStage);
  }
  /** For several protocols at once, while the output manager holds their waveforms back. */
  bulkSelectActiveStage(index: number): Promise<void> {
    return this.selectActiveStage(index);
  }

  private get stageLinks(): StageLinks {
    return {
      validateName: this.validatePotentialStageName,
      outputState: this.protocolOutputs,
      waveformChangeCallbacks: this.waveform.waveformChangeCallbacks,
      variableManager: this.variables,
      getParentContext: () => this.context,
      getControlledValues: () => this.controlledValues,
    };
  }

  // Waveform

  get waveformCalculationFunction(): StimulatorCalculationFunctionModel {
    return this.waveform.waveformCalculationFunction;
  }
  get previewCalculation(): unknown {
    return this.waveformCalculationFunction.previewCalculation;
  }
  /** Of what is played. */
  get unitName(): string {
    return this.protocolOutputs.activeOutputRange.units;
  }
  get unitPrefix(): UnitPrefix {
    return this.protocolOutputs.activeOutputRange.suggestedPrefix;
  }
  applyWaveform(): Promise<boolean> {
    return this.waveform.apply();
  }

  /** With each change goes what is written about the stimuli from then on. */
  setOutputScaling(name: string, value: number): void {
    const { metadata, protocolOutputs } = this;
    const change = { name, value, metadata };
    this.actionFirer.stimulatorAction(TStimAction.kSetOutputScaling, protocolOutputs.liveOutputProxies, change);
  }
  /** What the engine cannot change in the waveform that is played needs a new one. */
  async setParamValue(name: string, value: number): Promise<void> {
    const { liveOutputProxies: outputs } = this.protocolOutputs;
    if (outputs.length === 0) return;
    const { metadata } = this;
    const isSet = this.actionFirer.stimulatorAction(TStimAction.kSetParameter, outputs, { name, value, metadata });
    if (!isSet) await this.applyWaveform();
  }
  syncMetadata(): void {
    const { metadata } = this;
    this.actionFirer.stimulatorAction(TStimAction.kSetMetadata, this.protocolOutputs.liveOutputProxies, { metadata });
  }

  get metadata(): StimulusMetadata {
    return describeStimulus(this);
  }
  private waveformWarning(stages: readonly ProtocolStage[]): string | undefined {
    return describeUnplayableStages(stages, this.protocolOutputs.outputCapabilities);
  }
  get outputWaveformCompatibilityWarning(): string | undefined {
    return this.waveformWarning(this.stages);
  }
  get outputActiveWaveformCompatibilityWarning(): string | undefined {
    return this.waveformWarning([this.activeStage]);
  }

  // Outputs, which know more of it

  get isEnabled(): boolean {
    return this.protocolOutputs.isEnabled;
  }
  get isMuted(): boolean {
    return this.protocolOutputs.isMuted;
  }
  get selectedOutputRange(): OutputRange | undefined {
    return this.protocolOutputs.selectedOutputRange;
  }
  get selectedOutputMode(): OutputMode {
    return this.protocolOutputs.selectedOutputMode;
  }
  get activeOutputRange(): OutputRange {
    return this.protocolOutputs.activeOutputRange;
  }
  get compatibleOutputRanges(): OutputRange[] {
    return this.protocolOutputs.compatibleOutputRanges;
  }
  get supportedModes(): OutputMode[] {
    return this.protocolOutputs.supportedModes;
  }
  get allOutputProxies(): readonly OutputProxy[] {
    return this.protocolOutputs.allOutputProxies;
  }
  get activeOutputProxies(): OutputProxy[] {
    return this.protocolOutputs.activeOutputProxies;
  }
  get connectedOutputProxies(): OutputProxy[] {
    return this.protocolOutputs.connectedOutputProxies;
  }
  get disconnectedOutputProxies(): OutputProxy[] {
    return this.protocolOutputs.disconnectedOutputProxies;
  }
  hasConnectedOutput(output: OutputId): boolean {
    return this.protocolOutputs.hasConnectedOutput(output);
  }
  hasDisconnectedOutput(output: OutputId): boolean {
    return this.protocolOutputs.hasDisconnectedOutput(output);
  }
  canTieOutput(...args: Parameters<StimulatorProtocolOutputs['canTieOutput']>) {
    return this.protocolOutputs.canTieOutput(...args);
  }
  outputIsIncompatibleWithOtherOutputs(
    ...args: Parameters<StimulatorProtocolOutputs['outputIsIncompatibleWithOtherOutputs']>
  ) {
    return this.protocolOutputs.outputIsIncompatibleWithOtherOutputs(...args);
  }
  waveformIsCompatibleWithOutputs(...args: Parameters<StimulatorProtocolOutputs['waveformIsCompatibleWithOutputs']>) {
    return this.protocolOutputs.waveformIsCompatibleWithOutputs(...args);
  }
  hardwareInCorrectStateToEnable(additionalOutputInfos?: readonly OutputProxyInfo[]) {
    return this.protocolOutputs.hardwareInCorrectStateToEnable(additionalOutputInfos);
  }
  synchroniseWithDevices(): Promise<void> {
    return this.protocolOutputs.synchroniseWithDevices();
  }
  disableForConflict(): Promise<void> {
    return this.protocolOutputs.disableForConflict();
  }
  setSelectedOutputMode(mode: OutputMode): void {
    this.protocolOutputs.setSelectedOutputMode(mode);
  }

  /** Each device with its active outputs. */
  get activeDeviceProxies(): { device: DeviceProxy; outputIndices: number[] }[] {
    const devices: { device: DeviceProxy; outputIndices: number[] }[] = [];
    for (const { connectedDeviceProxy: device, outputIndex } of this.activeOutputProxies) {
      if (!device) continue;
      const known = devices.find(one => proxyIdsAreEqual(one.device.id, device.id));
      if (known) known.outputIndices.push(outputIndex);
      else devices.push({ device, outputIndices: [outputIndex] });
    }
    return devices;
  }

  serializeOutputProxyInformation(): { allOutputProxies: object[] } {
    return { allOutputProxies: this.allOutputProxies.map(output => output.write()) };
  }
  async deserializeOutputProxyInformation(record: unknown): Promise<void> {
    const information = OutputProxyInformationSchema.safeParse(record);
    if (!information.success) return;
    for (const output of information.data.allOutputProxies) this.protocolOutputs.addOutputProxy(readInfo(output));
    await this.followHardware();
  }

  // Stimulation

  get isActive(): boolean {
    return this.activeOutputProxies.length > 0;
  }
  get isLeftOut(): boolean {
    return this.protocolOutputs.isLeftOut;
  }
  get isStimulating(): boolean {
    return this.protocolOutputs.isStimulating;
  }
  /** It was cut off together with a scheduled recording, and its rest will be given with the rest of that. */
  private get isToGoOn(): boolean {
    const wasCutOff = this.allOutputProxies.some(output => this.outputManager.mayGoOn(output));
    const schedule = wasCutOff ? getProject()?.getProjectModelById(kScheduledRecordingsModelId) : undefined;
    return schedule?.sampler.isCarriedOn(this.recording) ?? false;
  }
  /** Also while an output that has shut down waits to be enabled again. */
  get canBeStopped(): boolean {
    return this.isStimulating || this.protocolOutputs.reachableOutputProxies.some(({ isWaiting }) => isWaiting);
  }
  /** Milliseconds since 1970. */
  get playingSince(): number | undefined {
    return this.allOutputProxies.find(({ isStimulating }) => isStimulating)?.playingSince;
  }
  /** Nobody knows yet which of its outputs are there. */
  get awaitingDevices(): boolean {
    const isLoading = this.protocolOutputs.hasOutputProxies && this.outputManager.deviceProxiesLoading;
    return isLoading || this.deviceSearchCompleteDisposer !== undefined;
  }
  /** In words: the outputs would not give what the protocol shows. */
  get startRefusal(): string | undefined {
    const { outputActiveWaveformCompatibilityWarning: warning, protocolOutputs, waveform } = this;
    if (!waveform.isRefused) return warning ?? protocolOutputs.startRefusal;
    return localise('protocol.waveform-refused', 'The outputs of "${0}" did not take its waveform.', this.name);
  }
  startStimulus(): void {
    if (this.canStart()) this.actionFirer.startStimulus(this.activeOutputProxies);
  }
  /** Tells why, when the outputs would give something else than the protocol shows. */
  canStart(): boolean {
    this.protocolOutputs.catchUp();
    const { startRefusal, silence, replacedValues, name } = this;
    const text =
      'An output of "${0}" has stopped by itself and stays at 0. Click the warning sign of the protocol to see why and to re-enable it.';
    const stopped = this.hasStoppedOutput ? localise('protocol.output-stopped', text, name) : undefined;
    const warning = startRefusal ?? silence ?? replacedValues ?? stopped;
    if (warning) this.actionFirer.reportError(warning);
    return !startRefusal;
  }
  /** In words: its waveform cannot be played at all. */
  get silence(): string | undefined {
    const { outputActiveWaveformCompatibilityWarning: warning, waveform, activeStage, name } = this;
    if (warning) return warning;
    if (waveform.isMissing) {
      return describeMissingWaveform(activeStage, name);
    }
    const { hasFailed, waveformName, lastApplyError } = this.waveformCalculationFunction;
    if (!hasFailed) return undefined;
    const text = 'The waveform "${0}" of "${1}" cannot be computed: its outputs stay at 0. ${2}';
    return localise('protocol.waveform-failed', text, waveformName, name, lastApplyError?.message);
  }
  /** Of an enabled protocol, as after their unit was exchanged. */
  get silentOutputs(): SilentOutput[] {
    return this.isEnabled ? findSilentOutputs(this) : [];
  }
  /** In words: what is played in place of values that cannot be. */
  get replacedValues(): string | undefined {
    const replaced = describeReplacedValues(this);
    const text =
      'Some values of "${0}" cannot be played. Until you correct them in its editor, these are played instead: ${1}.';
    return replaced ? localise('protocol.values-refused', text, this.name, replaced) : undefined;
  }
  /** As after too high a current. */
  private get hasStoppedOutput(): boolean {
    return this.activeDeviceProxies.some(({ device, outputIndices }) =>
      getAlertMessagesForOutputs(device, outputIndices)?.some(({ level }) => level === 'error'),
    );
  }
  stopStimulus(): void {
    this.protocolOutputs.stopStimulus();
  }
  restartStimulus(): void {
    if (this.canStart()) this.actionFirer.restartStimulus(this.activeOutputProxies);
  }
  muteStimulus(isMuted: boolean): void {
    this.protocolOutputs.setIsMuted(isMuted);
    this.actionFirer.muteStimulus(this.protocolOutputs.reachableOutputProxies, isMuted);
  }

  /** Fails, and nothing has changed, when an output does not take it. */
  @action setCurrentLimit(limit: CurrentLimit): void {
    const { currentLimit: former } = this;
    this.currentLimit = limit;
    try {
      this.protocolOutputs.applyOutputCurrentLimit();
    } catch (error) {
      this.currentLimit = former;
      throw error;
    }
  }
  @action setAddAnnotations(choice: AddAnnotationsType): void {
    this.addAnnotations = choice;
    this.actionFirer.setAutoAnnotations(this.protocolOutputs.liveOutputProxies, choice);
  }
  get panelTileIsExpanded(): boolean {
    return this.viewState.panelTileIsExpanded;
  }
  @action setPanelTileExpanded(panelTileIsExpanded: boolean): void {
    this.viewState = { panelTileIsExpanded };
  }
  /** Where the tile is on the screen. */
  get tileShowsValues(): boolean {
    return this.panelTileIsExpanded && !this.isTileBeingConfigured;
  }
  @action setTileBeingConfigured(isBeingConfigured: boolean): void {
    this.isTileBeingConfigured = isBeingConfigured;
  }
  @action setBeingEdited(isBeingEdited: boolean): void {
    this.isBeingEdited = isBeingEdited;
  }

  // Devices that come and go

  /**
   * Hardware that has come gets what the protocol wants of it. Not while the protocol plays: its stimulus would begin anew
   * because somebody has moved a cable.
   */
  async followHardware(): Promise<void> {
    this.takeOver();
    if (!this.isStimulating) return this.protocolOutputs.syncWithDevice();
    this.endWaitingForSilence ??= when(
      () => !this.isStimulating,
      () => {
        this.endWaitingForSilence = undefined;
        void this.protocolOutputs.syncWithDevice();
      },
    );
  }

  /**
   * What plays though this window has not prepared it has outlived a crash of the former one. It goes on when it is the stimulus that
   * the protocol shows; what nobody can see is stopped.
   */
  private takeOver(): void {
    const found = this.allOutputProxies.filter(({ isPrepared, isStimulating }) => isStimulating && !isPrepared);
    if (found.length === 0) return;
    const shown = describedAs(this.metadata);
    const states = found.map(output => this.outputManager.getOutputState(output));
    const { resultFromApply: waveform } = this.waveformCalculationFunction;
    if (states.every(state => describedAs(state) === shown && state.plays?.(waveform))) {
      this.protocolOutputs.setIsMuted(states.every(({ inhibited }) => inhibited === InhibitFlags.kMuted));
      for (const output of found) output.isPrepared = true;
      this.outputManager.noteStarts(found, true);
      return;
    }
    this.stopStimulus();
    this.actionFirer.reportError(
      localise(
        'protocol.unknown-stimulus',
        'The stimulus of "${0}" was stopped: after the restart of the window it was not the one that the protocol shows.',
        this.name,
      ),
    );
  }

  /** For the first protocol of a recording, which gets the devices that a new recording gets by itself. */
  private attachInitialDevices(): void {
    const { protocolOutputs } = this;
    protocolOutputs.awaitsDevices = true;
    if (getDevices().searchStatus.type === 'succeeded') {
      void protocolOutputs.attachInitialDevices();
      return;
    }
    const { deviceManager } = this.recording;
    const onEvent = async ({ type }: DeviceManagerEvent) => {
      if (type !== 'hardware scan completed') return;
      this.deviceSearchCompleteDisposer?.();
      await protocolOutputs.attachInitialDevices();
    };
    deviceManager.register(onEvent);
    runInAction(() => {
      this.deviceSearchCompleteDisposer = () => {
        deviceManager.unregister(onEvent);
        runInAction(() => {
          this.deviceSearchCompleteDisposer = undefined;
        });
      };
    });
  }

  /** The program has ended before the devices came, or before they were saved: then they are added again. */
  private attachRestoredDevices(): void {
    const { protocolOutputs, outputManager } = this;
    protocolOutputs.awaitsDevices = true;
    this.endAwaitingDevices = when(
      () => outputManager.deviceProxies.length > 0 && this.recording.devicesRef?.searchStatus.type === 'succeeded',
      () => void protocolOutputs.attachInitialDevices(),
    );
  }

  dispose(): void {
    this.endAwaitingDevices?.();
    this.endWaitingForSilence?.();
    this.deviceSearchCompleteDisposer?.();
    this.endListeningForWaveforms();
  }

  // What the user does

  @actions.createStageAction
  async uaCreateStage(_name?: string): Promise<void> {}
  @actions.deleteSelectedStageAction
  async uaDeleteSelectedStage(): Promise<void> {}
  @actions.selectActiveStageAction
  async uaSelectActiveStage(_index: number): Promise<void> {}
  @actions.setNameAction
  uaSetName(_name: string): void {}
  @actions.setOutputRangeAction
  async uaSetOutputRange(_range: OutputRange): Promise<void> {}
  @actions.setCurrentLimitAction
  uaSetCurrentLimit(_limit: CurrentLimit): void {}
  @actions.setOutputModeAction
  uaSetOutputMode(_mode: OutputMode): void {}
  @actions.addAnnotationsAction
  uaAddAnnotations(_choice: AddAnnotationsType): void {}
  @actions.enableAction
  async uaEnable(_strategy: Strategy = Strategy.Cancel): Promise<void> {}
  @actions.disableAction
  async uaDisable(): Promise<void> {}
  @actions.tieOutputAction
  async uaTieOutput(_output: OutputProxyInfo, _strategy: Strategy = Strategy.Cancel): Promise<void> {}
  @actions.untieOutputAction
  async uaUntieOutput(_output: OutputId): Promise<void> {}
  @actions.untieOutputsAction
  async uaUntieOutputs(_outputs: readonly OutputProxy[]): Promise<void> {}
  @actions.reconnectOutputsAction
  async uaReconnectOutputs(_outputs: readonly OutputProxy[]): Promise<void> {}
}

/** Names may have got other capitals since, and who gets it is not what is played. */
const describedAs = ({ properties }: { properties?: Record<string, unknown> | undefined }): string =>
  JSON.stringify({ ...properties, subject: undefined }).toLowerCase();

function onOutputs(later: Later<StimulatorProtocol>): OutputChangeCallbacks {
  return {
    onAddedOutput: () => later.value?.waveform.updateWaveformWithOutputCapabilities(),
    onRemovedOutput: () => {
      const { value: protocol } = later;
      protocol?.waveform.updateWaveformWithOutputCapabilities();
      // Without it the others may have another range, and other values in it.
      if (protocol?.isActive) void protocol.followHardware();
    },
  };
}

const linksOf = (later: Later<StimulatorProtocol>): ProtocolOfOutputs => ({
  getWaveform: () => later.get().waveform,
  getCurrentLimit: () => later.get().currentLimit,
  getContext: () => ({ protocolName: later.get().name }),
  getAddAnnotations: () => later.get().addAnnotations,
});
