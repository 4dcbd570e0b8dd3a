/*
 * Exercises the naming rules and the folder chores, partly on real files in a folder made anew for
 * each test, partly with a host that pretends to be another system. The current host is shared
 * state: tests replace it through `setHost`, and the clean-up after each test puts the real one
 * back. File names in the fixtures double as file contents.
 */
import fs from 'node:fs';
import path from 'node:path';
import { getHost, setHost } from 'shell/host/current-host';
import type { Facts } from 'shell/host/host';
import { HostError } from 'shell/host/host-error';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  fileNameSubstitution,
  getAllPathsOfFilesWithinFolder,
  getLongestPossibleFolderLength,
  getMaximumNameLength,
  portableFileName,
  portableFolderName,
  validateFileName,
} from './file-naming';
import {
  deleteFolderRecursive,
  ensurePosixPath,
  generateUniqueFileName,
  isVarnelFile,
  modifyNameNumberOnly,
  readFolderRecursive,
  scanAllFileSystemEntries,
  scanForDirectories,
  trashFile,
} from './file-utility';

/**
 * Taken before any test replaces the host, so it stays the real one for fixtures and for the
 * restoring.
 */
const host = getHost();
const root = path.join(host.facts.documents, 'tests');
beforeEach(() => host.makeFolder(root));
afterEach(() => {
  setHost(host);
  fs.rmSync(root, { recursive: true, force: true });
});
/**
 * Changes the system in a copy of the facts and leaves the real host untouched. Members in `more`
 * come last and therefore win, such as a faked `list`.
 */
const on = (system: Facts['system'], more: Partial<typeof host> = {}) =>
  setHost({ ...host, facts: { ...host.facts, system }, ...more });
const write = (...names: string[]) => {
  for (const name of names) {
    host.makeFolder(path.dirname(path.join(root, name)), 'make');
    host.writeText(path.join(root, name), name);
  }
};

describe('a name', () => {
  const fine = { basenameMatches: true, visibleOnMac: true, validCharacters: true, shortEnough: true };
  // Each row names only the checks that fail. The lengths sit at the limits: 'C:\P' (4), a
  // separator, 246 characters and '.vtxproj' (8) make 259, which Windows still allows; on the Mac
  // 4 + 1 + 243 + 8 is 256, one over 255. A backslash separates folders only on Windows, so on the
  // Mac it fails for its character alone.
  it.each<[string, Facts['system'], Partial<typeof fine>]>([
    ['Study', 'win32', {}],
    ['', 'win32', {}],
    ['a/b', 'darwin', { basenameMatches: false, validCharacters: false }],
    ['a\\b', 'win32', { basenameMatches: false, validCharacters: false }],
    ['a\\b', 'darwin', { validCharacters: false }],
    ['.hidden', 'win32', { visibleOnMac: false }],
    ['x'.repeat(246), 'win32', {}],
    ['x'.repeat(247), 'win32', { shortEnough: false }],
    ['x'.repeat(243), 'darwin', { shortEnough: false }],
  ])('%j on %s', (name, system, faults) => {
    on(system);
    const valid = Object.keys(faults).length === 0;
    expect(validateFileName(name, system === 'win32' ? 'C:\\P' : '/P/Q', '.vtxproj')).toEqual({
      ...fine,
      ...faults,
      valid,
    });
  });

  // Only a full stop at the very beginning is replaced, so '..x' keeps its second one.
  it.each([
    ['.a:b', '_a_b'],
    ['..x', '_.x'],
    ['My "Study"?', 'My _Study__'],
  ])('%j is mended to %j', (name, mended) => expect(fileNameSubstitution(name)).toBe(mended));

  // The tab becomes a space before the ends are trimmed. A device name counts only when the name
  // ends there or a full stop follows, which is why 'Control' stays. A name with nothing left
  // becomes an underscore.
  it.each([
    ['Müller\tAnna ', 'Müller Anna', 'Müller Anna'],
    ['Studie u.a. ', 'Studie u.a.', 'Studie u.a'],
    ['con', 'con_', 'con_'],
    ['NUL.txt', 'NUL_.txt', 'NUL_.txt'],
    ['Control', 'Control', 'Control'],
    [' ', '_', '_'],
  ])('%j is a file %j and a folder %j on every system', (name, file, folder) =>
    expect([portableFileName(name), portableFolderName(name)]).toEqual([file, folder]),
  );
});

