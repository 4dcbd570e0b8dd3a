import type { RangeCalculation } from './range-calculation';

/** The range calculations of one dataset, which must hear of everything that makes their results void. */
export class RangeCalculations {
  private readonly all = new Set<RangeCalculation>();

  add(calculation: RangeCalculation): void {
    this.all.add(calculation);
  }

  remove(calculation: RangeCalculation): void {
    this.all.delete(calculation);
  }

  /** `ids` are the channels concerned, absent for all. */
  changed(reason: number, ids?: readonly string[]): void {
    for (const calculation of this.all) calculation.changed(reason, ids);
  }

  channelsChanged(): void {
    for (const calculation of this.all) calculation.channelsChanged();
  }

  serviceReplaced(): void {
    for (const calculation of this.all) calculation.serviceReplaced();
  }

  grown(block: number, seconds: number, isEnded: boolean): void {
    for (const calculation of this.all) calculation.grown(block, seconds, isEnded);
  }
}
