import { getHost } from 'shell/host/current-host';
import { expect, test } from 'vitest';
import { desiredRecordingIdFromName, freeRecordingName, nameFromRecordingId } from './recording-name-utils';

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
    isRecordingIdTaken: (id: string) => ['Recordings/Recording 1.vtxrec', 'Recordings/Rat.vtxrec'].includes(id),
  };
  expect([freeRecordingName(project), freeRecordingName(project, 'Rat')]).toEqual(['Recording 2', 'Rat (1)']);
});
