import { TStimAction } from 'engine/protocol/enums';
import { localise } from 'libs/localisation/localise';
import { observableRef, runInAction, untracked } from 'mobx';
import type { OutputProxy } from './output-proxy';
import type { StimulusMetadata } from './protocol-descriptions';
import type { StimulatorProtocolOutputs } from './protocol-outputs';
import type { ProtocolStage, WaveformChangeCallbacks, WaveformInfo, WaveformProvider } from './protocol-stage';
import {
  makeWaveformCalculation,
  makeZeroWaveformCalc,
  type Stimulator,
  type StimulatorCalculationFunctionModel,
} from './stimulator-calculation';
import type { StimulatorDevices } from './stimulator-devices';
import { displayNameOf, getScriptWaveform, type ScriptWaveform } from './util/stimulator-script-accessors';

/** As the outputs use it. */
export type ProtocolWaveformOfOutputs = Pick<
  StimulatorProtocolWaveform,
  'apply' | 'updateWaveformWithOutputCapabilities'
>;

/** Built when somebody first needs it: most recordings never stimulate, and reading a calculation holds up their opening. */
class CalculationInUse {
  built: StimulatorCalculationFunctionModel | undefined;

  constructor(private readonly build: () => StimulatorCalculationFunctionModel) {}

  get(): StimulatorCalculationFunctionModel {
    this.built ??= untracked(this.build);
    return this.built;
  }
}

/**
 * What a protocol plays: the waveform of its active stage, with the stage's values, on the protocol's outputs. When a plug-in has
 * changed, its new version is shown before it is given: it comes in while the outputs are silent.
 */
export class StimulatorProtocolWaveform {
  @observableRef private accessor calculation: CalculationInUse;
  currentProvider: WaveformProvider | undefined;
  /** The outputs still have the one before. */
  isRefused = false;
  /** From which it was built. Without one a silent waveform plays in its place. */
  @observableRef private accessor origin: { script: ScriptWaveform | undefined } | undefined;
  /** By waveform: the version in which this protocol has shown it. */
  private readonly shownVersions = new Map<string, ScriptWaveform>();
  readonly waveformChangeCallbacks: WaveformChangeCallbacks = {
    fullChange: async (provider, info) => {
      if (provider === this.currentProvider) await this.setWaveformCalculation(info);
    },
    parameterChange: (provider, { paramName, paramIndex, value }) => {
      if (provider !== this.currentProvider) return;
      this.calculation.built?.onInputValueChanged(paramName, paramIndex, value);
    },
    syncMetadata: () => this.fireStimAction.syncMetadata(),
  };

  constructor(
    private readonly fireStimAction: Stimulator & { syncMetadata(): void },
    private readonly protocolOutputs: StimulatorProtocolOutputs,
    private readonly outputManager: StimulatorDevices,
    private readonly getProtocolMetadata: () => StimulusMetadata,
  ) {
    this.calculation = new CalculationInUse(() => makeZeroWaveformCalc(fireStimAction));
  }

  get waveformCalculationFunction(): StimulatorCalculationFunctionModel {
    return this.calculation.get();
  }
  onWaveformSet(): void {
    this.calculation.built?.onPostActionFired(TStimAction.kSetWaveform);
  }

  get activeOutputs(): OutputProxy[] {
    return this.protocolOutputs.liveOutputProxies;
  }
  get isMuted(): boolean {
    return this.protocolOutputs.isMuted;
  }
  get metadata(): StimulusMetadata {
    return this.getProtocolMetadata();
  }
  /** On all outputs of the protocol. */
  get canBePlayed(): boolean {
    const waveform = this.currentProvider && getScriptWaveform(this.currentProvider.getWaveformInfo().id);
    return !waveform || this.protocolOutputs.waveformIsCompatibleWithOutputs(waveform).supported;
  }

