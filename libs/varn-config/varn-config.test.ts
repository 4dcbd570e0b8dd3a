/*
 * Checks how folders, platform, user name and build kind follow from the facts of the host. Folder
 * rules are tested as pure functions of made-up facts, so each system's paths can be checked on
 * any computer. Other tests install a changed copy of the host with setHost, and the original is
 * put back after each test.
 */
import path from 'node:path';
import { pathRulesOf } from 'libs/file-utility/path';
import { getHost, setHost } from 'shell/host/current-host';
import type { Facts } from 'shell/host/host';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { appFoldersOf } from './app-folders';
import { getCompiledPluginsFolderPath } from './app-paths';
import { findNativePackage, getPlatform, getUser, isProductionBuild } from './index';

const host = getHost();
afterEach(() => setHost(host));

/**
 * The environment is replaced as a whole, so variables of the computer running the tests cannot
 * leak in. The current folder matters only where a base folder and HOME are both missing.
 */
const factsOf = (system: Facts['system'], environment: Facts['environment']): Facts => ({
  ...host.facts,
  system,
  environment,
  current: system === 'win32' ? 'C:\\now' : '/now',
});

describe('the folders of the program', () => {
  const windows = { LOCALAPPDATA: 'C:\\Users\\ann\\AppData\\Local', ProgramData: 'C:\\ProgramData' };
  // Each row gives a name, the facts, then the expected data, log and engine log folders. Without
  // ProgramData the logs fall back to the testing folder under the current one, while the engine
  // logs have no place at all.
  it.each<[string, Facts, string, string, string | undefined]>([
    [
      'Windows',
      factsOf('win32', windows),
      'C:\\Users\\ann\\AppData\\Local\\Brennick\\Varnel Tarvix',
      'C:\\ProgramData\\Brennick\\Varnel Tarvix\\Logs',
      'C:\\ProgramData\\Brennick\\Zorbel\\Logs',
    ],
    [
      'Windows without ProgramData',
      factsOf('win32', { ...windows, ProgramData: '' }),
      'C:\\Users\\ann\\AppData\\Local\\Brennick\\Varnel Tarvix',
      'C:\\now\\Testing~~\\Brennick\\Varnel Tarvix\\Logs',
      undefined,
    ],
    [
      'macOS',
      factsOf('darwin', { HOME: '/Users/ann' }),
      '/Users/ann/Library/Application Support/Brennick/Varnel Tarvix',
      '/Users/ann/Library/Logs/Brennick/Varnel Tarvix/Logs',
      '/Users/ann/Library/Application Support/Brennick/Zorbel/Logs',
    ],
    [
      'Linux',
      factsOf('linux', { HOME: '/home/ann' }),
      '/home/ann/.local/share/Brennick/Varnel Tarvix',
      '/home/ann/.local/state/Brennick/Varnel Tarvix/Logs',
      '/home/ann/.local/state/Brennick/Zorbel/Logs',
    ],
    [
      'Linux with folders of the user’s choice',
      factsOf('linux', { HOME: '/home/ann', XDG_DATA_HOME: '/data', XDG_STATE_HOME: '/state' }),
      '/data/Brennick/Varnel Tarvix',
      '/state/Brennick/Varnel Tarvix/Logs',
      '/state/Brennick/Zorbel/Logs',
    ],
  ])('on %s', (_name, facts, data, logs, engineLogs) => {
    // On macOS the engine logs lie beside the data, not under Library/Logs as the program's own
    // do.
    expect(appFoldersOf(facts)).toEqual({
      data,
      compiledPlugins: pathRulesOf(facts.system).join(data, 'Compiled Plugins'),
      logs,
      engineLogs,
    });
  });

  it('are made again when something removed them', () => {
    const folder = getCompiledPluginsFolderPath();
    host.remove(folder);
    // The path is asked for again before exists looks at it, and that second call is what makes
    // the folder anew.
    expect(host.exists(getCompiledPluginsFolderPath())).toBe(true);
  });
});

it('refuses an unknown system by name', () => {
  // The cast is needed because the type does not admit this system.
  setHost({ ...host, facts: { ...host.facts, system: 'sunos' as Facts['system'] } });
  expect(getPlatform).toThrow('Unsupported platform: sunos. Tarvix only supports "windows" and "mac" and "linux"');
});

it('has no user name where the system gives none', () => {
  setHost({ ...host, facts: factsOf('linux', {}) });
  expect(getUser()).toBe('');
});

it('takes only the last part of a requested native module', () => {
  // The expected path below holds only for a checkout, as an installed copy looks in another
  // folder.
  expect(isProductionBuild()).toBe(false);
  expect(findNativePackage('../elsewhere/zorbel-sys.node')).toBe(
    path.join(host.facts.program, 'build-native~~', 'Debug', 'zorbel-sys.node'),
  );
});

it('tells an installed copy by the name of its program', async () => {
  // The build kind is kept in a module variable after the first answer, so only a newly loaded
  // module decides again. The host is then set through the fresh current-host, the one that the
  // fresh build-kind imports.
  vi.resetModules();
  const fresh = { ...(await import('shell/host/current-host')), ...(await import('./build-kind')) };
  // The name is cut at either kind of slash and compared by its beginning, so this Windows path
  // works on any system and the ending " Beta.exe" does no harm.
  fresh.setHost({ ...host, facts: { ...host.facts, executable: 'C:\\Tarvix\\Varnel Tarvix Beta.exe' } });
  expect(fresh.isProductionBuild()).toBe(true);
});
