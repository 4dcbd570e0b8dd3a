/** What can be worked out of a range of a signal, group by group in the order of lists. */
import { kRangeClasses } from 'engine/functions/ranges/range-classes';
import { kMetadataCategoryStimulator, type MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { computedStruct, observableRef } from 'mobx';

export interface DataCalculation {
  /** Stored in projects. */
  readonly className: string;
  readonly name: string;
  readonly groupName: string;
  readonly tooltip: string;
  /** From that of the signal, both without a prefix. Absent where only the values know it. */
  readonly unit?: (signalUnit: string) => string;
  /** Of calculations that read what is written on a region. */
  readonly metadataCategory?: string;
  readonly metadataCategoryName?: string;
}

export interface DataCalculationGroup {
  readonly name: string;
  readonly calculations: readonly DataCalculation[];
}

/** By class. Their results are counts or texts, which have no decimal places. */
export const nonDecimalCalculations: ReadonlySet<string> = new Set([
  'Cycle Count',
  'Comment Count',
  'Full Comment Text',
]);

const kMetadataCategoryNames: Readonly<Record<string, string>> = { [kMetadataCategoryStimulator]: 'Stimulator' };

function groupOf(name: string, calculations: readonly DataCalculation[]): DataCalculationGroup {
  return { name, calculations: calculations.filter(({ groupName }) => groupName === name) };
}

class DataCalculationsStore {
  private readonly calculations: readonly DataCalculation[] = kRangeClasses.map(
    ({ className, groupName, description, unit }) => ({
      className,
      name: className,
      groupName,
      tooltip: description,
      unit,
    }),
  );
  private readonly groups = [...new Set(this.calculations.map(({ groupName }) => groupName))].map(name =>
    groupOf(name, this.calculations),
  );

  /** Gives what is written on the regions of the open project. */
  @observableRef accessor getMetadataKeys: () => readonly MetadataKeyEntry[] = () => [];

  /**
   * One for each of these. The engine does not know them: the table reads them itself. The keys are looked up anew with all
   * that arrives while recording; only other ones are news.
   */
  @computedStruct private get metadataCalculations(): readonly DataCalculation[] {
    return this.getMetadataKeys().flatMap(({ name, category }) => {
      const metadataCategoryName = kMetadataCategoryNames[category];
      if (!metadataCategoryName || this.calculations.some(({ className }) => className === name)) return [];
      const groupName = 'Region Metadata';
      return { className: name, name, groupName, tooltip: '', metadataCategory: category, metadataCategoryName };
    });
  }
  get calculationGroups(): readonly DataCalculationGroup[] {
    const { metadataCalculations } = this;
    if (metadataCalculations.length === 0) return this.groups;
    return [...this.groups, groupOf('Region Metadata', metadataCalculations)];
  }

  getCalculationClass(className: string): DataCalculation | undefined {
    const isMeant = (calculation: DataCalculation) => calculation.className === className;
    return this.calculations.find(isMeant) ?? this.metadataCalculations.find(isMeant);
  }
  getClassName(name: string): string | undefined {
    return this.getCalculationClass(name)?.className; // they are the same
  }
}

const store = new DataCalculationsStore();
export const getDataCalculationsStore = (): DataCalculationsStore => store;
