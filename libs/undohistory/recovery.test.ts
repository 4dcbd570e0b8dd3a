/*
 * Random sessions and a stopped engine check that the stored lines of a history are enough to
 * rebuild a notebook and its undo position. `work` drives a notebook, gathers the lines that its
 * history writes and notes the state under the number of lines written so far. The first test cuts
 * the stream at each noted number, resolves what precedes the cut, lets `replay` carry it out and
 * compares contents, actions and position. The second sends the lines through real storage and
 * reads them back with a new engine.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createRootStorage, openRootStorage } from 'engine/objects/storage/root-storage';
import { QelStorageSysMode } from 'engine/protocol/enums';
import { startEngine } from 'engine/testing/start-engine';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { expect, test } from 'vitest';
import { type ResolvedActionStack, resolveActionStack } from './resolve-action-stack';
import { readActionLines } from './stored-actions';
import { Notebook } from './testing/notebook';
import { RecordedHistory } from './testing/recorded-history';
import { setProjectUndoHistory } from './undo-history-access';
import type { AnyUserAction } from './user-action';

/** The state when a line had been written. */
interface Moment {
  /**
   * A copy, since the session goes on changing its own notebook.
   */
  notebook: Notebook;
  actions: string[];
  position: number;
}

/** A different sequence for each seed, the same in each run. */
function randomNumbers(seed: number): (limit: number) => number {
  // The modulus is prime and the start no multiple of it, so the state never sticks at 0. Products
  // stay below 2^53 and thus exact. Seed 1 starts at 7920 and first gives 382306320 % limit.
  let state = seed * 7919 + 1;
  return limit => {
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}

/**
 * Actions that were read are other objects than those that were done, so they are compared as
 * text. The date tells apart two that read alike.
 */
const describe = (actions: readonly AnyUserAction[]) =>
  actions.map(({ date, shortDescription, longDescription }) => [date, shortDescription, longDescription].join(' '));

/** The moments have gaps: nothing can be said of the state while a step that takes its time is half done. */
async function work(seed: number, numSteps: number): Promise<{ lines: string[]; moments: (Moment | undefined)[] }> {
  const random = randomNumbers(seed);
  const notebook = new Notebook();
  const lines: string[] = [];
  const history = new RecordedHistory(line => lines.push(line));
  const now = (): Moment => ({
    notebook: notebook.copy(),
    actions: describe(history.actions),
    position: history.currentPositionIndex,
  });
  setProjectUndoHistory(history);
  let before: Moment | undefined = now();
  const moments: (Moment | undefined)[] = [before];
  let underWay: unknown;
  for (let step = 0; step < numSteps; step++) {
    const text = `note ${step}`;
    // May equal the number of notes: an add then appends, while edit and remove do nothing.
    const index = random(notebook.notes.length + 1);
    const edit = () => void (index < notebook.notes.length && notebook.uaEdit(index, text));
    // Repeated entries are weights: edit and undo each come up in 3 of 13 draws. While a promise
    // is pending, the two title steps return it instead of starting another.
    const steps: (() => unknown)[] = [
      () => notebook.uaAdd(text, index),
      edit,
      edit,
      edit,
      () => void (index < notebook.notes.length && notebook.uaRemove(index)),
      () => underWay || notebook.uaSetTitle(text),
      () => notebook.uaPin(random(3) || undefined),
      () => underWay || notebook.uaFetchTitle(text),
      history.undo,
      history.undo,
      history.undo,
      history.redo,
      history.redo,
    ];
    underWay = steps[random(steps.length)]?.() || underWay;
    // The last step always waits, so that no promise outlives the session.
    const isQuiet = !underWay || random(2) === 0 || step === numSteps - 1;
    if (isQuiet) {
      await underWay;
      underWay = undefined;
    }
    // An edit that was still to be written comes first; the stream then stood where this step began.
    while (moments.length <= lines.length) moments.push(before);
    // With 3 moments and 4 lines, the loop above fills indexes 3 and 4 with the earlier state, and
    // index 4 then gets the new one. While a promise is pending that is `undefined`, a gap where
    // no cut is tried.
    before = isQuiet ? now() : undefined;
    if (!history.hasUnwritten) moments[lines.length] = before;
  }
  return { lines, moments };
}

const read = (lines: string[]) => readActionLines(lines, new PersistenceContextImpl());

async function replay(
  { actions, lastDoneIndex, indexToUndoTo, indexToDoTo }: ResolvedActionStack,
  saved: Notebook,
): Promise<string> {
  const notebook = saved.copy();
  for (const action of actions) (action as { setActionSubject?(subject: object): void }).setActionSubject?.(notebook);
  // Newest first, each awaited, as each builds on the one before. With `lastDoneIndex` 4,
  // `indexToUndoTo` 2 and `indexToDoTo` 6, this undoes 4 and 3, and the next loop does 5 and 6.
  for (let i = lastDoneIndex; i > indexToUndoTo; i--) await actions[i]?.performUndo();
  for (let i = lastDoneIndex + 1; i <= indexToDoTo; i++) await actions[i]?.performDo(true);
  return notebook.contents;
}

test('wherever the stream breaks off, document and history are those of that moment', async () => {
  let [numCuts, numUnknown] = [0, 0];
  for (let seed = 1; seed <= 50; seed++) {
    const { lines, moments } = await work(seed, 20);
    const known = [...moments.keys()].filter(line => moments[line]);
    for (const cut of known) {
      numCuts++;
      const expected = moments[cut] as Moment;
      const at = `seed ${seed}, cut at line ${cut}`;

      const whole = resolveActionStack(read(lines.slice(0, cut)));
      expect(await replay(whole, new Notebook()), at).toBe(expected.notebook.contents);
      expect(describe(whole.history.actions), at).toEqual(expected.actions);
      expect(whole.history.indexToDoTo, at).toBe(expected.position);

      // On top of a document saved on the way, with its history as a project has it, or without as a recording has.
      const savedAt = known[(cut * seed) % (known.indexOf(cut) + 1)] as number;
      // The remainder never exceeds the cut's own place in `known`, so the save is not later than
      // the cut. Where both are the same, `since` is empty and nothing may change.
      const { notebook } = moments[savedAt] as Moment;
      const saved = resolveActionStack(read(lines.slice(0, savedAt))).history;
      const since = lines.slice(savedAt, cut);
      const onTop = resolveActionStack(read(since), { actions: saved.actions, lastDoneIndex: saved.indexToDoTo });
      expect(await replay(onTop, notebook), at).toBe(expected.notebook.contents);
      expect(describe(onTop.history.actions), at).toEqual(expected.actions);
      expect(onTop.history.indexToDoTo, at).toBe(expected.position);
      const alone = resolveActionStack(read(since));
      // A stream cannot tell of an action from before it that it was undone while others were done.
      if (alone.mismatchedMetaActions.length > 0) numUnknown++;
      else expect(await replay(alone, notebook), at).toBe(expected.notebook.contents);
      expect([...whole.mismatchedMetaActions, ...onTop.mismatchedMetaActions], at).toEqual([]);
    }
  }
  // Guards the loops themselves: too few cuts, or too many skipped comparisons, would let the test
  // pass while checking little.
  expect(numCuts).toBeGreaterThan(400);
  expect(numUnknown).toBeLessThan(10);
});

test('after the program has died, the file holds all that was committed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-test-'));
  const file = join(folder, 'project');
  const mode = QelStorageSysMode.kQelStgWritableDefault;
  const dying = startEngine({ folder });
  const storage = createRootStorage(file, mode);
  const stream = storage.openStream('incremental');
  let dies = false;
  const history = new RecordedHistory(line => {
    stream.write(`${line}\n`, null, () => {});
    // Once `dies` is set, a line is still written but no longer committed, as if the program ended
    // between the two.
    if (!dies) storage.commit();
  });
  setProjectUndoHistory(history);
  const notebook = new Notebook();
  notebook.uaAdd('first');
  notebook.uaSetTitle('title');
  notebook.uaAdd('second');
  history.undo();
  // Taken before the last note is added, which must be missing after reopening.
  const { contents } = notebook;
  dies = true;
  notebook.uaAdd('lost');
  await dying.stop();

  const engine = startEngine({ folder });
  const text = openRootStorage(file, mode).openStream('incremental').readFileSync('utf8') as string;
  expect(await replay(resolveActionStack(read(text.split('\n'))), new Notebook())).toBe(contents);
  await engine.stop();
  rmSync(folder, { recursive: true });
});
