/*
 * Exercises how project paths are renamed, moved and kept apart, against real folders made through
 * the host. Each test works in a numbered folder of its own, and some swap in a host with altered
 * facts or lookups. The original host is put back after each test, so that such a change does not
 * reach the next one.
 */
import { getHost, setHost } from 'shell/host/current-host';
import type { Facts, Host } from 'shell/host/host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getLongestPossibleProjectNameForExistingProject, ProjectPathInfo } from './project-path';
import {
  generateNewDefaultProjectPath,
  getDefaultProjectsPath,
  getFirstFreeProjectName,
  getOrCreateRecordingsFolder,
  getProjectInfoFromPath,
  getProjectPackNameFromPath,
  kLegacyDiskBufferFolderName,
  makeProjectFilePath,
} from './projects-util';

const host = getHost();
let location = '';
let count = 0;
beforeEach(() => {
  location = `${host.facts.documents}/projects ${count++}`;
  host.makeFolder(location, 'make');
});
afterEach(() => setHost(host));

function makeProject(folder: string, name = folder): ProjectPathInfo {
  const path = makeProjectFilePath(`${location}/${folder}`, name);
  host.makeFolder(`${location}/${folder}`);
  host.writeText(path, '');
  return new ProjectPathInfo(path);
}
/**
 * The extra 1 drops the slash after the location.
 */
const nameWithin = ({ filePath }: ProjectPathInfo) => filePath.slice(location.length + 1);

test('the folder follows the name of the project only when it bore it', () => {
  const path = (name: string) => new ProjectPathInfo(`/home/${name}`);
  expect(path('A/A.vtxproj').updateProjectName('B').filePath).toBe('/home/B/B.vtxproj');
  expect(path('Study 2020/A.vtxproj').updateProjectName('B').filePath).toBe('/home/Study 2020/B.vtxproj');
  expect(path('A/A.vtxproj').updateProjectLocation('/disk').filePath).toBe('/disk/A/A.vtxproj');
});

// The source project is Mouse/Mouse.vtxproj, so folder and file are renamed together. "Rat (3)"
// beside a folder of that name loses its number and becomes "Rat", which is free. "rat" beside
// "Rat" stays, as this host tells capitals apart, and "Mouse" does not clash with its own folder.
test.each([
  ['Rat', [], 'Rat/Rat.vtxproj'],
  ['My:Study?', [], 'My_Study_/My_Study_.vtxproj'],
  ['.hidden', [], '_hidden/_hidden.vtxproj'],
  ['Rat', ['Rat'], 'Rat (1)/Rat (1).vtxproj'],
  ['Rat', ['Rat', 'Rat (1)'], 'Rat (2)/Rat (2).vtxproj'],
  ['Rat (3)', ['Rat (3)'], 'Rat/Rat.vtxproj'],
  ['rat', ['Rat'], 'rat/rat.vtxproj'],
  ['Mouse', ['Rat'], 'Mouse/Mouse.vtxproj'],
])('a project that is to be called "%s" beside %j', (name, others, expected) => {
  for (const other of others) host.makeFolder(`${location}/${other}`);
  const source = makeProject('Mouse');
  expect(nameWithin(source.createValidProjectPath(source.updateProjectName(name)))).toBe(expected);
});

test('on a disk that ignores capitals, another project is in the way and the project itself is not', () => {
  const rat = makeProject('rat');
  const mouse = makeProject('mouse');
  // Lowers just the part below the location, so that "RAT" finds the folder "rat". Listing is left
  // as it is and still gives the true spelling, which is how a project recognises itself. The
  // folders must be made in lower case for this to work.
  const inLowerCase = (path: string) => location + path.slice(location.length).toLowerCase();
  setHost({ ...host, exists: (path: string) => host.exists(inLowerCase(path)) } as Host);
  expect(nameWithin(rat.createValidProjectPath(rat.updateProjectName('RAT')))).toBe('RAT/RAT.vtxproj');
  // No entry is spelled "RAT", so the first attempt keeps that name; the disk then finds "rat"
  // under it, and the second attempt, which ignores capitals, adds the number.
  expect(nameWithin(mouse.createValidProjectPath(mouse.updateProjectName('RAT')))).toBe('RAT (1)/RAT (1).vtxproj');
});

