import fs from 'node:fs';
import path from 'node:path';
import { supplyRecordingImport } from 'app/support/recording-import';
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import type { ProjectStorage } from 'libs/varn-project/project-storage';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import type { StoredUndoHistory } from './stored-undo-history';
import { tellOfUnknownRecordings } from './unknown-recordings';

test('what the user has imported since he was told of it is not added once more', async () => {
  const folder = fs.mkdtempSync(path.join(getHost().facts.documents, 'unknown'));
  fs.writeFileSync(path.join(folder, 'Study.vtxproj'), '');
  const inProject: string[] = [];
  const project = partialImpl<ProjectImpl>({
    getProjectFolderPath: () => folder,
    mayHaveRecording: () => false,
    recordings: partialImpl<ProjectImpl['recordings']>({
      getRecordingHolder: id => (inProject.includes(id) ? partialImpl({ recordingId: id }) : undefined),
    }),
  });
  const storage = partialImpl<ProjectStorage>({ readToldIds: () => [], writeToldIds: async () => {} });
  const history = partialImpl<StoredUndoHistory>({ commits: partialImpl({ commit: () => {} }) });
  let add: (() => void) | undefined;
  setErrorDisplay({
    showNotification: (_, { actions }) => {
      add = actions[0]?.performAction;
    },
  });
  const importRecordings = vi.fn(async () => {});
  supplyRecordingImport(importRecordings);
  const ids = ['a', 'b', 'c'].map(name => `Recordings/${name}.vtxrec`);

  tellOfUnknownRecordings(project, storage, history, ids);
  inProject.push('Recordings/b.vtxrec');
  add?.();
  const files = ['a', 'c'].map(name => path.join(folder, 'Recordings', `${name}.vtxrec`));
  expect(importRecordings.mock.calls).toEqual([[files, expect.anything()]]);
});
