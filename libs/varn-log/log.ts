/**
 * The program's record of a run: a numbered text file, to which every call appends one entry before it returns. An entry
 * that cannot be written is lost with a word on the console; logging never stops its caller.
 */
import { getLoggingPath } from 'libs/varn-config/app-paths';
import { getHost } from 'shell/host/current-host';
import { chooseLogFile, getLogFileName, joinValues, logFilePath, writeLogEntries } from './log-entries';

export { formatLogContent, getTimePrefix, kLeftPad, logFilePath } from './log-entries';

export const kLogFilePrefix = 'TarvixLog';
export const kLogFileSuffix = '.txt';

/** Gives the entry as it was written. */
export function log(...values: unknown[]): string {
  if (getLogFileName()) return writeLogEntries([values]);
  console.error('Cannot log, logging file has not been configured');
  return '';
}

export function logToFileAndConsole(...values: unknown[]): void {
  const entry = log(...values);
  if (entry.trim()) console.log(entry);
}

export function logStack(...values: unknown[]): void {
  const error = new Error(joinValues(values));
  log(error.stack || error);
}

export function setLogFileName(name: string): void {
  chooseLogFile(name);
  console.log(`Logging to: ${logFilePath()}`);
}

/** Chooses the name for a new run. */
export function configureLogFileName(): string {
  let names: string[] = [];
  try {
    names = getHost()
      .list(getLoggingPath())
      .map(entry => entry.name);
  } catch (error) {
    console.error('Could not read the log folder', error);
  }
  const name = `${kLogFilePrefix}${getLogFileNumber(names)}${kLogFileSuffix}`;
  chooseLogFile(name);
  return name;
}

/** One more than the highest number in use. */
export function getLogFileNumber(names: readonly string[]): number {
  const used = names
    .filter(name => name.startsWith(kLogFilePrefix) && name.endsWith(kLogFileSuffix))
    .map(name => Number.parseInt(name.slice(kLogFilePrefix.length).replace(kLogFileSuffix, ''), 10))
    .filter(number => !Number.isNaN(number));
  return Math.max(0, ...used) + 1;
}
