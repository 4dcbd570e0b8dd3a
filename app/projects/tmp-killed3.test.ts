/*
 * Plays random sessions in a project with real files, copies its folder at random moments as a
 * kill would leave it, and opens the copies. For each seed, work does the steps and returns the
 * copies along with the state and folder at the end, and reopen then describes what a folder
 * gives. The end must come back exactly as it was; the other copies must open without
 * notifications and with contents for each recording. Sessions run one after another, since they
 * patch a prototype that they share. A seed fixes the random numbers but not the timing, as some
 * steps go on while later ones run.
 */
import fs from 'node:fs';
import path from 'node:path';
import { DatabaseFile } from 'engine/service/storage/database-file';
import { startEngine } from 'engine/testing/start-engine';
import { invokeAsyncUserAction } from 'libs/undohistory';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, test, vi } from 'vitest';
import { describeRecord } from './same-record';
import { openMainWindow } from './testing/main-window';
import type { NotesRecordings } from './testing/notes-recordings';
import { WorkspaceProject } from './workspace-project';

const engine = startEngine();
afterAll(() => engine.stop());
/**
 * One window serves all sessions, so a notification from any of them is still in the reports
 * later.
 */
const { uiStore, getReports } = openMainWindow();

/**
 * The last seed, not a count: with SEED=5 and LAST=7 the sessions are 5, 6 and 7. A short range
 * may leave too few kills for the last expectation of the test.
 */
const kSessions = Number(process.env.LAST ?? 14);
/**
 * What was done and what the history was after it, printed when a check is about to fail.
 */
const trail: string[] = [];
const kSteps = 45;
/** One in so many changes of a file is followed by a kill. */
const kMomentsPerKill = 6;

