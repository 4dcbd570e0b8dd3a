/*
 * Runs `unlockProfile` against real processes that take the browser's place. Each test notes a
 * process number with `noteBrowser`, as the program does at a start, and two of them also lay the
 * link by which a browser locks its profile. How the process ended, or that it still runs, then
 * shows whether it was killed.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { noteBrowser, unlockProfile } from './browser-profile';

/** A process that lives on, with the profile among its arguments as a browser has it. */
function startBrowser() {
  const profile = fs.mkdtempSync(path.join(os.tmpdir(), 'profile-'));
  // After `--` Node.js reads no options of its own, yet `ps` shows the argument, by which
  // `unlockProfile` recognises the profile's browser.
  const browser = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', '--', `--user-data-dir=${profile}`]);
  onTestFinished(() => {
    browser.kill('SIGKILL');
    fs.rmSync(profile, { recursive: true });
  });
  return { profile, browser, ended: once(browser, 'exit') };
}
const lockOf = (profile: string) => path.join(profile, 'SingletonLock');

test('the browser of a killed program is ended before it has locked its profile', async () => {
  const { profile, browser, ended } = startBrowser();
  noteBrowser(profile, Number(browser.pid));
  await unlockProfile(profile);
  expect(await ended).toEqual([null, 'SIGKILL']);
  await unlockProfile(profile);
});

test('a browser that has its profile may end by itself, and its lock goes', async () => {
  const { profile, browser, ended } = startBrowser();
  noteBrowser(profile, Number(browser.pid));
  // The number at the end of the link equals the noted one, so the process is waited for, not
  // killed at once. SIGTERM after 200 ms comes well before the patience of 5000 ms runs out.
  fs.symlinkSync(`${os.hostname()}-${browser.pid}`, lockOf(profile));
  setTimeout(() => browser.kill('SIGTERM'), 200);
  await unlockProfile(profile);
  expect([await ended, fs.readdirSync(profile)]).toEqual([[null, 'SIGTERM'], ['varnel-started']]);
});

test('a number that the system has given to another program ends nobody', async () => {
  const { browser } = startBrowser();
  const { profile } = startBrowser();
  // The number belongs to a running process, but its arguments name the other profile.
  noteBrowser(profile, Number(browser.pid));
  fs.symlinkSync(`${os.hostname()}-${browser.pid}`, lockOf(profile));
  await unlockProfile(profile);
  expect([browser.exitCode, browser.signalCode, fs.existsSync(lockOf(profile))]).toEqual([null, null, false]);
});
