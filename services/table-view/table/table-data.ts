import type { Dataset } from 'libs/chart-dataset/dataset';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import type { ObservableMap2D } from 'libs/observable-extensions/observable-map-2d';
import { type CellState, RangeCalcEvents } from 'libs/range-calc/range-calc-interfaces';
import { RangeCalculationImpl } from 'libs/range-calc/range-calculation';
import { PromiseWithResolve } from 'libs/utility/promise';
import { realTime } from 'libs/utility/real-time';
import { singleExecution } from 'libs/utility/single-execution';
import { requestTimeout } from 'libs/utility/timing';
import { isTest } from 'libs/varn-config/index';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, autorun, compareStructural, computed, observable, observableRef, reaction, runInAction } from 'mobx';
import { ChunkLoadState } from './chunk-load-state';
import {
  createPromiseFulfilledCustomObservable,
  waitForReturnedPromiseFulfilled,
} from './promise-fulfilled-observable';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import { RegionMetadataRangeCalc } from './region-metadata-range-calc';
import { SingleRangeAccess } from './single-range-access';
import type { SummaryCellCalculationImpl, SummaryValue } from './summary-cell-calculation';
import { TableCalcSettingsDescriptor } from './table-calc-settings';
import { getTableCellValue, type TableCell } from './table-cells';
import type { TableDataAccess } from './table-data-access';
import { type ColumnRangeCalculation, kRegionMetadataCategory } from './table-definitions';
import { TableChannelDescriptor } from './table-descriptors';
import { kMaxNumCalculations } from './table-layout';
import { TableSummaryDataImpl } from './table-summary-data';

const kSummaryWatchMs = 2000;
const kSummaryStartMs = 100;
/** After so long whatever else the window has to do comes first. */
const kMostMsAtOnce = 15;
const kShowLoadingAfterMs = 1000;

type World = readonly (readonly TableCell[])[];
interface RowRange {
  readonly startRow: number;
  /** Included. */
  readonly stopRow: number;
}

const nextFrame = (): Promise<void> => new Promise(resolve => requestTimeout(resolve));

/** Some in each frame, until there are no more, or nobody wants them any longer. */
async function visitInSteps<Item>(
  items: Iterable<Item>,
  visit: (item: Item) => void,
  isWanted: () => boolean,
): Promise<void> {
  const left = items[Symbol.iterator]();
  // In one action what they have in common is worked out once.
  const visitSome = action(() => {
    const begun = performance.now();
    while (performance.now() - begun < kMostMsAtOnce) {
      const next = left.next();
      if (next.done) return false;
      visit(next.value);
    }
    return true;
  });
  while (isWanted() && visitSome()) await nextFrame();
}

/**
 * Has the table worked out, and anew whenever something in it has changed: it makes the calculations that the regions of each
 * recording need, whether they have rows or not, then the summaries. The value of a cell is asked for when it is drawn.
 */
export class TableDataImpl {
  @observableRef accessor world: World | undefined;
  /** Those that are drawn. */
  position: RowRange | undefined;
  scrollX: ((column?: number) => void) | undefined;
  @observable accessor initCalled = false;
  /** The rows drawn first have their calculations, or there are none to make. */
  @observable accessor initialized = false;
  @observable accessor anyDataInvalidationCount = 0;
  @observable accessor forceRenderState = 0;
  renderCount = 0;
  rangeCalcDoneCount = 0;
  readonly summaryData: TableSummaryDataImpl;
  readonly chunkLoadState = new ChunkLoadState();
  invalidatesInProgress = 0;
  private allValid: PromiseWithResolve | undefined;
  private readonly loadingCustomObservable = createPromiseFulfilledCustomObservable(() => this.getLoadFinished());
  /**
   * Those with a value that has become void, and whether their summaries are worked out at once. One step may change all
   * recordings, of which each calculation tells by itself: summaries are looked at when it is over.
   */
  private readonly voidColumns = observable.map<object | undefined, boolean>(undefined, { deep: false });
  private stopFollowing: (() => void) | undefined;
  private summaryWatch: ReturnType<typeof setInterval> | undefined;
  private summaryStart: ReturnType<typeof setTimeout> | undefined;

  constructor(readonly dataAccess: TableDataAccess) {
    this.summaryData = new TableSummaryDataImpl(dataAccess);
  }

  // Life

