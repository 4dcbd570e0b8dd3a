/**
 * Reads the command line and makes sure that the program runs alone. The browser takes longest to start, so everything it
 * does not need is loaded after it.
 */
import fs from 'node:fs';
import path from 'node:path';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import type { Facts, Path } from 'shell/host/host';
import { Browser } from './browser';
import { profileFolder, unlockProfile } from './browser-profile';
import { type CommandLine, readCommandLine } from './command-line';
import { findBrowser } from './find-browser';
import { LocalPort, usualPort } from './local-port';
import { homeFolder, readBuild, readFacts } from './run-facts';
import { SingleInstance } from './single-instance';

class NoBrowser extends Error {
  readonly exitCode = 3;

  constructor(wanted: Path | undefined) {
    const missing = wanted ? `There is no browser at ${wanted}.` : 'No Chromium, Chrome or Edge was found.';
    super(
      `${missing} Varnel Tarvix shows its windows with one of them: please install one and start again. It need not be your usual browser, and its settings stay as they are.`,
    );
  }
}

const isOutOfSpace = (error: unknown): error is NodeJS.ErrnoException =>
  /^(ENOSPC|EDQUOT|SQLITE_FULL)$/.test((error as NodeJS.ErrnoException).code ?? '');

class NoSpace extends Error {
  constructor(folder: Path, { message }: Error) {
    super(
      `There is no room left for the settings of Varnel Tarvix in ${folder}: its drive is full, or your account may not store more there. Please delete something that you no longer need, empty the trash, and start again. (${message})`,
    );
  }
}

/** Resolves when the program has ended, or a running one has taken the files. */
export async function start(): Promise<void> {
  const build = readBuild();
  const commandLine = readCommandLine(process.argv.slice(2), process.cwd(), build.development);
  const facts = readFacts(commandLine, build);
  try {
    await run(commandLine, facts);
  } catch (error) {
    const told = isOutOfSpace(error) ? new NoSpace(appFoldersOf(facts).data, error) : error;
    await noteFailure(facts, told).catch(() => {});
    throw told;
  }
}

async function run(commandLine: CommandLine, facts: Facts): Promise<void> {
  const dataFolder = appFoldersOf(facts).data;
  makeDataFolder(dataFolder);
  const instance = await SingleInstance.claim(dataFolder, commandLine.files);
  try {
    if (instance) await runAlone(commandLine, facts, instance);
  } finally {
    await instance?.release();
  }
}

async function runAlone(commandLine: CommandLine, facts: Facts, instance: SingleInstance): Promise<void> {
  const dataFolder = appFoldersOf(facts).data;
  const warning = makeDocumentsFolder(facts);
  const browser = commandLine.browser || process.env.VARNEL_BROWSER || findBrowser();
  if (!browser || !fs.existsSync(browser)) throw new NoBrowser(browser);
  if (process.platform === 'linux' && !commandLine.headless && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    throw new Error('There is no display on which Varnel Tarvix could open a window.');
  }
  const setup = { program: browser, profile: profileFolder(browser, dataFolder), headless: commandLine.headless };
  await unlockProfile(setup.profile);
  const port = await LocalPort.open(usualPort(dataFolder));
  const firstBrowser = new Browser(setup, port.origin);
  const [{ Program }, { report }] = await Promise.all([import('./program'), import('shell/host/report')]);
  const program = new Program({ commandLine, facts, dataFolder, browser: setup, port, firstBrowser, instance });
  if (warning) report(warning);
  await program.run();
}

/** A fresh account has none. */
function makeDataFolder(folder: Path): void {
  try {
    fs.mkdirSync(folder, { recursive: true });
    fs.accessSync(folder, fs.constants.W_OK);
  } catch (error) {
    if (isOutOfSpace(error)) throw error;
    throw new Error(
      `Varnel Tarvix keeps its settings in ${folder} and cannot write there. Please make this folder yours, or free what stands in its place, and start again. (${(error as Error).message})`,
    );
  }
}

/**
 * A fresh account has none. The one that the user has chosen may lie on a drive that is not connected: this run then has the
 * usual one, and a warning to give.
 */
function makeDocumentsFolder(facts: Facts): string | undefined {
  const { documents } = facts;
  try {
    makeWithParents(documents);
    return undefined;
  } catch (error) {
    facts.documents = path.join(homeFolder(facts.environment), 'Documents');
    fs.mkdirSync(facts.documents, { recursive: true });
    return `The documents folder cannot be reached, so ${facts.documents} takes its place: ${(error as Error).message}`;
  }
}

/** Node.js has a call for this, which never returns where the system makes no folders, as on drives that it connects itself. */
function makeWithParents(folder: Path): void {
  if (fs.existsSync(folder)) return;
  makeWithParents(path.dirname(folder));
  fs.mkdirSync(folder);
}

/** In the log of the run, which begins here when the program did not come that far. */
async function noteFailure(facts: Facts, error: unknown): Promise<void> {
  const [{ setHost }, { createNodeHost }, { configureLogFileName, log }, { getLogFileName }] = await Promise.all([
    import('shell/host/current-host'),
    import('shell/host/node-host'),
    import('libs/varn-log/log'),
    import('libs/varn-log/log-entries'),
  ]);
  if (!getLogFileName()) {
    setHost(createNodeHost({ facts }));
    configureLogFileName();
  }
  log('The program could not start:', error);
}
