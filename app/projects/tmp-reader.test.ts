import fs from 'node:fs';
import { startEngine } from 'engine/testing/start-engine';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { openMainWindow } from './testing/main-window';
import type { NotesRecordings } from './testing/notes-recordings';
import { WorkspaceProject } from './workspace-project';

const engine = startEngine();
afterAll(() => engine.stop());
const { uiStore, getReports } = openMainWindow();
let number = 0;
let path = '';
let folder = '';
beforeEach(() => {
  folder = `${getHost().facts.documents}/${++number}`;
  path = makeProjectFilePath(folder, 'Study');
  getHost().makeFolder(folder, 'make');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
async function open(isNew = false) {
  const w = new WorkspaceProject(path, isNew);
  expect(await w.init()).toBe(true);
  return { w, project: w.projectModel!, recordings: w.projectModel!.recordings as NotesRecordings };
}
const files = () => fs.readdirSync(`${folder}/Recordings`).filter(f => f.endsWith('.vtxrec'));

test('E1 deleted recording whose file is gone, after a crash', async () => {
  const a = await open(true);
  await a.project.createSession();
  await a.project.uaDeleteSession('Recordings/Recording 1.vtxrec');
  await a.w.close();
  fs.rmSync(`${folder}/Recordings/Recording 1.vtxrec`);
  const b = await open();
  expect(b.recordings.recordingHolders.length).toBe(1);
  expect(await b.w.save()).toBe(true);
  await b.w.close({ isSaved: true });
  console.log(getReports(), files());
});

test('E2 deleted then taken in again', async () => {
  const a = await open(true);
  a.recordings.openedRecordings[0]!.uaAdd('one');
  await a.project.uaDeleteSession('Recordings/Recording 1.vtxrec');
  await a.project.uaAddRecordingToProject('Recordings/Recording 1.vtxrec');
  console.log(a.recordings.openedRecordings[0]?.notes);
  a.recordings.openedRecordings[0]!.uaAdd('two');
  await a.w.saveDuringSession();
  console.log('saved');
  expect(await a.w.save()).toBe(true);
  await a.w.close({ isSaved: true });
  expect(files()).toEqual(['Recording 1.vtxrec']);
  const b = await open();
  expect(b.recordings.openedRecordings[0]?.notes).toEqual(['one', 'two']);
  await b.w.close();
});

test('E3 add a recording that is there, undo', async () => {
  const a = await open(true);
  await a.project.uaAddRecordingToProject('Recordings/Recording 1.vtxrec');
  console.log(a.recordings.recordingHolders.length);
  await a.w.actionsHistory!.undo();
  console.log(a.recordings.recordingHolders.length);
  await a.w.close();
});

import { doWithStream } from 'libs/zorbel-sys/qel-stream';
import { describeRecord } from './same-record';

test('E4 rename merged, undone', async () => {
  const a = await open(true);
  const h = a.w.actionsHistory!;
  const { groups } = a.project;
  groups.uaCreateGroup({ name: 'g', showProperties: false });
  groups.uaSetGroupName(groups.savedGroups[0]!.id, '21');
  h.commitAnyUnfinishedAction(true);
  await new Promise(r => setTimeout(r, 20));
  groups.uaSetGroupName(groups.savedGroups[0]!.id, '22');
  h.undo();
  groups.uaDeleteGroup(groups.savedGroups[0]!.id);
  console.log(doWithStream(a.w.projectStorage!.rootStorage, 'incremental', s => s.readFileSync('utf8')));
  console.log(h.actions.map(describeRecord));
  await a.w.close();
  const b = await open();
  console.log(b.w.actionsHistory!.actions.map(describeRecord), b.w.actionsHistory!.currentPositionIndex);
  await b.w.close();
});
