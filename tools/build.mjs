// Builds what changed since the last build: the pages (dist/pages) and the programs for Node.js (dist/node).
// --force builds in any case, --development makes a build that takes the option --dev-server.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const dist = path.join(root, 'dist');
const stamp = path.join(dist, 'built-from');
const lock = path.join(dist, 'building');
const sources = ['app', 'engine', 'shell', 'libs', 'services', 'modules', 'plugins'];
const settings = ['package.json', 'package-lock.json', 'tsconfig.json', 'vite.config.ts', 'aliases.ts', 'entries.ts'];
const tools = ['tools/build.mjs', 'tools/main-page-chunks.ts', 'tools/preload-entry.ts'];
const development = process.argv.includes('--development');

/** Names, sizes and times of everything that goes into the build: quick to read, and any change shows in it. */
function digest() {
  const hash = createHash('sha1').update(String(development));
  const add = file => {
    const status = fs.statSync(file, { throwIfNoEntry: false });
    if (!status) return;
    if (status.isDirectory()) {
      for (const name of fs.readdirSync(file).sort()) add(path.join(file, name));
    } else if (!/\.test\.tsx?$/.test(file)) {
      hash.update(`${file}\0${status.size}\0${status.mtimeMs}\0`);
    }
  };
  for (const name of [...sources, ...settings, ...tools]) add(path.join(root, name));
  return hash.digest('hex');
}

const isBuilt = () => fs.existsSync(stamp) && fs.readFileSync(stamp, 'utf8') === digest();

/** One build at a time: two would write into each other's files. A lock whose owner is gone is taken over. */
async function takeLock() {
  fs.mkdirSync(dist, { recursive: true });
  for (;;) {
    try {
      fs.writeFileSync(lock, String(process.pid), { flag: 'wx' });
      process.on('exit', () => fs.rmSync(lock, { force: true }));
      return;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
      if (!isRunning(Number(fs.readFileSync(lock, { encoding: 'utf8', flag: 'a+' })))) fs.rmSync(lock, { force: true });
      else await wait(100);
    }
  }
}

function isRunning(processId) {
  try {
    return processId > 0 && process.kill(processId, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}

/** Into a folder beside the old one, which stays whole until the new one is. */
async function build(mode, name) {
  const next = path.join(dist, `${name}.next`);
  const vite = path.join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  // The pages and the programs are built at once, which Vite would refuse: the lock above is the one that counts.
  const words = ['build', '--bypass-lock', '--mode', mode, '--logLevel', 'warn', '--outDir', next, '--emptyOutDir'];
  const code = await new Promise(done =>
    spawn(process.execPath, [vite, ...words], { cwd: root, stdio: ['ignore', 2, 2] }).on('exit', done),
  );
  if (code !== 0) throw new Error(`The build of dist/${name} failed.`);
  fs.rmSync(path.join(dist, name), { recursive: true, force: true });
  fs.renameSync(next, path.join(dist, name));
}

/** What the program tells about itself. The main branch is no branch of work and so has no name here. */
function describeBuild() {
  const { version } = JSON.parse(fs.readFileSync(path.join(root, 'package.json'), 'utf8'));
  const head = fs.existsSync(path.join(root, '.git', 'HEAD'))
    ? fs.readFileSync(path.join(root, '.git', 'HEAD'), 'utf8')
    : '';
  const branch = /^ref: refs\/heads\/(.+)$/m.exec(head)?.[1];
  const buildNumber = digest().slice(0, 7);
  return { version, ...(branch && branch !== 'main' && { branchName: branch }), buildNumber, development };
}

async function buildWhatChanged() {
  const force = process.argv.includes('--force');
  if (!force && isBuilt()) return;
  await takeLock();
  // Whoever held the lock may just have built the same.
  if (!force && isBuilt()) return;
  console.error('Building …');
  const built = digest();
  fs.rmSync(stamp, { force: true });
  await Promise.all([build('production', 'pages'), build('node', 'node')]);
  fs.writeFileSync(path.join(dist, 'build.json'), JSON.stringify(describeBuild()));
  fs.writeFileSync(stamp, built);
}

await buildWhatChanged().catch(error => {
  console.error(error.message);
  process.exit(1);
});
