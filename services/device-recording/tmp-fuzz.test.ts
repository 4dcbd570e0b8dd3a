/*
 * Plays random sequences of user actions, device failures, reopenings and crashes on a project,
 * and compares its state before and after it is opened again. Each seed is a test with its own
 * folder, and its random numbers follow from the seed, so one can be repeated through SEEDS. The
 * steps act on the current project in w, while the engine clock is pushed on until their promises
 * end. Everything is noted in a trail that ends up in /tmp. A rejected step is noted there and
 * printed, while a hang fails the test.
 */
import fs from 'node:fs';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getDevices } from 'libs/varn-devices/devices';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { simulation } from 'libs/zorbel/index';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Recordings } from './recordings';
import { openProjectWindow } from './testing/project-window';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
let engine: TestEngine;
const { uiStore, getReports } = openProjectWindow();
beforeAll(async () => {
  engine = startEngine();
  // Engine time passes here through calls of advance, so the search is awaited after the clock has
  // moved; awaited first, it could wait for good.
  const search = getDevices().searchForDevices();
  await engine.clock.advance(0.5);
  await search;
});
afterAll(() => engine.stop());

async function open(folder: string, isNew = false) {
  const workspace = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), isNew);
  const isOpen = await workspace.init();
  if (!isOpen) console.log('NOT OPEN', uiStore.anyAppError, getReports());
  expect(isOpen).toBe(true);
  return workspace;
}
const story = (w: WorkspaceProject) => {
  const { recordings } = w.projectModel! as unknown as { recordings: Recordings };
  return recordings.recordingHolders.map(
    ({ name, recording }) =>
      `${name}: ${recording?.dataset.blockLengths.join()} | ${recording?.dataset.signals.all.map(s => s.displayName).join()} | ${recording?.deviceManager.settings.map(({ deviceClasses }) => Object.keys(deviceClasses)).unwrapOr([])}`,
  );
};
const seeds = (process.env.SEEDS ?? '1,2,3,4,5,6,7,8').split(',').map(Number);
test.each(seeds)(
  'fuzz %i',
  async seedGiven => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    vi.spyOn(console, 'trace').mockImplementation(() => {});
    const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
    resetNotificationsStore();
    let seed = seedGiven * 7919 + 1;
    // Gives the same numbers for the same seed. Seed 1 starts at 7920, the first draw makes
    // 382306320 of it, and as a multiple of 16 this picks entry 0 of the 16 steps, 'new'. Later
    // products stay below 2^47, so they are exact.
    const random = (below: number) => {
      seed = (seed * 48_271) % 2_147_483_647;
      return seed % below;
    };
    const folder = `${getHost().facts.documents}/F${seedGiven}`;
    getHost().makeFolder(folder, 'make');
    // Reopen and crash put another project into w, so helpers and steps read it anew at each call.
    let w = await open(folder, true);
    const trail: string[] = [];
    const recs = () => (w.projectModel!.recordings as Recordings).openedRecordings as readonly Recording[];
    // Without an open recording the draw is below 1, as a remainder by 0 would be NaN. Index 0
    // then finds nothing.
    const pick = () => recs()[random(recs().length || 1)];
    const holder = () => (w.projectModel!.recordings as Recordings).recordingHolders[random(recs().length || 1)];
    // Moves the engine clock on until the work is over, since work that waits for engine time
    // would not end by itself. A rejection becomes a line in the trail and the result undefined.
    // The limit of 15000 is in real milliseconds, not engine time.
    async function during<T>(what: string, work: Promise<T>): Promise<T | undefined> {
      let isOver = false;
      const began = performance.now();
      const over = work
        .then(
          v => v,
          e => {
            trail.push(`   threw ${(e as Error).message}`);
            return undefined;
          },
        )
        .finally(() => {
          isOver = true;
        });
      for (let i = 0; !isOver; i++) {
        await engine.clock.advance(0.05);
        if (performance.now() - began > 15000) throw new Error(`${what} hangs\n${trail.join('\n')}`);
      }
      return over;
    }
    const idle = () => recs().every(r => !r.isSampling);
    // A step that has nothing to act on returns undefined and is passed over. Entries that occur
    // twice have 2 chances in 16. Reopen and crash must stay last, because the draw of a partner
    // step leaves them out by position.
    const steps: [string, () => Promise<unknown> | undefined][] = [
      ['new', () => w.projectModel!.createSession()],
      [
        'from',
        () => {
          const r = pick();
          return r && w.projectModel!.createSessionFromRecordingAsync(r, {});
        },
      ],
      [
        'rename',
        () => {
          const h = holder();
          return h && Promise.resolve(w.projectModel!.uaSetRecordingName(h, `N${random(6)}`));
        },
      ],
      [
        'delete',
        () => {
          const r = pick();
          return r && Promise.resolve(w.projectModel!.uaDeleteSession(r.id));
        },
      ],
      ['undo', () => (w.actionsHistory!.canUndo ? Promise.resolve(w.actionsHistory!.undo()) : undefined)],
      ['undo', () => (w.actionsHistory!.canUndo ? Promise.resolve(w.actionsHistory!.undo()) : undefined)],
      ['redo', () => (w.actionsHistory!.canRedo ? Promise.resolve(w.actionsHistory!.redo()) : undefined)],
      ['start', () => pick()?.setSampling(true)],
      ['start', () => pick()?.setSampling(true)],
      [
        'stop',
        () =>
          recs()
            .find(r => r.isSampling)
            ?.setSampling(false),
      ],
      [
        'stop',
        () =>
          recs()
            .find(r => r.isSampling)
            ?.setSampling(false),
      ],
      ['wait', () => engine.clock.advance(1)],
      ['save', () => w.save()],
      [
        'hang',
        async () => {
          simulation.fail('Q8-0001', 'hang');
          await engine.clock.advance(1);
          simulation.replug('Q8-0001');
          simulation.fail('Q8-0001', undefined);
        },
      ],
      [
        'reopen',
        async () => {
          if (random(2)) await (w.projectModel!.recordings as Recordings).stop();
          const isSaved = random(2) === 1;
          if (isSaved) await w.save();
          else await w.saveDuringSession();
          const before = story(w);
          await w.close({ isSaved });
          w = await open(folder);
          const after = story(w);
          // The error reaches the trail through the rejection handler in during, and the word
          // DIFFERENT in it ends the main loop.
          if (JSON.stringify(after) !== JSON.stringify(before))
            throw new Error(`DIFFERENT after reopen saved=${isSaved}\n${before.join('\n')}\n---\n${after.join('\n')}`);
        },
      ],
      [
        'crash',
        async () => {
          const wasIdle = idle();
          const before = story(w);
          // Each step adds to the trail before it runs, so the length gives every image its own
          // folder.
          const image = `${folder} image ${trail.length}`;
          await engine.settle();
          fs.cpSync(folder, image, { recursive: true });
          const current = w;
          if (!wasIdle) return; // two open projects share the hardware: only looked at when idle
          await w.close();
          w = await open(image);
          const after = story(w);
          // When this throws, w is still the image, and the final stop and close act on that.
          if (JSON.stringify(after) !== JSON.stringify(before))
            throw new Error(`DIFFERENT after crash\n${before.join('\n')}\n---\n${after.join('\n')}`);
          await w.close();
          w = await open(folder);
          void current;
        },
      ],
    ];
    for (let i = 0; i < 45; i++) {
      const [name, step] = steps[random(steps.length)]!;
      trail.push(`${i} ${name}`);
      const work = step();
      // About one step in four gets a partner that starts without waiting for the first. With 16
      // entries, random(14) reaches index 13 at most. Each promise has its own catch, so one
      // rejection does not hide the other.
      if (work && random(4) === 0 && name !== 'reopen' && name !== 'crash') {
        const [other, step2] = steps[random(steps.length - 2)]!;
        trail.push(`   with ${other}`);
        await during(
          `${name} with ${other}`,
          Promise.all([work, step2()].map(p => Promise.resolve(p).catch(e => trail.push(`   threw ${e.message}`)))),
        );
      } else if (work) await during(name, work);
      // Of each story the name and block lengths are kept: 'N1: 1000 | A | B' becomes 'N1: 1000'.
      trail.push(
        `     ${story(w)
          .map(s => s.replace(/ \|.*/, ''))
          .join(' ; ')} sampling ${recs()
          .map(r => (r.isSampling ? 1 : 0))
          .join('')} `,
      );
      // Notifications and console errors are emptied after each step, so that the trail lists them
      // under the step in which they came.
      const reports = getNotificationsStore().notifications.map(
        ({ options }) =>
          `${options.title}: ${typeof options.details === 'object' ? options.details.message : options.details}`,
      );
      if (reports.length) trail.push(`   NOTES ${reports.join(' / ')}`);
      resetNotificationsStore();
      if (errors.mock.calls.length) {
        trail.push(
          `   ERRORS ${errors.mock.calls.map(c => c.map(x => (x as Error)?.stack ?? String(x)).join(' ')).join('\n')}`,
        );
        errors.mockClear();
      }
      if (trail.some(t => t.includes('DIFFERENT'))) break;
    }
    await during('stop', (w.projectModel!.recordings as Recordings).stop());
    await during('close', w.close());
    fs.writeFileSync(`/tmp/fuzz-${seedGiven}.txt`, trail.join('\n'));
    const bad = trail.filter(t => /threw|NOTES|ERRORS/.test(t));
    if (bad.length) console.log(`seed ${seedGiven}\n${bad.join('\n')}`);
  },
  120_000,
);
