import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { AbsentWaveform } from './absent-waveform';
import { setStageNameAction, setWaveformCalculationAction } from './protocol-stage-actions';
import type { ProtocolVariables } from './protocol-variables';
import { type Inputs, SeenInputs, SeenInputsSchema } from './seen-inputs';
import type { ProtocolContext, StageContext, WaveformContext } from './stimulator-context';
import {
  getScriptWaveform,
  kWaveformIdForNonIsolatedPulse,
  type ScriptWaveform,
} from './util/stimulator-script-accessors';
import { type NameCheck, renamed, type StageNameError } from './util/stimulator-types-and-utilities';
import {
  type InputValueInfo,
  type ParameterLinks,
  type StoreAllOperation,
  WaveformParameter,
} from './waveform-parameter';
import type { ParameterValues } from './waveform-parameter-actions';

/** Stored: never change a number. */
export enum ProtocolStageVersions {
  First = 1,
  Latest = 1,
}

export const ProtocolStageSchema = z.object({
  id: z.string(),
  name: z.string(),
  /** By waveform and parameter. Those that the installed waveforms do not have wait as they are. */
  waveformSettings: z.record(z.string(), z.record(z.string(), z.unknown())),
  selectedWaveformId: z.string(),
  /** Earlier versions did not write them. */
  seenInputs: SeenInputsSchema.optional(),
  version: z.literal(ProtocolStageVersions.Latest),
});
export type StoredProtocolStage = z.infer<typeof ProtocolStageSchema>;

/** By name, in the order of the waveform's inputs. */
export type WaveformSettings = Map<string, WaveformParameter>;
export interface WaveformInfo {
  id: string;
  settings: WaveformSettings | undefined;
}
export interface WaveformProvider {
  getWaveformInfo(): WaveformInfo;
  /** Nothing while it is not installed, and while the user has yet to look at a version of it. */
  readonly playableWaveform: ScriptWaveform | undefined;
  /** Plug-ins may have changed since its parameters were made. */
  updateParameters(): void;
}

/** By which stages tell of changes; only the active one is heard. */
export interface WaveformChangeCallbacks {
  fullChange(provider: WaveformProvider, info: WaveformInfo): Promise<void>;
  parameterChange(provider: WaveformProvider, info: InputValueInfo): void;
  syncMetadata(): void;
}

export interface StageLinks {
  validateName(name: string): NameCheck<StageNameError>;
  outputState: ParameterLinks['outputState'] & {
    readonly outputCapabilities: readonly Parameters<SupportsCapabilities>[0][];
  };
  waveformChangeCallbacks: WaveformChangeCallbacks;
  variableManager: ProtocolVariables;
  getParentContext(): ProtocolContext;
  getControlledValues(): Readonly<Record<string, number>>;
}

type SupportsCapabilities = NonNullable<ScriptWaveform['supportsCapabilities']>;
const kSupportsAll: SupportsCapabilities = () => ({ supported: true });

/**
 * One step of a protocol: a waveform, and the values of its parameters. It keeps those of every waveform that it has shown, also while
 * the waveform is not installed, or only in a version without them.
 *
 * A waveform that nobody has touched follows the hardware. With the first value that the user sets, all values of the waveform
 * are stored: hardware that comes later must not change the others.
 */
export class ProtocolStage implements WaveformProvider {
  @observable private accessor currentName: string;
  @observable accessor selectedWaveformId: string;
  private readonly waveformSettings = observable.map<string, WaveformSettings>(undefined, { deep: false });
  /** Of what has no parameter here. */
  @observableRef private accessor waitingSettings: StoredProtocolStage['waveformSettings'] = {};
  private seenInputs = new SeenInputs();
  /** From which the parameters were made. */
  private readonly sources = new Map<string, ScriptWaveform>();
  /** Of what has no parameter here, those that an action has reached. */
  private readonly absentWaveforms = new Map<string, AbsentWaveform>();
  readonly storeAllOtherWaveformValues: StoreAllOperation = {
    doDry: () => this.parametersToStore.map(({ name }) => name),
    getValues: () => valuesToStore(this.activeWaveformSettings),
    do: values => storeValues(this.activeWaveformSettings, values),
    undo: names => this.undoStoreAllWaveformValues(names),
  };

