// @vitest-environment jsdom
import { getVarnApi } from 'libs/varn-api/varn-api';
import { getLocalAppDataPath } from 'libs/varn-config/app-paths';
import { configureLogFileName, logFilePath } from 'libs/varn-log/log';
import { getHost, setHost } from 'shell/host/current-host';
import { HostError } from 'shell/host/host-error';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { FeatureFlagManager, featureFlags, isFeatureFlagActive, toggleFeatureFlag } from './feature-flags';

const host = getHost();
const file = `${getLocalAppDataPath()}/feature-flags.json`;
const developers = featureFlags['For Developers Menu'];
// `void` drops the result, since Vitest would run a returned function as a cleanup.
beforeEach(() => void configureLogFileName());
afterEach(() => {
  // Brings the original host back even when a test that replaced it fails half way.
  setHost(host);
  if (host.exists(file)) host.remove(file);
  if (host.exists(logFilePath())) host.remove(logFilePath());
});

it('has every flag off until one is toggled, and keeps those of other versions', () => {
  // The list has one `false` for each declared flag, so a new flag makes it longer.
  expect(Object.values(featureFlags).map(isFeatureFlagActive)).toEqual([false, false]);
  expect(getVarnApi('featureFlags')).toBeUndefined();
  toggleFeatureFlag(developers);
  expect(host.readText(file)).toBe('{"For Developers Menu":true}');

  // The second value is no boolean, and toggling the first flag must write it back unchanged.
  host.writeText(file, '{"For Developers Menu":true,"Of Tomorrow":"yes"}');
  const manager = new FeatureFlagManager();
  manager.toggleFeatureFlag(developers);
  expect(host.readText(file)).toBe('{"For Developers Menu":false,"Of Tomorrow":"yes"}');
  expect(getVarnApi('featureFlags')).toEqual({ 'For Developers Menu': false, 'Of Tomorrow': 'yes' });
});

// Covers text that does not parse as well as JSON that parses to something other than a plain
// object.
it.each(['', '{"For Dev', 'null', '[]', '3'])('takes %j for all flags off, with a line in the log', content => {
  host.writeText(file, content);
  const manager = new FeatureFlagManager();
  expect(manager.isFeatureFlagActive(developers)).toBe(false);
  // Without the `m` flag `^` and `$` stand for the ends of the whole text, and `.` stops at a line
  // break, so the log must hold exactly one line.
  expect(host.readText(logFilePath())).toMatch(/^.*Could not read feature flags.*\n$/);
  manager.toggleFeatureFlag(developers);
  expect(host.readText(file)).toBe('{"For Developers Menu":true}');
});

it('keeps the file when the disk is full, and the flag in memory', () => {
  host.writeText(file, '{"Features Menu":true}');
  const flush = () => {
    throw new HostError('ENOSPC: no space left on device', 'ENOSPC');
  };
  // Only `flush` fails, and it does so before the manager exists; the checks below read through
  // the original `host`.
  setHost({ ...host, flush });
  const manager = new FeatureFlagManager();
  manager.toggleFeatureFlag(developers);
  expect(manager.isFeatureFlagActive(developers)).toBe(true);
  expect(host.readText(file)).toBe('{"Features Menu":true}');
  // The list is exact, so a partly written file left beside the old one would fail here.
  expect(host.list(getLocalAppDataPath()).map(entry => entry.name)).toEqual(['feature-flags.json']);
  expect(host.readText(logFilePath())).toContain('Could not save feature flags');
});
