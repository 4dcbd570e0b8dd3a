import type { Constructor } from 'libs/varn-mixins/constructor';
import { type HasSelection, SelectionPropertiesModel } from 'services/chart/properties/selection-properties-model';

export interface UnitConversionCallbacks {
  onSetPoint1(value: number): void;
  onSetPoint2(value: number): void;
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
  get value(): string {
    return this.calculation?.value ?? '';
  }
  get isCalculating(): boolean {
    return this.calculation?.mIsCalculating ?? true;
  }
  /** The text is rounded. */
  private get exactValue(): number | undefined {
    return this.isCalculating ? undefined : this.calculation?.exactValue;
  }

  onSetPoint1(): void {
    if (this.exactValue !== undefined) this.callbacks.onSetPoint1(this.exactValue);
  }
  onSetPoint2(): void {
    if (this.exactValue !== undefined) this.callbacks.onSetPoint2(this.exactValue);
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
