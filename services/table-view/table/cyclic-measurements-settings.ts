import { presentHeight } from 'engine/functions/cycles/former-heights';
import { presetForSignal } from 'engine/functions/cycles/preset-for-signal';
import { findCyclePreset, kCyclePresets, kDefaultCyclePreset } from 'engine/functions/cycles/presets';
import type { SelectDropdownOptions } from 'libs/components/select-dropdown';
import { map, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { RangeCalculationImpl } from 'libs/range-calc/range-calculation';
import { userAction } from 'libs/undohistory/index';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { SetTableCMDetectionAction, SetTableCMPresetAction } from './cyclic-measurements-actions';
import { TableCalculationSettings } from './table-calculation-settings';
import type { ColumnRangeCalculation } from './table-definitions';

/** Its threshold is a difference between values. */
export const kHeightPreset = 'General - Height';

/** Presets whose detection value is a threshold in the unit of the signal. For all others it is a peak height. */
export const kThresholdPresets: readonly string[] = [
  'General - Simple threshold',
  'General - Peak after threshold',
  kHeightPreset,
];

/** What the user can choose. */
export const CyclicMeasurementsChoiceSchema = z.object({
  activePreset: z.string(),
  threshold: z.number(),
  minPeakHeights: z.record(z.string(), z.number()),
});
export type CyclicMeasurementsChoice = z.infer<typeof CyclicMeasurementsChoiceSchema>;

class TableCyclicMeasurementsSettingsV1 extends Persistable {
  @varnSerializable() accessor activePreset = kDefaultCyclePreset.name;
  @varnSerializable() accessor threshold = 0;
  /** Of all presets. */
  @varnSerializable() accessor minPeakHeight: number | undefined;
}

/**
 * How cycles are found in a signal. A peak height belongs to the preset for which it was chosen; the threshold, which is in the
 * unit of the signal, serves all presets that have one.
 */
@persistableClass(
  'TableCyclicMeasurementsSettings',
  [],
  [
    { version: 1, schema: TableCyclicMeasurementsSettingsV1 },
    {
      version: 2,
      upgrade: (settings: TableCyclicMeasurementsSettings & TableCyclicMeasurementsSettingsV1) => {
        const { activePreset, hasThreshold, minPeakHeight } = settings;
        if (!hasThreshold && minPeakHeight !== undefined) settings.minPeakHeights = { [activePreset]: minPeakHeight };
      },
    },
    {
      version: 3,
      upgrade: (settings: TableCyclicMeasurementsSettings) => {
        const heights = Object.entries(settings.minPeakHeights);
        settings.minPeakHeights = Object.fromEntries(
          heights.map(([name, height]) => [name, presentHeight(name, height)]),
        );
      },
    },
  ],
)
export class TableCyclicMeasurementsSettings extends TableCalculationSettings {
  @varnSerializable() @observable accessor activePreset: string = kDefaultCyclePreset.name;
  @varnSerializable() @observable accessor threshold = 0;
  /** By preset, in standard deviations; those that are absent have the preset's own. Replaced at every change. */
  @varnSerializable(map()) @observableRef accessor minPeakHeights: Readonly<Record<string, number>> = {};

  /** The general preset would count the T waves of an ECG too. */
  static forSignal(title: string): TableCyclicMeasurementsSettings {
    const activePreset = presetForSignal(title) ?? kDefaultCyclePreset.name;
    return Object.assign(new TableCyclicMeasurementsSettings(), { activePreset });
  }

  get hasThreshold(): boolean {
    return kThresholdPresets.includes(this.activePreset);
  }
  get value(): number {
    const { hasThreshold, threshold, minPeakHeights, activePreset } = this;
    return hasThreshold ? threshold : (minPeakHeights[activePreset] ?? findCyclePreset(activePreset).value);
  }
  get choice(): CyclicMeasurementsChoice {
    const { activePreset, threshold, minPeakHeights } = this;
    return { activePreset, threshold, minPeakHeights: { ...minPeakHeights } };
  }
  get dropdownOptions(): SelectDropdownOptions[] {
    return kCyclePresets.map(({ name }) => ({ id: name, value: name }));
  }

  async choose(choice: CyclicMeasurementsChoice): Promise<void> {
    this.set(() => Object.assign(this, choice));
    await this.pushToRangeCalcs();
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
      else this.minPeakHeights = { ...this.minPeakHeights, [this.activePreset]: value };
    });
    await this.pushToRangeCalcs();
  }
  @action private set(change: () => unknown): void {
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