test('names are as long as the system allows, with the files inside', () => {
  const withSystem = (system: Facts['system']) => setHost({ ...host, facts: { ...host.facts, system } });
  withSystem('darwin');
  const project = makeProject('Rat');
  const room = 255 - location.length;
  // The 10 are two slashes, the dot and the seven letters of the extension. The rest is halved
  // because the name stands in the path as folder and as file.
  expect(getLongestPossibleProjectNameForExistingProject(project.folderPath)).toBe(Math.floor((room - 10) / 2));
  host.makeFolder(`${project.folderPath}/Recordings`);
  host.writeText(`${project.folderPath}/Recordings/${'x'.repeat(100)}`, '');
  // For a file in Recordings the project's name counts once, as the folder. Taken off are the
  // slash before it, the 12 characters of "/Recordings/" and the 100 of the file name.
  const limit = room - 1 - '/Recordings/'.length - 100;
  expect(getLongestPossibleProjectNameForExistingProject(project.folderPath)).toBe(limit);
  const longName = 'n'.repeat(250);
  expect(project.createValidProjectPath(project.updateProjectName(longName)).projectName).toBe('n'.repeat(limit));
  expect(project.isValidRename(longName)).toMatchObject({
    otherFileLengthsOkay: false,
    validationResults: { shortEnough: false, valid: false },
  });
  // A location of 251 characters leaves (255 - 251 - 10) / 2 = -3 for the name, and anything below
  // 1 is refused.
  expect(() => project.createValidProjectPath(project.updateProjectLocation(`/${'d'.repeat(250)}`))).toThrow(
    'too long',
  );
});

test('a new project has a folder that is free', () => {
  const first = generateNewDefaultProjectPath();
  expect(first).toBe(`${getDefaultProjectsPath()}/Untitled project 1/Untitled project 1.vtxproj`);
  // Generating a path does not make its folder, so number 1 stays free until this line.
  host.makeFolder(`${getDefaultProjectsPath()}/Untitled project 1`);
  expect(generateNewDefaultProjectPath()).toContain('Untitled project 2');
  // Here "a" clashes with "A" whatever the disk does, as the comparison ignores capitals.
  expect([getFirstFreeProjectName('A', ['B']), getFirstFreeProjectName('a', ['A'])]).toEqual(['A', 'a (1)']);
});

test('the recordings of an earlier version are taken over, unless there are others', () => {
  const { folderPath, filePath } = makeProject('Old');
  host.makeFolder(`${folderPath}/${kLegacyDiskBufferFolderName}`);
  host.writeText(`${folderPath}/${kLegacyDiskBufferFolderName}/data`, 'samples');
  // The old folder is renamed, so its data is found under the new name.
  const recordings = getOrCreateRecordingsFolder(filePath);
  expect(host.readText(`${recordings}/data`)).toBe('samples');
  // With Recordings already there, a second old folder is neither merged nor removed.
  host.makeFolder(`${folderPath}/${kLegacyDiskBufferFolderName}`);
  expect(getOrCreateRecordingsFolder(filePath)).toBe(recordings);
  expect(host.exists(`${folderPath}/${kLegacyDiskBufferFolderName}`)).toBe(true);
});

test('names that are shown', () => {
  // A pack or project extension is cut off whatever its capitals; any other stays part of the
  // name.
  expect(['/a/Study.VTXPAK', '/a/Study.vtxproj', '/a/Study.zip'].map(getProjectPackNameFromPath)).toEqual([
    'Study',
    'Study',
    'Study.zip',
  ]);
  const { filePath, folderPath } = makeProject('id');
  expect(getProjectInfoFromPath(filePath)).toBeUndefined();
  // An empty user-defined name counts as none, so the default name is used.
  host.writeText(`${folderPath}/project-info.json`, '{"userDefinedName": "", "defaultName": "Rat study"}');
  expect(getProjectInfoFromPath(filePath)).toEqual({ name: 'Rat study' });
});
