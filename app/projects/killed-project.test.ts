/*
 * Plays pseudo-random sessions on a project, copies its folder just after writes to its database
 * files, and opens the copies as if the program had been killed there. Where steps run one by one,
 * a copy must come back in one of the states known around its step; where they overlap, undoing
 * everything and redoing it must lead back to the same state. Fixed stories about names, repeated
 * kills and leftover files follow. The tests share one engine and one main window, so reports can
 * carry over until the notifications are reset.
 */
import fs from 'node:fs';
import path from 'node:path';
import { DatabaseFile } from 'engine/service/storage/database-file';
import { startEngine } from 'engine/testing/start-engine';
import { invokeAsyncUserAction } from 'libs/undohistory';
import { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { Notebook } from 'libs/undohistory/testing/notebook';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { when } from 'mobx';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, test, vi } from 'vitest';
import { describeRecord } from './same-record';
import { openMainWindow } from './testing/main-window';
import type { NotesRecordings } from './testing/notes-recordings';
import { WorkspaceProject } from './workspace-project';

const engine = startEngine();
afterAll(() => engine.stop());
const { uiStore, getReports } = openMainWindow();

const kSessions = 4;
const kSessionsAtOnce = 7;
const kSteps = 45;
/** One in so many changes of a file is followed by a kill. */
const kMomentsPerKill = 5;

