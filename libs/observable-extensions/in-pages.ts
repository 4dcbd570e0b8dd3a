import { computed, type IComputedValue } from 'mobx';
import { arraysContainSameObjects } from './custom-comparers';

const kPageSize = 64;

interface Page<Value, Result> {
  readonly values: readonly Value[];
  readonly results: IComputedValue<readonly Result[]>;
}

/**
 * What is worked out from a list in which few values come, go or move at a time, in its order. Each page of them is observed
 * apart from the others, so that one more costs what its own page costs, however many there are and wherever it stands.
 */
export function inPages<Value, Result>(
  getValues: () => readonly Value[],
  work: (values: readonly Value[]) => readonly Result[],
): IComputedValue<readonly Result[]> {
  let pages: readonly Page<Value, Result>[] = [];
  return computed(() => {
    pages = divide(getValues(), pages, work);
    return pages.flatMap(({ results }) => results.get());
  });
}

function divide<Value, Result>(
  values: readonly Value[],
  formerPages: readonly Page<Value, Result>[],
  work: (values: readonly Value[]) => readonly Result[],
): readonly Page<Value, Result>[] {
  const former = new Map(formerPages.map(page => [page.values[0], page]));
  const pages: Page<Value, Result>[] = [];
  for (let start = 0; start < values.length; ) {
    // Up to where another page begins, which may still hold. One that has grown too long is parted.
    let end = start + 1;
    while (end < values.length && end - start < 2 * kPageSize && !former.has(values[end] as Value)) end++;
    if (end - start === 2 * kPageSize) end = start + kPageSize;
    const own = values.slice(start, end);
    const known = former.get(own[0] as Value);
    pages.push(
      known && arraysContainSameObjects(known.values, own)
        ? known
        : { values: own, results: computed(() => work(own)) },
    );
    start = end;
  }
  return pages;
}
