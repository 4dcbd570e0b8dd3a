/*
 * Kills the program at random moments of a scripted session and checks that it comes back in a
 * state that the session could have left. An undisturbed run first collects the state after each
 * step and the time it took, so `states[i]` is the one before step `i` and `states[i + 1]` the one
 * after it. A second run performs some steps, kills the program around the next one and starts it
 * again. The collected state that matches what is then found decides with which step the session
 * goes on.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/** VARNEL_KILLS asks for more, which takes some five seconds each; VARNEL_SEED for other moments. */
const numKills = Number(process.env.VARNEL_KILLS ?? 5);
const seed = Number(process.env.VARNEL_SEED ?? 1);

interface Step {
  name: string;
  work: (app: App) => Promise<void>;
  /** Whether it changes anything that a person sees. */
  isSilent?: boolean;
  /** Its change is in the files only a while later, or with the next one: typing may go on. */
  isWrittenLater?: boolean;
  /** What a kill may leave besides the states before and after it. */
  between?: (before: State, after: State) => State[];
}

/** What a person finds in the open project, and what can be undone and redone in it. */
interface State {
  title: string;
  groups: string[];
  searches: string[];
  recordings: string[];
  history: string[];
}

/**
 * `lookAt` returns this whenever no project is open, without reading the title of the page.
 */
const kNoProject: State = { title: 'Varnel Tarvix', groups: [], searches: [], recordings: [], history: [] };

/** Nothing while something is on its way. */
const lookAt = (app: App) =>
  app.page.evaluate(`(() => {
    const { projectBusy, workspaceProject } = __varn.projectManager ?? { projectBusy: true };
    if (projectBusy) return undefined;
    if (!workspaceProject) return ${JSON.stringify(kNoProject)};
    const { projectModel: { groups, searches, recordings, devices }, actionsHistory } = workspaceProject;
    const opened = recordings.openedRecordings;
    // The search for units ends sooner or later, and adds what it finds to the recordings.
    const hasUnit = devices.searchStatus.type !== 'started' && opened.every(({ dataset }) => dataset.signals.recorded.length);
    if (!hasUnit || actionsHistory.actionInProgress || recordings.anyAreSampling) return undefined;
    const withoutNumber = name => name.replace(/\\d+/, 'N'); // what a kill has left unfinished keeps its number
    return {
      title: withoutNumber(document.title),
      groups: groups.savedGroups.map(({ name, comments }) => name + ': ' + comments),
      searches: searches.savedSearches.map(({ name }) => name),
      recordings: opened.map(({ name, dataset }) => withoutNumber(name) + ': ' + dataset.blocks.length + ' blocks'),
      history: actionsHistory.actions.map(({ shortDescription, longDescription }, i) =>
        [i > actionsHistory.currentPositionIndex ? 'undone:' : 'done:', shortDescription, longDescription].join(' '))
        .filter(action => !action.includes('Add devices')),
    };
  })()`) as Promise<State | undefined>;

/**
 * Three clicks select the line that is there, so that typing replaces it instead of adding to it.
 * This also lets a step be repeated after a kill that left half of its text.
 */
const fill = async (app: App, field: string, text: string) => {
  const element = await app.find(field, 'textbox');
  await element.click({ count: 3 });
  await app.type(text);
};

/**
 * Returns the work rather than doing it, so it can be a step by itself or, as in the renaming, be
 * called with more to follow.
 */
const inGroup = (name: string, field: string, text: string) => async (app: App) => {
  await app.menu('View', 'Groups');
  await app.click(name, 'listitem');
  await fill(app, field, text);
};

const search = (tag: string) => async (app: App) => {
  await app.menu('View', 'Recordings');
  await app.click('Search recordings...');
  await app.type(tag);
  await app.press('Enter');
  await app.click('group save button');
};