/** A different sequence for each seed, the same in each run. */
function randomNumbers(seed: number): (limit: number) => number {
  // Multiplies modulo the prime 2^31 - 1, so a state that starts above zero does not become zero,
  // and the products stay exact in a double. Seed 1 starts at 7920 and goes on to 382306320, which
  // gives 0 for a limit of 5. A limit of 0 would give NaN.
  let state = seed * 7919 + 1;
  return limit => {
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}

/** What the user sees of a project, and what can be undone and redone in it. */
function describe({ projectModel, actionsHistory }: WorkspaceProject): string {
  const { groups, searches, timeDisplayMode, recordings } = projectModel!;
  const { actions, currentPositionIndex } = actionsHistory!;
  // A string, so that states can be looked up with `includes`; the indent spreads it over lines
  // for a readable difference. Actions count as done up to and including `currentPositionIndex`,
  // so at -1 all are undone.
  return JSON.stringify(
    {
      timeDisplayMode,
      groups: groups.savedGroups.map(({ name }) => name).sort(), // one whose deletion is undone goes to the end
      searches: searches.savedSearches.map(({ tags }) => tags.map(({ name }) => name)),
      recordings: (recordings as NotesRecordings).recordingHolders.map(({ recordingId, recording }) => [
        recordingId,
        recording?.contents,
      ]),
      history: actions.map((action, i) => `${i <= currentPositionIndex ? 'done' : 'undone'} ${describeRecord(action)}`),
    },
    undefined,
    1,
  );
}

/** After each change of a file, the folder as a kill at this moment would leave it. */
class Kills {
  readonly images: { folder: string; step: number }[] = [];
  /**
   * Set before each step of the session, so that an image knows in which one it was made.
   */
  step = 0;
  private numMoments = 0;
  readonly end: () => void;

  constructor(
    private readonly folder: string,
    private readonly random: (limit: number) => number,
  ) {
    const copy = () => this.copy();
    const { transaction, moveTo } = DatabaseFile.prototype;
    // Patching the prototype also reaches files that are open already. The copy is made after the
    // original call has returned; if that throws, there is none. Two instances at once would wrap
    // one another, so one must end before the next begins.
    Object.assign(DatabaseFile.prototype, {
      transaction(this: DatabaseFile, ...args: Parameters<DatabaseFile['transaction']>) {
        transaction.apply(this, args);
        copy();
      },
      moveTo(this: DatabaseFile, ...args: Parameters<DatabaseFile['moveTo']>) {
        moveTo.apply(this, args);
        copy();
      },
    });
    this.end = () => void Object.assign(DatabaseFile.prototype, { transaction, moveTo });
  }

  private copy(): void {
    this.numMoments++;
    // Draws 0 to 4 and goes on only with 0, about one time in five.
    if (this.random(kMomentsPerKill) > 0) return;
    // Lies beside the original, not in it, and the number makes it unique: moment 7 of `session 1`
    // becomes `session 1 7`, and moment 3 while that is reopened `session 1 7 3`.
    const folder = `${this.folder} ${this.numMoments}`;
    fs.cpSync(this.folder, folder, { recursive: true });
    this.images.push({ folder, step: this.step });
  }
}

/**
 * Plays one step at a time and notes the state after it, so `states[n]` belongs to step n and
 * `states[0]` to the project before the first.
 */
async function work(seed: number, folder: string): Promise<{ kills: Kills; states: string[]; lastWritten: number[] }> {
  const random = randomNumbers(seed);
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  expect(await session.init()).toBe(true);
  const project = session.projectModel!;
  const history = session.actionsHistory!;
  const recordings = project.recordings as NotesRecordings;
  const { groups, searches } = project;
  // The limit of 1 for an empty list avoids NaN and yields `items[0]`, which is undefined.
  const anyOf = <T>(items: readonly T[]): T | undefined => items[random(items.length || 1)];

  const dialogs = [new ModalUndoHistory(() => undefined), new ModalUndoHistory(() => undefined)];
  dialogs[0]?.start();

  const states = [describe(session)];
  /** For each step, the last one before it whose state was in the files: edits that may go on are written later. */
  const lastWritten = [0];
  // Has its own sequence, so the choice of kills does not change which steps are played.
  const kills = new Kills(folder, randomNumbers(seed + 100));
  for (let step = 1; step <= kSteps; step++) {
    const text = `${step}`;
    // Drawn before the step is, so it may be undefined or without notes; hence the guards in the
    // steps.
    const holder = anyOf(recordings.recordingHolders);
    const recording = holder?.recording;
    // In a new recording if there is one, and undone before the save that begins with the data is written.
    const recordAndUndo = () => {
      const recorded = recordings.recordingHolders.at(-1);
      if (!recorded) return undefined;
      // The history is told of the data before `record` adds it, and nothing is awaited between
      // that and the undo.
      history.onDataBegin(recorded.recordingId);
      recorded.record();
      return history.undo();
    };
    const edit = () => recording?.notes.length && recording.uaEdit(random(recording.notes.length), text);
    // Entries that occur repeatedly are drawn more often: plain undo is four of 28, so about one
    // step in seven. A step whose condition fails does nothing but still counts. None is created
    // from four recordings on, and the last one is not deleted.
    const steps: (() => unknown)[] = [
      () => recordings.recordingHolders.length < 4 && project.createSession(),
      () => holder && project.uaSetRecordingName(holder, `Rat ${random(5)}`),
      () => recordings.recordingHolders.length > 1 && recording && project.uaDeleteSession(recording.id),
      () => recording?.uaAdd(text),
      () => recording?.uaAdd(text),
      edit,
      edit,
      edit,
      () => recording?.uaSetTitle(text),
      () => groups.uaCreateGroup({ name: text, showProperties: false }),
      () => groups.savedGroups.length && groups.uaSetGroupName(anyOf(groups.savedGroups)!.id, `renamed ${text}`),
      () => groups.savedGroups.length && groups.uaDeleteGroup(anyOf(groups.savedGroups)!.id),
      () => searches.uaSave([{ name: text, type: 'SUBJECT' }]),
      () => project.uaSetTimeMode(random(3)),
      // What goes on in dialogs leaves no trace, whichever takes the place of which; the rest is the project's meanwhile.
      () => dialogs[random(2)]?.start(),
      () => dialogs[random(2)]?.discard(),
      () => new Notebook().uaDraftTitle(text),
      recordAndUndo,
      recordAndUndo,
      history.undo,
      history.undo,
      history.undo,
      history.undo,
      history.redo,
      history.redo,
      history.redo,
      () => session.saveDuringSession(),
      () => random(2) && session.save(),
    ];
    // Set before the action, as its writes may be copied while it runs.
    kills.step = step;
    await invokeAsyncUserAction(() => anyOf(steps)?.());
    if (random(3) === 0) history.commitAnyUnfinishedAction(true); // as it is after a while
    await engine.settle();
    states.push(describe(session));
    // While the timer runs, the last action may still merge with another and is not counted as
    // written, so the earlier index is carried on. If step 7 was written and 8 and 9 were not,
    // `lastWritten[9]` is 7.
    const isUnwritten = history.lastActionTimer.hasTimer();
    lastWritten.push(isUnwritten ? (lastWritten.at(-1) as number) : step);
  }
  // Ends first, so that closing makes no more images.
  kills.end();
  session.projectModel!.error = true;
  await session.close();
  return { kills, states, lastWritten };
}

/** Recordings get the names that the kill has kept from them. */
const whenNamed = ({ actionsHistory }: WorkspaceProject) => when(() => !actionsHistory?.actionInProgress);

/** Opens what a kill has left, and leaves it in the same way. */
async function reopen(folder: string, redoes = false): Promise<string> {
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'));
  expect(await session.init(), JSON.stringify(uiStore.anyAppError)).toBe(true);
  // Describing earlier could catch recordings still under the names they had at the kill.
  await whenNamed(session);
  const state = describe(session);
  if (redoes) await redoAll(session, state, folder);
  await session.close();
  return state;
}

const numRecordings = (state: string) => (JSON.parse(state) as { recordings: unknown[] }).recordings.length;

/** Nothing remains of recordings that left the project, before or after a kill. */
async function leaveForGood(folder: string): Promise<void> {
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'));
  expect(await session.init()).toBe(true);
  const ids = session.projectModel!.recordings.recordingHolders.map(({ recordingId }) => path.basename(recordingId));
  // Ends the history that could bring recordings back, so after closing the folder may hold just
  // the files of those still in the project.
  expect(await session.save()).toBe(true);
  await session.close({ isSaved: true });
  expect(fs.readdirSync(`${folder}/Recordings`).sort(), folder).toEqual(ids.sort());
}

/** What was undone before the kill can be redone, and undone again. */
async function redoAll({ actionsHistory, projectModel }: WorkspaceProject, state: string, at: string): Promise<void> {
  const history = actionsHistory!;
  const before = history.currentPositionIndex;
  while (history.currentPositionIndex < history.actions.length - 1) {
    const next = history.currentPositionIndex + 1;
    if (!history.canRedo) break; // a recording with new data stays
    await history.redo();
    const { recordings } = projectModel!;
    const what = `${at}: ${describeRecord(history.actions[next]!)}`;
    // Comparing the position also stops the loop, by failing, if a redo did not move it.
    expect([history.currentPositionIndex, (recordings as NotesRecordings).failures, getReports()], what).toEqual([
      next,
      [],
      [],
    ]);
  }
  while (history.currentPositionIndex > before) await history.undo();
  // `describe` reads only these two fields, so the cast is enough.
  expect(JSON.parse(describe({ actionsHistory, projectModel } as WorkspaceProject)), at).toEqual(JSON.parse(state));
}

test('killed at any moment, a project comes back as it was, with its undo history', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let numKills = 0;
  for (let seed = 1; seed <= kSessions; seed++) {
    // One generator for all images of this session: each `Kills` goes on where the last one
    // stopped rather than choosing the same moments.
    const random = randomNumbers(seed + 100);
    const { kills, states, lastWritten } = await work(seed, path.join(getHost().facts.documents, `session ${seed}`));
    for (const { folder, step } of kills.images) {
      // From the last state known to be written before the step up to the one after it. For a kill
      // in step 10 with `lastWritten[9]` at 7, the states 7, 8, 9 and 10 will do.
      const possible = states.slice(lastWritten[step - 1], step + 1);
      const check = (state: string, at: string) => {
        // `expect` is called only on a mismatch, to show the difference to the oldest possible
        // state.
        if (!possible.includes(state)) expect(state, `${at}, in step ${step}`).toBe(possible[0]);
      };
      // Opening a killed project can write to its files too, and a kill during that must lead to
      // the same states. This ends before the images are opened, or they would be copied in turn.
      const killsAgain = new Kills(folder, random);
      const state = await reopen(folder);
      killsAgain.end();
      check(state, folder);
      for (const image of killsAgain.images) check(await reopen(image.folder, true), image.folder);
      await reopen(folder, true);
      // Between the file of a new recording and the line that names it, nobody can tell whose it is.
      if (numRecordings(states[step]!) <= numRecordings(states[step - 1]!)) await leaveForGood(folder);
      expect(getReports(), folder).toEqual([]);
      numKills += 1 + killsAgain.images.length;
    }
  }
  // Without this the test would pass even if hardly anything had been copied.
  expect(numKills).toBeGreaterThan(50);
});