  constructor(
    readonly id: string,
    name: string,
    private readonly links: StageLinks,
    selectedWaveformId = kWaveformIdForNonIsolatedPulse,
  ) {
    this.currentName = name;
    this.selectedWaveformId = selectedWaveformId;
  }

  static read(record: unknown, links: StageLinks): ProtocolStage {
    const { id, name, selectedWaveformId, waveformSettings, seenInputs } = ProtocolStageSchema.parse(record);
    const stage = new ProtocolStage(id, name, links, selectedWaveformId);
    stage.waitingSettings = waveformSettings;
    stage.seenInputs = new SeenInputs(seenInputs);
    for (const waveformId of Object.keys(waveformSettings)) stage.createWaveformSettings(waveformId);
    return stage;
  }
  write(): StoredProtocolStage {
    const waveformIds = new Set([...Object.keys(this.waitingSettings), ...this.waveformSettings.keys()]);
    for (const waveformId of this.absentWaveforms.keys()) waveformIds.add(waveformId);
    return {
      id: this.id,
      name: this.name,
      waveformSettings: Object.fromEntries([...waveformIds].map(id => [id, this.writeWaveformSettings(id)])),
      selectedWaveformId: this.selectedWaveformId,
      seenInputs: this.seenInputs.write(),
      version: ProtocolStageVersions.First,
    };
  }
  private writeWaveformSettings(waveformId: string): Record<string, unknown> {
    const parameters = [...(this.waveformSettings.get(waveformId) ?? [])];
    const waiting = this.absentWaveforms.get(waveformId)?.write() ?? this.waitingSettings[waveformId];
    return { ...waiting, ...Object.fromEntries(parameters.map(([name, parameter]) => [name, parameter.write()])) };
  }

  get context(): StageContext {
    return { ...this.links.getParentContext(), stageId: this.id, stageName: this.name };
  }

  get name(): string {
    return this.currentName;
  }
  @action setName(newName: string): void {
    const name = renamed(this.name, newName, this.links.validateName, 'stage');
    const isOtherName = name.toLowerCase() !== this.name.toLowerCase();
    this.currentName = name;
    if (isOtherName) this.syncMetadata();
  }
  @setStageNameAction
  uaSetName(_name: string): void {}

  // The waveform

  get supportsCapabilities(): SupportsCapabilities {
    return getScriptWaveform(this.selectedWaveformId)?.supportsCapabilities ?? kSupportsAll;
  }
  get unloadedWaveformNames(): string[] {
    return Object.keys(this.waitingSettings).filter(waveformId => !this.waveformSettings.has(waveformId));
  }
  getWaveformInfo(): WaveformInfo {
    return { id: this.selectedWaveformId, settings: this.activeWaveformSettings };
  }
  get playableWaveform(): ScriptWaveform | undefined {
    return this.changeOfInputs ? undefined : getScriptWaveform(this.selectedWaveformId);
  }
  /** In words: why the installed waveform is not played before the user has set one of its values, or chosen it anew. */
  get changeOfInputs(): string | undefined {
    const waveform = getScriptWaveform(this.selectedWaveformId);
    return waveform && this.seenInputs.describeChange(waveform);
  }
  /**
   * For the actions of a user who has the waveform before his eyes, and for no other change. They keep what he saw: done again, they
   * may meet another version.
   */
  lookAtInputs(waveformId: string): Inputs | undefined {
    const waveform = getScriptWaveform(waveformId);
    return waveform && this.seenInputs.look(waveform);
  }
  confirmInputs(waveformId: string, seen: Inputs | undefined): void {
    if (seen) this.seenInputs.confirm(waveformId, seen);
  }
  @action selectWaveform(waveformId: string, mostHeight?: number): Promise<void> {
    this.selectedWaveformId = waveformId;
    this.updateParameters();
    this.limitHeights(mostHeight);
    return this.links.waveformChangeCallbacks.fullChange(this, this.getWaveformInfo());
  }
  @setWaveformCalculationAction
  async uaSetWaveformCalculation(_waveformId: string): Promise<void> {}