/** People start the recording that the chart shows, and no chart is open. */
const record = (app: App) =>
  app.page.evaluate(`(async () => {
    const recording = __varn.project.recordings.openedRecordings[0];
    await recording.setSamplingAsync(true);
    await new Promise(resolve => setTimeout(resolve, 300));
    await recording.setSamplingAsync(false);
  })()`) as Promise<void>;

const undo = (app: App) => app.page.click('#history-view-undo-button');
const redo = (app: App) => app.page.click('#history-view-redo-button');

/** Closing saves what is open, which ends its history, before it lets go of it. */
const closed = (before: State) => [{ ...before, history: [] }, kNoProject];

/**
 * The order is fixed, as steps rely on what earlier ones left: the group is found as "Rats" only
 * after its renaming, the project as "Grip" only after its own, and each undo or redo takes
 * whatever is next in the history.
 */
const session: Step[] = [
  {
    name: 'create a group',
    work: async app => {
      await app.menu('View', 'Groups');
      await app.click('Create new group');
    },
  },
  {
    name: 'rename the group',
    work: async app => {
      await inGroup('New group', 'Group name', 'Rats')(app);
      await app.press('Enter');
    },
    isWrittenLater: true,
  },
  {
    name: 'comment on the group',
    work: inGroup('Rats', 'Comments', 'grey'),
    isWrittenLater: true,
    // What was typed before a pause is written.
    between: (_, after) =>
      ['g', 'gr', 'gre'].map(typed => JSON.parse(JSON.stringify(after).replaceAll('grey', typed)) as State),
  },
  {
    name: 'create a recording',
    work: async app => {
      await app.menu('View', 'Recordings');
      await app.click('New recording');
    },
  },
  { name: 'record', work: record },
  { name: 'save a search', work: search('Rats') },
  { name: 'undo the search', work: undo },
  { name: 'undo the recording', work: undo },
  { name: 'redo the recording', work: redo },
  {
    name: 'save and keep the history',
    work: app => app.menu('For Developers', 'Projects', 'Save Project Snapshot (keeping undo history)'),
    isSilent: true,
  },
  { name: 'undo the recording that was saved', work: undo },
  {
    name: 'rename the project',
    work: async app => {
      await app.menu('View', 'Project');
      await fill(app, 'Project name', 'Grip');
      await app.press('Enter');
    },
  },
  { name: 'redo it in the renamed project', work: redo },
  { name: 'create a project', work: app => app.menu('File', 'New Project'), between: closed },
  {
    name: 'create a group in it',
    work: async app => {
      await app.menu('View', 'Groups');
      await app.click('Create new group');
    },
  },
  {
    name: 'go back to the first project',
    // This step can run again after a kill that left no project open, which is one of the states
    // in `closed`.
    work: async app => {
      // Without a project the list is there.
      if (!(await app.page.$('dialog'))) await app.menu('File', 'Projects...');
      await (await app.find('Grip', 'listitem')).click({ count: 2 });
    },
    between: closed,
  },
  {
    name: 'delete the group',
    work: async app => {
      await app.menu('View', 'Groups');
      await app.click('Rats', 'listitem');
      await app.click('Delete group');
    },
  },
  {
    name: 'save',
    // Not marked as silent, so `perform` waits until the state differs from the one before. The
    // snapshot that keeps the history is marked, as nothing visible changes there.
    work: app => app.menu('For Developers', 'Projects', 'Save Project Snapshot'),
  },
];

/** Numbers below 1, the same in each run. */
function makeRandom(): () => number {
  // With seed 1 the state starts at 7920, and the first number is 7920 * 48271 / 2147483647, about
  // 0.178. The products stay far below 2 ** 53, so the remainders are exact.
  let state = seed * 7919 + 1;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}

const look = (app: App): Promise<State> => app.until(() => lookAt(app), 'the project');

/**
 * The steps that save a snapshot need the "For Developers" menu, hence the flag. Waiting for a
 * first look lets the session begin with a project that has settled.
 */
async function startSession(): Promise<App> {
  const app = await startApp();
  await app.page.evaluate(`__varn.toggleFeatureFlag('For Developers Menu')`);
  await look(app);
  return app;
}