/** Recordings that are made at the same time may stand in either order. */
function inAnyOrder(state: string): object {
  const { recordings, ...rest } = JSON.parse(state) as { recordings: [string, string][] };
  return { ...rest, recordings: recordings.sort(([a], [b]) => a.localeCompare(b)) };
}

/** What the user does while other things are still going on: no state in between is known, but each must fit its history. */
async function workAtOnce(seed: number, folder: string): Promise<Kills> {
  const random = randomNumbers(seed);
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  expect(await session.init()).toBe(true);
  const project = session.projectModel!;
  const { undo, redo } = session.actionsHistory!;
  const recordings = project.recordings as NotesRecordings;
  const kills = new Kills(folder, randomNumbers(seed + 100));
  const begun: Promise<unknown>[] = [];
  for (let step = 1; step <= kSteps; step++) {
    const text = `${step}`;
    const holder = recordings.recordingHolders[random(recordings.recordingHolders.length || 1)];
    const recording = holder?.recording;
    // Steps that write into a recording are left out while `whenMade` still returns something for
    // its holder.
    const isMade = holder && !session.actionsHistory!.whenMade(holder);
    // The step number gives the copy a file name of its own; the file has to be there before the
    // project is told of it.
    const copy = () => {
      if (!recording) return undefined;
      fs.copyFileSync(`${folder}/${recording.id}`, `${folder}/Recordings/Copy ${step}.vtxrec`);
      return project.uaAddRecordingToProject(`Recordings/Copy ${step}.vtxrec`, { isCopy: true });
    };
    const steps: (() => unknown)[] = [
      () => recordings.recordingHolders.length < 4 && project.createSession(),
      () => recordings.recordingHolders.length < 4 && copy(),
      () => recordings.recordingHolders.length < 4 && copy(),
      () => holder && project.uaSetRecordingName(holder, `Rat ${random(5)}`),
      () => recordings.recordingHolders.length > 1 && recording && project.uaDeleteSession(recording.id),
      () => isMade && recording?.uaAdd(text),
      () => isMade && recording?.uaAdd(text),
      () => isMade && recording?.notes.length && recording.uaEdit(random(recording.notes.length), text),
      () => project.groups.uaCreateGroup({ name: text, showProperties: false }),
      () => project.uaSetTimeMode(random(3)),
      undo,
      undo,
      redo,
      () => session.saveDuringSession(),
    ];
    kills.step = step;
    const chosen = steps[random(steps.length)]!;
    // Not awaited, so that later steps overlap with it. A rejection is swallowed, since an action
    // may fail when another has changed what it works on; the states compared later decide.
    begun.push(Promise.resolve(invokeAsyncUserAction(() => chosen())).catch(() => {}));
    // Gives way for one to four turns of the event loop: a draw of 3 makes four.
    for (let turns = random(4); turns >= 0; turns--) await new Promise(resolve => setImmediate(resolve));
    if (random(6) === 0) await Promise.all(begun);
  }
  // Everything begun is finished before the last copy. Taken while the session is still open, it
  // must come back in just the state described, but for the order of the recordings.
  await Promise.all(begun);
  session.actionsHistory!.commitAnyUnfinishedAction(true);
  await engine.settle();
  kills.end();
  fs.cpSync(folder, `${folder} end`, { recursive: true });
  const state = describe(session);
  project.error = true;
  await session.close();
  expect(inAnyOrder(await reopen(`${folder} end`)), `${folder} end`).toEqual(inAnyOrder(state));
  return kills;
}

