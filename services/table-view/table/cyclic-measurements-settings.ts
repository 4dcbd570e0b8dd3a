import { findCyclePreset, kCyclePresets, kDefaultCyclePreset } from 'engine/functions/cycles/presets';
import type { SelectDropdownOptions } from 'libs/components/select-dropdown';
import { persistableClass, varnSerializable } from 'libs/persistence/index';
import { RangeCalculationImpl } from 'libs/range-calc/range-calculation';
import { userAction } from 'libs/undohistory/index';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { action, observable } from 'mobx';
import { SetTableCMDetectionAction, SetTableCMPresetAction } from './cyclic-measurements-actions';
import { TableCalculationSettings } from './table-calculation-settings';
import type { ColumnRangeCalculation } from './table-definitions';

/** Presets whose detection value is a threshold in the unit of the signal. For all others it is a peak height. */
export const kThresholdPresets: readonly string[] = [
  'General - Simple threshold',
  'General - Peak after threshold',
  'General - Height',
];

/** How cycles are found in a signal. Threshold and peak height are kept apart, so that a change of preset loses neither. */
@persistableClass('TableCyclicMeasurementsSettings')
export class TableCyclicMeasurementsSettings extends TableCalculationSettings {
  @varnSerializable() @observable accessor activePreset: string = kDefaultCyclePreset.name;
  @varnSerializable() @observable accessor threshold = 0;
  /** In standard deviations; absent while the preset's own is good. */
  @varnSerializable() @observable accessor minPeakHeight: number | undefined;

  get hasThreshold(): boolean {
    return kThresholdPresets.includes(this.activePreset);
  }
  get value(): number {
    return this.hasThreshold ? this.threshold : (this.minPeakHeight ?? findCyclePreset(this.activePreset).value);
  }
  get dropdownOptions(): SelectDropdownOptions[] {
    return kCyclePresets.map(({ name }) => ({ id: name, value: name }));
  }

  async updatePreset(preset: string): Promise<void> {
    this.set(() => {
      this.activePreset = preset;
    });
    await this.pushToRangeCalcs();
  }
  async updateValue(value: number): Promise<void> {
    this.set(() => {
      if (this.hasThreshold) this.threshold = value;
      else this.minPeakHeight = value;
    });
    await this.pushToRangeCalcs();
  }
  @action private set(change: () => void): void {
    change();
  }

  override async pushToRangeCalcs(): Promise<void> {
    const { descriptor, dataAccess } = this;
    if (!descriptor || !dataAccess) return;
    const { regionType, title, unit } = descriptor.channel;
    const columns = dataAccess.calcDescriptors.getArray(regionType, title, unit);
    const concerned = columns.filter(({ category }) => category === descriptor.category);
    await Promise.all(
      concerned.flatMap(({ calcForEachDataset }) =>
        [...calcForEachDataset.values()].map(calculation => this.pushSettingsToSpecificRangeCalc(calculation)),
      ),
    );
  }
  override async pushSettingsToSpecificRangeCalc(calculation: ColumnRangeCalculation): Promise<void> {
    if (calculation instanceof RangeCalculationImpl) {
      await calculation.setCyclicMeasurementsPreset(this.activePreset, this.value);
    }
  }

  @userAction uaUpdatePreset(preset: string) {
    const inputs = { preset, original: this.activePreset, targetDescription: String(this.descriptor) };
    return new SetTableCMPresetAction({ project: this.project ?? getProjectOrThrow(), inputs });
  }
  @userAction uaUpdateValue(value: number) {
    const inputs = { value, original: this.value, targetDescription: String(this.descriptor) };
    return new SetTableCMDetectionAction({ project: this.project ?? getProjectOrThrow(), inputs });
  }
}

export const isCyclicMeasurementsTableSettings = (settings: unknown): settings is TableCyclicMeasurementsSettings =>
  Boolean((settings as Partial<TableCyclicMeasurementsSettings> | undefined)?.activePreset);
