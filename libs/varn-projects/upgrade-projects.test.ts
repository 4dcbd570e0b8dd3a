import { startEngine } from 'engine/testing/start-engine';
import { BusyChecker } from 'libs/busy';
import type { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { openRootFileStorage, QelStorageSysMode } from 'libs/zorbel';
import { doWithStream } from 'libs/zorbel-sys/qel-stream';
import { getHost, setHost } from 'shell/host/current-host';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { getAppDataProjectsPath, makeProjectFilePath } from './projects-util';
import { readRecentProjectsFile, writeRecentProjectsFile } from './recent-projects-storage';
import { isUpgradingProjects, upgradeProjects } from './upgrade-projects';

const engine = startEngine();
afterAll(() => engine.stop());
const host = getHost();
const location = getAppDataProjectsPath();
const onFatalError = vi.fn();

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  onFatalError.mockClear();
  setUIStore(partialImpl<UIStore>({ appStatus: AppStatus.Initialize, onFatalError }));
  await host.removeFolder(location);
  host.makeFolder(location);
});

function makeLegacyProject(id: string, info: object, files: Record<string, string>): string {
  const folder = `${location}/${id}`;
  host.makeFolder(`${folder}/Snapshots`, 'make');
  host.writeText(`${folder}/project-info.json`, JSON.stringify(info));
  host.writeText(`${folder}/recorded data`, 'samples');
  for (const [name, text] of Object.entries(files)) host.writeText(`${folder}/${name}`, text);
  return makeProjectFilePath(folder, id);
}

function streamsOf(file: string): Record<string, string> {
  const storage = openRootFileStorage(file, QelStorageSysMode.kQelStgReadonlyDefault);
  const names = ['snapshot', 'incremental', 'audit-history', 'legacy-history'].filter(name => storage.existsSync(name));
  const read = (name: string) => doWithStream(storage, name, stream => stream.readFileSync('utf8'));
  const streams = Object.fromEntries(names.map(name => [name, read(name)]));
  storage.release();
  return streams;
}

const kFiles = { 'incremental.json': '{"an":"action"}\n', 'Snapshots/model.json': '{"a":"model"}' };

test('old project folders become projects under the names that their users gave them', async () => {
  host.makeFolder(`${location}/Rat study`);
  const paths = [
    makeLegacyProject(
      'id1',
      { userDefinedName: '', defaultName: 'Rat study' },
      { ...kFiles, 'Snapshots/history.json': 'old' },
    ),
    makeLegacyProject(
      'id2',
      { userDefinedName: 'a/b' },
      { ...kFiles, 'Snapshots/history.json': 'old', 'Snapshots/audit-history.json': 'audit' },
    ),
    makeProjectFilePath(`${location}/removed`, 'removed'),
    '/elsewhere/x/x.vtxproj',
  ];
  writeRecentProjectsFile({ version: 2, paths });
  const upgrade = upgradeProjects();
  await vi.waitUntil(isUpgradingProjects);
  expect(new BusyChecker().anyBusy()).toMatchObject({ blocks: true });
  await upgradeProjects(); // at once
  await upgrade;

  const [first = '', second = '', ...others] = (await readRecentProjectsFile()).paths;
  expect([first, second]).toEqual([
    makeProjectFilePath(`${location}/Rat study (1)`, 'Rat study (1)'),
    makeProjectFilePath(`${location}/a_b`, 'a_b'),
  ]);
  expect(others).toEqual(paths.slice(2));
  const common = { incremental: '{"an":"action"}\n', snapshot: '{"a":"model"}' };
  expect(streamsOf(first)).toEqual({ ...common, 'legacy-history': 'old' });
  expect(streamsOf(second)).toEqual({ ...common, 'audit-history': 'audit' });
  const left = () => host.list(`${location}/a_b`).map(({ name }) => name);
  await vi.waitFor(() => expect(left().sort()).toEqual(['a_b.vtxproj', 'recorded data'])); // removed in the background
  expect(onFatalError).not.toHaveBeenCalled();
  expect(isUpgradingProjects()).toBe(false);
});

test('a project file has its name only when it is whole', async () => {
  const file = makeLegacyProject('Rat', { defaultName: 'Rat' }, { ...kFiles, 'Snapshots/history.json': 'old' });
  host.writeText(`${file}.tmp`, 'left by a crash');
  writeRecentProjectsFile({ version: 2, paths: [file] });
  const seen: boolean[] = [];
  const loadText = (path: string) => {
    seen.push(host.exists(file));
    return host.loadText(path);
  };
  setHost({ ...host, loadText });
  await upgradeProjects();
  setHost(host);
  expect([new Set(seen), host.exists(`${file}.tmp`)]).toEqual([new Set([false]), false]);
  expect(streamsOf(file)).toMatchObject({ snapshot: '{"a":"model"}' });
});

test('a project that fails is reported with the others, and can be upgraded when its trouble is gone', async () => {
  const paths = [
    makeLegacyProject('one', { defaultName: 'One' }, { 'Snapshots/history.json': 'old', 'incremental.json': '' }),
    makeLegacyProject('two', { defaultName: 'Two' }, kFiles),
  ];
  writeRecentProjectsFile({ version: 2, paths });
  await upgradeProjects();
  expect(onFatalError).toHaveBeenCalledOnce();
  const [, details, folders] = onFatalError.mock.calls[0] ?? [];
  expect(folders).toEqual([`${location}/one`, `${location}/two`]);
  expect(details.join('\n')).toMatch(
    /Failed to read serialized data from .*model\.json[\s\S]*\n\n\n[\s\S]*either history\.json/,
  );
  expect(host.exists(`${location}/One/One.vtxproj`)).toBe(false);

  host.writeText(`${location}/One/Snapshots/model.json`, '{}');
  await upgradeProjects();
  expect(onFatalError.mock.calls[1]?.[2]).toEqual([`${location}/Two`]);
  expect(streamsOf(`${location}/One/One.vtxproj`)).toMatchObject({ snapshot: '{}' });
});