test('killed while several things are under way, a project comes back with a history that fits it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (let seed = 1; seed <= kSessionsAtOnce; seed++) {
    const { images } = await workAtOnce(seed, path.join(getHost().facts.documents, `at once ${seed}`));
    for (const { folder, step } of images.filter((_, i) => i % 5 === 0)) {
      // Reports of the work itself or of the image before must not count for this one.
      resetNotificationsStore();
      const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'));
      expect(await session.init(), JSON.stringify(uiStore.anyAppError)).toBe(true);
      await whenNamed(session);
      const state = describe(session);
      const history = session.actionsHistory!;
      const { currentPositionIndex } = history;
      while (history.canUndo) await history.undo();
      expect(history.currentPositionIndex, `${folder}, in step ${step}`).toBe(-1);
      // Goes back to where the kill left the history, which need not be its end.
      while (history.currentPositionIndex < currentPositionIndex) await history.redo();
      expect(inAnyOrder(describe(session)), `${folder}, in step ${step}`).toEqual(inAnyOrder(state));
      expect(getReports(), `${folder}, in step ${step}`).toEqual([]);
      await session.close();
    }
  }
});

test('recordings that had one name after another get it back in their turn when all is redone after a kill', async () => {
  const folder = path.join(getHost().facts.documents, 'names');
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  await session.init();
  const namesIn = ({ projectModel }: WorkspaceProject) =>
    (projectModel!.recordings as NotesRecordings).recordingHolders.map(({ recordingId }) => path.basename(recordingId));
  const project = session.projectModel!;
  const rename = (index: number, name: string) =>
    project.uaSetRecordingName(project.recordings.recordingHolders[index]!, name);
  await rename(0, 'Rat 1');
  await project.createSession();
  await rename(1, 'Rat 2');
  await project.uaDeleteSession(project.recordings.recordingHolders[1]!.recordingId);
  const names = namesIn(session);
  // Undoes all four actions: two renames, a creation and a deletion.
  for (let i = 0; i < 4; i++) await session.actionsHistory!.undo();
  expect(namesIn(session)).toEqual(['Recording 1.vtxrec']);

  // Copied while the session is open, as a kill would leave it.
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  await session.close();
  const restored = new WorkspaceProject(makeProjectFilePath(`${folder} killed`, 'Study'));
  await restored.init();
  expect(namesIn(restored)).toEqual(['Recording 1.vtxrec']);
  // Redoes the first rename, the creation and the second rename; the fourth redo, further down,
  // deletes `Rat 2` again.
  for (let i = 0; i < 3; i++) await restored.actionsHistory!.redo();
  expect(namesIn(restored)).toEqual(['Rat 1.vtxrec', 'Rat 2.vtxrec']);
  await restored.actionsHistory!.redo();
  expect(namesIn(restored)).toEqual(names);
  expect(await restored.save()).toBe(true);
  await restored.close({ isSaved: true });
  expect(fs.readdirSync(`${folder} killed/Recordings`)).toEqual(names);
});

