import { Persistable, persistableClass } from 'libs/persistence/index';
import { action, observable } from 'mobx';

export interface SearchableCalculation {
  readonly name: string;
  readonly description?: string;
  readonly aliases?: readonly string[];
  readonly categories?: readonly string[];
}

/** Finds calculation functions by what a user types, the best ones first. Capitals make no difference. */
@persistableClass('CalculationSearchModel')
export class CalculationSearchModel extends Persistable {
  @observable accessor search = '';

  @action setSearch(search: string): void {
    this.search = search;
  }

  /** The characters may stand apart, in their order. */
  fuzzySearch(searchIn: string, searchFor: string): boolean {
    const text = searchIn.toLowerCase();
    let from = 0;
    for (const character of searchFor.toLowerCase()) {
      const found = text.indexOf(character, from);
      if (found < 0) return false;
      from = found + character.length;
    }
    return true;
  }

  nameStartsWith({ name }: SearchableCalculation): boolean {
    return name.toLowerCase().startsWith(this.search.toLowerCase());
  }
  matchingName({ name }: SearchableCalculation): boolean {
    return this.fuzzySearch(name, this.search);
  }
  matchingDescription({ description }: SearchableCalculation): boolean {
    return description !== undefined && this.isContainedIn(description);
  }
  matchingAlias({ aliases }: SearchableCalculation): boolean {
    return aliases?.some(alias => this.isContainedIn(alias)) ?? false;
  }
  matchingCategory({ categories = [] }: SearchableCalculation): boolean {
    return this.fuzzySearch(categories.join(','), this.search);
  }

  /** Equally good ones keep their order. */
  filter<Item extends SearchableCalculation>(items: readonly Item[]): readonly Item[] {
    if (this.search === '') return items;
    return items
      .filter(
        item =>
          this.matchingName(item) ||
          this.matchingDescription(item) ||
          this.matchingAlias(item) ||
          this.matchingCategory(item),
      )
      .toSorted((a, b) => this.score(b) - this.score(a));
  }

  private score(item: SearchableCalculation): number {
    const ofName = this.nameStartsWith(item) ? (this.matchingAlias(item) ? 2 : 3) : this.matchingName(item) ? 1 : 0;
    return ofName + (this.matchingDescription(item) ? 1 : 0);
  }
  private isContainedIn(text: string): boolean {
    return text.toLowerCase().includes(this.search.toLowerCase());
  }
}
