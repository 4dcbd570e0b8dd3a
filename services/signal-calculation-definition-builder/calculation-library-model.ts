import { localise } from 'libs/localisation/localise';
import { kDisallowedFunctions } from 'libs/signal-calculation/calculation-interfaces';
import { belongsToCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { action, computed, observable, observableRef } from 'mobx';
import { allowingDisallowedCalculations } from 'services/channel-functions/channel-calculation-preferences';
import { CalculationLibraryFunctionModel, type StartDraggingFunction } from './calculation-library-function-model';
import { CalculationSearchModel } from './calculation-search-model';

export const kAllCategories = localise('calculation-library.all-categories', 'All categories');

type Entry = CalculationLibraryFunctionModel;

/** The functions from which calculations are built: by category, searched, and one of them chosen. */
export class CalculationLibraryModel {
  @observable accessor currentCategory = kAllCategories;
  @observableRef accessor currentFunction: Entry | undefined;
  readonly search = new CalculationSearchModel();

  constructor(
    private readonly functions: Pick<CalculationFunctions, 'all'>,
    private readonly setCurrentlyDraggingFunction: StartDraggingFunction,
  ) {}

  /** Also one that the lists leave out. An unknown name changes nothing. */
  @action setActiveFunction(name: string): void {
    const found = this.functions.all.get(name);
    if (found) this.currentFunction = new CalculationLibraryFunctionModel(found, this.setCurrentlyDraggingFunction);
  }
  @action setCategory(name: string): void {
    this.currentCategory = this.categoriesList.includes(name) ? name : kAllCategories;
  }

  /** The preference is asked anew whenever the catalogue changes. */
  @computed get functionsList(): readonly Entry[] {
    // What belongs to one calculation would change in others with that one.
    const isAllowed = (name: string) => allowingDisallowedCalculations() || !kDisallowedFunctions.includes(name);
    const byName = new Map<string, Entry>();
    for (const func of this.functions.all.values()) {
      const { name } = func;
      if (name && isAllowed(name) && !belongsToCalculation(func) && !byName.has(name))
        byName.set(name, new CalculationLibraryFunctionModel(func));
    }
    return [...byName.values()];
  }
  private get sortedFunctions(): readonly Entry[] {
    return this.functionsList.toSorted((a, b) => compareCodes(a.name.toUpperCase(), b.name.toUpperCase()));
  }

  get categoriesList(): readonly string[] {
    return [...new Set(this.functionsList.flatMap(({ categories }) => categories))];
  }
  get categoriesDropdownList(): readonly { id: string; value: string; selected?: boolean }[] {
    return [
      { id: kAllCategories, value: kAllCategories },
      ...this.categoriesList.map(name => ({ id: name, value: name, selected: name === this.currentCategory })),
    ];
  }

  get visibleFunctionsList(): readonly Entry[] {
    const { currentCategory } = this;
    const isShown = ({ categories }: Entry) =>
      currentCategory === kAllCategories || categories.includes(currentCategory);
    return this.search.filter(this.sortedFunctions.filter(isShown));
  }

  /** By their first categories, whichever category is chosen. Functions without one are for other functions to call. */
  get visibleFunctionsGroupedList(): ReadonlyMap<string, readonly Entry[]> {
    const groups = new Map<string, Entry[]>();
    for (const entry of this.search.filter(this.sortedFunctions)) {
      const category = primaryCategory(entry);
      if (category !== undefined) groups.set(category, [...(groups.get(category) ?? []), entry]);
    }
    return new Map([...groups].toSorted(([a], [b]) => a.localeCompare(b)));
  }
}

export const primaryCategory = ({ categories }: { categories?: readonly string[] }): string | undefined =>
  categories?.[0];

const compareCodes = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);