  /**
   * Nothing while it is silent. What takes the place of a running stimulus begins no higher: its default is half of the range, and
   * a subject would get that before anybody has seen it.
   */
  get playedHeight(): number | undefined {
    if (!this.links.outputState.isStimulating) return undefined;
    return Math.max(0, ...this.getHeights(this.selectedWaveformId).map(({ givenValue }) => Math.abs(givenValue)));
  }
  getHeights(waveformId: string): WaveformParameter[] {
    return [...(this.getWaveformSettings(waveformId)?.values() ?? [])].filter(({ isHeight }) => isHeight);
  }
  limitHeights(most?: number): void {
    if (most === undefined) return;
    for (const height of this.getHeights(this.selectedWaveformId)) height.limitHeight(most);
  }

  /** Something that keeps the stage from being played as it is. */
  get containsError(): boolean {
    const { activeWaveformSettings: settings, supportsCapabilities } = this;
    if (!settings || [...settings.values()].some(({ error }) => error)) return true;
    return this.links.outputState.outputCapabilities.some(output => !supportsCapabilities(output).supported);
  }

  // Its parameters

  get allWaveformSettings(): ReadonlyMap<string, WaveformSettings> {
    return this.waveformSettings;
  }
  /** Nothing when the waveform is not installed. */
  get activeWaveformSettings(): WaveformSettings | undefined {
    return this.getWaveformSettings(this.selectedWaveformId);
  }
  get activeWaveformSettingsForDisplay(): WaveformSettings | undefined {
    return this.activeWaveformSettings;
  }
  get activeWaveformSettingsForCalculationGraph(): WaveformSettings | undefined {
    return this.activeWaveformSettings;
  }
  /** For child windows, which cannot walk a map. */
  get activeWaveformSettingsArrayForDisplay(): WaveformParameter[] | undefined {
    const settings = this.activeWaveformSettingsForDisplay;
    return settings && [...settings.values()];
  }
  getWaveformSettings(waveformId: string): WaveformSettings | undefined {
    return this.waveformSettings.get(waveformId) ?? this.createWaveformSettings(waveformId);
  }

  /** For actions: what the installed waveforms do not have is the stored one. */
  findParameter(waveformId: string, name: string): WaveformParameter {
    const parameter = this.getWaveformSettings(waveformId)?.get(name);
    if (parameter) return parameter;
    const absent = this.absentWaveforms.get(waveformId) ?? this.makeAbsentWaveform(waveformId);
    return absent.getParameter(name);
  }
  private makeAbsentWaveform(waveformId: string): AbsentWaveform {
    const { outputState, variableManager } = this.links;
    const getParentContext = () => ({ ...this.context, waveformId, waveformDisplayName: waveformId });
    const stored = this.waitingSettings[waveformId] ?? {};
    const waveform = new AbsentWaveform(stored, { outputState, getParentContext }, variableManager);
    this.absentWaveforms.set(waveformId, waveform);
    return waveform;
  }

  /** One parameter for each input, whatever was stored: a waveform may have got another since, or lost one. */
  @action createWaveformSettings(waveformId: string): WaveformSettings | undefined {
    const waveform = getScriptWaveform(waveformId);
    if (!waveform) return undefined;
    const stored = this.writeWaveformSettings(waveformId);
    this.seenInputs.begin(waveform, Object.keys(stored));
    this.disconnect(this.waveformSettings.get(waveformId));
    this.absentWaveforms.get(waveformId)?.dispose();
    this.absentWaveforms.delete(waveformId);
    const isOfUser = Object.values(stored).some(record => typeof userValueOf(record) === 'number');
    const settings: WaveformSettings = new Map();
    const links = this.makeParameterLinks(waveform, settings);
    waveform.inputs.forEach((installed, index) => {
      const input = this.seenInputs.withSeenDefault(waveform, installed);
      const { [input.name]: record } = stored;
      delete stored[input.name];
      const parameter = record
        ? WaveformParameter.read(record, input, index, links)
        : new WaveformParameter(input, index, links);
      // The default is half of the range: nobody has asked for that beside the values that he has set.
      if (!record && isOfUser) parameter.limitHeight(0);
      settings.set(input.name, parameter);
    });
    this.waveformSettings.set(waveformId, settings);
    this.sources.set(waveformId, waveform);
    this.waitingSettings = { ...this.waitingSettings, [waveformId]: stored };
    return settings;
  }

