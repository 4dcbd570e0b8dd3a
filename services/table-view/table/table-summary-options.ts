import { list, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { action, observableRef } from 'mobx';
import { getSummaryCalculationsStore, type SummaryCalculation } from './summary-calculations';

/** Which summaries stand under each group, in the order in which they were chosen. */
@persistableClass('TableSummaryOptions')
export class TableSummaryOptions extends Persistable {
  /** Replaced at every change. */
  @varnSerializable(list()) @observableRef accessor enabledSummaryNames: readonly string[] = ['Mean'];

  constructor(readonly store = getSummaryCalculationsStore()) {
    super();
  }

  private find(name: string): SummaryCalculation | undefined {
    return this.store.items.find(item => item.name === name);
  }
  get enabledSummaries(): readonly SummaryCalculation[] {
    return this.enabledSummaryNames.map(name => {
      const summary = this.find(name);
      if (!summary) throw new Error();
      return summary;
    });
  }
  hasEnabled(name: string): boolean {
    return this.enabledSummaryNames.includes(name);
  }
  @action setEnabled(name: string, enabled: boolean): void {
    if (!enabled) {
      this.enabledSummaryNames = this.enabledSummaryNames.filter(other => other !== name);
      return;
    }
    if (!this.find(name)) {
      throw new Error(
        `Cannot enable group summary calculation with name: ${name} because it is not a known calculation.`,
      );
    }
    if (!this.hasEnabled(name)) this.enabledSummaryNames = [...this.enabledSummaryNames, name];
  }
  /** Names that the given order lacks go to the end. */
  @action sortAs(names: readonly string[]): void {
    const placeOf = (name: string) => (names.includes(name) ? names.indexOf(name) : names.length);
    this.enabledSummaryNames = this.enabledSummaryNames.toSorted((a, b) => placeOf(a) - placeOf(b));
  }
}
