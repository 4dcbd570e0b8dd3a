/**
 * The program's record of a run: a numbered text file, to which every call appends one entry before it returns. An entry
 * that cannot be written is lost with a word on the console; logging never stops its caller.
 */
import { getPath } from 'libs/file-utility/path';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { getLoggingPath } from 'libs/varn-config/app-paths';
import { getHost } from 'shell/host/current-host';

export const kLogFilePrefix = 'TarvixLog';
export const kLogFileSuffix = '.txt';
/** Begins every further line of an entry, so that only its first line starts with a time. */
export const kLeftPad = '\t'.repeat(9);

let logFileName: string | undefined;

/** Gives the entry as it was written. */
export function log(...values: unknown[]): string {
  if (!logFileName) {
    console.error('Cannot log, logging file has not been configured');
    return '';
  }
  const entry = formatLogContent(values, getTimePrefix);
  const file = logFilePath();
  try {
    getHost().addToLog(file, entry);
  } catch (error) {
    console.error('Could not write log to file', file, error);
  }
  return entry;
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
  logFileName = name;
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
  logFileName = `${kLogFilePrefix}${getLogFileNumber(names)}${kLogFileSuffix}`;
  return logFileName;
}

export function logFilePath(): string {
  if (!logFileName) throw new Error('Log file path not configured');
  return getPath().join(appFoldersOf(getHost().facts).logs, logFileName);
}

/** One more than the highest number in use. */
export function getLogFileNumber(names: readonly string[]): number {
  const used = names
    .filter(name => name.startsWith(kLogFilePrefix) && name.endsWith(kLogFileSuffix))
    .map(name => Number.parseInt(name.slice(kLogFilePrefix.length).replace(kLogFileSuffix, ''), 10))
    .filter(number => !Number.isNaN(number));
  return Math.max(0, ...used) + 1;
}

export function formatLogContent(values: readonly unknown[], time: () => string): string {
  return `${time()}\t${joinValues(values).replace(/\r\n|\n|\r/g, `\n${kLeftPad}`)}\n`;
}

/** Such as "March 3rd 2021, 9:05:07.042 pm", in local time. */
export function getTimePrefix(): string {
  const now = new Date();
  const digits = (value: number, count: number) => String(value).padStart(count, '0');
  const clock = `${now.getHours() % 12 || 12}:${digits(now.getMinutes(), 2)}:${digits(now.getSeconds(), 2)}`;
  const day = `${months[now.getMonth()]} ${ordinal(now.getDate())} ${digits(now.getFullYear(), 4)}`;
  return `${day}, ${clock}.${digits(now.getMilliseconds(), 3)} ${now.getHours() < 12 ? 'am' : 'pm'}`;
}

const months = [
  ...['January', 'February', 'March', 'April', 'May', 'June'],
  ...['July', 'August', 'September', 'October', 'November', 'December'],
];

function ordinal(day: number): string {
  const isTeen = day > 10 && day < 14;
  return `${day}${(!isTeen && ['th', 'st', 'nd', 'rd'][day % 10]) || 'th'}`;
}

const joinValues = (values: readonly unknown[]): string =>
  values.map(value => (value === undefined || value === null ? '' : String(value))).join(' ');
