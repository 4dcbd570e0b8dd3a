import { localise } from 'libs/localisation/localise';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, observable } from 'mobx';
import {
  isCyclicMeasurementsTableSettings,
  type TableCyclicMeasurementsSettings,
} from '../table/cyclic-measurements-settings';
import { TableCalcSettingsDescriptor } from '../table/table-calc-settings';
import type { TableDataAccess } from '../table/table-data-access';
import { type ColumnRangeCalculation, kCyclicMeasurementsClass } from '../table/table-definitions';
import type { TableChannelDescriptor } from '../table/table-descriptors';
import { TablePanelIds } from '../table-view-interfaces';
import { ShownPreview, TableDataPreviewModel } from './table-data-preview';

/** Of the detection value, in standard deviations. */
export const kMinPeakHeightLimits = { min: 0.1, max: 6 };
const kStandardDeviations = 'StdDev';

/** How cycles are found in one signal of the table, with a preview of one region at a time. May be shown again after its disposal. */
export class TableCalculationPropertiesImpl implements PropertiesPanel {
  readonly propertiesId = TablePanelIds.cyclicMeasurementsSettings;
  /** May lie outside: regions come and go. */
  @observable accessor _previewRegionIndex = 0;
  /** Changes of settings that are under way. The preview stays meanwhile. */
  private changesInProgress = 0;
  private readonly shown = new ShownPreview();

  constructor(
    readonly channel: TableChannelDescriptor,
    readonly dataAccess: TableDataAccess,
  ) {}

  onDidFirstShow(): void {
    this.shown.follow(
      () => [
        this.dataAccess.data.listenToDataInvalidation(),
        this.previewRegionIndex,
        this.numberOfRegionsForColumn,
        this.rangeCalcsForColumn.length,
      ],
      () => this.updatePreview(),
    );
  }
  dispose(): void {
    this.shown.dispose();
  }

  // Settings

  get settings(): TableCyclicMeasurementsSettings | undefined {
    const key = new TableCalcSettingsDescriptor(this.channel, kCyclicMeasurementsClass);
    const settings = this.dataAccess.calcDescriptors.settingsDescriptors.get(key);
    return isCyclicMeasurementsTableSettings(settings) ? settings : undefined;
  }
  get unit(): string {
    return this.channel.unit;
  }
  get label(): string {
    return this.settings?.hasThreshold
      ? localise('table-calculation-properties.threshold', 'Threshold')
      : localise('table-calculation-properties.min-peak-height', 'Min peak height');
  }
  get suffix(): string {
    return this.settings?.hasThreshold ? this.unit : kStandardDeviations;
  }
  get hasSlider(): boolean {
    return this.suffix === kStandardDeviations;
  }
  get sliderLimits() {
    return kMinPeakHeightLimits;
  }
  async uaUpdatePreset(preset: string): Promise<void> {
    await this.change(settings => settings.uaUpdatePreset(preset));
  }
  async uaUpdateValue(value: number): Promise<void> {
    await this.change(settings => settings.uaUpdateValue(value));
  }
  /** Changes by the slider overlap. */
  private async change(work: (settings: TableCyclicMeasurementsSettings) => unknown): Promise<void> {
    if (!this.settings) return;
    this.changesInProgress++;
    try {
      await work(this.settings);
    } finally {
      this.changesInProgress--;
    }
  }

  // Regions

  get regionsInCalculation(): readonly ReadonlyRegion[] {
    return this.dataAccess.getRegionsForChannelAsRefs(this.channel);
  }
  get numberOfRegionsForColumn(): number {
    return this.regionsInCalculation.length;
  }
  get previewRegionIndex(): number {
    const { _previewRegionIndex: index, numberOfRegionsForColumn: count } = this;
    return count === 0 ? 0 : ((index % count) + count) % count;
  }
  get moreThanOneRegion(): boolean {
    return this.numberOfRegionsForColumn > 1;
  }
  get regionNavigationDisplayString(): string {
    const { numberOfRegionsForColumn: count } = this;
    if (count === 0) return localise('table-calculation-properties.no-region', 'No region to preview');
    const [place, all] = [this.previewRegionIndex + 1, count].map(String);
    return localise('table-calculation-properties.region', 'Previewing region ${0} of ${1}', place, all);
  }
  @action updatePreviewRegionIndex(direction: 'increment' | 'decrement'): void {
    if (this.numberOfRegionsForColumn === 0) return;
    this._previewRegionIndex += direction === 'increment' ? 1 : -1;
    this._previewRegionIndex = this.previewRegionIndex;
  }

  // Preview

  /** Of the previewed region's recording. All cyclic measurements of a signal find the same cycles, so any of them will do. */
  get rangeCalcsForColumn(): readonly ColumnRangeCalculation[] {
    const { regionType, title, unit } = this.channel;
    const descriptor = this.dataAccess.calcDescriptors
      .getArray(regionType, title, unit)
      .find(({ category, calcForEachDataset }) => category === kCyclicMeasurementsClass && !calcForEachDataset.isEmpty);
    const region = this.regionsInCalculation[this.previewRegionIndex];
    if (!descriptor || !region) return [];
    return region.signalSet.signals.flatMap(
      ({ displayName, subject }) =>
        (displayName === title && descriptor.getCalcForDataset(region.dataset, subject.name)) || [],
    );
  }
  get preview(): TableDataPreviewModel | undefined {
    return this.shown.current;
  }
  updatePreview(): void {
    if (this.changesInProgress > 0) return;
    const region = this.regionsInCalculation[this.previewRegionIndex];
    const [calculation, ...others] = this.rangeCalcsForColumn;
    if (others.length > 0) console.warn('Ignoring RangeCalcs for subjects other than the 1st!!');
    if (!region || !calculation) {
      this.shown.show(undefined);
      return;
    }
    if (this.preview?.region !== region) {
      this.shown.show(TableDataPreviewModel.make(region, region.dataset.signals.findAll(this.channel.title)));
    }
    this.preview?.followCycles(calculation, this.dataAccess);
  }
}
