import type { Dataset, DatasetEvent } from 'libs/chart-dataset/dataset';
import type {
  CloneCalculations,
  SignalCalculations as DatasetSignalCalculations,
} from 'libs/chart-dataset/dataset-parts';
import type { Signal } from 'libs/chart-dataset/signal';
import type { CalculatedNames } from 'libs/chart-dataset/signal-names';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import {
  findOwnVersions,
  getSavedCalculations,
  noteUsedVersions,
  type SavedCalculation,
} from 'libs/signal-calculation-definition/used-saved-calculations';
import type { Result } from 'libs/utility/result';
import { recordingPerformanceMetrics } from 'libs/varn-api/varn-api-preferences';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { observableRef } from 'mobx';
import { SignalCalculation, type SignalCalculationOptions } from './signal-calculation';
import {
  SignalCalculationsSchema,
  SignalCalculationsVersions,
  type StoredSignalCalculations,
} from './signal-calculation-persist';
import { getSignalCalculations } from './signal-calculations-access';
import { type CalculationUpdate, UpdateQueue } from './update-queue';

/** Stored in recordings, as part of the ids of calculations and of their signals. */
export const kSignalCalculationIdPrefix = 'calculation';

/**
 * All calculations of one dataset, and the saved calculations that they use, which so come with it into other projects. Where
 * the project has another one of the same name than a calculation was made with, that is not carried out: its values would be
 * those of another calculation.
 */
export class SignalCalculations implements DatasetSignalCalculations {
  @observableRef accessor all: readonly SignalCalculation[] = [];
  dataset: Dataset | undefined;
  /** Names of the saved calculations that the project has from here. */
  readonly broughtAlong = new Set<string>();
  private readonly queue = new UpdateQueue();

  static read(parsed: unknown, deserialize: Deserialize): SignalCalculations {
    const { all, savedCalculations } = SignalCalculationsSchema.parse(parsed);
    const calculations = new SignalCalculations();
    calculations.all = all.map(record => SignalCalculation.read(record, deserialize));
    const saved = savedCalculations.map(record => deserialize<SavedCalculation>(record));
    for (const { definition } of calculations.all) if (definition.madeWith.length === 0) definition.madeWith = saved;
    return calculations;
  }
  write(serialize: Serialize): StoredSignalCalculations {
    this.onBeforeSerialize();
    return {
      all: this.all.map(calculation => calculation.write(serialize)),
      savedCalculations: this.savedCalculations.map(saved => serialize(saved)),
      version: SignalCalculationsVersions.UseReadWrite,
    };
  }

  onCreate(dataset: Dataset): void {
    this.dataset = dataset;
    dataset.register(this.onDatasetEvent);
  }
  setDependencies(dataset: Dataset): void {
    this.onCreate(dataset);
    for (const calculation of this.all) calculation.setDependencies(dataset);
  }

  /** Computes the outputs again, when the engine has the dataset. One that fails keeps nothing from the others. */
  async onZorbelLoadComplete(): Promise<void> {
    this.addAnyMissingSavedCalcsToProject();
    for (const calculation of this.all) {
      try {
        await calculation.onZorbelLoadComplete();
      } catch (error) {
        console.error(`The calculation ${calculation.id} was not loaded`, error);
      }
    }
    if (recordingPerformanceMetrics()) {
      await this.completeEffects();
      performance.mark('finish-loading-recording');
      performance.measure('recording-load-time', 'start-loading-recording', 'finish-loading-recording');
    }
    this.dataset?.refreshCalculatedSignalSubjects();
  }

  /** After functions have come, as with a plug-in that the user has authorised. */
  async tryFailedAgain(): Promise<void> {
    for (const calculation of this.all.filter(({ hasFailed }) => hasFailed)) await calculation.readAgain();
  }

  /** In the order of the list, since of two results with the same name the first to ask gets it. */
  private readonly onDatasetEvent = (event: DatasetEvent): void => {
    if (event.type !== 'zorbel id arrived' && event.type !== 'signal renamed') return;
    for (const calculation of this.all) calculation.onSignalChanged(event.id);
  };

  // The list

  get(id: string): SignalCalculation | undefined {
    return this.all.find(calculation => calculation.id === id);
  }
  find(accepts: (calculation: SignalCalculation) => boolean): SignalCalculation | undefined {
    return this.all.find(accepts);
  }
  indexOf(calculation: SignalCalculation): number {
    return this.all.indexOf(calculation);
  }
  at(index: number): SignalCalculation | undefined {
    return this.all[index];
  }

  /** A number that became free is used again, unless something still waits for a signal of it: it would take the new one. */
  createNextId(): string {
    for (let number = 1; ; number++) {
      const id = `${kSignalCalculationIdPrefix}-${number}`;
      if (!this.get(id) && !this.isWaitedFor(id)) return id;
    }
  }
  private isWaitedFor(id: string): boolean {
    const regions = this.dataset?.regions.allRegions ?? [];
    return (
      this.all.some(calculation => calculation.takesOutputOf(id)) ||
      regions.some(({ signalSet }) => signalSet.specificIds?.some(signal => signal.isOutputOf(id)))
    );
  }

