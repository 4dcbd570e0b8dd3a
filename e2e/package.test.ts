/*
 * Builds the Debian package, installs it into a temporary folder instead of the system, and starts
 * the program from there. The same package is installed a second time while that program runs, to
 * see that the running one can still load its files and that a new start works too. At the end the
 * packaged executable has to import a list of modules from its own folder.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runProgram, startApp } from './harness';

const shell = '__varnelMainWindow.shell';
/**
 * spawnSync does not throw when dpkg is missing: the status is then null, and the test is skipped.
 */
const isDebian = spawnSync('dpkg', ['--version']).status === 0;

/** As on a computer that has nothing else installed. */
function install(file: string, folder: string): void {
  const records = path.join(folder, 'var', 'lib', 'dpkg');
  for (const name of ['info', 'updates']) fs.mkdirSync(path.join(records, name), { recursive: true });
  // Creates the file if there is none and otherwise leaves its content, so the second install
  // finds the records of the first.
  fs.appendFileSync(path.join(records, 'status'), '');
  // Makes '--force-depends' of 'depends', and so on. Without these dpkg would refuse to install
  // with dependencies missing or without root.
  const forced = ['depends', 'not-root', 'script-chrootless', 'bad-path'].map(what => `--force-${what}`);
  execFileSync('dpkg', [`--root=${folder}`, '--log=/dev/null', ...forced, '--install', file], { stdio: 'pipe' });
}

test.skipIf(!isDebian)('an installed program starts, and an update leaves it the files it began with', async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-installed-'));
  onTestFinished(() => fs.rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const file = execFileSync(process.execPath, ['tools/package.mjs'], { encoding: 'utf8' }).trim();
  install(file, folder);
  const command = [path.join(folder, 'usr', 'bin', 'varnel-tarvix')];
  const app = await startApp({ command });
  const program = String(await app.page.evaluate(`${shell}.host.facts.program`));
  expect(await app.page.evaluate(`${shell}.host.facts.executable`)).toBe(path.join(program, 'Varnel Tarvix'));

  install(file, folder);
  // The command leads to another folder after the update, while the running program still works
  // from the one it was started in.
  expect(fs.realpathSync(command[0])).not.toContain(program);
  // Of the main process, this is loaded only now.
  const archive = path.join(app.data, 'archive.zip');
  await app.page.evaluate(`${shell}.host.writeZip(${JSON.stringify(archive)}, [])`);
  expect(fs.existsSync(archive)).toBe(true);
  expect(await runProgram(['--headless', `--data=${app.data}`], {}, command)).toEqual({ code: 0, said: '' });

  // Nothing of the source is above the folder, where a missing package would be found.
  const others = `await Promise.all(['better-sqlite3', 'h5wasm/node', 'open', 'trash', 'typescript'].map(name => import(name)))`;
  execFileSync(path.join(program, 'Varnel Tarvix'), ['--input-type=module', '--eval', others], { cwd: program });
});
