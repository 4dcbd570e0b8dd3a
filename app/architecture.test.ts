import fs from 'node:fs';
import { expect, test } from 'vitest';

test('every file and folder that ARCHITECTURE.md names is there', () => {
  const named = [...fs.readFileSync('ARCHITECTURE.md', 'utf8').matchAll(/`([^`\n]+)`/g)].map(match => match[1] ?? '');
  const paths = named.filter(name =>
    /^(app|bench|docs|e2e|engine|libs|modules|plugins|services|shell|tools|workers)\//.test(name),
  );
  expect(paths.length).toBeGreaterThan(50);
  expect(paths.filter(path => !/[*…]/.test(path) && !fs.existsSync(path))).toEqual([]);
});