  @action updateParameters(): void {
    for (const [waveformId, source] of [...this.sources]) {
      if (getScriptWaveform(waveformId) !== source) this.createWaveformSettings(waveformId);
    }
  }

  private makeParameterLinks(waveform: ScriptWaveform, settings: WaveformSettings): ParameterLinks {
    const { name, displayName } = waveform;
    const { outputState, variableManager, getControlledValues } = this.links;
    // Of the parameter's own waveform: a variable changes it also while another one is selected.
    const storeAll: StoreAllOperation = {
      doDry: () => unsetParameters(settings).map(parameter => parameter.name),
      getValues: () => valuesToStore(settings),
      do: values => storeValues(settings, values),
      undo: names => resetValues(settings, names),
    };
    return {
      outputState,
      variableManager,
      getControlledValues,
      waveformCalcInputAccess: {
        onInputValueChanged: info => {
          if (this.selectedWaveformId === name) this.onInputValueChanged(info);
        },
        syncMetadata: () => this.syncMetadata(),
      },
      isConfirmed: () => !this.seenInputs.describeChange(waveform),
      getStoreAllOtherWaveformValues: () => storeAll,
      getParentContext: (): WaveformContext => ({
        ...this.context,
        waveformId: name,
        waveformDisplayName: displayName ?? name,
      }),
    };
  }

  /** Whether the user has made the waveform's values his own. */
  hasSavedWaveformChanges(waveformId: string): boolean {
    const settings = this.waveformSettings.get(waveformId);
    return settings !== undefined && [...settings.values()].some(({ hasSavedChanges }) => hasSavedChanges);
  }
  get parametersToStore(): WaveformParameter[] {
    return unsetParameters(this.activeWaveformSettings);
  }
  storeAllWaveformValues(): void {
    storeValues(this.activeWaveformSettings);
  }
  undoStoreAllWaveformValues(names: readonly string[]): void {
    resetValues(this.activeWaveformSettings, names);
  }
  /** After a change of the value that the protocol imposes on inputs with this property. */
  resyncInputsWithProperty(property: string): void {
    for (const parameter of this.activeWaveformSettings?.values() ?? []) {
      if (parameter.scriptInput.properties?.includes(property)) parameter.updateWaveformCalc();
    }
  }

  onInputValueChanged(info: InputValueInfo): void {
    this.links.waveformChangeCallbacks.parameterChange(this, info);
  }
  syncMetadata(): void {
    this.links.waveformChangeCallbacks.syncMetadata();
  }

  /** Variables must not go on driving a stage that is gone. */
  dispose(): void {
    for (const waveform of this.absentWaveforms.values()) waveform.dispose();
    for (const settings of this.waveformSettings.values()) this.disconnect(settings);
  }
  /** They still know their variables, but do not follow them any more. */
  private disconnect(settings: WaveformSettings | undefined): void {
    for (const parameter of settings?.values() ?? []) this.links.variableManager.forgetConsumer(parameter);
  }
}

const userValueOf = (record: unknown): unknown => (record as { userValue?: unknown } | undefined)?.userValue;

const unsetParameters = (settings: WaveformSettings | undefined): WaveformParameter[] =>
  [...(settings?.values() ?? [])].filter(({ userValueIsSet }) => !userValueIsSet);

const valuesToStore = (settings: WaveformSettings | undefined): ParameterValues =>
  Object.fromEntries(
    unsetParameters(settings).map(({ name, calculationGraphValue: value, calculationGraphUnit: units }) => [
      name,
      { value, units },
    ]),
  );

function storeValues(settings: WaveformSettings | undefined, values = valuesToStore(settings)): void {
  for (const parameter of unsetParameters(settings)) {
    const stored = values[parameter.name];
    if (stored) parameter.setRawValue(stored.value, {}, stored.units);
  }
}

function resetValues(settings: WaveformSettings | undefined, names: readonly string[]): void {
  for (const name of names) settings?.get(name)?.resetValue();
}
