/*
 * Checks how DevicesImpl searches for hardware, announces the outcome and chooses the classes to
 * look for. Each test gets a fresh test engine and its own DevicesImpl rather than the shared one
 * of the window. Some tests run the default search and move the engine's clock forward by hand to
 * let it finish; others pass in a search function or spy on the method, so that only the handling
 * around it is tested.
 */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { BusyChecker } from 'libs/busy/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DevicesImpl } from './devices';
import { allFakeTestDevices } from './devices-interfaces';
import type { searchForDevices } from './search-devices';

// Vitest lifts this call above the imports, so the devices module already receives the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * The smallest result that will do: the list of devices comes from the engine, not from this
 * object.
 */
const kResult = { quellanRDeviceTree: null };

let engine: TestEngine;
let devices: DevicesImpl;

beforeEach(() => {
  engine = startEngine();
  devices = new DevicesImpl();
});
// The devices are disposed of while the engine still runs.
afterEach(async () => {
  devices.dispose();
  await engine.stop();
});

test('the one search of a run lists the hardware and keeps the program busy', async () => {
  // Has to exist before setupDevices, which registers only with the checkers it finds at that
  // moment.
  const checker = new BusyChecker();
  const events: string[] = [];
  // Noting the length of the list with each event shows that it was filled before the first
  // listener was called.
  devices.register(({ type }) => void events.push(`${type}: ${devices.all.length}`));
  devices.setupDevices();
  expect(checker.anyBusy()?.message).toBe('You currently have a devices search in progress');
  await engine.clock.advance(0.5);
  // A second call must change nothing, as no search has failed; another search would add events to
  // the two expected below.
  devices.setupDevices();
  await engine.clock.advance(0.5);
  expect(events).toEqual(['search completed: 7', 'after search completed: 7']);
  expect(checker.anyBusy()).toBeUndefined();
  expect(devices.lastSearchResult?.quellanRDeviceTree).toHaveLength(2);
  const [first] = devices.all;
  expect(devices.deviceFromSys(first!.sys)).toBe(first);
});

test('a listener that fails keeps neither the hardware nor the event from the others', async () => {
  const onError = vi.spyOn(console, 'error').mockImplementation(() => {});
  const heard: string[] = [];
  const fail = () => {
    throw new Error('bad listener');
  };
  for (const kind of ['sync', 'async'] as const) {
    // The failing listener is registered first, so the good one of the same kind is reached only
    // if the error was caught.
    devices.register(fail, kind);
    devices.register(({ type }) => void heard.push(`${kind} ${type}`), kind);
  }
  await devices.searchForDevices(async () => kResult);
  expect(devices.searchStatus).toEqual({ type: 'succeeded', result: kResult });
  expect(heard).toEqual([
    'sync search completed',
    'async search completed',
    'sync after search completed',
    'async after search completed',
  ]);
  // Two events, each with one failing listener of both kinds, make 4 errors.
  expect(onError).toHaveBeenCalledTimes(4);
  onError.mockRestore();
});

test('an engine that dies while it searches leaves nobody without hardware', async () => {
  // Not awaited yet, so that the engine can die in the middle of the search.
  const search = devices.searchForDevices();
  await engine.settle();
  engine.service.die();
  await engine.settle();
  await engine.clock.advance(0.5);
  await search;
  expect([devices.searchStatus.type, devices.all.length]).toEqual(['succeeded', 7]);
});

test('after a search that failed the next project searches again', async () => {
  // The stub leaves the status at "started", so the test has to set "failed" itself; otherwise the
  // second setupDevices would return early.
  const search = vi.spyOn(devices, 'searchForDevices').mockResolvedValue();
  devices.setupDevices();
  devices.updateSearchStatus({ type: 'failed', reason: '' });
  devices.setupDevices();
  expect(search).toHaveBeenCalledTimes(2);
  search.mockRestore();
  // The await does not throw, because the rejection ends up in the status.
  await devices.searchForDevices(() => Promise.reject(new Error('no answer')));
  expect(devices.searchStatus).toEqual({ type: 'failed', reason: 'Search for devices failed: no answer' });
});

test('developers can restrict the classes that are looked for', async () => {
  const search = vi.fn<typeof searchForDevices>(async () => kResult);
  const asked = async () => {
    await devices.searchForDevices(search);
    return search.mock.calls.at(-1)?.[0];
  };
  devices.setDeviceClassIncludedInSearches('QuellanClass', false);
  // Including a class removes it and appends it at the end. Of the six supported names five remain
  // without QuellanClass, and TestOrvelle then moves from first to last place.
  devices.setDeviceClassIncludedInSearches('TestOrvelle', true);
  // The list is already restricted, but it is passed to the search only once the preference is on.
  expect(await asked()).toBeUndefined();
  getUserPreferencesStore().setUserPreference('allow-device-whitelisting', true, false);
  expect(await asked()).toEqual(['TestNIBP', 'TestDunmere', 'Orvelle', 'NIBPSerialDevice', 'TestOrvelle']);
  expect(allFakeTestDevices.slice(0, 2).map(({ id }) => id)).toEqual(['TestDeviceName', 'TestDeviceName (2)']);
});