test('the steps in a recording that came back after a kill are undone once, also when its creation is', async () => {
  const folder = `${getHost().facts.documents}/Came back`;
  getHost().makeFolder(folder, 'make');
  const open = async (...[path, isNew]: [string, boolean?]) => {
    const session = new WorkspaceProject(makeProjectFilePath(path, 'Study'), isNew);
    await session.init();
    const recordings = session.projectModel!.recordings as NotesRecordings;
    const { undo, redo } = session.actionsHistory!;
    // `rat` looks up the second recording anew at each call, since undo and redo can take it away
    // or bring it back.
    return { session, recordings, undo, redo, rat: () => recordings.recordingHolders[1]?.recording };
  };
  const first = await open(folder, true);
  await first.session.projectModel!.createSession();
  // Put in without an action, so undo leaves it alone; `fed` goes in front of it by an action.
  first.rat()!.notes.push('as sampled');
  await first.rat()!.uaAdd('fed', 0);
  await first.session.projectModel!.uaDeleteSession(first.rat()!.id);
  await first.session.saveDuringSession();
  await engine.settle();
  fs.cpSync(folder, `${folder} 1`, { recursive: true });
  await first.session.close();

  const second = await open(`${folder} 1`);
  // Takes back the deletion; the second copy is a kill right after that.
  await second.undo();
  await engine.settle();
  fs.cpSync(`${folder} 1`, `${folder} 2`, { recursive: true });
  const finish = async ({ session, undo, redo, rat }: typeof first) => {
    expect(rat()?.notes).toEqual(['fed', 'as sampled']);
    // Takes back `fed`, then the creation. The single redo must bring the recording back with its
    // sampled note alone; `fed` has a redo of its own.
    for (let i = 0; i < 2; i++) await undo();
    expect(rat()).toBeUndefined();
    await redo();
    expect(rat()?.notes).toEqual(['as sampled']);
    await session.close();
  };
  await finish(second);
  await finish(await open(`${folder} 2`));
});

