/** How entries look, and the file that takes them. */
import { getPath } from 'libs/file-utility/path';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { getHost } from 'shell/host/current-host';
import type { Facts, Path } from 'shell/host/host';

/** Begins every further line of an entry, so that only its first line starts with a time. */
export const kLeftPad = '\t'.repeat(9);

let logFileName: string | undefined;
/** Of the last entry: the path is the same for hundreds of them, and costs more than the entry. */
let latest: { facts: Facts; name: string; path: Path } | undefined;

export const getLogFileName = (): string | undefined => logFileName;
export function chooseLogFile(name: string): void {
  logFileName = name;
}

/** Several at once cost little more than one. Gives them as they were written; without a file there is nothing to write. */
export function writeLogEntries(entries: readonly (readonly unknown[])[]): string {
  if (!logFileName || !entries.length) return '';
  const text = entries.map(values => formatLogContent(values, getTimePrefix)).join('');
  const file = logFilePath();
  try {
    getHost().addToLog(file, text);
  } catch (error) {
    console.error('Could not write log to file', file, error);
  }
  return text;
}

export function logFilePath(): string {
  if (!logFileName) throw new Error('Log file path not configured');
  const { facts } = getHost();
  if (latest?.facts !== facts || latest.name !== logFileName) {
    latest = { facts, name: logFileName, path: getPath().join(appFoldersOf(facts).logs, logFileName) };
  }
  return latest.path;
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

export const joinValues = (values: readonly unknown[]): string =>
  values.map(value => (value === undefined || value === null ? '' : String(value))).join(' ');
