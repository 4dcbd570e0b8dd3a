import { getAppDataPath } from 'libs/varn-config/app-paths';
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { configureLogFileName, logFilePath } from 'libs/varn-log/log';
import { autorun } from 'mobx';
import { getHost, setHost } from 'shell/host/current-host';
import { HostError } from 'shell/host/host-error';
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import { readPreferences } from './preferences-file';
import {
  createUserPreferences,
  getUserPreferencesStore,
  setUIStoreOfPreferences,
  UserPreferencesStoreImpl,
} from './user-preferences-store';

const host = getHost();
const file = `${getAppDataPath()}/user-preferences.json`;
const showNotification = vi.fn();
let onWarn: MockInstance;
let restoreDisplay: () => void;
beforeEach(() => {
  configureLogFileName();
  onWarn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  restoreDisplay = setErrorDisplay({ showNotification });
});
afterEach(() => {
  setHost(host);
  restoreDisplay();
  for (const entry of host.list(getAppDataPath())) host.remove(`${getAppDataPath()}/${entry.name}`);
  if (host.exists(logFilePath())) host.remove(logFilePath());
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

const files = () =>
  Object.fromEntries(
    host.list(getAppDataPath()).map(({ name }) => [name, host.readText(`${getAppDataPath()}/${name}`)]),
  );
const logLines = () => (host.exists(logFilePath()) ? host.readText(logFilePath()).trim().split('\n').length : 0);

it('keeps its values in order, with the version before as the backup', () => {
  const store = new UserPreferencesStoreImpl();
  store.setUserPreference('theme', 'LIGHT');
  expect(files()).toEqual({ 'user-preferences.json': '{\n  "theme": "LIGHT"\n}' });

  store.setUserPreference('colorblind', true, false);
  store.setUserPreference('absent', undefined, false);
  expect(Object.keys(files())).toHaveLength(1);
  store.removeUserPreference('never set');
  expect(files()).toEqual({
    'user-preferences.json': '{\n  "theme": "LIGHT",\n  "colorblind": true\n}',
    'user-preferences.json.bak': '{\n  "theme": "LIGHT"\n}',
  });
});

it('leaves the leftover of an interrupted write alone', () => {
  host.writeText(file, '{}');
  host.writeText(`${file}.tmp`, 'half a ver');
  new UserPreferencesStoreImpl().setUserPreference('a', 1);
  expect(files()).toEqual({
    'user-preferences.json': '{\n  "a": 1\n}',
    'user-preferences.json.bak': '{}',
    'user-preferences.json.tmp': 'half a ver',
  });
});

it('never replaces the file with the few values of a window that has not read it', () => {
  host.writeText(file, '{"theme": "LIGHT", "gone": 1}');
  const store = new UserPreferencesStoreImpl();
  store.removeUserPreference('gone', false);
  store.setUserPreference('colorblind', true);
  expect(readPreferences()).toEqual({ theme: 'LIGHT', colorblind: true });
});

it('fills the window at its start, as one change for those who read it', () => {
  host.writeText(file, '{"theme": "LIGHT", "colorblind": true}');
  const store = getUserPreferencesStore();
  const rxUserPreferences = vi.fn();
  setUIStoreOfPreferences(() => ({ rxUserPreferences }));
  const seen: unknown[] = [];
  const stop = autorun(() => seen.push([store.getUserPreference('theme'), store.getUserPreference('colorblind')]));
  createUserPreferences();
  stop();
  expect(seen).toEqual([
    [undefined, undefined],
    ['LIGHT', true],
  ]);
  expect(rxUserPreferences).toHaveBeenCalledWith({ theme: 'LIGHT', colorblind: true });
});

describe('a file that is', () => {
  it.each<[string, string | undefined, string | undefined, unknown, number]>([
    ['missing', undefined, undefined, undefined, 0],
    ['missing after a crash', undefined, '{"a": 1}', { a: 1 }, 1],
    ['empty', '', '{"a": 1}', { a: 1 }, 1],
    ['truncated', '{"a": 1, "b', undefined, undefined, 1],
    ['foreign', '[1, 2]', '{"a": 1}', { a: 1 }, 1],
    ['broken like its backup', 'null', '{', undefined, 2],
  ])('%s gives the backup or the defaults', (_name, content, backup, expected, lines) => {
    if (content !== undefined) host.writeText(file, content);
    if (backup !== undefined) host.writeText(`${file}.bak`, backup);
    expect(readPreferences()).toEqual(expected);
    expect(logLines()).toBe(lines);
    expect(onWarn).toHaveBeenCalledTimes(content === undefined ? 0 : 1);
  });
});

describe('a write that fails because of', () => {
  const refuse = (code: string) => () => {
    throw new HostError(`${code}: refused`, code);
  };
  it.each<[string, Partial<typeof host>]>([
    ['a full disk', { flush: refuse('ENOSPC') }],
    ['a read-only folder', { writeText: refuse('EROFS'), remove: refuse('EROFS') }],
    ['a file in use', { rename: refuse('EBUSY') }],
  ])('%s keeps the file and the value in memory, and tells the user', (_name, trouble) => {
    host.writeText(file, '{"a": 1}');
    host.writeText(`${file}.bak`, '{}');
    vi.spyOn(console, 'error').mockImplementation(() => {}); // the log may be refused as well
    setHost({ ...host, ...trouble, writeText: trouble.writeText ?? host.writeText });
    const store = new UserPreferencesStoreImpl();
    store.setUserPreference('a', 2);
    setHost(host);
    expect(store.getUserPreference('a')).toBe(2);
    expect(readPreferences()).toEqual({ a: 1 });
    expect(showNotification).toHaveBeenCalledWith(
      'project-errors-service/PROJECT_ERROR',
      expect.objectContaining({ title: 'Project data not saved' }),
    );
  });
});
