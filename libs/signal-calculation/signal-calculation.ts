import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import type { CalculationSys, ChannelIdRecord } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalCalculation as DatasetSignalCalculation } from 'libs/chart-dataset/dataset-parts';
import { requireRecordingOfDataset } from 'libs/chart-dataset/recording-lookup';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId } from 'libs/chart-dataset/signal-id';
import type { CalculatedNames } from 'libs/chart-dataset/signal-names';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import { localise } from 'libs/localisation/localise';
import { callOnDeserializeCompleteOnNewObjects, createDeserialize, type Deserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize, type Serialize } from 'libs/persistence/save';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { isEditableCalculationGraphDefinition } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { CustomizableCalculationDefinition } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { findUsedVersions } from 'libs/signal-calculation-definition/used-saved-calculations';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { getOutputsArrayFromFunctionResult } from 'libs/signal-calculation-functions/function-results';
import { createCalculationFunctionsOperation } from 'libs/signal-calculation-functions/operation-proxy';
import type { NameDeclaration } from 'libs/signal-calculation-graph/calculation-graph-queries';
import { GraphNodeTypes } from 'libs/signal-calculation-graph/calculation-graph-types';
import { userAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { Result } from 'libs/utility/result';
import { doHandleError, getErrorObject, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { type AppliedCalculationResult, applySignalCalculation } from 'libs/zorbel/apply-signal-calculation';
import { action, observable, observableRef } from 'mobx';
import {
  CalcOutputsParser,
  type ExistingOutput,
  type OutputSignalMetadata,
  type UsedOutput,
} from './calc-outputs-parser';
import { ConnectedDefinition } from './connected-definition';
import {
  SignalCalculationSchema,
  SignalCalculationVersions,
  type StoredSignalCalculation,
} from './signal-calculation-persist';
import type { SignalCalculations } from './signal-calculations';
import { getSignalCalculations } from './signal-calculations-access';
import { UseCalculationDefinitionAction } from './use-calculation-definition-action';

export interface SignalCalculationOptions {
  /** Unique within the dataset; the collection chooses it. */
  id: string;
  /** For a copy: another dataset than the original's. */
  dataset?: Dataset;
  /** For the checks; the definition's own, unless given. */
  functions?: CalculationFunctions;
  /** False: the outputs' signals are made, but nothing is computed. */
  commitEachChange?: boolean;
  suppressConsoleErrors?: boolean;
}

/** Of one calculation, by its outputs. */
type OutputNames = CalculatedNames[string];

export type SignalCalculationEvent =
  | { type: 'signal added'; id: SignalId }
  | { type: 'signal removed'; id: SignalId }
  | { type: 'source added'; id: SignalId }
  | { type: 'source removed'; id: SignalId }
  | { type: 'calculation applied'; allOutputs: readonly SignalId[] };

/**
 * One calculation applied to one dataset. It keeps a signal there for each of its outputs, and follows its definition and the
 * signals that it takes: the signals change at once, what they hold follows when the engine has taken the calculation up.
 */
export class SignalCalculation extends NotifyEvents<SignalCalculationEvent>() implements DatasetSignalCalculation {
  readonly propertiesId = 'ChannelFunctionView';
  readonly propertiesTitle = 'Calculation';
  id: string;
  dataset: Dataset | undefined;
  private announcedSources: readonly Signal[] = [];
  /** Of the last commit. */
  calculationSys: CalculationSys | undefined;
  /** Gone once the calculation is: what the engine answers then is dropped. */
  connection: ConnectedDefinition | undefined;
  @observableRef private accessor current: CalculationDefinition | undefined;
  @observable accessor hasFailed = false;
  private readonly outputsToSignalMetadata = new Map<string, OutputSignalMetadata>();
  private outputsToZorbelSignals = new Map<string, ChannelIdRecord>();

  constructor(
    other: SignalCalculation | undefined,
    readonly options: SignalCalculationOptions,
  ) {
    super();
    this.id = options.id;
    if (!other) return;
    this.dataset = options.dataset ?? other.dataset;
    for (const [name, metadata] of other.outputsToSignalMetadata)
      this.outputsToSignalMetadata.set(name, { ...metadata });
    if (other.current) this.use(other.current.clone({ dataset: this.dataset, copyVisibility: true }));
  }

  clone(options: SignalCalculationOptions): SignalCalculation {
    return new SignalCalculation(this, options);
  }

  static read(
    parsed: unknown,
    deserialize: Deserialize,
    options?: Partial<SignalCalculationOptions>,
  ): SignalCalculation {
    const { id, definition, outputsToSignalMetadata, version } = SignalCalculationSchema.parse(parsed);
    const calculation = new SignalCalculation(undefined, { ...options, id });
    calculation.current = CustomizableCalculationDefinition.read(definition, deserialize);
    for (const [name, metadata] of Object.entries(outputsToSignalMetadata)) {
      // What is kept under the name that it holds must find it: only later changes of its sources' names change it.
      calculation.outputsToSignalMetadata.set(name, { ...metadata, defaultCalcName: undefined });
    }
    if (version < SignalCalculationVersions.RequestedNames) {
      calculation.current.registerPostBuildCallback(() => calculation.upgradeOutputSignalNames());
    }
    return calculation;
  }
  write(serialize: Serialize): StoredSignalCalculation {
    return {
      definition: this.definition.write(serialize),
      outputsToSignalMetadata: Object.fromEntries(
        [...this.outputsToSignalMetadata].map(([name, metadata]) => [name, { ...metadata }]),
      ),
      id: this.id,
      version: SignalCalculationVersions.Latest,
    };
  }

  onCreate(dataset: Dataset): void {
    this.dataset = dataset;
  }
  setDependencies(dataset: Dataset): void {
    this.dataset = dataset;
  }
  /** For a calculation that was read, when the engine has the dataset. Ends when the outputs are there again. */
  async onZorbelLoadComplete(): Promise<void> {
    const { definition } = this;
    definition.onZorbelLoadComplete(this.requireDataset(), this.options.functions);
    // It may be that it cannot be carried out, such as without its plug-in. Its signals belong to it all the same.
    for (const signal of this.outputSignals) signal.setCalculation(this);
    const result = await this.connect(definition);
    if (result.isError) this.tellWhyThereAreNoData(getErrorObject(result.error));
  }

  /** As when its recording is opened: functions that were missing may have come since. */
  async readAgain(): Promise<void> {
    const context = new PersistenceContextImpl();
    const stored = JSON.parse(JSON.stringify(this.definition.write(createSerialize(context))));
    this.connection?.disconnect();
    this.definition.dispose();
    this.current = CustomizableCalculationDefinition.read(stored, createDeserialize(context));
    callOnDeserializeCompleteOnNewObjects(context);
    await this.onZorbelLoadComplete();
  }

  /** Functions that are missing or others than before are told by themselves, and sources may still come. */
  private tellWhyThereAreNoData(error: Error): void {
    const { allSourcesHaveZorbelIds, displayName: method } = this.definition;
    if (!this.hasAllFunctions || !allSourcesHaveZorbelIds || this.updates.findConflict(this.definition)) return;
    const names = this.outputSignals.map(({ displayName }) => `"${displayName}"`).join(', ');
    doHandleError(error, {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: localise('signal-calculation.failed', 'A calculation has failed'),
      errorMessage: message =>
        localise(
          'signal-calculation.no-data',
          "There are no data of ${0}, calculated with '${1}'. ${2}",
          names,
          method,
          message,
        ),
      onceOnly: `${names} ${error.message}`,
    });
  }

  // The definition

  get definition(): CalculationDefinition {
    return requireExists(this.current, `The calculation ${this.id} has no definition yet`);
  }

  /** In place of the one there was. The returned update has the outputs computed. */
  use(definition: CalculationDefinition): Promise<Result<unknown>> {
    if (!isEditableCalculationGraphDefinition(definition)) {
      throw new Error('Signal calculations currently only support graph-based calculation definitions');
    }
    definition.initCalculationDefinitionSignalsAccess(this.requireDataset());
    definition.open();
    // What is taken again after a change is the project's.
    definition.madeWith = findUsedVersions(definition);
    if (this.current) this.forgetStoredNames();
    this.current = definition;
    for (const [name, signal] of this.outputsToSignals) {
      signal.setCalculation(this);
      definition.setOutputSignal(name, signal.id);
    }
    return this.connect(definition);
  }
  private connect(definition: CalculationDefinition): Promise<Result<unknown>> {
    this.connection?.disconnect();
    this.connection = new ConnectedDefinition(definition, () => {
      this.forgetStoredNames();
      return this.checkAndUpdate();
    });
    return this.checkAndUpdate();
  }

  @userAction uaUseCalculationDefinition(definition: CalculationDefinition) {
    const recording = requireRecordingOfDataset(this.requireDataset(), 'unable to find recording from dataset');
    const inputs = { signalCalculationId: this.id, definition, originalDefinition: this.definition };
    return new UseCalculationDefinitionAction({ recording, inputs });
  }

  // Signals

  get outputsToSignals(): Map<string, Signal> {
    const signals = this.dataset?.signals;
    return new Map(
      [...this.outputsToSignalMetadata].flatMap(([name, { typescriptId }]): [string, Signal][] => {
        const signal = signals?.findByLocalId(typescriptId);
        return signal ? [[name, signal]] : [];
      }),
    );
  }
  get outputSignals(): Signal[] {
    return [...this.outputsToSignals.values()];
  }
  getOutputNameFromSignal(signalId: SignalId): string | undefined {
    return [...this.outputsToSignals].find(([, signal]) => signal.id.equals(signalId))?.[0];
  }
  queryRequestedSignalName(signalId: SignalId, declaration: NameDeclaration): string | undefined {
    const outputName = this.getOutputNameFromSignal(signalId);
    if (!outputName) return undefined;
    return this.isReadable(outputName)
      ? this.definition.queryRequestedSignalName(outputName, declaration)
      : this.outputsToSignalMetadata.get(outputName)?.uniqueUserName;
  }

  get names(): OutputNames {
    return Object.fromEntries(
      [...this.outputsToSignals].map(([name, { id }]) => {
        const { requestedName } = this.outputsToSignalMetadata.get(name) ?? {};
        return [name, { signal: id.write(), requestedName }];
      }),
    );
  }
  isNamed(names: OutputNames = {}): boolean {
    const { outputsToSignals } = this;
    return Object.entries(names).every(([name, { signal }]) => {
      const { userName = '', calcName } = outputsToSignals.get(name)?.id ?? {};
      return userName === (signal._userName ?? '') && calcName === signal._calcName;
    });
  }
  /** What cannot be carried out, such as while the plug-in of a function is away, has its signals and their names all the same. */
  async restoreNames(names: OutputNames = {}): Promise<void> {
    const result = await this.checkAndUpdate();
    if (!result.isError) return;
    const dataset = this.requireDataset();
    for (const [name, { signal, requestedName }] of Object.entries(names)) {
      const id = this.outputsToSignals.get(name)?.id ?? SignalId.read(signal);
      const { _calcName: calcName = '', _userName: userName } = signal;
      id.setEditableName(userName ?? '');
      const signalStatus = dataset.signals.has(id) ? 'existing' : 'new';
      this.takeOutput(dataset, name, { signalStatus, id, calcName, defaultCalcName: undefined, requestedName });
      Object.assign(this.outputsToSignalMetadata.get(name) ?? {}, {
        uniqueCalcName: calcName,
        uniqueUserName: userName || undefined,
      });
    }
  }

  /** False for its own outputs, and for whatever is made from them. */
  canUseSignalAsSource(signal: Signal): boolean {
    const seen = new Set<SignalCalculation>();
    const isMadeFromThis = ({ id, calculation }: Signal): boolean => {
      if (!(calculation instanceof SignalCalculation) || seen.has(calculation)) return false;
      seen.add(calculation);
      return this.getOutputNameFromSignal(id) !== undefined || calculation.sourceSignals.some(isMadeFromThis);
    };
    return !isMadeFromThis(signal);
  }

  /**
   * As its definition has them, also while it cannot be carried out or waits for its turn; without those that wait for their
   * device out of sight.
   */
  get sourceSignals(): readonly Signal[] {
    const signals = this.dataset?.signals;
    const chosen = this.current?.inputSources.flatMap(id => (id ? signals?.get(id) : signals?.at(0)) ?? []);
    return [...new Set(chosen)];
  }

  /** When they agree. The engine says the same of the outputs, but only once it has taken the calculation up. */
  private get subjectOfSources(): SubjectDescriptor | undefined {
    const [subject, ...others] = this.sourceSignals.map(source => source.subject);
    return subject && others.every(other => other.equals(subject)) ? subject : undefined;
  }

  /** Signals that go when it uses the definition. */
  outputsMissingIn({ graph }: CalculationDefinition): Signal[] {
    return [...this.outputsToSignals].flatMap(([name, signal]) =>
      graph.find(name, GraphNodeTypes.Output) ? [] : signal,
    );
  }
  /** What other calculations make from these outputs: without them it would have no source. */
  dependentSignals(outputs: readonly Signal[] = this.outputSignals): Signal[] {
    const dependent = this.updates.all.filter(({ sourceSignals }) =>
      sourceSignals.some(source => outputs.includes(source)),
    );
    return [...new Set(dependent.flatMap(({ outputSignals }) => outputSignals))];
  }

  /** Also one that the other calculation no longer has. */
  takesOutputOf(calculationId: string): boolean {
    return this.current?.inputSources.some(source => source?.isOutputOf(calculationId)) ?? false;
  }

  renameOutputSignal(signalId: SignalId, requestedName: string): void {
    const outputName = this.getOutputNameFromSignal(signalId);
    const metadata = outputName && this.outputsToSignalMetadata.get(outputName);
    if (!metadata) return;
    if (!this.isReadable(outputName)) {
      metadata.uniqueUserName = requestedName || undefined;
      this.outputsToSignals.get(outputName)?.updateName(requestedName);
      for (const other of this.updates.all) if (other.definition.isInputSource(signalId)) other.forgetStoredNames();
    } else if (requestedName && requestedName === metadata.uniqueUserName) {
      // A number that only made a name unique does not become part of what is asked for.
      if (metadata.requestedName) this.definition.setRequestedSignalName(outputName, metadata.requestedName);
    } else if (requestedName && requestedName === metadata.requestedName) {
      metadata.uniqueUserName = undefined;
      this.definition.setRequestedSignalName(outputName, requestedName);
      // The definition may have had that name; the number may be free to go all the same.
      this.checkAndUpdate();
    } else {
      this.definition.setRequestedSignalName(outputName, requestedName);
    }
  }

  /** The definition, or the name of a source, is another one since they were stored. Results get theirs anew when carried out. */
  private forgetStoredNames(): void {
    for (const metadata of this.outputsToSignalMetadata.values()) metadata.defaultCalcName ??= '';
  }

  /** Not while a function is missing, such as that of a plug-in: then names are kept here until it is back. */
  private isReadable(outputName: string): boolean {
    if (this.updates.findConflict(this.definition) || !this.hasAllFunctions) return false;
    return this.definition.graph.find(outputName, GraphNodeTypes.Output) !== undefined;
  }
  private get hasAllFunctions(): boolean {
    const { functionNodes } = this.definition.graph;
    // One that has a missing one inside is there, but without its outputs.
    return functionNodes.length > 0 && functionNodes.every(({ state }) => state.func.outputs?.length);
  }

  /** Older recordings have the names that users gave only on the signals. */
  upgradeOutputSignalNames(signalIds: readonly SignalId[] = this.outputSignals.map(({ id }) => id)): void {
    const nameOf = ({ typescriptId }: OutputSignalMetadata) =>
      signalIds.find(({ localId }) => localId === typescriptId)?.userName;
    try {
      this.definition.upgradeRequestedSignalNames(
        new Map([...this.outputsToSignalMetadata].map(([name, metadata]) => [name, nameOf(metadata)])),
      );
    } catch (error) {
      const names = [...new Set(signalIds.map(({ userName }) => `'${userName ?? ''}'`))].join(', ');
      doHandleError(getErrorObject(error), {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: 'Error upgrading calculated signal names',
        errorMessage: () =>
          `The names for any calculated signals that have been renamed may be out of date. Calculation ID: '${this.id}', signals: ${names}.`,
      });
    }
  }

  // Updates

  /** The engine knows a signal by another id now, or names of results are to follow its name. */
  onSignalChanged(signalId: SignalId): void {
    // An own one may have got another number, or lost it: it would be asked for the former again.
    const metadata = this.outputsToSignalMetadata.get(this.getOutputNameFromSignal(signalId) ?? '');
    if (metadata?.uniqueUserName) metadata.uniqueUserName = signalId.userName;
    if (this.connection && this.definition.isInputSource(signalId)) void this.checkAndUpdate();
  }

  /** The outputs' signals are there when this returns. The promise settles when no update waits any more. */
  checkAndUpdate(): Promise<Result<unknown>> {
    this.checkAndInitialiseSignals();
    return this.updates.requestUpdate({
      id: this.id,
      do: async () => {
        await this.current?.completeEffects();
        const result = await this.doCheckAndUpdate();
        this.hasFailed = result.isError;
        return result;
      },
    });
  }
  get outstandingCommit(): Promise<Result<unknown>> | undefined {
    return this.dataset && this.updates.outstandingUpdate(this.id);
  }
  async completeEffects(): Promise<void> {
    while (this.outstandingCommit) await this.outstandingCommit;
  }
  private get updates(): SignalCalculations {
    return getSignalCalculations(this.requireDataset());
  }

  private async doCheckAndUpdate(): Promise<Result<unknown>> {
    if (!this.connection) return Result.error('The calculation was removed.');
    const checked = this.checkAndInitialiseSignals();
    const isSuppressed = getUserPreferencesStore().getUserPreference('suppress-apply-calculations-to-zorbel') === true;
    if (checked.isError || isSuppressed || this.options.commitEachChange === false) return checked;
    try {
      await this.commit();
      return Result.ok();
    } catch (error) {
      return this.failed(error);
    }
  }

  /** Only from an update: the engine takes up one calculation of a dataset at a time. */
  async commit(): Promise<AppliedCalculationResult> {
    const { definition } = this;
    const dataset = this.requireDataset();
    definition.prepareFunctions();
    const result = await applySignalCalculation(
      dataset.datasetSys,
      definition.functionJs ?? '',
      createCalculationFunctionsOperation({ type: 'none' }, definition.functions),
      definition.getInputValuesWithDefaults(dataset),
      this.outputsToZorbelSignals,
      // A project has more recordings than anybody looks at.
      dataset.status !== 'ready',
    );
    if (!this.connection || dataset.disposed) {
      result.calculationSys.release();
      return result;
    }
    // The former one goes only now: it still holds the channels that the new one has not taken over.
    this.calculationSys?.release();
    this.calculationSys = result.calculationSys;
    this.onCommitSucceeded(result);
    return result;
  }

  @action private onCommitSucceeded({ outputSignalIdOutputNames }: AppliedCalculationResult): void {
    const dataset = this.requireDataset();
    const { outputsToSignals } = this;
    const allOutputs: SignalId[] = [];
    for (const record of outputSignalIdOutputNames) {
      const { outputName, id, _calcName, _userName } = record;
      if (!id) throw new Error('Zorbel ID missing for signal after committing calculation');
      if (!_calcName) throw new Error('Calculated signal name missing after committing calculation');
      const signal = requireExists(
        outputsToSignals.get(outputName),
        'Unable to find matching signal in dataset after committing calculation',
      );
      signal.onCalculationApplied(record);
      allOutputs.push(signal.id);
      const metadata = this.outputsToSignalMetadata.get(outputName);
      if (metadata) {
        Object.assign(metadata, {
          typescriptId: signal.id.localId,
          uniqueCalcName: _calcName,
          uniqueUserName: _userName || undefined,
        });
      }
      this.definition.setOutputSignal(outputName, signal.id);
    }
    // Only now: calculations that use them ask the engine for their names.
    dataset.followNames();
    void this.emit({ type: 'calculation applied', allOutputs });
    dataset.refreshSignalData(allOutputs);
  }

  /** Tries the calculation without computing anything, and brings its signals in line with its outputs. */
  @action private checkAndInitialiseSignals(): Result<unknown> {
    const { definition } = this;
    const dataset = this.requireDataset();
    if (!definition.isValid) return Result.error('Calculation definition is invalid');
    if (!definition.allSourcesHaveZorbelIds) {
      return Result.error(
        'A required source is missing or is an output of a calculation still currently being applied',
      );
    }
    if (!this.sourceSignals.every(source => this.canUseSignalAsSource(source))) {
      return Result.error('A signal cannot be calculated from itself.');
    }
    const conflict = this.updates.findConflict(definition);
    if (conflict) {
      const error = `This recording was made with another version of '${conflict.name}' than the project has.`;
      for (const { state } of definition.graph.functionNodes) state.updateError(error);
      return Result.error(error);
    }
    try {
      let functionError: string | undefined;
      const operation = createCalculationFunctionsOperation(
        {
          type: 'none',
          callback: ({ error, func }) => {
            if (functionError !== undefined) return;
            functionError = error;
            // Which of several calls it was, the definition may have found out.
            const calls = definition.graph.functionNodes.filter(({ state }) => state.func.name === func.name);
            if (!calls.some(({ state }) => state.error)) calls[0]?.state.updateError(error);
          },
        },
        this.options.functions ?? definition.functions,
      );
      const applied = definition.apply(dataset, operation);
      if (applied.isError) return applied;
      if (functionError !== undefined) return Result.error(functionError);
      // Some errors come and go with the sources, while the definition stays as it is.
      for (const { state } of definition.graph.functionNodes) state.updateError(undefined);
      this.updateSources();
      const parsed = this.outputsParser(dataset).parse(getOutputsArrayFromFunctionResult(applied.value));
      if (!parsed.isError) this.outputsToZorbelSignals = parsed.value;
      return parsed;
    } catch (error) {
      return this.failed(error);
    }
  }

  private outputsParser(dataset: Dataset): CalcOutputsParser {
    // biome-ignore lint/correctness/useHookAtTopLevel: it only sounds like a hook
    return new CalcOutputsParser()
      .useExisting(this.outputsToSignalInfo)
      .calculationId(this.id)
      .usedCalcNames(except => dataset.signals.all.flatMap(({ id }) => (except?.equals(id) ? [] : (id.calcName ?? []))))
      .requestedNames(() => this.requestedNames)
      .onOutputUsed((name, output) => this.takeOutput(dataset, name, output))
      .onOutputNoLongerUsed(name => this.removeOutputSignal(name));
  }

  /** A diagram that was read while a function was missing does not say them. */
  private get requestedNames(): ReadonlyMap<string, string> {
    if (!this.definition.graph.isIncomplete) return this.definition.getRequestedSignalNames();
    const known = [...this.outputsToSignalInfo].map(([name, { requestedName }]) => [name, requestedName] as const);
    return new Map(known.filter((entry): entry is [string, string] => Boolean(entry[1])));
  }

  /** Names that an undo brings back hold over those of now: nobody else can have got them since. */
  private get outputsToSignalInfo(): Map<string, ExistingOutput> {
    const { outputsToSignals } = this;
    const { namesToRestore, datasetSysSafe } = this.requireDataset();
    const info = new Map<string, ExistingOutput>();
    for (const [name, metadata] of this.outputsToSignalMetadata) {
      info.set(name, { ...metadata, id: outputsToSignals.get(name)?.id });
    }
    for (const [name, { signal, ...names }] of Object.entries(namesToRestore?.calculated[this.id] ?? {})) {
      const zorbelId = signal.id && !datasetSysSafe?.channelExists(signal.id) ? signal.id : undefined;
      const { _calcName: uniqueCalcName, _userName: uniqueUserName } = signal;
      info.set(name, { ...names, uniqueCalcName, uniqueUserName, id: info.get(name)?.id, zorbelId });
    }
    return info;
  }

  private updateSources(): void {
    const before = this.announcedSources;
    const now = this.sourceSignals;
    this.announcedSources = now;
    for (const { id } of before.filter(source => !now.includes(source))) void this.emit({ type: 'source removed', id });
    for (const { id } of now.filter(source => !before.includes(source))) {
      void this.emit({ type: 'source added', id });
    }
  }

  private takeOutput(dataset: Dataset, name: string, output: UsedOutput): void {
    const { id, defaultCalcName, requestedName } = output;
    this.definition.setOutputSignal(name, id);
    const isNew = output.signalStatus === 'new';
    const signal = requireExists(
      isNew ? dataset.signals.addSignal(id, this.subjectOfSources, true) : dataset.signals.get(id),
      'Unable to create/access output signal object for unknown reason.',
    );
    if (!isNew) signal.onCalculationUpdated(output.calcName);
    signal.setCalculation(this);

    const metadata = this.outputsToSignalMetadata.get(name) ?? { typescriptId: '', defaultCalcName, requestedName };
    metadata.typescriptId = signal.id.localId;
    if (metadata.defaultCalcName !== undefined && metadata.defaultCalcName !== defaultCalcName)
      metadata.uniqueCalcName = undefined;
    metadata.defaultCalcName = defaultCalcName;
    if (metadata.requestedName !== requestedName) Object.assign(metadata, { requestedName, uniqueUserName: undefined });
    // To the end, so that they stand in the order of the outputs.
    this.outputsToSignalMetadata.delete(name);
    this.outputsToSignalMetadata.set(name, metadata);
    if (!isNew) return;
    this.updates.orderSignals();
    void this.emit({ type: 'signal added', id: signal.id });
  }

  private removeOutputSignal(name: string): void {
    const signal = this.outputsToSignals.get(name);
    if (signal && this.dataset) {
      void this.emit({ type: 'signal removed', id: signal.id });
      this.dataset.refreshSignalData([signal.id], 'removed');
      signal.setCalculation(undefined);
      this.dataset.signals.removeSignal(signal.id);
    }
    this.outputsToSignalMetadata.delete(name);
  }

  private failed(thrown: unknown): Result<unknown> {
    const { message } = getErrorObject(thrown);
    if (!this.options.suppressConsoleErrors) console.warn(message);
    return Result.error(message);
  }

  private requireDataset(): Dataset {
    return requireExists(this.dataset, `The calculation ${this.id} belongs to no dataset yet`);
  }

  /** Its signals go with it. */
  @action dispose(): void {
    this.connection?.disconnect();
    this.connection = undefined;
    for (const { id } of this.announcedSources) void this.emit({ type: 'source removed', id });
    for (const name of [...this.outputsToSignalMetadata.keys()]) {
      try {
        this.removeOutputSignal(name);
      } catch (error) {
        console.error(error);
      }
    }
    this.calculationSys?.release();
    this.calculationSys = undefined;
    this.current?.dispose();
  }
}
