// @vitest-environment jsdom
import { autorun } from 'mobx';
import { expect, it } from 'vitest';
import { addToVarnStore, getVarnApi } from './varn-api';

it('tells readers of a name when it is published and replaced', () => {
  const seen: unknown[] = [];
  // `autorun` runs at once, so the first entry is read before anything has the name.
  const stop = autorun(() => seen.push(getVarnApi('project')));
  const [first, second] = [() => 'a', { name: 'b' }];
  addToVarnStore({ name: 'project', api: first });
  addToVarnStore({ name: 'project', api: second });
  stop();
  expect(seen[0]).toBeUndefined();
  // Identity, not equality: a function or object must come back as it was given, without a wrapper
  // around it.
  expect(seen[1]).toBe(first);
  expect(seen[2]).toBe(second);
  expect(window.__varn?.project).toBe(second);
});
