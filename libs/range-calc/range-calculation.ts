import {
  QelRangeCalcFlags,
  RangeCalcCallbackFlags,
  RangeCalcCreateFlags,
  RangeCalcManagerIndices,
  UnitPrefix,
} from 'engine/protocol/enums';
import type { Cb, RangeCalcCallback, RangeCalcSys } from 'engine/protocol/types';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { requireZorbelId } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { IDatasetServices, queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { action, compareShallow, computed, createAtom, observable, observableRef, runInAction } from 'mobx';
import { CalcResult, collectValues, createResultsMap } from './calc-result';
import { CellStateFlags } from './cell-state-flags';
import { nonDecimalCalculations } from './data-calculations-store';
import { QueuedCalcsTask } from './queued-calcs-task';
import {
  type CellState,
  isCyclicMeasurementsRangeCalculation,
  kUnknownUnits,
  type RangeAccess,
  RangeCalcEvents,
  type RangeCalcObserver,
  type RangeGroup,
  type RangeRegion,
  RangeCalcClientStateFlags as StateFlags,
  type ValuesForRegions,
} from './range-calc-interfaces';
import { stripUnitsDelta, stripUnitsPrefix, unprefixedToPrefixedUnitsName } from './units-text';

/** Comes back with the engine's answer. */
interface ClientState {
  region: RangeRegion;
  flags: StateFlags;
  /** The cell that asked: another one may have taken its place. */
  result: CalcResult | undefined;
  /** Summaries that wait for it. */
  tasks?: readonly QueuedCalcsTask[];
}

const kFollowed = [
  DatasetCAFEventIds.kRegionPositionPreChange,
  DatasetCAFEventIds.kRegionPositionPostChange,
  DatasetCAFEventIds.kRegionGeneratorPreChange,
  DatasetCAFEventIds.kAnnotationRename,
];
const kCommentText = 'Full Comment Text';
const { kUndefinedPrefix } = UnitPrefix;
const { kRangeCalcClearColumn, kRangeCalcDirtyFlagsMask } = RangeCalcCallbackFlags;

/**
 * One calculation of the table for one recording and subject. A region is worked out when its cell is first read, and again
 * when that has become void; the observer hears when there is something new to draw or to ask for.
 */
export class RangeCalculationImpl {
  /** All regions of a column have the same, wherever they move: those in another unit are in another column. */
  @observable accessor unprefixedUnitsName: string | undefined;
  @observable accessor isCalculating = true;
  @observableRef accessor events: readonly { position: TickPositionRecord }[] = [];
  readonly tellsOfChanges = true;
  dataset: Dataset | undefined;
  /** Not observed: cells are read, and asked for, while the table is drawn. */
  private regionToResultMap = createResultsMap();
  /** For the units, which follow from them. */
  private readonly resultsAtom = createAtom('Results of a range calculation');
  private resultsAreTold = false;
  private readonly queuedCalcsTasks = new Map<RangeGroup, QueuedCalcsTask>();
  private readonly sourceChannelUnitsName: string;
  private sys: RangeCalcSys | undefined;
  /** The engine answers each once. */
  private openRequests = 0;
  /** The latest request for each cell that has no value yet. */
  private readonly asked = new Map<CalcResult, ClientState>();
  /** Cyclic measurements are worked out only once they have their settings. */
  private cmSettingsSet = false;

  constructor(
    readonly rangeAccess: RangeAccess,
    readonly observer: RangeCalcObserver<RangeCalculationImpl>,
    public subjectId: string,
  ) {
    const { dataset, channel, channelName, channelUnit } = rangeAccess;
    this.dataset = dataset;
    this.sourceChannelUnitsName = channelUnit;
    getCAFEventMap().subscribeToCAFEvents(dataset, this, kFollowed);
    this.sys = dataset.dataAccess.createRangeCalculation(
      RangeCalcManagerIndices.kProjectTableRangeCalcs,
      this.calculationClassName,
      this.onDataArrival,
      requireZorbelId(channel.id),
      channelName,
      channel.subject.name,
      0,
      0,
      0,
      0,
      QelRangeCalcFlags.kRangeCalcNoInitialSetRange,
      RangeCalcCreateFlags.kRangeCalcNoInvalidateIfInSamplingRecord,
    );
  }

  /** The same for a copy of the dataset, with the settings of the detection. Nothing for a column of another kind. */
  static async fromOther(
    other: unknown,
    dataset?: Dataset,
    observer?: RangeCalcObserver<RangeCalculationImpl>,
    copyCyclicSettings = true,
  ): Promise<RangeCalculationImpl | undefined> {
    if (!(other instanceof RangeCalculationImpl)) return undefined;
    const access = other.rangeAccess.forDataset(dataset ?? other.rangeAccess.dataset);
    const copy = new RangeCalculationImpl(access, observer ?? other.observer, other.subjectId);
    if (copyCyclicSettings && isCyclicMeasurementsRangeCalculation(copy)) {
      await copy.setCyclicMeasurementsPreset(
        other.getCyclicMeasurementsPreset(),
        other.getCyclicMeasurementsMinPeakHeight(),
      );
    }
    return copy;
  }

  get calculationDescriptor() {
    return this.rangeAccess.calculationDescriptor;
  }
  get calculationClassName(): string {
    return this.calculationDescriptor.className;
  }
  get calculationCategory(): string {
    return this.calculationDescriptor.category;
  }
  /** Those of the column count for its summaries, which may be no whole numbers where the values are. */
  get decimalPlaces(): number {
    return nonDecimalCalculations.has(this.calculationClassName) ? 0 : this.calculationDescriptor.decimalPlaces;
  }
  setSubjectId(subjectId: string): void {
    this.subjectId = subjectId;
    this.resultsAtom.reportChanged();
  }
  setEvents(events: readonly { position: TickPositionRecord }[]): void {
    this.events = events;
  }

  // Cells

  getCellState(region: RangeRegion): CellState {
    const result = this.getCalcResult(region);
    return {
      displayValue: result.getDisplayValue(this.decimalPlaces, this.calculationDescriptor.unitsPrefix),
      isCalculating: result.isCalculating,
      valueIsContinuous: (result.flags & CellStateFlags.kValueDiscontinuous) === 0,
      isError: (result.flags & CellStateFlags.kIsError) !== 0,
    };
  }
  /** One that says it is calculating, when the region was not worked out yet. */
  getCalcResult(region: RangeRegion): CalcResult {
    const known = this.regionToResultMap.get(region.id);
    if (known) return known;
    this.queueCalculation(region, StateFlags.kCacheAndNotify);
    return new CalcResult();
  }

  queueCalculation(region: RangeRegion, flags: StateFlags): void {
    if (!this.sys || !this.isRegionValidForThisCalc(region)) return;
    const result = flags & StateFlags.kCacheResult ? this.cacheResult(region) : this.regionToResultMap.get(region.id);
    if (this.isWaitingForSettings) return;
    this.ask({ region, flags, result });
  }

  /** Without more being recorded. A region that does not fit the column, as while it is being moved, never gets one. */
  willHaveValue(region: RangeRegion): boolean {
    return !this.regionToResultMap.get(region.id)?.awaitsData && this.isRegionValidForThisCalc(region);
  }
  isRegionValidForThisCalc(region: RangeRegion): boolean {
    const { channelName, dataAccess } = this.rangeAccess;
    if (region.dataset !== this.dataset) return false;
    const signal = region.getSignalForSubject(channelName, this.subjectId);
    if (!signal) return false;
    const unit = signal.getUnprefixedUnitName(region.blocks.first);
    if (unit !== this.sourceChannelUnitsName) {
      // While a region is dragged across blocks.
      console.warn(
        `Aborting RangeCalc! Calc's sourceChannelUnits [${this.sourceChannelUnitsName}] did not match source units from region [${unit}]!`,
      );
      return false;
    }
    return dataAccess.cellsAreIncluded(region.dataset.id, this.subjectId, signal.displayName);
  }

  // Summaries

  /** The values of those regions that have one. Two summaries of a group share what is still being worked out. */
  async getValuesForRegions(
    wanted: readonly RangeRegion[],
    group: RangeGroup,
    summaryCalc: object,
  ): Promise<ValuesForRegions> {
    if (!this.sys || !group.hasSubject(this.subjectId)) {
      console.warn(`The subject '${this.subjectId}' has no values in this group`);
      return { success: false, reason: 'invalid' };
    }
    if (this.isWaitingForSettings) return { success: false, reason: 'too early' };
    const open = this.queuedCalcsTasks.get(group);
    if (open && !open.isDone) {
      if (open.summaryCalc !== summaryCalc) return open.valuesPromise;
      open.reject();
    }
    // The table asks for all that the column has, thousands of them, with each that comes while recording: these do fit.
    const regions =
      wanted === this.ownRegions ? wanted : wanted.filter(region => this.isRegionValidForThisCalc(region));
    // Some result must name the units.
    let unitsAreWanted = this.unprefixedUnitsName === undefined && regions.length > 0;
    const values = unitsAreWanted ? undefined : this.getKnownValues(regions);
    if (values) {
      this.notify(RangeCalcEvents.kQueuedCalcDone);
      return values;
    }
    const task = new QueuedCalcsTask(summaryCalc, this.askForSummary);
    this.queuedCalcsTasks.set(group, task);
    for (const region of regions) {
      const known = this.regionToResultMap.get(region.id);
      if (known && !known.isWaitedFor && !unitsAreWanted) {
        task.addKnown(region.id, known);
        continue;
      }
      unitsAreWanted = false;
      // Each region that comes while recording makes a new summary: thousands of answers may be on their way by then.
      const open = known && this.asked.get(known);
      if (open) open.tasks = [...(open.tasks ?? []).filter(({ isDone }) => !isDone), task];
      task.addOpen(region, open !== undefined);
    }
    task.setAllQueued();
    return task.valuesPromise;
  }
  private readonly askForSummary = (region: RangeRegion, task: QueuedCalcsTask): void =>
    this.ask({ region, flags: StateFlags.kDefault, result: this.cacheResult(region), tasks: [task] });
  /** Nothing when some value is still to come. */
  private getKnownValues(regions: readonly RangeRegion[]): ValuesForRegions | undefined {
    const numbers: CalcResult['number'][] = [];
    for (const { id } of regions) {
      const result = this.regionToResultMap.get(id);
      if (!result || result.isWaitedFor) return undefined;
      numbers.push(result.number);
    }
    return collectValues(numbers);
  }
  /** Forgets the summary's request without ending it. */
  resetQueuedCalcsTask(group: RangeGroup, summaryCalc: object): void {
    if (this.queuedCalcsTasks.get(group)?.summaryCalc === summaryCalc) this.queuedCalcsTasks.delete(group);
  }
  clearQueuedCalcsTasks(): void {
    for (const task of this.queuedCalcsTasks.values()) task.reject();
    this.queuedCalcsTasks.clear();
  }

  // Units

  /** Nothing where the column has no say. Asking for them has the value worked out that they are taken from. */
  get unitsForColumn(): { readonly unprefixedUnitsName: string; readonly unitPrefix: UnitPrefix } | undefined {
    const { columnUnits } = this;
    if (columnUnits?.region) this.getCalcResult(columnUnits.region);
    return columnUnits;
  }
  /** Headers read those of all recordings again with each that changes. */
  @computed({ equals: compareShallow }) private get columnUnits() {
    const { dataset, subjectId, rangeAccess } = this;
    if (!dataset || !rangeAccess.dataAccess.cellsAreIncluded(dataset.id, subjectId, rangeAccess.channelName)) {
      return undefined;
    }
    this.resultsAtom.reportObserved();
    const region = this.ownRegions.find(this.mayHaveNumber);
    const result = region && this.regionToResultMap.get(region.id);
    const unitPrefix = result?.isCalculating === false ? toColumnPrefix(result.unitPrefix) : kUndefinedPrefix;
    return { region, unprefixedUnitsName: this.getUnprefixedUnitsName(), unitPrefix };
  }
  get unitPrefix(): UnitPrefix {
    return this.columnUnits?.unitPrefix ?? kUndefinedPrefix;
  }
  private get ownRegions(): readonly RangeRegion[] {
    const { regionType, channelName: title, channelUnit: unit, dataAccess } = this.rangeAccess;
    return this.dataset ? dataAccess.getOwnRegions({ regionType, title, unit }, this.dataset, this.subjectId) : [];
  }
  /** What is no number has no say in how the numbers of the column are shown. */
  private readonly mayHaveNumber = (region: RangeRegion): boolean => {
    const result = this.regionToResultMap.get(region.id);
    return !result || result.isCalculating || typeof result.value === 'number';
  };
  getUnits(): string {
    const { unprefixedUnitsName } = this;
    return unprefixedUnitsName === undefined
      ? kUnknownUnits
      : unprefixedToPrefixedUnitsName(unprefixedUnitsName, this.getUnitPrefixForColumn());
  }
  getUnprefixedUnitsName(): string {
    return this.unprefixedUnitsName ?? kUnknownUnits;
  }
  /** That of all columns of the calculation. */
  getUnitPrefixForColumn(): UnitPrefix {
    return this.calculationDescriptor.unitsPrefix;
  }

  // Detection of cycles

  async setCyclicMeasurementsPreset(preset: string, minPeakHeight: number, clearColumn = true): Promise<void> {
    const { sys } = this;
    if (!this.rangeAccess.valid || !sys) return;
    if (preset !== sys.getCyclicMeasurementsPreset() || minPeakHeight !== sys.getCyclicMeasurementsMinPeakHeight()) {
      await settingDone(done => sys.setCyclicMeasurementsPreset(preset, minPeakHeight, done));
    }
    this.cmSettingsSet = true;
    if (clearColumn) this.clearColumn(true);
  }
  async setCyclicMeasurementsMinPeakHeight(height: number, clearColumn = true): Promise<void> {
    const { sys } = this;
    if (!this.rangeAccess.valid || !sys || height === sys.getCyclicMeasurementsMinPeakHeight()) return;
    await settingDone(done => sys.setCyclicMeasurementsMinPeakHeight(height, done));
    if (clearColumn) this.clearColumn(true);
  }
  getCyclicMeasurementsPreset(): string {
    return this.validSys?.getCyclicMeasurementsPreset() ?? '';
  }
  getCyclicMeasurementsMinPeakHeight(): number {
    return this.validSys?.getCyclicMeasurementsMinPeakHeight() ?? -1;
  }
  /** The hidden channel that has the events found. */
  getEventSignalZorbelId(): string | undefined {
    return this.validSys?.getEventChannel();
  }
  async setDataCalcEvents({ leftTickPos, rightTickPos }: RangeRegion): Promise<void> {
    const isInOneBlock = leftTickPos.blockIndex === rightTickPos.blockIndex;
    if (!isInOneBlock || this.sys?.getEventChannel() === undefined) this.setEvents([]);
  }
  private get validSys(): RangeCalcSys | undefined {
    return this.rangeAccess.valid ? this.sys : undefined;
  }
  private get isWaitingForSettings(): boolean {
    return isCyclicMeasurementsRangeCalculation(this) && !this.cmSettingsSet;
  }

  // What becomes void

  clearColumn(notify: boolean): void {
    this.regionToResultMap = createResultsMap();
    this.clearQueuedCalcsTasks();
    if (!notify) return;
    // The blank cells are drawn before the engine's answers keep the page busy.
    queryCast(IDatasetServices, this.dataset?.datasetSysSafe)?.blockSysEventsTilNextLoop();
    this.notify(RangeCalcEvents.kQueueVisibleRows);
  }

  onCAFEvent(subject: object, eventId: string, data: unknown): void {
    if (subject !== this.dataset) return;
    switch (eventId) {
      case DatasetCAFEventIds.kRegionPositionPreChange: {
        const result = this.regionToResultMap.get((data as RangeRegion).id);
        if (!result) return;
        result.blank();
        this.notify(RangeCalcEvents.kClearedColumn);
        return;
      }
      case DatasetCAFEventIds.kRegionPositionPostChange:
        // Most columns have nothing of it: it is of another type, or was not asked for.
        if (!this.regionToResultMap.delete((data as RangeRegion).id)) return;
        // A summary that is under way may have its old value.
        this.clearQueuedCalcsTasks();
        break;
      case DatasetCAFEventIds.kRegionGeneratorPreChange:
        this.clearColumn(false);
        break;
      case DatasetCAFEventIds.kAnnotationRename:
        if (this.calculationClassName !== kCommentText) return;
        this.clearColumn(false);
        break;
      default:
        return;
    }
    runInAction(() => this.resultsAtom.reportChanged());
    this.notify(RangeCalcEvents.kQueueVisibleRows);
  }

  // The engine

  private ask(state: ClientState): void {
    const { leftTickPos: left, rightTickPos: right } = state.region;
    if (state.result) this.asked.set(state.result, state);
    // Not at once: this may be asked while the table is drawn.
    if (this.openRequests++ === 0) queueMicrotask(() => this.updateIsCalculating());
    this.sys?.queueSetRange(left.blockIndex, left.offsetInBlock, right.blockIndex, right.offsetInBlock, state);
  }

  private cacheResult({ id }: RangeRegion): CalcResult {
    const result = this.regionToResultMap.get(id) ?? new CalcResult();
    this.regionToResultMap.set(id, result);
    return result;
  }

  private readonly onDataArrival: RangeCalcCallback = (error, value, units, prefix, flags, clientState, plainValue) => {
    if (error) console.warn(error.message);
    if (flags & (kRangeCalcClearColumn | kRangeCalcDirtyFlagsMask)) return this.onResultsVoid();
    const state = clientState as ClientState | undefined;
    if (!state) return;
    if (value === 'working' && !error) return this.onDataAwaited(state);
    runInAction(() => this.setDataCalcValue(value, units, prefix, state, error !== null, plainValue));
    if (state.flags & StateFlags.kNotifyObservers) this.notify(RangeCalcEvents.kQueuedCalcDone);
  };

  /** Summaries do without the region until then. */
  private onDataAwaited({ region, result, tasks = [] }: ClientState): void {
    if (!result) return;
    result.awaitsData = true;
    for (const task of tasks) task.pushRequestedResult(region.id, result);
  }

  private setDataCalcValue(
    value: number | string,
    units: string,
    prefix: UnitPrefix,
    state: ClientState,
    isError: boolean,
    plainValue: number | string | undefined,
  ): void {
    const { region, result = new CalcResult(), tasks = [] } = state;
    this.openRequests--;
    if (this.asked.get(result) === state) this.asked.delete(result);
    const { awaitsData: wasLeftOut } = result;
    result.complete(value, units, prefix, isError, plainValue);
    if (wasLeftOut) this.notify(RangeCalcEvents.kQueueVisibleRows);
    for (const task of tasks) task.pushRequestedResult(region.id, result);
    if (!isError) {
      // Of a range without a value the engine knows no units.
      const hasUnits = typeof value === 'number' || this.calculationClassName === kCommentText;
      if (hasUnits) this.unprefixedUnitsName ??= stripUnitsPrefix(stripUnitsDelta(units), prefix);
    }
    if (!this.resultsAreTold) queueMicrotask(this.tellOfResults);
    this.resultsAreTold = true;
  }
  /** Answers come by the hundred: who follows them looks once at those that came together. */
  private readonly tellOfResults = action(() => {
    this.resultsAreTold = false;
    this.resultsAtom.reportChanged();
    this.updateIsCalculating();
  });

  /** What is open is answered with new values; the rest is to be asked for again. */
  private onResultsVoid(): void {
    for (const [id, result] of this.regionToResultMap) {
      if (!result.isCalculating) this.regionToResultMap.delete(id);
      result.awaitsData = false;
    }
    this.clearQueuedCalcsTasks();
    runInAction(() => {
      this.unprefixedUnitsName = undefined;
      this.resultsAtom.reportChanged();
    });
    this.notify(RangeCalcEvents.kQueueVisibleRows);
  }

  private updateIsCalculating(): void {
    this.isCalculating = this.openRequests > 0;
  }
  private notify(event: RangeCalcEvents): void {
    this.observer.onNotify(event, this);
  }

  dispose(): void {
    if (this.dataset) getCAFEventMap().unsubscribeCAF(this.dataset, this);
    this.clearColumn(false);
    this.dataset = undefined;
    this.sys?.release();
    this.sys = undefined;
  }
}

const toColumnPrefix = (prefix: UnitPrefix): UnitPrefix =>
  prefix === UnitPrefix.kNoPrefix ? UnitPrefix.kUnity : prefix;

const settingDone = (start: (done: Cb) => void): Promise<void> =>
  new Promise((resolve, reject) => {
    start(error => {
      if (!error) return resolve();
      console.error(error);
      reject(error);
    });
  });
