import { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import { kUnknownUnits } from 'libs/range-calc/range-calc-interfaces';
import {
  formatNumberForTable,
  scaleUnitsToPrefixedUnits,
  unprefixedToPrefixedUnitsName,
} from 'libs/range-calc/units-text';
import { PromiseWithResolve } from 'libs/utility/promise';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, computed, observable, observableRef, runInAction } from 'mobx';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import type { SummaryCalculation } from './summary-calculations';
import type { TableChannel } from './table-channel';
import type { TableContents } from './table-contents';
import {
  type ColumnRangeCalculation,
  type ColumnSummary,
  kDefaultCalcTemplate,
  type TableGroup,
} from './table-definitions';

const kStartCalcTimeoutms = 100;
interface Source {
  readonly calculation: ColumnRangeCalculation;
  readonly regions: readonly ReadonlyRegion[];
}

/** `undefined` is not known yet, `null` is nothing to show. */
export type SummaryValue = number | string | null | undefined;

/**
 * One summary of a column over the subjects of a group. It is worked out of the column's values when it is told to; until then,
 * and whenever these have become void, it is not known.
 */
export class SummaryCellCalculationImpl implements ColumnSummary {
  readonly calculationCategory = 'Summary';
  readonly valueIsContinuous = true;
  readonly events: readonly never[] = [];
  @observable private accessor _value: SummaryValue;
  @observable accessor plainValue: number | string | undefined;
  @observable accessor unprefixedUnitsName: string | undefined;
  @observable accessor hasDelta = false;
  @observable accessor isError = false;
  @observable private accessor _forceRecalculate = 0;
  paused = false;
  /** What the value was worked out of. */
  @observableRef private accessor sources: readonly Source[] = [];
  /** What the run under way works it out of, unless that was interrupted. */
  private sourcesOfRun: readonly Source[] | undefined;
  /** Ends the waiting of the run that is under way. */
  pausedPromise = new PromiseWithResolve();
  calcCounter = 0;
  calculateValuePromise: PromiseWithResolve | undefined;
  timeoutId: ReturnType<typeof setTimeout> | undefined;
  private isDisposed = false;

  constructor(
    readonly regionType: string,
    readonly groupName: string,
    readonly channel: TableChannel,
    readonly sourceCalcClassName: string,
    readonly dataAccess: TableContents,
    readonly summaryCalculation: SummaryCalculation,
  ) {}

  // What it shows

  /** Regions may have come or gone since it was worked out: it is not known again from that step on. */
  @computed private get knownValue(): SummaryValue {
    return this._value === undefined || !this.isMadeOf(this.sources) ? undefined : this._value;
  }
  get value(): number | string | undefined {
    return this.knownValue ?? undefined;
  }
  get hasResult(): boolean {
    return this.knownValue !== undefined;
  }
  get isCalculating(): boolean {
    return !this.hasResult;
  }
  get loading(): boolean {
    return this.calculateValuePromise !== undefined;
  }
  get group(): TableGroup | undefined {
    return this.dataAccess.nonEmptyGroups.find(({ name }) => name === this.groupName);
  }
  getCalcDesc(): RangeCalcDescriptor | undefined {
    const { title, unit } = this.channel;
    return this.dataAccess.calcDescriptors.get(this.regionType, title, unit, this.sourceCalcClassName);
  }
  get decimalPlaces(): number {
    return this.getCalcDesc()?.decimalPlaces ?? kDefaultCalcTemplate.decimalPlaces;
  }
  get calculationClassName(): never {
    throw new Error('Not implemented');
  }
  getEventSignalZorbelId(): never {
    throw new Error('not implemented');
  }

