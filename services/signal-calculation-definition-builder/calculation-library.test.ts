import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { makeCalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { observable } from 'mobx';
import { expect, test, vi } from 'vitest';
import { CalculationLibraryModel, kAllCategories } from './calculation-library-model';
import { CalculationSearchModel } from './calculation-search-model';

const func = (name: string, more: object = {}) => ({ name, inputs: [], categories: ['Custom'], ...more });
const libraryOf = (...functions: ReturnType<typeof func>[]) =>
  new CalculationLibraryModel({ all: observable.map(functions.map(one => [one.name, one])) } as never, vi.fn());

test('the best matches of a search stand first', () => {
  const model = new CalculationSearchModel();
  const items = [
    func('Sum'),
    func('Median'),
    func('Mean', { aliases: ['me'] }),
    func('Meander', { description: 'Some text' }),
    func('Offset', { description: 'The mean of all' }),
    func('Time'),
  ];
  expect(model.filter(items)).toBe(items);
  model.setSearch('ME');
  expect(model.filter(items).map(({ name }) => name)).toEqual(['Meander', 'Median', 'Mean', 'Offset', 'Time']);
  expect([model.fuzzySearch('LowPass', 'lps'), model.fuzzySearch('LowPass', 'pl')]).toEqual([true, false]);
  expect(model.matchingCategory({ name: 'a', categories: ['Meters'] })).toBe(true);
  expect(model.matchingCategory({ name: 'a' })).toBe(false);
});

test('the library groups its functions, and shows those for developers only when asked', () => {
  const library = new CalculationLibraryModel(makeCalculationFunctions(), vi.fn());
  const groups = library.visibleFunctionsGroupedList;
  expect([...groups.keys()].slice(0, 3)).toEqual(['Arithmetic', 'Change over time', 'Cycles and events']);
  expect(groups.get('Filters')?.map(({ name }) => name)).toEqual(['BandPass', 'HighPass', 'LowPass', 'Notch']);
  library.setCategory('Smoothing');
  expect(library.visibleFunctionsList.map(({ name }) => name)).toEqual(['Smoothing', 'SmoothSeconds']);
  library.setCategory('Nothing');
  expect(library.currentCategory).toBe(kAllCategories);

  const names = () => libraryOf(func('Train'), func('')).functionsList.map(({ name }) => name);
  expect(names()).toEqual([]);
  getUserPreferencesStore().setUserPreference('allow-disallowed-calculations', true);
  expect(names()).toEqual(['Train']);
});

test('only the chosen function can be dragged', () => {
  const startDrag = vi.fn();
  const scale = func('Scale');
  const library = new CalculationLibraryModel({ all: observable.map([['Scale', scale]]) } as never, startDrag);
  library.setActiveFunction('Nothing');
  expect(library.currentFunction).toBeUndefined();
  library.setActiveFunction('Scale');
  library.functionsList[0]?.onStartDrag({ x: 1, y: 2 });
  library.currentFunction?.onStartDrag({ x: 3, y: 4 });
  expect(startDrag.mock.calls).toEqual([[expect.objectContaining({ name: 'Scale' }), { x: 3, y: 4 }]]);
});
