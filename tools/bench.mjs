// Runs benchmarks and prints their figures beside their budgets: npm run bench [NAME …] [-- --json]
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
const helpers = ['figure', 'set-up'];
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

function print({ name, value, unit, budget, isMinimum = false }) {
  const state = (isMinimum ? value >= budget : value <= budget) ? 'ok' : 'over';
  const rounded = Number(value.toPrecision(3));
  if (json) console.log(JSON.stringify({ name, value: rounded, unit, budget, state }));
  else
    console.log(
      `${name.padEnd(28)} ${rounded} ${unit} (budget ${isMinimum ? 'at least ' : ''}${budget} ${unit}): ${state}`,
    );
}