  /** Not added yet, as the steps of the history add and remove the same one. */
  createFromDefinition(
    definition: CalculationDefinition,
    options: Partial<SignalCalculationOptions> = {},
  ): SignalCalculation {
    const id = options.id ?? this.createNextId();
    // It would take over the other one's signals.
    if (this.get(id)) throw new Error(kIdIsTaken);
    const calculation = new SignalCalculation(undefined, { ...options, id });
    if (this.dataset) calculation.onCreate(this.dataset);
    void calculation.use(definition);
    return calculation;
  }

  add(calculation: SignalCalculation): void {
    if (this.all.includes(calculation)) {
      throw new Error('Adding signal calculation failed: adding same calculation twice is not supported');
    }
    if (this.get(calculation.id)) throw new Error(kIdIsTaken);
    this.all = [...this.all, calculation];
  }
  /** The place that it had: names and columns follow the order of the calculations. */
  moveTo(calculation: SignalCalculation, position: number): void {
    this.all = this.all.filter(other => other !== calculation).toSpliced(position, 0, calculation);
    this.orderSignals();
  }
  orderSignals(): void {
    this.dataset?.signals.orderCalculated(this.all.flatMap(({ outputSignals }) => outputSignals));
  }
  remove(calculation: SignalCalculation): void {
    this.queue.drop(calculation.id);
    calculation.dispose();
    this.all = this.all.filter(other => other !== calculation);
  }

  /** The copies have the same ids, and so have their signals, which other calculations may use. */
  clone(dataset: Dataset, options: CloneCalculations): void {
    const target = getSignalCalculations(dataset);
    const copied = this.all.filter(calculation => options.type !== 'clone subset' || options.include(calculation));
    // All of them first: calculations use the signals of others.
    dataset.signals.addCopiesOfCalculated(copied.flatMap(({ outputSignals }) => outputSignals));
    for (const calculation of copied) target.add(calculation.clone({ id: calculation.id, dataset }));
  }

  dispose(): void {
    this.dataset?.unregister(this.onDatasetEvent);
    for (const calculation of this.all) {
      try {
        calculation.dispose();
      } catch (error) {
        console.error(error);
      }
    }
  }

  // Names

  get names(): CalculatedNames {
    return Object.fromEntries(this.all.map(({ id, names }) => [id, names]));
  }
  /** One may have asked for its name while another still had it, or before its source had its own. */
  async restoreNames(names: CalculatedNames): Promise<void> {
    const hasOthers = (calculation: SignalCalculation) => !calculation.isNamed(names[calculation.id]);
    for (let rounds = this.all.length; rounds > 0 && this.all.some(hasOthers); rounds--) {
      for (const calculation of this.all.filter(hasOthers)) await calculation.restoreNames(names[calculation.id]);
      await this.completeEffects();
    }
  }

  // Updates

  requestUpdate(update: CalculationUpdate): Promise<Result<unknown>> {
    return this.queue.requestUpdate(update);
  }
  outstandingUpdate(id: string): Promise<Result<unknown>> | undefined {
    return this.queue.outstandingUpdate(id);
  }
  async completeEffects(): Promise<void> {
    for (const calculation of this.all) await calculation.completeEffects();
    await this.queue.completeEffects();
  }

  // Saved calculations of the project

  /** As the calculations were made with them. */
  get savedCalculations(): readonly SavedCalculation[] {
    const all = this.all.flatMap(({ definition }) => definition.madeWith);
    const isSame = (a: SavedCalculation, b: SavedCalculation) => a.name === b.name && a.functionJs === b.functionJs;
    return all.filter((saved, place) => all.findIndex(other => isSame(other, saved)) === place);
  }

  addAnyMissingSavedCalcsToProject(): void {
    const project = getSavedCalculations();
    if (!project) return;
    for (const { name, description, functionJs } of this.savedCalculations) {
      if (project.find(name)) continue;
      const add = () => {
        project.add(name, description, functionJs);
        this.broughtAlong.add(name);
      };
      handleError(add, {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: `The saved calculation '${name}' of this recording could not be added to the project`,
      });
    }
  }

  /** Those of the recording that the project has in another version, and the signals that are made with them. */
  getSavedCalcConflicts(): {
    conflictingSignals: readonly Signal[];
    conflictingSavedCalcs: readonly SavedCalculation[];
  } {
    const conflicting = this.all.filter(({ definition }) => this.findConflict(definition));
    const versions = conflicting.flatMap(({ definition }) => findOwnVersions(definition));
    return {
      conflictingSignals: conflicting.flatMap(({ outputSignals }) => outputSignals),
      conflictingSavedCalcs: [...new Map(versions.map(saved => [saved.name, saved])).values()],
    };
  }
  /** The saved calculation for which the definition cannot be carried out here. */
  findConflict(definition: CalculationDefinition): SavedCalculation | undefined {
    return findOwnVersions(definition)[0];
  }

  /** Stored calculations tell what they were made with. */
  onBeforeSerialize(): void {
    if (getSavedCalculations()) for (const { definition } of this.all) noteUsedVersions(definition);
  }
}

const kIdIsTaken = 'Adding signal calculation failed: calculation with the same ID already exists';