  async setProvider(provider: WaveformProvider | undefined): Promise<void> {
    this.clearProvider();
    if (!provider) return;
    this.currentProvider = provider;
    provider.updateParameters();
    await this.waveformChangeCallbacks.fullChange(provider, provider.getWaveformInfo());
  }
  clearProvider(): void {
    this.currentProvider = undefined;
  }

  async setWaveformCalcToZero(): Promise<void> {
    this.take(() => makeZeroWaveformCalc(this.fireStimAction));
    await this.apply();
  }
  async setWaveformCalculation({ id }: WaveformInfo): Promise<void> {
    const script = this.currentProvider?.playableWaveform;
    runInAction(() => {
      this.origin = { script };
    });
    this.stopBeforeUnseen(id, getScriptWaveform(id));
    this.take(() => {
      const calculation = script && makeWaveformCalculation(id, this.fireStimAction);
      if (!calculation) return makeZeroWaveformCalc(this.fireStimAction);
      this.updateRange(calculation);
      this.updateInputs(calculation);
      return calculation;
    });
    await this.apply();
  }
  /** By another stage, or by undo, the user asks for what he has seen. */
  private stopBeforeUnseen(id: string, script: ScriptWaveform | undefined): void {
    const shown = this.shownVersions.get(id);
    if (!script || shown === script) return;
    this.shownVersions.set(id, script);
    if (!shown || !this.protocolOutputs.isStimulating) return;
    this.protocolOutputs.stopStimulus();
    const text = 'The stimulus was stopped: the waveform "${0}" has changed since it was last shown here.';
    this.outputManager.reportError(localise('protocol.unseen-waveform', text, displayNameOf(script)));
  }
  /** A silent one plays in its place. */
  get isMissing(): boolean {
    return this.origin !== undefined && this.origin.script === undefined;
  }
  /** The plug-in of the waveform that is wanted has come, or has changed, or the user has seen its change. */
  isOutdated({ selectedWaveformId, playableWaveform }: ProtocolStage): boolean {
    const isInstalled = getScriptWaveform(selectedWaveformId) !== undefined;
    return this.origin !== undefined && isInstalled && playableWaveform !== this.origin.script;
  }
  async update(stage: ProtocolStage): Promise<void> {
    if (stage === this.currentProvider && this.isOutdated(stage)) await this.setProvider(stage);
  }
  private take(build: () => StimulatorCalculationFunctionModel): void {
    runInAction(() => {
      this.calculation = new CalculationInUse(build);
    });
  }

  /** After outputs came or went, or took another range. */
  updateWaveformWithOutputCapabilities(): void {
    if (this.calculation.built) this.updateRange(this.calculation.built);
    this.syncWaveformInputsToWaveformCalcFunction();
  }
  private updateRange(calculation: StimulatorCalculationFunctionModel): void {
    calculation.setOutputRange(this.protocolOutputs.collectiveOutputCapabilities?.maximumAmplitudeRange);
  }
  /** Values that nobody has set follow the outputs. */
  updateWaveformWithOutputDefaults(): void {
    this.syncWaveformInputsToWaveformCalcFunction();
  }

  syncWaveformInputsToWaveformCalcFunction(): void {
    if (this.calculation.built) this.updateInputs(this.calculation.built);
  }
  /** Values that the outputs cannot play do not get into the calculation. */
  private updateInputs(calculation: StimulatorCalculationFunctionModel): void {
    const settings = this.currentProvider?.getWaveformInfo().settings;
    if (!settings) return;
    const values: [string, number][] = [];
    for (const parameter of settings.values()) {
      const input = calculation.inputs.find(({ name }) => name === parameter.name);
      if (!input) continue;
      Object.assign(input, {
        range: parameter.calculationGraphRange,
        unit: parameter.calculationGraphUnit,
        unitPrefix: parameter.unitPrefix,
        resolution: parameter.resolution,
      });
      values.push([parameter.name, parameter.beginToPlay()]);
    }
    calculation.setInputDefaultValues(values);
  }

  /** Answers whether the outputs have it. */
  apply(): Promise<boolean> {
    return this.outputManager.applyWaveform(this);
  }
}
