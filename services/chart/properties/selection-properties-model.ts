import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { TickPositionRange } from 'libs/chart-dataset/types';
import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import type { Selection } from 'libs/varn-selection/selection';
import { action, computed, observable, reaction } from 'mobx';
import { SelectionCalculation } from './selection-calculation';

/** A result that comes sooner never shows that it is being worked out. */
export const kSendRequestTimeoutMs = 400;
export const kDifferentUnitsStr = 'Different units';

export interface HasSelection {
  readonly selection: Selection | undefined;
  readonly dataset: Dataset;
}

export const rangeOf = ({ leftTickPos, rightTickPos }: Selection): TickPositionRange =>
  new TickPositionRange(leftTickPos, rightTickPos);

/** Calls `update` at once, and when there is something else to work out. */
export function followSelection(getSelection: () => Selection | undefined, update: () => void): () => void {
  return reaction(
    () => {
      const selection = getSelection();
      // A signal that comes back with a redo has a new id.
      const engineIds = selection?.signalSet.ids.map(({ zorbelId }) => zorbelId).join();
      return [selection, selection?.leftTickPos, selection?.rightTickPos, engineIds];
    },
    update,
    { fireImmediately: true },
  );
}

/**
 * Lets calculations say that they are at work when they have been for a while. One that has its value by then goes on showing it: the
 * data of a block that is recorded are told to have changed again and again.
 */
export class SpinnerTimeout {
  private handle: RequestTimeoutHandle | undefined;

  @action start(getCalculations: () => Iterable<SelectionCalculation>): void {
    for (const calculation of getCalculations()) calculation.timedOut = false;
    this.stop();
    const markThoseWithoutValue = action(() => {
      for (const calculation of getCalculations()) calculation.timedOut = !calculation.hasValue;
    });
    this.handle = requestTimeout(markThoseWithoutValue, kSendRequestTimeoutMs);
  }
  stop(): void {
    clearRequestTimeout(this.handle);
    this.handle = undefined;
  }
}

/** The means of the selected signals over the selected range, from the first showing until it is disposed. */
export class SelectionPropertiesModel {
  /** By the engine's ids of the signals. */
  readonly signalValues = observable.map<string, SelectionCalculation>([], { deep: false });
  private selectionReactionDisposer = () => {};
  private readonly spinnerTimeout = new SpinnerTimeout();

  constructor(private readonly selectionAccess: () => HasSelection | undefined) {}

  get activeSelection(): Selection | undefined {
    return this.selectionAccess()?.selection;
  }
  get dataset(): Dataset | undefined {
    return this.selectionAccess()?.dataset;
  }
  @computed get signals(): Signal[] {
    const { activeSelection, dataset } = this;
    return activeSelection?.signalSet.ids.flatMap(id => dataset?.signals.get(id) ?? []) ?? [];
  }

  getUnits(signal: Signal): string {
    const { activeSelection } = this;
    if (!activeSelection) return '';
    const { first, last } = signal.dataset.blocksBetween(activeSelection.leftTickPos, activeSelection.rightTickPos);
    const names = new Set(signal.getUnitsForRange(first, last).map(({ unitName }) => unitName));
    const [name] = names;
    return names.size === 1 && name !== undefined ? name : kDifferentUnitsStr;
  }

  onDidFirstShow(): void {
    this.selectionReactionDisposer();
    this.selectionReactionDisposer = followSelection(
      () => this.activeSelection,
      () => this.update(),
    );
  }
  dispose(): void {
    this.selectionReactionDisposer();
    this.releaseCalcs();
  }

  @action update(forceCalcRelease?: 'forceCalcRelease'): void {
    const { activeSelection } = this;
    if (!activeSelection) {
      this.releaseCalcs();
      return;
    }
    const { ids } = activeSelection.signalSet;
    if (forceCalcRelease || ids.length < this.signalValues.size) this.releaseCalcs();
    for (const { zorbelId } of ids) {
      if (zorbelId === undefined) continue; // a calculated signal that the engine does not know yet
      const existing = this.signalValues.get(zorbelId);
      if (existing) this.setupCalc(existing);
      else {
        const made = this.createCalcOnChannel(zorbelId);
        if (made) this.signalValues.set(zorbelId, made);
      }
    }
    this.startTimeoutTimer();
  }

  startTimeoutTimer(): void {
    this.spinnerTimeout.start(() => this.signalValues.values());
  }
  @action releaseCalcs(): void {
    this.spinnerTimeout.stop();
    for (const calculation of this.signalValues.values()) calculation.releaseCalc();
    this.signalValues.clear();
  }

  createCalcOnChannel(zorbelId: string): SelectionCalculation | undefined {
    const { activeSelection, dataset } = this;
    const signal = dataset?.signals.findByZorbelId(zorbelId);
    if (!activeSelection || !dataset || !signal) return undefined;
    const { displayName } = signal.subject;
    const range = rangeOf(activeSelection);
    const { datasetSys } = dataset;
    const made = SelectionCalculation.createWithNewCalc(datasetSys, 'Mean', zorbelId, zorbelId, displayName, range);
    return made.hasCalcSys() ? made : undefined;
  }
  setupCalc(calculation: SelectionCalculation): void {
    if (this.activeSelection) calculation.setRange(rangeOf(this.activeSelection));
  }
}
