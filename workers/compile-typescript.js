/**
 * Compiles a plug-in: `node compile-typescript.js "'entry.ts'" "'output folder'"`. Writes what the compiler has to say, one
 * message a line, and nothing else. A plug-in with messages has no output: it would run with a fault that its author can see.
 */
import { spawnSync } from 'node:child_process';
import fs from 'node:fs';
import { builtinModules, createRequire } from 'node:module';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const [entry, output] = process.argv.slice(2).map(word => word.replace(/^'|'$/g, ''));
const { resolve } = createRequire(import.meta.url);
const compiler = path.join(path.dirname(resolve('typescript/package.json')), 'bin', 'tsc');
/** Those of plug-ins for devices, which run in the engine. Others keep to what browsers have, whose timers are numbers. */
const importsNode = new RegExp(`(from|import|require\\()\\s*['"](node:|(${builtinModules.join('|')})['"])`);
const usesNode = fs
  .readdirSync(path.dirname(entry), { recursive: true })
  .some(
    file => file.endsWith('.ts') && importsNode.test(fs.readFileSync(path.join(path.dirname(entry), file), 'utf8')),
  );
const libraries = path.join(path.dirname(fileURLToPath(import.meta.url)), 'plug-in-libraries.d.ts');

const options = {
  target: 'es2023',
  module: 'commonjs',
  moduleResolution: 'bundler',
  esModuleInterop: true,
  resolveJsonModule: true,
  allowJs: true,
  // The fields of a class must not hide what its base has set.
  useDefineForClassFields: false,
  strict: false,
  skipLibCheck: true,
  noEmitOnError: true,
  rootDir: path.dirname(entry),
  outDir: output,
};
const words = Object.entries(options).flatMap(([name, value]) => [`--${name}`, String(value)]);

fs.mkdirSync(output, { recursive: true });
const { stdout, stderr, error, status } = spawnSync(
  process.execPath,
  // What else the computer has installed is no part of the plug-in.
  [
    compiler,
    '--ignoreConfig',
    '--pretty',
    'false',
    '--types',
    usesNode ? path.dirname(resolve('@types/node/package.json')) : '',
    ...words,
    `./${path.basename(entry)}`,
    libraries,
  ],
  { cwd: path.dirname(entry), encoding: 'utf8', maxBuffer: Number.POSITIVE_INFINITY },
);
if (error) throw error;
const said = stdout.trim();
if (status !== 0 && !said) throw new Error(stderr || `The compiler ended with ${status}.`);
if (said) process.stdout.write(`${said}\n`);