/** A different sequence for each seed, the same in each run. */
function randomNumbers(seed: number): (limit: number) => number {
  // The added 1 keeps seed 0 from giving a state of 0, which would stay 0 for good.
  let state = seed * 7919 + 1;
  return limit => {
    // For seed 1 the state goes from 7920 to 382306320, which gives 0 for a limit of 6. The
    // products stay far below 2^53, so they are exact.
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}

/** What the user sees of a project, and what can be undone and redone in it. */
function describe({ projectModel, actionsHistory }: WorkspaceProject): string {
  const { groups, searches, timeDisplayMode, recordings } = projectModel!;
  // The position is that of the last action that is done: at 1 of three actions, the first two are
  // done and the third is undone.
  const { actions, currentPositionIndex } = actionsHistory!;
  // As text, two states can be compared at once and shown line by line. A recording that is not
  // open has null for its contents, which the test looks for.
  return JSON.stringify(
    {
      timeDisplayMode,
      groups: groups.savedGroups.map(({ name, comments }) => name + comments).sort(), // one whose deletion is undone goes to the end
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
  step = 0;
  /**
   * Counts the moments without a copy too, so the numbers in the folder names have gaps but do not
   * repeat.
   */
  private numMoments = 0;
  readonly end: () => void;

  constructor(
    private readonly folder: string,
    private readonly random: (limit: number) => number,
  ) {
    // In the methods below, this is the database file, so the copying has to come from out here.
    const copy = () => this.copy();
    const { transaction, moveTo } = DatabaseFile.prototype;
    // On the prototype, so that files which are already open are covered as well.
    Object.assign(DatabaseFile.prototype, {
      transaction(this: DatabaseFile, ...args: Parameters<DatabaseFile['transaction']>) {
        // The change comes first, so that the copy has it.
        transaction.apply(this, args);
        copy();
      },
      moveTo(this: DatabaseFile, ...args: Parameters<DatabaseFile['moveTo']>) {
        moveTo.apply(this, args);
        copy();
      },
    });
    // Must be called before the next Kills is made, which would otherwise wrap these methods again
    // and go on copying this folder.
    this.end = () => void Object.assign(DatabaseFile.prototype, { transaction, moveTo });
  }

  private copy(): void {
    this.numMoments++;
    if (this.random(kMomentsPerKill) > 0) return;
    const folder = `${this.folder} ${this.numMoments}`;
    // Copies synchronously, so no other code of this process can change the files halfway. The
    // copy lies beside the folder, such as "session 3 12" for the 12th moment of "session 3".
    fs.cpSync(this.folder, folder, { recursive: true });
    this.images.push({ folder, step: this.step });
  }
}

async function work(seed: number, folder: string): Promise<{ kills: Kills; states: string[]; lastWritten: number[]; end: { state: string; folder: string } }> {
  const random = randomNumbers(seed);
  const first = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  expect(await first.init()).toBe(true);
  const r = (first.projectModel!.recordings as NotesRecordings).openedRecordings[0]!;
  r.uaAdd('a');
  // The seeds differ in what the project starts with: seed 3 has a group with comments, seed 4 an
  // edited note, seed 5 just the added one. Odd seeds also save before closing.
  if (seed % 3 === 0) {
    first.projectModel!.groups.uaCreateGroup({ name: 'g', showProperties: false });
    first.projectModel!.groups.savedGroups[0]!.uaSetComments('c');
  } else if (seed % 3 === 1) r.uaEdit(0, 'b');
  if (seed % 2) await first.saveDuringSession();
  first.projectModel!.error = true;
  await first.close();
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'));
  expect(await session.init()).toBe(true);
  const project = session.projectModel!;
  const history = session.actionsHistory!;
  const recordings = project.recordings as NotesRecordings;
  const { groups, searches } = project;
  // An empty list gives undefined, since the limit is then 1 and the index 0; a limit of 0 would
  // give NaN.
  const anyOf = <T>(items: readonly T[]): T | undefined => items[random(items.length || 1)];

  // Work that later steps do not wait for, so that they overlap with it.
  const pending: Promise<unknown>[] = [];
  const states = [describe(session)];
  /** For each step, the last one before it whose state was in the files: edits that may go on are written later. */
  const lastWritten = [0];
  // Has random numbers of its own, so that the number of file changes does not affect which steps
  // are chosen. Made only now, it leaves out the first session.
  const kills = new Kills(folder, randomNumbers(seed + 100));
  for (let step = 1; step <= kSteps; step++) {
    const text = `${step}`;
    const holder = anyOf(recordings.recordingHolders);
    const recording = holder?.recording;
    const edit = () => recording?.notes.length && recording.uaEdit(recording.notes.length - 1, text);
    // Each entry is equally likely, so repeating one gives it more weight: undo is there four
    // times, redo three times. An entry whose condition does not hold does nothing.
    const steps: (() => unknown)[] = [
      () => recordings.recordingHolders.length < 4 && project.createSession(),
      () => holder && project.uaSetRecordingName(holder, `Rat ${random(5)}`),
      () => recordings.recordingHolders.length > 1 && recording && project.uaDeleteSession(recording.id),
      () => recording?.uaAdd(text),
      () => recording?.uaAdd(text),
      edit,
      edit,
      edit,
      edit,
      edit,
      edit,
      edit,
      edit,
      edit,
      edit,
      edit,
      () => groups.savedGroups.length && groups.savedGroups[0]!.uaSetComments(text),
      () => groups.savedGroups.length && groups.savedGroups[0]!.uaSetComments(text),
      () => groups.savedGroups.length && groups.uaSetGroupName(groups.savedGroups[0]!.id, `renamed ${text}`),
      () => groups.savedGroups.length && groups.uaSetGroupName(groups.savedGroups[0]!.id, `renamed ${text}`),
      () => recording?.uaSetTitle(text),
      () => groups.uaCreateGroup({ name: text, showProperties: false }),
      () => groups.savedGroups.length && groups.uaSetGroupName(anyOf(groups.savedGroups)!.id, `renamed ${text}`),
      () => groups.savedGroups.length && groups.uaDeleteGroup(anyOf(groups.savedGroups)!.id),
      () => searches.uaSave([{ name: text, type: 'SUBJECT' }]),
      () => project.uaSetTimeMode(random(3)),
      history.undo,
      history.undo,
      history.undo,
      history.undo,
      history.redo,
      history.redo,
      history.redo,
      () => { pending.push(session.saveDuringSession()); },
      () => { pending.push(session.saveDuringSession({ onlyChanged: true })); },
      () => new Promise(r => setTimeout(r, random(3))),
      () => new Promise(r => setTimeout(r, random(3))),
      () => { pending.push(Promise.resolve(invokeAsyncUserAction(() => project.createSession()))); },
      () => { if (holder) pending.push(invokeAsyncUserAction(() => project.uaSetRecordingName(holder, `Mouse ${random(5)}`))); },
    ];
    kills.step = step;
    const chosen = anyOf(steps);
    // A function in a template gives its source, which tells what the step did.
    trail.push(`${step}: ${chosen}`);
    // The extra turn lets callbacks that are already due run before the state is described.
    await invokeAsyncUserAction(() => chosen?.()); await new Promise(r => setImmediate(r));
    trail.push(
      '   -> ' +
        describe(session)
          .replace(/[\s\S]*history/, '')
          .slice(-900),
    );
    if (random(3) === 0) history.commitAnyUnfinishedAction(true); // as it is after a while
    states.push(describe(session));
    const isUnwritten = history.lastActionTimer.hasTimer();
    // While the timer runs, the step before stays the last written one: if step 1 was written, 2
    // has a timer and 3 has none, the list is 0, 1, 1, 3.
    lastWritten.push(isUnwritten ? (lastWritten.at(-1) as number) : step);
  }
  // All overlapping work has to end before the last action is committed, or the state could still
  // change after the copy.
  await Promise.all(pending);
  history.commitAnyUnfinishedAction(true);
  kills.end();
  // Copied before the session closes, so it shows what the files hold without the help of closing.
  // Nothing is awaited before the state is described, so the two belong together.
  fs.cpSync(folder, folder + ' end', { recursive: true });
  const end = { state: describe(session), folder: folder + ' end' };
  session.projectModel!.error = true;
  await session.close();
  return { kills, states, lastWritten, end };
}

/** Opens what a kill has left, and leaves it in the same way. */
async function reopen(folder: string): Promise<string> {
  const session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'));
  // The error that the window shows becomes the message if the project does not open.
  expect(await session.init(), JSON.stringify(uiStore.anyAppError)).toBe(true);
  const state = describe(session);
  await session.close();
  return state;
}

test('killed at any moment, a project comes back as it was, with its undo history', { timeout: 900_000 }, async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let numKills = 0;
  trail.length = 0;
  for (let seed = Number(process.env.SEED ?? 1); seed <= kSessions; seed++) {
    const { kills, end } = await work(seed, path.join(getHost().facts.documents, `session ${seed}`));
    const state = await reopen(end.folder);
    // Printed first, since a failing expectation ends the test.
    if (state !== end.state) console.log(trail.join('\n'));
    expect(state, `seed ${seed}`).toBe(end.state);
    if (getReports().length) console.log(trail.join('\n'));
    expect(getReports(), end.folder).toEqual([]);
    for (const { folder } of kills.images) {
      const state = JSON.parse(await reopen(folder));
      numKills++;
      expect(getReports(), folder).toEqual([]);
      // Each entry is a pair of id and contents, as describe has written it.
      for (const [id, contents] of state.recordings) {
        if (!contents) {
          console.log(trail.slice(-80).join('\n').slice(-20000), '\nFOLDER', folder, JSON.stringify(state, undefined, 1), fs.readdirSync(folder + '/Recordings'), kills.images.find(i => i.folder === folder)?.step);
          // Opens the folder once more, because reopen returns only text and the reasons are in
          // the recordings' failures.
          const raw = new WorkspaceProject(makeProjectFilePath(folder, 'Study')); await raw.init(); console.log('FAILURES', (raw.projectModel!.recordings as NotesRecordings).failures);
        }
        expect(contents, id).toBeTruthy();
      }
    }
  }
  // Without this, the test would pass even if no copy had ever been made.
  expect(numKills).toBeGreaterThan(50);
});
