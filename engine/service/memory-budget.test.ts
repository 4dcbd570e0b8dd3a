import { expect, test } from 'vitest';
import { BudgetedMap, MemoryBudget } from './memory-budget';

test('what was used longest ago gives way, in whatever cache it is', () => {
  const budget = new MemoryBudget(100);
  const [chunks, events] = [new BudgetedMap<string, number>(budget), new BudgetedMap<number, string>(budget)];
  chunks.set('a', 1, 40);
  events.set(1, 'one', 40);
  expect(chunks.get('a')).toBe(1);

  chunks.set('b', 2, 40);
  expect([chunks.get('a'), chunks.get('b'), events.get(1)]).toEqual([1, 2, undefined]);
  expect(budget.usedBytes).toBe(80);

  chunks.set('a', 3, 10);
  chunks.delete('b');
  expect(budget.usedBytes).toBe(10);
});

test('what grows makes others give way, never itself', () => {
  const budget = new MemoryBudget(100);
  const gone: string[] = [];
  const growing = budget.keep(10, () => gone.push('growing'));
  budget.keep(20, () => gone.push('other'));
  growing.resize(150);
  expect([gone, budget.usedBytes]).toEqual([['other'], 150]);

  budget.keep(5, () => gone.push('small'));
  expect([gone, budget.usedBytes]).toEqual([['other', 'growing'], 5]);
  growing.free();
  expect(budget.usedBytes).toBe(5);
});