  /** In the units of `getUnits`. */
  get prefixedValue(): number | string | undefined {
    const { value, summaryCalculation } = this;
    const scale = summaryCalculation.scaleUnitsToPrefixedUnits ?? scaleUnitsToPrefixedUnits;
    return typeof value === 'number' ? value * scale(this.getUnitPrefixForColumn()) : value;
  }
  @computed get displayValue(): string {
    const { knownValue: value, prefixedValue, summaryCalculation } = this;
    if (value === null) return '';
    if (value === undefined) return '-';
    const delta = this.hasDelta && !summaryCalculation.deltaNotRelevant ? 'Δ\u00a0' : '';
    if (typeof prefixedValue !== 'number') return delta + value;
    const number = formatNumberForTable(prefixedValue, this.decimalPlaces);
    const isNamed = summaryCalculation.convertUnits || this.getCalcDesc()?.hasMixedUnits;
    const units = isNamed ? this.getUnits() : '';
    return delta + number + (units && ` ${units}`);
  }
  getUnits(): string {
    const { unprefixedUnitsName, summaryCalculation } = this;
    const isKnown = unprefixedUnitsName !== undefined && unprefixedUnitsName !== kUnknownUnits;
    const units = isKnown
      ? unprefixedToPrefixedUnitsName(unprefixedUnitsName, this.getUnitPrefixForColumn())
      : kUnknownUnits;
    return summaryCalculation.convertUnits?.(units) ?? units;
  }
  getUnprefixedUnitsName(): string {
    const { unprefixedUnitsName = kUnknownUnits, summaryCalculation } = this;
    if (unprefixedUnitsName === kUnknownUnits) return kUnknownUnits;
    return summaryCalculation.convertUnits?.(unprefixedUnitsName) ?? unprefixedUnitsName;
  }
  getUnitPrefixForColumn(): UnitPrefix {
    return this.getCalcDesc()?.unitsPrefix ?? UnitPrefix.kUndefinedPrefix;
  }

  @action setValue(value: SummaryValue, plainValue = value): void {
    this._value = value;
    this.plainValue = plainValue ?? undefined;
  }
  @action setUnprefixedUnitsName(name: string | undefined): void {
    this.unprefixedUnitsName = name;
  }
  @action setHasDelta(hasDelta: boolean): void {
    this.hasDelta = hasDelta;
  }

  // Working it out

  /** Ends with the run, also when that was interrupted and the value is still not known. */
  async calculate(): Promise<SummaryValue> {
    if (this.isUpToDate) return this._value;
    if (this.calculateValuePromise && this.isRunningForAll) {
      await this.calculateValuePromise.promise;
      return this.knownValue;
    }
    return this.doCalculate(true) as Promise<SummaryValue>;
  }
  @action forceRecalculate(): void {
    this._forceRecalculate = (this._forceRecalculate + 1) | 0;
    if (this.timeoutId === undefined) void this.doCalculate(false);
  }
  doCalculate(needPromise: boolean): Promise<SummaryValue> | undefined {
    void this._forceRecalculate; // whoever computes with this does so again
    this.setValue(undefined);
    if (needPromise) return this.doStartCalculateValue();
    this.startCalculation();
    return undefined;
  }
  /** Soon, and once for all requests until then. */
  startCalculation(): void {
    clearTimeout(this.timeoutId);
    this.timeoutId = setTimeout(() => {
      this.timeoutId = undefined;
      void this.doStartCalculateValue();
    }, kStartCalcTimeoutms);
  }
  async doStartCalculateValue(): Promise<SummaryValue> {
    const run = new PromiseWithResolve();
    this.calculateValuePromise = run;
    try {
      return await this.calculateValue();
    } finally {
      if (this.calculateValuePromise === run) this.calculateValuePromise = undefined;
      run.resolve();
    }
  }
  async waitForSummaryToFinishLoading(): Promise<void> {
    while (this.calculateValuePromise) await this.calculateValuePromise.promise;
  }