/** Answers what is there when the step has had its effect. */
async function perform(app: App, { name, work, isSilent }: Step, before: State): Promise<State> {
  await work(app);
  // The work may be done before its effect shows, so this asks again until the state is a new one.
  // A step that changes nothing visible must be marked `isSilent`, or this waits in vain.
  return app.until(async () => {
    const state = await lookAt(app);
    return state && (isSilent || !isDeepStrictEqual(state, before)) ? state : undefined;
  }, name);
}

/** Ends the program when part of the usual time of the work has passed. */
async function killDuring(app: App, work: Promise<unknown>, milliseconds: number): Promise<void> {
  // The kill can make the work fail while it is under way. The handler is attached at once so that
  // this does not count as an unhandled rejection, and awaiting it below keeps leftovers of the
  // work out of the next start.
  const ended = work.catch(() => {});
  await wait(milliseconds);
  expect(app.errors).toEqual([]);
  await app.killProcess();
  await ended;
}

test('killed at any moment, the program comes back with all that was done, and with its undo history', {
  timeout: 240_000 + 120_000 * numKills,
}, async () => {
  const random = makeRandom();
  const startOfStart = performance.now();
  const undisturbed = await startSession();
  // Includes the wait for a settled project; it is the span from which the moment of a kill during
  // a start is drawn.
  const startDuration = performance.now() - startOfStart;
  const states = [await look(undisturbed)];
  const durations: number[] = [];
  for (const step of session) {
    const start = performance.now();
    states.push(await perform(undisturbed, step, states.at(-1) as State));
    durations.push(performance.now() - start);
  }
  await undisturbed.stop();

  let app = await startSession();
  let next = 0;
  let seen = states[0];
  for (let kill = 1; kill <= numKills; kill++) {
    // Up to half of the session passes before the next kill. With 18 steps and the random number
    // 0.178, it is floor(1.6) = 1 step, and the kill falls in the one after it.
    const last = next + Math.floor((random() * session.length) / 2);
    for (; next < last && next < session.length; next++) {
      seen = await perform(app, session[next], seen);
      expect(seen, session[next].name).toEqual(states[next + 1]);
    }
    // The session is used up, so there is no step left to kill: a new program in a new folder
    // begins again at the first one.
    if (next === session.length) {
      await app.dispose();
      app = await startSession();
      next = 0;
      seen = states[0];
    }
    const step = session[next];
    // The moment is a part of what this step took undisturbed. If the step is faster this time,
    // the kill comes after its end, which the state after it allows for.
    await killDuring(app, perform(app, step, seen), random() * durations[next]);

    // In about three of ten rounds the program is killed again while it starts, so the next start
    // finds what an interrupted one left. Only the time matters here, hence the resolved promise
    // as work.
    if (random() < 0.3) {
      app.launch();
      await killDuring(app, Promise.resolve(), random() * startDuration);
    }
    await app.start();
    seen = await look(app);
    // If the step before is written later, the kill may have undone that one, too. Killed in the
    // comment on the group, step 2, the list begins with step 1: the old name, the new name, the
    // comments "g", "gr" and "gre", and the full comment.
    const first = next > 0 && session[next - 1].isWrittenLater ? next - 1 : next;
    const possible = [{ state: states[first], next: first }];
    for (let i = first; i <= next; i++) {
      const between = session[i].between?.(states[i], states[i + 1]) ?? [];
      possible.push(...between.map(state => ({ state, next: i })), { state: states[i + 1], next: i + 1 });
    }
    const left = possible.map(({ state }) => state);
    expect(left, `killed in "${step.name}"`).toContainEqual(seen);
    // The same state can be in the list twice, as before and after a silent step. The last match
    // counts, so the session goes on after such a step; a state from `between` leads to its step
    // being done again.
    next = possible[left.findLastIndex(state => isDeepStrictEqual(state, seen))].next;
  }
});
