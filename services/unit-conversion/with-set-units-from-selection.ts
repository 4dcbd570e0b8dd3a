import type { MeasuredValue } from 'libs/chart-dataset/unit-creator';
import { stripUnitsPrefix } from 'libs/range-calc/units-text';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { type HasSelection, SelectionPropertiesModel } from 'services/chart/properties/selection-properties-model';

export interface UnitConversionCallbacks {
  onSetPoint1(value: MeasuredValue): void;
  onSetPoint2(value: MeasuredValue): void;
}

/** The mean of what is selected, for the two points of a unit conversion. */
export class SelectionUnitConversionPopupModel {
  private readonly properties: SelectionPropertiesModel;

  constructor(
    channels: HasSelection,
    private readonly callbacks: UnitConversionCallbacks,
  ) {
    this.properties = new SelectionPropertiesModel(() => channels);
    this.properties.onDidFirstShow();
  }

  private get calculation() {
    const zorbelId = this.properties.activeSelection?.signalSet.ids[0]?.zorbelId;
    return zorbelId === undefined ? undefined : this.properties.signalValues.get(zorbelId);
  }
  /** With its unit, which may have another prefix than the conversion. */
  get value(): string {
    const { value = '', units = '' } = this.calculation ?? {};
    return `${value} ${units}`.trim();
  }
  get isCalculating(): boolean {
    return this.calculation?.mIsCalculating ?? true;
  }
  /** Not the text, which is rounded. */
  private get measured(): MeasuredValue | undefined {
    const { exactValue: value, absoluteUnits, unitPrefix: prefix } = this.calculation ?? {};
    if (this.isCalculating || value === undefined || absoluteUnits === undefined || prefix === undefined)
      return undefined;
    return { value, prefix, unprefixedUnitName: stripUnitsPrefix(absoluteUnits, prefix) };
  }

  onSetPoint1(): void {
    if (this.measured) this.callbacks.onSetPoint1(this.measured);
  }
  onSetPoint2(): void {
    if (this.measured) this.callbacks.onSetPoint2(this.measured);
  }
  dispose(): void {
    this.properties.dispose();
  }
}

/** Lets lanes show the value of a selection beside it, with buttons that take it as a point. */
export const withSetUnitsFromSelection =
  () =>
  <Base extends Constructor<HasSelection & { dispose(): void }>>(BaseClass: Base) =>
    class WithSetUnitsFromSelection extends BaseClass {
      unitConversionPopup: SelectionUnitConversionPopupModel | undefined;

      setUnitConversionCallbacks(callbacks: UnitConversionCallbacks): void {
        this.unitConversionPopup?.dispose();
        this.unitConversionPopup = new SelectionUnitConversionPopupModel(this, callbacks);
      }
      override dispose(): void {
        this.unitConversionPopup?.dispose();
        super.dispose();
      }
    };
