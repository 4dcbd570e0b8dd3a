// Builds what changed since the last build: the pages (dist/pages) and the programs for Node.js (dist/node).
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const sources = ['app', 'engine', 'shell', 'libs', 'services', 'modules', 'plugins'];
const settings = ['package-lock.json', 'tsconfig.json', 'vite.config.ts', 'aliases.ts', 'entries.ts'];
const stamp = path.join(root, 'dist', 'built-from');

/** Names, sizes and times of everything that goes into the build: quick to read, and any change shows in it. */
function digest() {
  const hash = createHash('sha1');
  const add = file => {
    const status = fs.statSync(file, { throwIfNoEntry: false });
    if (!status) return;
    if (status.isDirectory()) {
      for (const name of fs.readdirSync(file).sort()) add(path.join(file, name));
    } else if (!/\.test\.tsx?$/.test(file)) {
      hash.update(`${file}\0${status.size}\0${status.mtimeMs}\0`);
    }
  };
  for (const name of [...sources, ...settings]) add(path.join(root, name));
  return hash.digest('hex');
}

const current = digest();
const former = fs.existsSync(stamp) ? fs.readFileSync(stamp, 'utf8') : '';
if (current !== former || process.argv.includes('--force')) {
  console.error('Building …');
  fs.rmSync(stamp, { force: true });
  const vite = path.join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  for (const mode of ['production', 'node']) {
    execFileSync(process.execPath, [vite, 'build', '--mode', mode, '--logLevel', 'warn'], {
      cwd: root,
      stdio: ['ignore', 2, 2],
    });
  }
  fs.writeFileSync(stamp, current);
}
