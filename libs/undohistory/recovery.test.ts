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
  notebook: Notebook;
  actions: string[];
  position: number;
}

/** A different sequence for each seed, the same in each run. */
function randomNumbers(seed: number): (limit: number) => number {
  let state = seed * 7919 + 1;
  return limit => {
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}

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
  const moments = [before];
  let underWay: unknown;
  for (let step = 0; step < numSteps; step++) {
    const text = `note ${step}`;
    const index = random(notebook.notes.length + 1);
    const edit = () => void (index < notebook.notes.length && notebook.uaEdit(index, text));
    const steps: (() => unknown)[] = [
      () => notebook.uaAdd(text, index),
      edit,
      edit,
      edit,
      () => index < notebook.notes.length && notebook.uaRemove(index),
      () => notebook.uaSetTitle(text),
      () => notebook.uaPin(random(3) || undefined),
      () => notebook.uaFetchTitle(text),
      history.undo,
      history.undo,
      history.undo,
      history.redo,
      history.redo,
    ];
    const result = steps[random(steps.length)]?.();
    underWay ??= result;
    const isQuiet = !underWay || random(2) === 0 || step === numSteps - 1;
    if (isQuiet) {
      await underWay;
      underWay = undefined;
    }
    // An edit that was still to be written comes first; the stream then stood where this step began.
    while (moments.length <= lines.length) moments.push(before);
    before = isQuiet ? now() : undefined;
    if (!history.hasUnwritten) moments[lines.length] = before;
  }
  return { lines, moments };
}

const read = (lines: string[]) => readActionLines(lines, new PersistenceContextImpl());

function replay({ actions, lastDoneIndex, indexToUndoTo, indexToDoTo }: ResolvedActionStack, saved: Notebook): string {
  const notebook = saved.copy();
  for (const action of actions) (action as { setActionSubject?(subject: object): void }).setActionSubject?.(notebook);
  for (let i = lastDoneIndex; i > indexToUndoTo; i--) actions[i]?.performUndo();
  for (let i = lastDoneIndex + 1; i <= indexToDoTo; i++) actions[i]?.performDo(true);
  return notebook.contents;
}

test('wherever the stream breaks off, document and history are those of that moment', () => {
  let numLines = 0;
  for (let seed = 1; seed <= 25; seed++) {
    const { lines, moments } = work(seed, 70);
    numLines += lines.length;
    for (let cut = 0; cut <= lines.length; cut++) {
      const expected = moments[cut] as Moment;
      const at = `seed ${seed}, cut at line ${cut}`;

      const whole = resolveActionStack(read(lines.slice(0, cut)));
      expect(replay(whole, new Notebook()), at).toBe(expected.notebook.contents);
      expect(describe(whole.history.actions), at).toEqual(expected.actions);
      expect(whole.history.indexToDoTo, at).toBe(expected.position);

      // On top of a document saved on the way, with its history as a project has it, or without as a recording has.
      const savedAt = (cut * seed) % (cut + 1);
      const { notebook } = moments[savedAt] as Moment;
      const saved = resolveActionStack(read(lines.slice(0, savedAt))).history;
      const since = lines.slice(savedAt, cut);
      const onTop = resolveActionStack(read(since), { actions: saved.actions, lastDoneIndex: saved.indexToDoTo });
      expect(replay(onTop, notebook), at).toBe(expected.notebook.contents);
      expect(describe(onTop.history.actions), at).toEqual(expected.actions);
      expect(onTop.history.indexToDoTo, at).toBe(expected.position);
      expect(replay(resolveActionStack(read(since)), notebook), at).toBe(expected.notebook.contents);
      expect([...whole.mismatchedMetaActions, ...onTop.mismatchedMetaActions], at).toEqual([]);
    }
  }
  expect(numLines).toBeGreaterThan(500);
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
    if (!dies) storage.commit();
  });
  setProjectUndoHistory(history);
  const notebook = new Notebook();
  notebook.uaAdd('first');
  notebook.uaSetTitle('title');
  notebook.uaAdd('second');
  history.undo();
  const { contents } = notebook;
  dies = true;
  notebook.uaAdd('lost');
  await dying.stop();

  const engine = startEngine({ folder });
  const text = openRootStorage(file, mode).openStream('incremental').readFileSync('utf8') as string;
  expect(replay(resolveActionStack(read(text.split('\n'))), new Notebook())).toBe(contents);
  await engine.stop();
  rmSync(folder, { recursive: true });
});
