// Runs benchmarks and prints their figures beside their limits: npm run bench [NAME …] [-- --json]
// `npm run bench:limits` runs those whose limit is measured in the same run, so that they say something on a busy machine, too.
//
// To add one, put bench/NAME.ts there with a function that measures and gives its figures:
//
//     import type { Figure } from './figure';
//
//     export default async function measure(): Promise<Figure[]> {
//       …
//       return [{ name: 'undoable-action', value: 3.2, unit: 'ms', budget: 5 }];
//     }
//
// It runs in Node.js with `getHost()` on a temporary folder and may start the real program with `App` of e2e/app.ts. It is
// compiled as the program is, so its figures are those of the program. Warm up first, and give a median rather than a mean.
import fs from 'node:fs';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { build, loadConfigFromFile } from 'vite';

process.chdir(path.dirname(path.dirname(fileURLToPath(import.meta.url))));
const helpers = ['figure', 'set-up', 'window'];
const { values, positionals } = parseArgs({ allowPositionals: true, options: { json: { type: 'boolean' } } });
// npm keeps "--json" to itself when it stands before "--".
const json = values.json || process.env.npm_config_json === 'true';
const known = fs.readdirSync('bench').flatMap(file => (file.endsWith('.ts') ? [file.slice(0, -3)] : []));
const all = known.filter(name => !helpers.includes(name) && !name.endsWith('.test'));
const names = positionals.length ? positionals : all;
const unknown = names.find(name => !all.includes(name));
if (unknown) {
  console.error(`There is no benchmark "${unknown}", only: ${all.join(', ')}.`);
  process.exit(2);
}

await import('./build.mjs');
const outDir = path.resolve('dist', `bench-${process.pid}`);
process.on('exit', () => fs.rmSync(outDir, { recursive: true, force: true }));
const { config } = await loadConfigFromFile({ command: 'build', mode: 'node' });
config.build.outDir = outDir;
config.build.rolldownOptions.input = Object.fromEntries(['set-up', ...names].map(name => [name, `bench/${name}.ts`]));
await build({ ...config, configFile: false, logLevel: 'error' });
const load = name => import(pathToFileURL(path.join(outDir, `${name}.js`)).href);

if (!json) printRow('', 'ours', 'limit', 'ratio', '');
let failed = false;
const { setUp } = await load('set-up');
for (const name of names) {
  const cleanUp = setUp();
  try {
    const { default: measure } = await load(name);
    for (const figure of await measure()) print(figure);
  } catch (error) {
    failed = true;
    console.error(`${name} failed:`, error);
  }
  cleanUp();
}
process.exit(failed ? 1 : 0);

function print({ name, value, unit, budget, isMinimum = false, measured }) {
  const state = (isMinimum ? value >= budget : value <= budget) ? 'ok' : 'over';
  const round = number => Number(number.toPrecision(3));
  if (json) {
    console.log(JSON.stringify({ name, value: round(value), unit, budget, state, measured }));
    return;
  }
  const limit = `at ${isMinimum ? 'least' : 'most'} ${budget}`;
  const columns = measured
    ? [
        `${round(measured.ours)} ${measured.unit}`,
        `${round(measured.limit)} ${measured.unit}`,
        `${round(value)} ${unit}, ${limit}`,
      ]
    : [`${round(value)} ${unit}`, `${limit} ${unit}`, ''];
  printRow(name, ...columns, state);
}

function printRow(name, ours, limit, ratio, state) {
  console.log([name.padEnd(26), ours.padEnd(18), limit.padEnd(24), ratio.padEnd(32), state].join(' ').trimEnd());
}