  @action init(world: World): void {
    this.world = world;
    this.stopFollowing?.();
    const stops = [
      reaction(
        () => this.describeWhatCounts(),
        () => {
          this.dataAccess.calcDescriptors.followSignals();
          void this.invalidate();
        },
        { equals: compareStructural },
      ),
      reaction(
        // Regions of collapsed groups, which make no new grid, may need calculations, too.
        () => Array.from(this.dataAccess.tableRecordings.values(), ({ columnsOfSubjects }) => columnsOfSubjects),
        () => void this.invalidate(),
        { equals: arraysContainSameObjects, scheduler: requestTimeout },
      ),
      autorun(() => {
        if (this.voidColumns.size > 0) this.clearSummaries();
      }),
    ];
    this.stopFollowing = () => {
      for (const stop of stops) stop();
    };
    clearInterval(this.summaryWatch);
    this.summaryWatch = setInterval(this.startIdleSummaries, kSummaryWatchMs);
  }
  /** Signals, and the calculations of the columns. */
  private describeWhatCounts(): unknown[] {
    const { recordings, calcDescriptors } = this.dataAccess;
    return [
      recordings.datasets.map(({ signals }) =>
        signals.all.map(({ id, displayName, subject }) => [id.zorbelId, displayName, subject.displayName]),
      ),
      calcDescriptors.all.map(({ className }) => className),
    ];
  }
  @action setInitCalled(): void {
    this.initCalled = true;
  }
  @action dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    clearInterval(this.summaryWatch);
    this.summaryWatch = undefined;
    clearTimeout(this.summaryStart);
    this.summaryData.dispose();
    this.chunkLoadState.cancel();
    this.initialized = false;
    this.initCalled = false;
  }

  // The grid

  @action updateWorld(world: World): void {
    this.world = world;
    void this.invalidate();
  }
  setCurrentPosition({ startRow, stopRow }: RowRange, scrollX?: (column?: number) => void): void {
    this.scrollX = scrollX;
    if (this.position?.startRow !== startRow || this.position.stopRow !== stopRow) {
      this.position = { startRow, stopRow };
    }
  }
  /** By row and column, for the rows that are drawn. */
  getVisibleValues(world: World): Map<number, Map<number, CellState>> {
    const values = new Map<number, Map<number, CellState>>();
    const { startRow, stopRow } = this.position ?? { startRow: 0, stopRow: -1 };
    for (let row = startRow; row <= stopRow; row++) {
      const cells = world[row];
      if (!cells) continue;
      const ofRow = new Map<number, CellState>();
      cells.forEach((cell, column) => {
        const value = getTableCellValue(cell);
        if (value) ofRow.set(column, value);
      });
      values.set(row, ofRow);
    }
    this.checkForceRender();
    return values;
  }
  @action forceRender(): void {
    this.forceRenderState = (this.forceRenderState + 1) | 0;
  }
  /** Whoever draws is told when there are new values. */
  checkForceRender(): number {
    this.renderCount++;
    return this.forceRenderState;
  }
  listenToDataInvalidation(): number {
    return this.anyDataInvalidationCount;
  }
  @computed get tooLarge(): boolean {
    const { world } = this;
    return world !== undefined && world.length * (world[0]?.length ?? 0) > kMaxNumCalculations;
  }

  // Progress

  get loading(): boolean {
    return !this.loadingCustomObservable.promiseFulfilled;
  }
  /** Not for what is done at once. */
  get loadingForDisplay(): boolean {
    if (!this.loading) return false;
    const { timeStarted } = this.loadingCustomObservable;
    return timeStarted !== undefined && realTime().toMillis() - timeStarted.toMillis() > kShowLoadingAfterMs;
  }

  // Calculations

  get summaryCalcs(): SummaryCellCalculationImpl[] {
    const { nonEmptyGroups, regionTypeInfos } = this.dataAccess;
    return nonEmptyGroups.flatMap(({ name }) =>
      regionTypeInfos.flatMap(({ regionType }) => this.summaryData.getSummaryCalcs(name, regionType)),
    );
  }
  getRangeCalcsForColumn(
    regionType: string,
    channelName: string,
    unit: string,
    className: string,
  ): ObservableMap2D<Dataset, string, ColumnRangeCalculation> | undefined {
    return this.dataAccess.calcDescriptors.get(regionType, channelName, unit, className)?.calcForEachDataset;
  }
  getRangeCalcForDataset(
    regionType: string,
    channelName: string,
    unit: string,
    className: string,
    dataset: Dataset,
    subjectId: string,
  ): ColumnRangeCalculation | undefined {
    return this.getRangeCalcsForColumn(regionType, channelName, unit, className)?.get(dataset, subjectId);
  }
  getRangeCalculation(
    { type, dataset }: ReadonlyRegion,
    channelName: string,
    subjectName: string,
    unit: string,
    className: string,
  ): ColumnRangeCalculation | undefined {
    return this.getRangeCalcForDataset(type, channelName, unit, className, dataset, subjectName);
  }
  /** All of the table: for diagnostics. */
  get allRangeCalcs(): ColumnRangeCalculation[] {
    if (!isTest()) console.warn('All calculations of the table are listed, which takes long in a large one');
    return this.dataAccess.calcDescriptors.all.flatMap(({ calcForEachDataset }) => [...calcForEachDataset.values()]);
  }

  /** For the whole table at once, with its summaries. */
  async updateAllRangeCalculations(): Promise<SummaryValue[]> {
    await this.chunkLoadState.promiseResolver?.promise;
    return this.calculateSummaryCalcs();
  }

  /** Makes those that are missing. */
  private readonly updateRangeCalculationsOf = (dataset: Dataset): void => {
    const { tableRecordings, calcDescriptors } = this.dataAccess;
    for (const [type, { examples }] of tableRecordings.get(dataset)?.types ?? []) {
      const titles = calcDescriptors.calculationDescriptors.get(type);
      for (const [states, region] of examples) {
        for (const { displayName, subjectName, unitName, hasCells } of states) {
          const descriptors = unitName !== undefined && hasCells && titles?.get(displayName)?.get(unitName);
          if (!descriptors) continue;
          for (const descriptor of descriptors.values()) {
            if (descriptor.hasDataset(dataset, subjectName)) continue;
            this.updateRangeCalculation(descriptor, region, displayName, subjectName, unitName);
          }
        }
      }
    }
  };
  private updateRangeCalculation(
    descriptor: RangeCalcDescriptor,
    region: ReadonlyRegion,
    title: string,
    subjectId: string,
    unit: string,
  ): void {
    const { dataset, type } = region;
    const signal = region.getSignalForSubject(title, subjectId);
    if (!descriptor.isValid || !signal) return;
    const access = new SingleRangeAccess(dataset, type, title, signal, unit, descriptor.className, this.dataAccess);
    const calculation: ColumnRangeCalculation =
      descriptor.category === kRegionMetadataCategory
        ? new RegionMetadataRangeCalc(access, subjectId)
        : new RangeCalculationImpl(access, this, subjectId);
    descriptor.setRangeCalcIfNew(dataset, subjectId, calculation);
    const channel = new TableChannelDescriptor(type, title, unit);
    const key = new TableCalcSettingsDescriptor(channel, calculation.calculationCategory);
    const settings = this.dataAccess.calcDescriptors.settingsDescriptors.get(key);
    void settings?.pushSettingsToSpecificRangeCalc(calculation);
  }

  // Loading

  /** Begins at once. Recordings with rows in sight come first. */
  private async updateRangeCalculations(): Promise<void> {
    const { chunkLoadState, dataAccess } = this;
    const hasWork = !this.tooLarge && dataAccess.regionTypeInfos.length > 0;
    chunkLoadState.start();
    const recordings = hasWork ? [...this.findRecordingsInSight(), ...dataAccess.tableRecordings.keys()] : [];
    const isGoingOn = () => chunkLoadState.state === 'started';
    const areMade = visitInSteps(recordings, this.updateRangeCalculationsOf, isGoingOn);
    runInAction(() => {
      this.initialized = true;
    });
    if (!hasWork) {
      chunkLoadState.calculateSummaries();
      chunkLoadState.finish();
      return;
    }
    await areMade;
    await nextFrame();
    if (chunkLoadState.finishCancelling()) return;
    chunkLoadState.calculateSummaries();
    await this.calculateSummaryCalcs();
  }
  private findRecordingsInSight(): ReadonlySet<Dataset> {
    const { world = [], position } = this;
    const rows = position ? world.slice(position.startRow, position.stopRow + 1) : [];
    return new Set(rows.flat().flatMap(cell => (cell.type === 'value' ? cell.region.dataset : [])));
  }

  private async calculateSummaryCalcs(): Promise<SummaryValue[]> {
    const { state } = this.chunkLoadState;
    if (state !== 'calculating-summaries' && state !== 'finished') {
      console.warn(`Summaries are calculated while the table is ${state}, with ${this.world?.length ?? 0} rows`);
    }
    if (this.chunkLoadState.finishCancelling()) {
      console.warn('calculateSummaryCalcs() aborted: cancelling!');
      return [];
    }
    this.summaryData.updateCells();
    const values = await Promise.all(await this.startSummaries());
    this.chunkLoadState.finish();
    return values;
  }
  /** A run that still makes calculations ends with all summaries. */
  private readonly startIdleSummaries = (): void => {
    const { state } = this.chunkLoadState;
    if (state !== 'calculating-summaries' && state !== 'finished') return;
    void this.startSummaries(this.summaryCalcs.filter(({ loading, hasResult }) => !loading && !hasResult));
  };
  /** Each asks for thousands of values. Those that are left when the table changes start with the next run. */
  private async startSummaries(summaryCalcs = this.summaryCalcs): Promise<Promise<SummaryValue>[]> {
    const started: Promise<SummaryValue>[] = [];
    const { invalidatesInProgress } = this;
    await visitInSteps(
      summaryCalcs,
      summary => started.push(summary.calculate()),
      () => this.invalidatesInProgress === invalidatesInProgress,
    );
    return started;
  }

  /** Ends when the table is worked out again. */
  async invalidate(): Promise<void> {
    // The first grid, which comes then, begins the first run.
    if (!this.initCalled) return;
    const { chunkLoadState } = this;
    runInAction(() => {
      this.invalidatesInProgress++;
      this.anyDataInvalidationCount++;
      chunkLoadState.cancel();
      this.summaryData.pause();
      this.dataAccess.calcDescriptors.releaseUnneeded();
    });
    if (chunkLoadState.state !== 'initial') await chunkLoadState.waitForComplete();
    await this.debounceUpdateVisibleRangeCalculations();
    await chunkLoadState.waitForComplete();
    this.invalidatesInProgress--;
    await this.waitForLoadComplete();
  }
  /** Once in a frame at most. */
  @singleExecution({ queueMode: 'debounce' })
  async debounceUpdateVisibleRangeCalculations(): Promise<void> {
    await nextFrame();
    if (this.chunkLoadState.state !== 'initial') await this.chunkLoadState.waitForComplete();
    void this.updateRangeCalculations();
  }

  private async waitForChunkLoadStateToComplete(): Promise<void> {
    if (this.invalidatesInProgress > 0) {
      this.allValid ??= new PromiseWithResolve();
      const { promise } = this.allValid;
      await this.chunkLoadState.waitForComplete();
      await promise;
      return;
    }
    const { allValid } = this;
    this.allValid = undefined;
    allValid?.resolve();
    await this.chunkLoadState.waitForComplete();
  }
  private async getLoadComplete(): Promise<void> {
    await Promise.all([
      this.waitForChunkLoadStateToComplete(),
      ...this.summaryCalcs.map(summary => summary.waitForSummaryToFinishLoading()),
    ]);
  }
  private async getLoadFinished(): Promise<void> {
    await Promise.all([this.chunkLoadState.promiseResolver?.promise, this.getLoadComplete()]);
  }
  /** Also when the run was cancelled. */
  waitForLoadComplete(): Promise<void> {
    return waitForReturnedPromiseFulfilled(() => this.getLoadComplete());
  }
  waitForLoadFinished(): Promise<void> {
    return waitForReturnedPromiseFulfilled(() => this.getLoadFinished());
  }

  // What calculations tell

  onNotify(event: RangeCalcEvents, calculation: ColumnRangeCalculation | undefined): void {
    switch (event) {
      case RangeCalcEvents.kClearedColumn:
      case RangeCalcEvents.kQueueVisibleRows: {
        this.forceRender();
        const column = calculation?.rangeAccess.calculationDescriptor;
        const isForced = event === RangeCalcEvents.kQueueVisibleRows;
        runInAction(() => this.voidColumns.set(column, isForced || this.voidColumns.get(column) === true));
        break;
      }
      case RangeCalcEvents.kQueuedCalcDone:
        this.rangeCalcDoneCount++;
        this.forceRender();
        break;
    }
  }
  @action private clearSummaries(): void {
    this.anyDataInvalidationCount++;
    for (const summary of this.summaryCalcs) {
      if (!this.voidColumns.has(summary.getCalcDesc()) && !this.voidColumns.has(undefined)) continue;
      summary.clear();
    }
    if ([...this.voidColumns.values()].includes(true)) {
      clearTimeout(this.summaryStart);
      this.summaryStart = setTimeout(this.startIdleSummaries, kSummaryStartMs);
    }
    this.voidColumns.clear();
  }
}