// For 'C:\P\Proj' the longest path inside adds '\Proj.vtxproj', 13 characters. The parent 'C:\P'
// leaves 259 - 4 - 1 = 254 for a name, and 254 - 13 = 241. The empty folder loses nothing to its
// contents.
it('measures how long the name of a folder may become', () => {
  const entries: Record<string, ReturnType<typeof host.list>> = {
    'C:\\P\\Proj': [
      { name: 'Empty', kind: 'folder' },
      { name: 'Proj.vtxproj', kind: 'file' },
    ],
    'C:\\P\\Proj\\Empty': [],
  };
  // The listing comes from the table, so Windows paths can be measured on any system.
  on('win32', { list: folder => entries[folder] });
  expect(getMaximumNameLength('C:\\P', '.vtxproj')).toBe(246);
  expect(getLongestPossibleFolderLength('C:\\P\\Proj')).toBe(241);
  expect(getLongestPossibleFolderLength('C:\\P\\Proj\\Empty')).toBe(259 - 9 - 1);
});

it('finds a free name beside what exists', () => {
  write('report.txt', 'report (1).txt', 'archive.tar.gz', 'Data/x', '.settings');
  const free = (name: string, rule?: typeof modifyNameNumberOnly) =>
    path.relative(root, generateUniqueFileName(path.join(root, name), rule));
  // Only the last extension is split off, so the counter lands before '.gz'. '.settings' has no
  // extension by the path rules and gets its counter at the end. For 'report.txt' the first
  // candidate is taken too, so the count goes on to 2.
  expect(['report.txt', 'archive.tar.gz', 'Data', '.settings', 'new.txt'].map(name => free(name))).toEqual([
    'report (2).txt',
    'archive.tar (1).gz',
    'Data (1)',
    '.settings (1)',
    'new.txt',
  ]);
  expect(free('report.txt', modifyNameNumberOnly)).toBe('report1.txt');
});

describe('a folder with a link to another one', () => {
  beforeEach(() => {
    write('outside/kept.txt', 'tree/sub/deep.txt', 'tree/top.txt');
    // The type matters only on Windows, where a junction needs no special rights but an absolute
    // target.
    fs.symlinkSync(path.join(root, 'outside'), path.join(root, 'tree/link'), 'junction');
  });
  const tree = path.join(root, 'tree');

  it('is listed without following the link, except where folders are asked for', () => {
    const files = ['link', path.join('sub', 'deep.txt'), 'top.txt'];
    // Sorted because listings come in the order of the file system.
    expect(readFolderRecursive(tree).sort()).toEqual(files);
    expect(getAllPathsOfFilesWithinFolder(tree).sort()).toEqual(files.map(file => path.join(tree, file)));
    expect(scanForDirectories(tree).sort()).toEqual([path.join(tree, 'link'), path.join(tree, 'sub')]);
    expect(readFolderRecursive(path.join(root, 'missing'))).toEqual([]);
    expect(() => scanAllFileSystemEntries('/missing')).toThrow('Non existing directory supplied: /missing');
  });

  it('is deleted without what the link points to', () => {
    deleteFolderRecursive(tree);
    expect([host.exists(tree), host.exists(path.join(root, 'outside/kept.txt'))]).toEqual([false, true]);
  });

  it('is deleted as far as possible', () => {
    const onWarn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    // Fails for one file and really removes the others. The folder around that file is then not
    // empty and cannot go either, hence two warnings, the file's first.
    const remove = (file: string) => {
      if (file.endsWith('top.txt')) throw new HostError('EBUSY: in use', 'EBUSY');
      host.remove(file);
    };
    setHost({ ...host, remove });
    deleteFolderRecursive(tree);
    expect(readFolderRecursive(tree)).toEqual(['top.txt']);
    // Cuts off the error text, whose wording for the folder depends on the system; the `s` flag
    // lets the match run over line breaks.
    expect(onWarn.mock.calls.map(([text]) => text.replace(/\. Error.*/s, ''))).toEqual([
      `Could not delete a file under projects: ${path.join(tree, 'top.txt')}`,
      `Could not delete a folder under projects: ${tree}`,
    ]);
    onWarn.mockRestore();
  });
});

it('moves to the trash, or says why not', async () => {
  write('old.txt');
  await trashFile(path.join(root, 'old.txt'));
  expect(host.exists(path.join(root, 'old.txt'))).toBe(false);
  await expect(trashFile(path.join(root, 'old.txt'))).rejects.toThrow('ENOENT');
});

// The ending counts in either case, needs at least one character before it and must close the
// name.
it.each([
  ['Run 1.QELDAT', true],
  ['a.qelcht', true],
  ['.qelcht', false],
  ['a.qeldat.bak', false],
])('takes %j for a file of the older program: %s', (name, expected) => expect(isVarnelFile(name)).toBe(expected));

it('writes paths with slashes', () => {
  on('win32');
  expect(ensurePosixPath('a\\b\\c')).toBe('a/b/c');
});
