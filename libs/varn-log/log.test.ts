/*
 * Checks how log files are numbered, how entries are laid out and stamped, and that logging goes
 * on when the folder vanishes or the host fails. The chosen file name is module state that no test
 * clears, so the case without a log file has to run before those that choose one. Console output
 * goes to spies, and after each test the host from the start is put back.
 */
import { getLoggingPath } from 'libs/varn-config/app-paths';
import { getHost, setHost } from 'shell/host/current-host';
import { HostError } from 'shell/host/host-error';
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import {
  configureLogFileName,
  formatLogContent,
  getLogFileNumber,
  getTimePrefix,
  log,
  logFilePath,
  logToFileAndConsole,
  setLogFileName,
} from './log';

const host = getHost();
const pad = '\t'.repeat(9);
let onError: MockInstance;
let onLog: MockInstance;
beforeEach(() => {
  onError = vi.spyOn(console, 'error').mockImplementation(() => {});
  onLog = vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => {
  setHost(host);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('writes nothing before the run has a log file', () => {
  logToFileAndConsole('lost');
  expect(onError.mock.calls).toEqual([['Cannot log, logging file has not been configured']]);
  expect(onLog).not.toHaveBeenCalled();
  expect(logFilePath).toThrow('Log file path not configured');
});

describe('the number of a new log file', () => {
  // In the third row "TarvixLog-5.txt" does yield a number, but -5 loses to the 0 in Math.max, so
  // the answer is 0 + 1 = 1. In the last, "12.old" parses as 12 and gives 13.
  it.each<[string[], number]>([
    [[], 1],
    [['TarvixLog1.txt', 'TarvixLog7.txt', 'TarvixLog3.txt'], 8],
    [['TarvixLog.txt', 'TarvixLogs.txt', 'TarvixLog9.txt.bak', 'other4.txt', 'TarvixLog-5.txt'], 1],
    [['TarvixLog12.old.txt'], 13],
  ])('after %j is %i', (names, expected) => expect(getLogFileNumber(names)).toBe(expected));
});

// null and undefined each become an empty text between two spaces, which makes the three spaces
// after "true".
it.each<[unknown[], string]>([
  [['a\nb'], `a\n${pad}b`],
  [['a\r\nb\r'], `a\n${pad}b\n${pad}`],
  [[['x', 'y', 'z']], 'x,y,z'],
  [['n', 1.5, true, null, undefined, new TypeError('bad'), new Error()], 'n 1.5 true   TypeError: bad Error'],
])('writes %j', (values, expected) => expect(formatLogContent(values, () => 'now')).toBe(`now\t${expected}\n`));

it.each<[Date, string]>([
  [new Date(2021, 2, 3, 21, 5, 7, 42), 'March 3rd 2021, 9:05:07.042 pm'],
  [new Date(2021, 11, 12, 0, 0, 0, 0), 'December 12th 2021, 12:00:00.000 am'],
  [new Date(2021, 0, 31, 12, 59, 59, 999), 'January 31st 2021, 12:59:59.999 pm'],
])('stamps %s', (time, expected) => {
  vi.useFakeTimers({ now: time });
  expect(getTimePrefix()).toBe(expected);
});

it('appends to the file of the run, whose folder may vanish meanwhile', () => {
  const name = configureLogFileName();
  expect(name).toBe('TarvixLog1.txt');
  const entries = log('one') + log('two');
  expect(host.readText(logFilePath())).toBe(entries);
  // The entries above have put number 1 into the folder, so the next is 2. The call also switches
  // the log to that name, hence the way back to the first one below.
  expect(configureLogFileName()).toBe('TarvixLog2.txt');

  setLogFileName(name);
  host.remove(logFilePath());
  host.remove(getLoggingPath());
  const entry = log('three');
  expect(host.readText(logFilePath())).toBe(entry);
});

it.each(['ENOSPC', 'EACCES'])('goes on when an entry or the folder cannot be written (%s)', code => {
  const fail = () => {
    throw new HostError(`${code}: refused`, code);
  };
  setHost({ ...host, addToLog: fail, makeFolder: fail, list: fail, exists: () => false });
  expect(configureLogFileName()).toBe('TarvixLog1.txt');
  // The failing list has already reported itself on the console; without this the check below
  // would find two messages.
  onError.mockClear();
  logToFileAndConsole('still shown');
  expect(onError.mock.calls).toEqual([['Could not write log to file', logFilePath(), expect.any(HostError)]]);
  expect(onLog.mock.calls[0][0]).toContain('still shown');
});
