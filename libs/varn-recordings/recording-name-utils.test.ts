import { getHost } from 'shell/host/current-host';
import { expect, test } from 'vitest';
import {
  desiredRecordingIdFromName,
  freeRecordingId,
  freeRecordingName,
  nameFromRecordingId,
} from './recording-name-utils';

test('a new name leaves folder and extension as they are', () => {
  expect(['Recordings/Rat 1.vtxrec', 'Rat.1.vtxrec'].map(nameFromRecordingId)).toEqual(['Rat 1', 'Rat.1']);
  expect(desiredRecordingIdFromName('Rat 2', 'Recordings/Rat 1.vtxrec')).toBe('Recordings/Rat 2.vtxrec');
  expect(desiredRecordingIdFromName('New', 'Old.qelcht')).toBe('New.qelcht');
  for (const name of ['', ' ', '.hidden', '../up', 'a:b']) {
    expect(() => desiredRecordingIdFromName(name, 'a.vtxrec')).toThrow('Recording name cannot start with a .');
  }
  expect(() => desiredRecordingIdFromName('é'.repeat(120), 'a.vtxrec')).toThrow('Recording name is too long');
});

test('a new recording gets no name of one whose file is away', () => {
  const project = {
    getProjectFolderPath: () => getHost().facts.documents,
    getTakenRecordingIds: () => ['Recordings/Recording 1.vtxrec', 'Recordings/Rat.vtxrec'],
  };
  expect([freeRecordingName(project), freeRecordingName(project, 'Rat')]).toEqual(['Recording 2', 'Rat (1)']);
});

test('names that are one file on some computers are not given to two recordings on any', () => {
  const folder = getHost().facts.documents;
  getHost().makeFolder(`${folder}/Recordings`);
  getHost().writeText(`${folder}/Recordings/Müller.vtxrec`, '');
  const ids = ['Recordings/Ruhe.vtxrec'];
  const project = { getProjectFolderPath: () => folder, getTakenRecordingIds: () => ids };
  const wanted = ['ruhe', 'MÜLLER', 'Mu\u0308ller', 'Muller', 'CON'];
  expect(wanted.map(name => freeRecordingName(project, name))).toEqual([
    'ruhe (1)',
    'MÜLLER (1)',
    'Mu\u0308ller (1)',
    'Muller',
    'CON_',
  ]);
  const rename = (name: string, own: string) =>
    nameFromRecordingId(freeRecordingId(folder, ids, `Recordings/${name}.vtxrec`, `Recordings/${own}.vtxrec`));
  // Only its own capitals may change.
  expect([rename('MÜLLER', 'Müller'), rename('RUHE', 'Ruhe'), rename('ruhe', 'Müller')]).toEqual([
    'MÜLLER',
    'RUHE',
    'ruhe (1)',
  ]);
});
