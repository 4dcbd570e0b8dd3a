import type { Dataset } from 'libs/chart-dataset/dataset';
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
import type { RegionSignalState } from './table-recording';
import { TableSummaryDataImpl } from './table-summary-data';

const kChunkSize = 500;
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

/**
 * Has the table worked out, from the rows on screen outwards and then the summaries, and anew whenever something in it has
 * changed. It makes the calculations; the value of a cell is asked for when it is drawn.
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
  readonly loadedRows = observable.set<number>();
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
  /** Signals, and the calculations of the columns. Regions that come, go or change make a new grid. */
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
    const isFirst = !this.position;
    this.scrollX = scrollX;
    if (this.position?.startRow !== startRow || this.position.stopRow !== stopRow) {
      this.position = { startRow, stopRow };
    }
    if (isFirst) void this.invalidate();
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
  get loadedPercentage(): number | undefined {
    const { world } = this;
    return world?.length && !this.chunkLoadState.finished ? this.loadedRows.size / world.length : undefined;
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

  /** Makes those that are missing for all regions, unless some are given. */
  @action private updateRangeCalculationsListForRegions(regions?: Iterable<ReadonlyRegion>): void {
    const { tableRecordings } = this.dataAccess;
    if (!regions) {
      for (const { types } of tableRecordings.values()) {
        for (const { examples } of types.values()) {
          for (const [states, region] of examples) this.updateRangeCalculationsOf(region, states);
        }
      }
      return;
    }
    const done = new Map<string, Set<object>>();
    for (const region of regions) {
      const states = tableRecordings.get(region.dataset)?.getStates(region) ?? [];
      const ofType = done.get(region.type) ?? new Set();
      if (!ofType.has(states)) this.updateRangeCalculationsOf(region, states);
      done.set(region.type, ofType.add(states));
    }
  }
  private updateRangeCalculationsOf(region: ReadonlyRegion, states: readonly RegionSignalState[]): void {
    const titles = this.dataAccess.calcDescriptors.calculationDescriptors.get(region.type);
    for (const { displayName, subjectName, unitName, hasCells } of states) {
      const descriptors = unitName !== undefined && hasCells && titles?.get(displayName)?.get(unitName);
      if (!descriptors) continue;
      for (const descriptor of descriptors.values()) {
        if (descriptor.hasDataset(region.dataset, subjectName)) continue;
        this.updateRangeCalculation(descriptor, region, displayName, subjectName, unitName);
      }
    }
  }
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

  /** Answers whether there is anything to wait for. */
  private updateVisibleRangeCalculations(): boolean {
    const { world, position } = this;
    // With everything hidden the grid is not drawn, and never says where it is.
    const isAllHidden = !position && world?.length === 0;
    if (this.tooLarge || isAllHidden || this.dataAccess.regionTypeInfos.length === 0) {
      runInAction(() => {
        this.initialized = true;
        this.chunkLoadState.start();
        this.chunkLoadState.calculateSummaries();
        this.chunkLoadState.finish();
      });
      return false;
    }
    if (this.loadedRows.size >= (world?.length ?? 0)) this.setInitialized();
    if (!world || !position) return false;
    requestTimeout(() => {
      if (this.chunkLoadState.finishCancelling()) return;
      const rows = this.world?.slice(position.startRow, position.stopRow + 1) ?? [];
      this.updateRangeCalculationsList(regionsOf(rows));
      this.setInitialized();
    });
    return true;
  }
  @action private setInitialized(): void {
    this.initialized = true;
  }

  @action private updateRangeCalculationsList(regions: ReadonlySet<ReadonlyRegion>): void {
    this.updateRangeCalculationsListForRegions(regions);
    const { startRow, stopRow } = this.position ?? { startRow: 0, stopRow: -1 };
    for (let row = startRow; row <= stopRow && row < (this.world?.length ?? 0); row++) this.loadedRows.add(row);
    if (this.chunkLoadState.start()) this.loadNextChunks();
  }

  /** The rows nearest to those on screen, wherever these are by now. */
  private loadNextChunks(): void {
    const { world, position, chunkLoadState, loadedRows } = this;
    if (!world || !position) {
      chunkLoadState.calculateSummaries();
      chunkLoadState.finish();
      return;
    }
    if (chunkLoadState.finishCancelling()) return;
    if (loadedRows.size >= world.length) {
      if (chunkLoadState.calculateSummaries() === 'calculating-summaries') {
        requestTimeout(() => void this.calculateSummaryCalcs());
      }
      return;
    }
    // Most rows have their calculations already: a new region has all of them looked at again.
    const begun = performance.now();
    while (loadedRows.size < world.length && performance.now() - begun < kMostMsAtOnce) this.loadChunk(world, position);
    if (loadedRows.size < world.length) requestTimeout(() => this.loadNextChunks());
    else this.loadNextChunks();
  }

  private loadChunk(world: World, position: RowRange): void {
    const { loadedRows } = this;
    const rows: (readonly TableCell[])[] = [];
    const take = (first: number, step: 1 | -1) => {
      for (let row = first, left = kChunkSize; left > 0 && row >= 0 && row < world.length; row += step) {
        if (loadedRows.has(row)) continue;
        loadedRows.add(row);
        rows.push(world[row] ?? []);
        left--;
      }
    };
    runInAction(() => {
      take(Math.min(position.startRow, world.length - 1), -1);
      take(Math.max(0, position.stopRow), 1);
    });
    this.updateRangeCalculationsList(regionsOf(rows));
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
    // Summaries also cover what has no rows: collapsed groups, and signals that only calculated columns use.
    this.updateRangeCalculationsListForRegions();
    this.summaryData.updateCells();
    const values = await Promise.all(await this.startSummaries());
    this.chunkLoadState.finish();
    return values;
  }
  /** A run that is still at the rows ends with all summaries. */
  private readonly startIdleSummaries = (): void => {
    const { state } = this.chunkLoadState;
    if (state !== 'calculating-summaries' && state !== 'finished') return;
    void this.startSummaries(this.summaryCalcs.filter(({ loading, hasResult }) => !loading && !hasResult));
  };
  /** Each asks for thousands of values. Those that are left when the table changes start with the next run. */
  private async startSummaries(summaryCalcs = this.summaryCalcs): Promise<Promise<SummaryValue>[]> {
    const started: Promise<SummaryValue>[] = [];
    const { invalidatesInProgress } = this;
    // In one action what they have in common is worked out once.
    const startSome = action(() => {
      const begun = performance.now();
      while (performance.now() - begun < kMostMsAtOnce) {
        const next = summaryCalcs[started.length];
        if (!next) return;
        started.push(next.calculate());
      }
    });
    startSome();
    while (started.length < summaryCalcs.length && this.invalidatesInProgress === invalidatesInProgress) {
      await nextFrame();
      startSome();
    }
    return started;
  }

  /** Ends when the table is worked out again. */
  async invalidate(): Promise<void> {
    const { chunkLoadState } = this;
    runInAction(() => {
      this.invalidatesInProgress++;
      this.anyDataInvalidationCount++;
      this.loadedRows.clear();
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
    const started = this.chunkLoadState.waitForStart();
    if (this.updateVisibleRangeCalculations()) await started;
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

function regionsOf(rows: readonly (readonly TableCell[])[]): Set<ReadonlyRegion> {
  const regions = new Set<ReadonlyRegion>();
  for (const cells of rows) for (const cell of cells) if (cell.type === 'value') regions.add(cell.region);
  return regions;
}
