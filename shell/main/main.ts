/**
 * The program starts here: reads the command line, makes sure that it runs alone, and ends with the code that tells how it
 * went. The browser takes longest to start, so everything it does not need is loaded after it.
 */
import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import type { Path } from 'shell/host/host';
import { Browser } from './browser';
import { profileFolder, unlockProfile } from './browser-profile';
import { type CommandLine, readCommandLine, WrongOption } from './command-line';
import { findBrowser } from './find-browser';
import { LocalPort, usualPort } from './local-port';
import { programFolder, readBuild, readFacts } from './run-facts';
import { SingleInstance, socketName } from './single-instance';

const exitCodes = { good: 0, failed: 1, wrongOption: 2, noBrowser: 3 };

async function main(): Promise<number> {
  const build = readBuild();
  const commandLine = readCommandLine(process.argv.slice(2), process.cwd(), build.development);
  const facts = readFacts(commandLine, build);
  const dataFolder = appFoldersOf(facts).data;
  // A fresh account has neither.
  for (const folder of [dataFolder, facts.documents]) fs.mkdirSync(folder, { recursive: true });
  // A link may lead to the same folder by another name.
  const instance = await SingleInstance.claim(socketName(fs.realpathSync(dataFolder)), commandLine.files);
  if (!instance) return exitCodes.good;

  const browser = commandLine.browser || process.env.VARNEL_BROWSER || findBrowser();
  if (!browser || !fs.existsSync(browser)) return explainMissingBrowser(browser, commandLine);
  if (process.platform === 'linux' && !commandLine.headless && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    throw new Error('There is no display on which Varnel Tarvix could open a window.');
  }
  const setup = { program: browser, profile: profileFolder(browser, dataFolder), headless: commandLine.headless };
  await unlockProfile(setup.profile);
  const port = await LocalPort.open(usualPort(dataFolder));
  const firstBrowser = new Browser(setup, port.origin);
  const { Program } = await import('./program');
  return new Program({ commandLine, facts, dataFolder, browser: setup, port, firstBrowser, instance }).run();
}

async function explainMissingBrowser(wanted: Path | undefined, { headless }: CommandLine): Promise<number> {
  const missing = wanted ? `There is no browser at ${wanted}.` : 'No Chromium, Chrome or Edge was found.';
  console.error(`${missing} Varnel Tarvix shows its windows with one of them: please install one and start again.`);
  if (!headless) {
    // Whatever opens such files may be able to show it, were it only another browser.
    const { default: open } = await import('open');
    await open(pathToFileURL(path.join(programFolder, 'no-browser.html')).href).catch(() => {});
  }
  return exitCodes.noBrowser;
}

process.exit(
  await main().catch(error => {
    console.error(error instanceof Error ? error.message : error);
    return error instanceof WrongOption ? exitCodes.wrongOption : exitCodes.failed;
  }),
);
