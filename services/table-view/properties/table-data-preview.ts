/** A small chart of one region, with the signals whose value the table shows for it. */
import { eventDataForSignalsInRange } from 'libs/chart-dataset/data-access';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { SignalId } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { RangeCalculationImpl } from 'libs/range-calc/range-calculation';
import { DatasetChannelDescriptors, type NamedSignal } from 'libs/varn-channels/dataset-channel-descriptors';
import { CenterDataOnRegion } from 'libs/varn-data-preview/center-data-on-region';
import { DataPreviewBase } from 'libs/varn-data-preview/data-preview-base';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, observableRef, reaction, runInAction } from 'mobx';
import type { TableDataAccess } from '../table/table-data-access';
import { type ColumnRangeCalculation, kCyclicMeasurementsClass } from '../table/table-definitions';

const kLookAgainMs = 200;

export class TableDataPreviewModel extends DataPreviewBase {
  /** Where the calculation has found cycles in the region. */
  @observableRef accessor cycles: readonly TickPositionRecord[] = [];
  private stopFollowing: (() => void) | undefined;
  private nextLook: ReturnType<typeof setTimeout> | undefined;

  constructor(
    dataset: Dataset,
    readonly region: ReadonlyRegion,
  ) {
    super(dataset, undefined, {
      hasTimeAxis: true,
      interactive: true,
      fixedSize: true,
      previewFocus: { area: 'center-on-item' },
    });
  }
  static make(region: ReadonlyRegion, signals: readonly NamedSignal[]): TableDataPreviewModel {
    const preview = new TableDataPreviewModel(region.dataset, region);
    const descriptors = new DatasetChannelDescriptors(region.dataset, signals);
    descriptors.onCreate();
    preview.create(descriptors);
    return preview;
  }

  /** They are found anew whenever the value of the region is. */
  followCycles(calculation: ColumnRangeCalculation, { data }: TableDataAccess): void {
    if (calculation.calculationCategory !== kCyclicMeasurementsClass) return;
    if (!(calculation instanceof RangeCalculationImpl)) return;
    this.stopFollowing?.();
    this.stopFollowing = reaction(
      () => {
        data.checkForceRender();
        const { isCalculating, displayValue } = calculation.getCellState(this.region);
        return `${isCalculating} ${displayValue}`;
      },
      () => void this.findCycles(calculation),
      { fireImmediately: true },
    );
  }
  /** The engine begins to look for them when it is first asked, and says nothing when it has them. */
  private async findCycles(calculation: RangeCalculationImpl, attempts = 10): Promise<void> {
    const { dataset, leftTickPos, rightTickPos } = this.region;
    const id = new SignalId(calculation.getEventSignalZorbelId());
    // The recording may close meanwhile: then there is nothing to show.
    const events = await eventDataForSignalsInRange(dataset, [id], leftTickPos, rightTickPos, false).catch(() => []);
    runInAction(() => {
      this.cycles = events.map(({ position }) => position);
    });
    clearTimeout(this.nextLook);
    if (events.length > 0 || attempts === 0 || !this.stopFollowing) return;
    this.nextLook = setTimeout(() => void this.findCycles(calculation, attempts - 1), kLookAgainMs);
  }
  override dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    clearTimeout(this.nextLook);
    super.dispose();
  }

  override makeCenterOnItemScroller(): CenterDataOnRegion | undefined {
    const { main, region } = this;
    return main && new CenterDataOnRegion(main, region, () => this.autoscaleLanes());
  }
}

/** The preview of a panel: one at a time, which goes when another takes its place. May be used again after its disposal. */
export class ShownPreview {
  @observableRef accessor current: TableDataPreviewModel | undefined;
  private stopFollowing: (() => void) | undefined;

  /** Updates at once, and whenever something has changed that `dependencies` reads. */
  follow(dependencies: () => unknown[], update: () => void): void {
    this.stopFollowing?.();
    this.stopFollowing = reaction(dependencies, update, { fireImmediately: true });
  }
  @action show(preview: TableDataPreviewModel | undefined): void {
    this.current?.dispose();
    this.current = preview;
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.show(undefined);
  }
}