test('a recording that was undone for good before a kill leaves its name to the next one', async () => {
  const folder = path.join(getHost().facts.documents, 'free name');
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  await session.init();
  const listNotes = ({ projectModel }: WorkspaceProject) =>
    (projectModel!.recordings as NotesRecordings).recordingHolders.map(({ recording }) => recording!);
  await session.projectModel!.createSession();
  await listNotes(session)[1]!.uaAdd('fed', 0);
  // Takes back the note and the creation; the new action that follows ends the chance to redo
  // them.
  for (let i = 0; i < 2; i++) await session.actionsHistory!.undo();
  await listNotes(session)[0]!.uaAdd('weighed', 0);
  await engine.settle();
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  await session.close();

  const again = new WorkspaceProject(makeProjectFilePath(`${folder} killed`, 'Study'), false);
  await again.init();
  // Has to get the number 2 again, not 3.
  await again.projectModel!.createSession();
  expect([listNotes(again).map(({ id }) => id), getReports()]).toEqual([
    ['Recordings/Recording 1.vtxrec', 'Recordings/Recording 2.vtxrec'],
    [],
  ]);
  await again.close();
});

test('what left the project before a kill goes, unless it holds samples, as the user is told once; what he has put there stays', async () => {
  const folder = path.join(getHost().facts.documents, 'files');
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  await session.init();
  const project = session.projectModel!;
  for (let i = 0; i < 2; i++) await project.createSession();
  // Leaves out the first recording; of the two that are deleted, only the second is given a block
  // further down.
  const [, empty, recorded] = project.recordings.recordingHolders.map(({ recordingId }) => recordingId);
  for (const id of [empty!, recorded!]) await project.uaDeleteSession(id);
  await session.save(); // which ends the history that could bring them back
  project.error = true;
  await session.close();
  const at = (name: string) => path.join(folder, 'Recordings', name);
  const block = `insert into block (setup, ticks, finished) values ('{"secsPerTick":1,"startUtc":0,"zoneMinutes":0,"flags":0,"channels":[]}', 0, 1)`;
  const file = DatabaseFile.open(path.join(folder, recorded!));
  // Written into the file directly once the session is closed, so no action of the project stands
  // for it.
  file.transaction(() => file.prepare(block).run());
  file.close();
  fs.copyFileSync(at('Recording 1.vtxrec'), at('by hand.vtxrec'));
  fs.writeFileSync(at('no recording.vtxrec'), 'text');

  // The empty Recording 2 goes, Recording 3 stays for its block and is reported, and the two files
  // put there by hand stay without a report.
  await reopen(folder);
  const names = ['Recording 1.vtxrec', 'Recording 3.vtxrec', 'by hand.vtxrec', 'no recording.vtxrec'];
  expect(fs.readdirSync(at('')).sort()).toEqual(names);
  expect(getReports()).toEqual([expect.stringContaining('not in the project: “Recording 3”.')]);
  resetNotificationsStore();
  await reopen(folder);
  expect(getReports()).toEqual([]);
});

test('a deleted recording that the user takes out of the trash stays, also without samples', async () => {
  const folder = path.join(getHost().facts.documents, 'trash');
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  await session.init();
  const id = 'Recordings/Recording 2.vtxrec';
  await session.projectModel!.createSession();
  await session.save();
  // Plays the part of the file in the trash, since the original is gone once the session is
  // closed.
  fs.copyFileSync(path.join(folder, id), path.join(folder, 'copy'));
  await session.projectModel!.uaDeleteSession(id);
  await session.save();
  await session.close({ isSaved: true });
  expect(fs.existsSync(path.join(folder, id))).toBe(false);

  // The file holds no samples and belongs to no recording of the project, like the one that the
  // test above expects to go; put back by the user, it has to stay.
  fs.renameSync(path.join(folder, 'copy'), path.join(folder, id));
  await reopen(folder);
  expect(fs.existsSync(path.join(folder, id))).toBe(true);
});
