// Builds the program when something has changed since the last build. Each build is a folder of its own in dist, which
// nothing changes afterwards, since programs may be running from it; dist/current leads to the newest one.
// --force builds in any case, --development makes a build that takes the option --dev-server.
import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { copyPackages } from './copy-packages.mjs';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const dist = path.join(root, 'dist');
const current = path.join(dist, 'current');
const lock = path.join(dist, 'building');
/** What the program reads as it stands here. */
const asTheyAre = ['package.json', 'release-notes.md', 'LICENSE', 'docs/plug-ins.md', 'plugins', 'workers'];
const sources = ['app', 'engine', 'shell', 'libs', 'services', 'modules', ...asTheyAre];
const settings = ['package-lock.json', 'tsconfig.json', 'vite.config.ts', 'aliases.ts', 'entries.ts'];
const tools = ['tools/build.mjs', 'tools/copy-packages.mjs', 'tools/main-page-chunks.ts', 'tools/preload-entry.ts'];
const development = process.argv.includes('--development');

/**
 * Names, sizes and times of everything that goes into the build: quick to read, and any change shows in it. The database is
 * compiled for one version of Node.js.
 */
function digest() {
  const hash = createHash('sha1').update(`${development} ${process.arch} ${process.versions.modules}`);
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

/** Builds are named by their sources. The time behind that tells two of the same apart. */
const nameOf = sourcesDigest => sourcesDigest.slice(0, 12);
const isBuild = name => /^[0-9a-f]{12}-/.test(name);
const currentName = () => (fs.existsSync(current) ? path.basename(fs.readlinkSync(current)) : '');
const isBuilt = () => currentName().startsWith(`${nameOf(digest())}-`);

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

async function build(mode, folder) {
  const vite = path.join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  // The pages and the programs are built at once, which Vite would refuse: the lock above is the one that counts.
  const words = ['build', '--bypass-lock', '--mode', mode, '--logLevel', 'warn', '--outDir', folder, '--emptyOutDir'];
  const code = await new Promise(done =>
    spawn(process.execPath, [vite, ...words], { cwd: root, stdio: ['ignore', 2, 2] }).on('exit', done),
  );
  if (code !== 0) throw new Error(`The build of the ${path.basename(folder)} failed.`);
}

/** The newest build stays, also when it is about to be replaced: somebody may just be starting it. */
function removeUnusedBuilds() {
  let running;
  try {
    running = execFileSync('ps', ['-ww', '-eo', 'args='], { encoding: 'utf8', maxBuffer: 1 << 28 });
  } catch {
    return; // Nobody can tell which are in use.
  }
  for (const name of fs.readdirSync(dist)) {
    const folder = path.join(fs.realpathSync(dist), name);
    if (isBuild(name) && name !== currentName() && !running.includes(folder + path.sep))
      fs.rmSync(folder, { recursive: true, force: true });
  }
}

function makeCurrent(name) {
  const next = `${current}.next`;
  fs.rmSync(next, { force: true });
  fs.symlinkSync(name, next, 'junction');
  if (process.platform === 'win32') fs.rmSync(current, { force: true }); // there a link takes nobody's place
  fs.renameSync(next, current);
}

/** What the program tells about itself. The main branch is no branch of work and so has no name here. */
function describeBuild(sourcesDigest) {
  const { version } = JSON.parse(fs.readFileSync(path.join(root, 'package.json'), 'utf8'));
  const head = fs.existsSync(path.join(root, '.git', 'HEAD'))
    ? fs.readFileSync(path.join(root, '.git', 'HEAD'), 'utf8')
    : '';
  const branch = /^ref: refs\/heads\/(.+)$/m.exec(head)?.[1];
  const buildNumber = sourcesDigest.slice(0, 7);
  return { version, ...(branch && branch !== 'main' && { branchName: branch }), buildNumber, development };
}

/** The web sites of whoever ships the program are not known here. */
function warnOfPlaceholders() {
  const file = path.join(root, 'libs', 'varn-config', 'web-hosts.json');
  const missing = Object.entries(JSON.parse(fs.readFileSync(file, 'utf8'))).filter(([, host]) =>
    /^$|\.example$/.test(host),
  );
  if (!missing.length) return;
  console.error(`Items of the Help menu lead nowhere until ${file} names your web sites. Missing:`);
  console.error(missing.map(([name]) => name).join(', '));
}

async function buildWhatChanged() {
  const force = process.argv.includes('--force');
  if (!force && isBuilt()) return;
  await takeLock();
  // Whoever held the lock may just have built the same.
  if (!force && isBuilt()) return;
  if (/[#?]/.test(root)) throw new Error(`Please rename the folder ${root}: with "#" or "?" it cannot be built.`);
  console.error('Building …');
  removeUnusedBuilds();
  const built = digest();
  const name = `${nameOf(built)}-${Date.now().toString(36)}`;
  const folder = path.join(dist, name);
  await Promise.all([build('production', path.join(folder, 'pages')), build('node', path.join(folder, 'node'))]);
  const isWanted = file => !/\.test\.tsx?$/.test(file);
  for (const part of asTheyAre) {
    fs.cpSync(path.join(root, part), path.join(folder, part), { recursive: true, filter: isWanted });
  }
  copyPackages(root, folder);
  fs.writeFileSync(path.join(folder, 'build.json'), JSON.stringify(describeBuild(built)));
  makeCurrent(name);
  warnOfPlaceholders();
}

await buildWhatChanged().catch(error => {
  if (['EACCES', 'EPERM', 'EROFS'].includes(error.code) && currentName()) {
    console.error(`The sources have changed, but you may not write to ${dist}: the former build is used.
Whoever owns that folder makes a new one with ./start.`);
    return;
  }
  console.error(error.message);
  process.exit(1);
});
