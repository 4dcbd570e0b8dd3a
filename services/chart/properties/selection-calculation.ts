import { QelRangeCalcFlags, RangeCalcCallbackFlags, RangeCalcManagerIndices, UnitPrefix } from 'engine/protocol/enums';
import type { DatasetSys, RangeCalcSys } from 'engine/protocol/types';
import { TickPositionRange, type TickPositionRecord } from 'libs/chart-dataset/types';
import type { Unit } from 'libs/chart-dataset/unit';
import { formatNumberForTable } from 'libs/range-calc/units-text';
import { numberToNiceString } from 'libs/utility/format';
import { PromiseWithResolve } from 'libs/utility/promise';
import { action, computed, observable } from 'mobx';

const kWorking = 'working';
const kPrecision = 4;

/** What one request has come to. */
export interface SelectionCalculationResult {
  /** The engine's id of the signal. */
  id: string;
  result: number | string;
  units: string;
  className: string;
  flags: number;
}

type DirtyHandle = ReturnType<typeof setTimeout>;

/**
 * One value worked out by the engine for a signal over a range, which moves with the selection. Whoever waits for the result of
 * a request gets it through `promises`; what is to be shown stands in `value`. A calculation that is released answers those who
 * still wait with an empty text.
 */
export class SelectionCalculation {
  dataCalc: RangeCalcSys | undefined;
  @observable accessor value = '';
  /** Behind the text of a number, which is rounded. */
  @observable accessor exactValue: number | undefined;
  /** That of `units`. */
  @observable accessor unitPrefix = UnitPrefix.kNoPrefix;
  /** As the engine gives them: those of a value relative to the delta reference are marked. */
  @observable accessor units = '';
  @observable accessor mIsCalculating = true;
  /** Set by the owner when the result has been awaited long enough to say so, until it is there. */
  @observable accessor timedOut = false;
  private rangeOfValue: TickPositionRange | undefined;
  private promisesWithResolve = [new PromiseWithResolve<SelectionCalculationResult>()];
  private requestWhenDirtyTimeout: DirtyHandle | undefined;

  constructor(
    datasetSys: Pick<DatasetSys, 'createRangeCalculation'>,
    readonly className: string,
    readonly zorbelSignalId: string,
    recordedSignalId: string,
    recordedChannelSubject: string,
    public lastRange: TickPositionRange,
  ) {
    const { left, right } = lastRange;
    try {
      this.dataCalc = datasetSys.createRangeCalculation(
        RangeCalcManagerIndices.kSelectionPropertiesRangeCalcs,
        className,
        (error, result, units, unitPrefix, flags) => {
          if (error) console.warn(error);
          this.onCallback(result, units, flags, unitPrefix);
        },
        zorbelSignalId,
        recordedSignalId,
        recordedChannelSubject,
        left.blockIndex,
        left.offsetInBlock,
        right.blockIndex,
        right.offsetInBlock,
        QelRangeCalcFlags.kRangeCalcDefault,
      );
    } catch (error) {
      console.error(error);
    }
  }

  static createWithNewCalc(...args: ConstructorParameters<typeof SelectionCalculation>): SelectionCalculation {
    return new SelectionCalculation(...args);
  }

  hasCalcSys(): boolean {
    return this.dataCalc !== undefined;
  }

  // What is shown

  get isCalculating(): boolean {
    return this.timedOut && this.mIsCalculating;
  }
  /** For the range that was asked last, also while the value is worked out again. */
  get hasValue(): boolean {
    return this.rangeOfValue === this.lastRange;
  }
  @computed get isDelta(): boolean {
    return this.units.includes('Δ');
  }
  /** Without the mark of a delta value, as in "Δ(mV)". */
  get absoluteUnits(): string {
    return this.isDelta ? this.units.slice(2, -1) : this.units;
  }
  /** What the user has converted has as many decimals as the conversion says. */
  textFor(unit: Unit | undefined): string {
    const { exactValue, absoluteUnits, value } = this;
    if (!unit?.isOn || exactValue === undefined || absoluteUnits !== unit.unitName) return value;
    return formatNumberForTable(exactValue, unit.decimalPlaces);
  }
  /** Of the requests that are not answered yet. */
  get promises(): Promise<SelectionCalculationResult>[] {
    return this.promisesWithResolve.map(({ promise }) => promise);
  }

  // Requests

  setRange(range: { left: TickPositionRecord; right: TickPositionRecord }): void {
    this.lastRange = TickPositionRange.from(range);
    this.request(this.lastRange);
  }
  updateRange(range: { left: TickPositionRecord; right: TickPositionRecord }): void {
    this.setWorking();
    this.promisesWithResolve.push(new PromiseWithResolve());
    this.setRange(range);
  }
  private request({ left, right }: TickPositionRange): void {
    this.dataCalc?.setRange(left.blockIndex, left.offsetInBlock, right.blockIndex, right.offsetInBlock);
  }
  @action setWorking(): void {
    if (this.mIsCalculating) return;
    this.mIsCalculating = true;
    this.value = kWorking;
    this.units = '';
  }

  releaseCalc(): void {
    clearTimeout(this.requestWhenDirtyTimeout);
    this.dataCalc?.release();
    this.dataCalc = undefined;
    this.settle({ result: '', units: '', flags: RangeCalcCallbackFlags.kRangeCalcCompleted });
  }

  // Answers

  @action onCallback(result: number | string, units: string, flags: number, unitPrefix = UnitPrefix.kNoPrefix): void {
    if (flags & RangeCalcCallbackFlags.kRangeCalcClearAll) this.mIsCalculating = true;
    if (flags & RangeCalcCallbackFlags.kRangeCalcDirtyFlagsMask && this.dataCalc) {
      const range = this.lastRange;
      clearTimeout(this.requestWhenDirtyTimeout);
      // Once for a burst of them, and never from within the engine's call.
      this.requestWhenDirtyTimeout = setTimeout(() => this.request(range), 0);
    }
    if (flags === RangeCalcCallbackFlags.kRangeCalcCompleted && this.promisesWithResolve.length > 0) {
      this.settle({ result, units, flags });
    } else this.receivedValue(result, units, flags, unitPrefix);
  }

  private settle(answer: Pick<SelectionCalculationResult, 'result' | 'units' | 'flags'>): void {
    const waiting = this.promisesWithResolve;
    this.promisesWithResolve = [];
    for (const { resolve } of waiting) resolve({ id: this.zorbelSignalId, className: this.className, ...answer });
  }

  @action receivedValue(
    value: number | string,
    units: string,
    _flags: number,
    unitPrefix = UnitPrefix.kNoPrefix,
  ): void {
    this.mIsCalculating = value === kWorking;
    if (this.mIsCalculating) return;
    this.timedOut = false;
    this.rangeOfValue = this.lastRange;
    this.exactValue = typeof value === 'number' ? value : undefined;
    this.value = typeof value === 'string' ? value : numberToNiceString(value, kPrecision);
    this.units = typeof value === 'string' ? '' : units;
    this.unitPrefix = unitPrefix;
  }
}