  private async calculateValue(): Promise<SummaryValue> {
    const counter = ++this.calcCounter;
    if (this.isDisposed) return undefined;
    if (this.paused) {
      this.paused = false;
      this.pausedPromise = new PromiseWithResolve();
    }
    const { group } = this;
    const sources = this.findSources();
    this.sourcesOfRun = sources;
    if (!group || !sources) return undefined;
    const requests = sources.map(({ calculation, regions }) => calculation.getValuesForRegions(regions, group, this));
    try {
      const answers = await Promise.race([Promise.all(requests), this.pausedPromise.promise]);
      if (!answers || counter !== this.calcCounter) return undefined;
      const values = answers.flatMap(answer => (answer.success ? answer.values : []));
      const differences = answers.flatMap(answer => (answer.success ? answer.differences : []));
      // Some column has no settings yet, or its values became void meanwhile: there will be another run.
      if (answers.some(({ success }) => !success)) return undefined;
      return runInAction(() => {
        this.sources = sources;
        const names = sources.map(({ calculation }) => calculation.getUnprefixedUnitsName());
        const [unit, ...others] = new Set(names.filter(name => name !== kUnknownUnits && name !== ''));
        this.unprefixedUnitsName = unit ?? names.find(name => name !== kUnknownUnits);
        // Where only some recordings have a delta reference, the values themselves are summarised.
        this.hasDelta = differences.length > 0 && differences.length === values.length;
        this.isError = false;
        // Values in different units are not summarised, whether they come from one recording or from several.
        const areAlike = others.length === 0 && !answers.some(answer => answer.success && answer.cannotBeSummarised);
        const summarise = (numbers: readonly number[]) =>
          areAlike ? (this.summaryCalculation.calculate(numbers) ?? null) : null;
        this.setValue(summarise(this.hasDelta ? differences : values), summarise(values));
        return this._value;
      });
    } catch (error) {
      console.warn(error);
      if (counter !== this.calcCounter) return undefined;
      runInAction(() => {
        this.sources = sources;
        this.isError = true;
        this.setValue(null);
      });
      return null;
    }
  }

  /** Nothing while some are still to be made. No sources are a result, too: a column may have no cells in this group. */
  private findSources(): readonly Source[] | undefined {
    const { group, sourceCalculations } = this;
    if (!group) return undefined;
    const sources: Source[] = [];
    for (const { dataset, subjectName, regions } of this.dataAccess.getRegionsOfCells(this.channel)) {
      if (!group.hasSubject(subjectName)) continue;
      const calculation = sourceCalculations?.get(dataset, subjectName);
      if (!calculation) return undefined;
      sources.push({ calculation, regions });
    }
    return sources;
  }
  /** Calculations tell when values of theirs become void; here it is seen which regions came and went. */
  private isMadeOf(former: readonly Source[]): boolean {
    const sources = this.findSources();
    return (
      sources?.length === former.length &&
      sources.every(({ calculation, regions }, index) => {
        const before = former[index];
        if (calculation !== before?.calculation) return false;
        return regions === before.regions || arraysContainSameObjects(regions, before.regions);
      })
    );
  }
  private get isUpToDate(): boolean {
    return this.hasResult && this.keepsValue;
  }
  /** Until its calculations say otherwise. */
  private get keepsValue(): boolean {
    return !this.isError && this.sources.every(({ calculation }) => calculation.tellsOfChanges);
  }
  private get isRunningForAll(): boolean {
    return this.sourcesOfRun !== undefined && this.isMadeOf(this.sourcesOfRun);
  }
  private get sourceCalculations() {
    return this.getCalcDesc()?.calcForEachDataset;
  }
  isASourceCalc(calculation: object): boolean {
    const { dataset } = calculation as { dataset?: Dataset };
    const bySubject = dataset && this.sourceCalculations?.getMap2(dataset);
    return bySubject !== undefined && [...bySubject.values()].includes(calculation as ColumnRangeCalculation);
  }

  /** When regions may have come or gone. A run that goes by those that there are comes to its end. */
  pause(): void {
    if (!this.keepsValue) this.setValue(undefined);
    if (!this.loading || !this.isRunningForAll) this.interrupt();
  }
  /** Values have become void, which a run under way may have taken. */
  clear(): void {
    this.setValue(undefined);
    this.interrupt();
  }
  private interrupt(): void {
    this.sourcesOfRun = undefined;
    this.paused = true;
    this.pausedPromise.resolve();
  }
  dispose(): void {
    this.isDisposed = true;
    clearTimeout(this.timeoutId);
    this.timeoutId = undefined;
    this.pausedPromise.resolve();
  }
}
