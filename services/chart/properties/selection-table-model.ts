/** The values of a selection: for each of its signals one of every kind that the project has chosen. */

import type { Dataset } from 'libs/chart-dataset/dataset';
import { getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
import type { Channels } from 'libs/varn-channels/channels';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Selection } from 'libs/varn-selection/selection';
import { action, type ObservableMap, observable, reaction } from 'mobx';
import { SelectionCalcDropdownModel } from './selection-calc-dropdown-model';
import { SelectionCalculation, type SelectionCalculationResult } from './selection-calculation';
import { followSelection, rangeOf, SpinnerTimeout } from './selection-properties-model';

/** By class, in the order of the columns. */
export type CalculationMap = ObservableMap<string, SelectionCalculation>;
/** By the engine's ids of the signals. */
export type SignalCalculationMaps = ObservableMap<string, CalculationMap>;

/** More columns leave no room for the units beside the values. */
const kMostColumnsInOneLine = 2;

/**
 * Makes one calculation for each chosen class. The map keeps the order of the class names, which
 * becomes the order of the columns.
 */
export function createRangeCalcsForSignal(
  signalId: string,
  zorbelSignalId: string,
  signalSubject: string,
  activeSelection: Selection,
  { datasetSys }: Pick<Dataset, 'datasetSys'>,
  selectionCalculationClassNames: readonly string[],
): { signalId: string; calcMap: CalculationMap } {
  const range = rangeOf(activeSelection);
  const calcMap: CalculationMap = observable.map([], { deep: false });
  for (const name of selectionCalculationClassNames) {
    const made = SelectionCalculation.createWithNewCalc(
      datasetSys,
      name,
      zorbelSignalId,
      signalId,
      signalSubject,
      range,
    );
    // If the engine throws while creating a calculation, there is nothing to ask or release, so it
    // gets no entry.
    if (made.hasCalcSys()) calcMap.set(name, made);
  }
  return { signalId, calcMap };
}

/** Resolves with the results of what was added. Values that there were go on showing until theirs are there. */
export async function updateSignals(
  activeSelection: Selection,
  values: SignalCalculationMaps,
  dataset: Dataset,
  selectionCalculationClassNames: readonly string[],
): Promise<SelectionCalculationResult[]> {
  // Signals without an engine id are passed over; they are added once the id is there and the
  // selection is followed again.
  const ids = activeSelection.signalSet.ids.flatMap(({ zorbelId }) => zorbelId ?? []);
  // Collected before anything is added, so that new calculations, which are made with the right
  // range, are not asked twice.
  const existing = ids.flatMap(id => [...(values.get(id)?.values() ?? [])]);
  for (const calculation of existing) calculation.setRange(rangeOf(activeSelection));

  const added = ids.flatMap(id => {
    // A signal that has its map is not made again, even if the chosen classes differ by now.
    // Whoever changes the classes has to release the maps first.
    const signal = values.has(id) ? undefined : dataset.signals.findByZorbelId(id);
    if (!signal) return [];
    const { name } = signal.subject;
    const { calcMap } = createRangeCalcsForSignal(
      id,
      id,
      name,
      activeSelection,
      dataset,
      selectionCalculationClassNames,
    );
    values.set(id, calcMap);
    return [...calcMap.values()];
  });
  // Of the existing calculations only requests still open count, since setRange adds no promise.
  // One that is released meanwhile answers with an empty text, so this does not wait for it
  // forever.
  return Promise.all([...added, ...existing].flatMap(({ promises }) => promises));
}

/** Follows the selection of the shown chart from the first showing of the panel until it is disposed. */
export class SelectionPropertiesConfigurableModel {
  readonly dropdown: SelectionCalcDropdownModel;
  private readonly values: SignalCalculationMaps = observable.map([], { deep: false });
  private readonly spinnerTimeout = new SpinnerTimeout();
  /**
   * Set from the first showing until disposal.
   */
  private stopFollowing: (() => void) | undefined;

  constructor(
    private readonly lanesAccess: () => Pick<Channels, 'dataset' | 'shownSelection'> | undefined,
    private readonly project: FullProject,
  ) {
    this.dropdown = new SelectionCalcDropdownModel(project);
  }

  get selection(): Selection | undefined {
    return this.lanesAccess()?.shownSelection;
  }
  get displayNames(): { name: string; tooltip: string }[] {
    return this.project.selectionCalculationClassNames.map(className => {
      // A class that the store does not know is shown under its class name.
      const { name, tooltip } = getDataCalculationsStore().getCalculationClass(className) ?? {};
      return { name: name ?? className, tooltip: tooltip ?? className };
    });
  }
  /**
   * Two columns still have their units at the side; from the third on they stand below.
   */
  get isCompactMode(): boolean {
    return this.project.selectionCalculationClassNames.length > kMostColumnsInOneLine;
  }
  getCalcValue(zorbelId: string): CalculationMap | undefined {
    return this.values.get(zorbelId);
  }

  onDidFirstShow(): void {
    // A second showing would otherwise leave the earlier reactions running beside the new ones.
    this.stopFollowing?.();
    const stopFollowingClasses = reaction(
      () => this.project.selectionCalculationClassNames.join(),
      () => {
        // Every map holds the calculations of the former choice, and update alone would keep them
        // for signals that stay selected.
        this.release();
        this.update();
      },
    );
    // Fires at once and so does the first update; the reaction to the classes waits for a change.
    const stopFollowingSelection = followSelection(
      () => this.selection,
      () => this.update(),
    );
    this.stopFollowing = () => {
      stopFollowingClasses();
      stopFollowingSelection();
    };
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.release();
  }

  @action private update(): void {
    const { selection } = this;
    const dataset = this.lanesAccess()?.dataset;
    const ids = selection?.signalSet.ids.map(({ zorbelId }) => zorbelId) ?? [];
    // Signals that stay selected keep their calculations and go on showing their values. Without a
    // selection the list is empty and everything is released.
    this.release(id => !ids.includes(id));
    if (!selection || !dataset) return;
    const { selectionCalculationClassNames } = this.project;
    // Nothing here waits for the promise. The maps are already filled when the call returns, as
    // there is no await inside, so the timer started next finds the new calculations too.
    void updateSignals(selection, this.values, dataset, selectionCalculationClassNames);
    this.spinnerTimeout.start(() => this.calculations());
  }
  private calculations(): SelectionCalculation[] {
    return [...this.values.values()].flatMap(calcMap => [...calcMap.values()]);
  }
  /**
   * Without an argument it releases everything. The timer stops even if some calculations stay,
   * and update starts it again.
   */
  @action private release(isMeant: (zorbelId: string) => boolean = () => true): void {
    this.spinnerTimeout.stop();
    // Copied first, because entries are deleted on the way.
    for (const [id, calcMap] of [...this.values]) {
      if (!isMeant(id)) continue;
      for (const calculation of calcMap.values()) calculation.releaseCalc();
      this.values.delete(id);
    }
  }
}
