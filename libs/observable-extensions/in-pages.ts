import { compareShallow, computed, type IComputedValue, untracked } from 'mobx';

const kPageSize = 64;

interface Page<Value, Result> {
  readonly values: readonly Value[];
  readonly results: IComputedValue<readonly Result[]>;
}

/**
 * What is worked out from the values of a map to which one is added after the other, in the order of the map. Each page of them is
 * observed apart from the others, so that one more costs what its own page costs, however many there are. A key keeps its value
 * until it goes.
 */
export function inPages<Value, Result>(
  getMap: () => ReadonlyMap<string, Value>,
  work: (values: readonly Value[]) => readonly Result[],
): IComputedValue<readonly Result[]> {
  let pages: readonly Page<Value, Result>[] = [];
  return computed(() => {
    const map = getMap();
    void map.keys(); // which tells of those that come and go
    const values = untracked(() => [...map.values()]);
    pages = Array.from({ length: Math.ceil(values.length / kPageSize) }, (_, index) => {
      const own = values.slice(index * kPageSize, (index + 1) * kPageSize);
      const known = pages[index];
      return known && compareShallow(known.values, own) ? known : { values: own, results: computed(() => work(own)) };
    });
    return pages.flatMap(({ results }) => results.get());
  });
}
