import { afterEach, beforeEach, expect, it } from 'vitest';
import { z } from 'zod';
import { ActionType, ProjectUserActionV2, userActionClass } from '.';
import { announceName, type NameChange, registerNameKeeper } from './name-keepers';
import { UndoHistory } from './undo-history';

/** Subjects by number, and the diets that somebody noted under their names. */
class Kennel {
  names = ['rex', 'ada'];
  diets: Record<string, string> = { rex: 'fish', ada: 'meat' };

  rename(changed: Record<number, string>): void {
    const before = [...this.names];
    Object.assign(this.names, changed);
    for (const [id, name] of this.names.entries()) {
      const [from, to] = [before[id] ?? '', name].map(subject => ({ name: 'ECG', subject }));
      if (from && to) announceName({ of: 'signal', recordingId: '1', id: String(id), from, to });
    }
  }
}

@userActionClass('Test-RenameDogs')
class RenameDogs extends ProjectUserActionV2<Kennel, { names: Record<number, string>; isAsync?: boolean }> {
  static schema = z.object({ names: z.record(z.string(), z.string()), before: z.array(z.string()) });
  names: Record<number, string> = {};
  before: string[] = [];
  override storeInputs(inputs: { names: Record<number, string>; isAsync?: boolean }) {
    super.storeInputs(inputs);
    this.before = [...this.getProject().names];
  }
  getActionType() {
    return ActionType.Metadata;
  }
  getDescriptions() {
    return { short: 'Rename' };
  }
  do(): unknown {
    if (!this.isAsync) return this.getProject().rename(this.names);
    return Promise.resolve().then(() => this.getProject().rename(this.names));
  }
  undo() {
    this.getProject().rename({ ...this.before });
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: RenameDogs) => Object.keys(newer.names).join() === Object.keys(this.names).join(),
      updateToLatestState: (newer: RenameDogs) => {
        this.names = newer.names;
      },
    };
  }
}

let kennel: Kennel;
let history: UndoHistory;
let stopFollowing: () => void;
beforeEach(() => {
  kennel = new Kennel();
  history = new UndoHistory();
  stopFollowing = registerNameKeeper({
    key: 'diets',
    schema: z.record(z.string(), z.string()),
    follow: changes => follow(kennel, changes),
    putBack: former => {
      kennel.diets = former;
    },
  });
});
afterEach(() => stopFollowing());

function follow(target: Kennel, changes: readonly NameChange[]): Record<string, string> | undefined {
  const former = { ...target.diets };
  const moved = changes.flatMap(change => (change.of === 'signal' ? [[change.from.subject, change.to.subject]] : []));
  if (!moved.some(([from = '']) => former[from])) return undefined;
  for (const [from = ''] of moved) delete target.diets[from];
  for (const [from = '', to = ''] of moved) if (former[from]) target.diets[to] = former[from];
  return former;
}

const rename = (names: Record<number, string>, isAsync = false) =>
  history.execute(new RenameDogs({ project: kennel, inputs: { names, isAsync } }));

it('what is kept under names goes along, and undo and redo find it where it was', () => {
  rename({ 0: 'ada', 1: 'rex' });
  expect(kennel.diets).toEqual({ ada: 'fish', rex: 'meat' });
  history.undo();
  expect(kennel.diets).toEqual({ rex: 'fish', ada: 'meat' });
  history.redo();
  expect(kennel.diets).toEqual({ ada: 'fish', rex: 'meat' });
});

it('a name that is typed letter by letter leaves nothing under its beginnings', () => {
  kennel.diets.r = 'grass'; // of another dog, who had this name once
  for (const name of ['re', 'r', 'ro', 'rob']) rename({ 0: name });
  expect([history.actions.length, kennel.diets]).toEqual([1, { rob: 'fish', ada: 'meat', r: 'grass' }]);
  history.undo();
  expect(kennel.diets).toEqual({ rex: 'fish', ada: 'meat', r: 'grass' });
});

it('steps that take their time are followed when they end, and undone from their record in another session', async () => {
  await rename({ 0: 'max' }, true);
  expect(kennel.diets).toEqual({ max: 'fish', ada: 'meat' });

  const record = JSON.parse(JSON.stringify((history.nextUndo as RenameDogs).doWrite(() => undefined)));
  const read = new RenameDogs({ type: 'read', data: record });
  read.setActionSubject(kennel);
  read.performUndo();
  expect([kennel.names, kennel.diets]).toEqual([['rex', 'ada'], { rex: 'fish', ada: 'meat' }]);
});

it('changes that no step has made are followed a moment later', async () => {
  kennel.rename({ 1: 'eve' });
  await Promise.resolve();
  expect(kennel.diets).toEqual({ rex: 'fish', eve: 'meat' });
});
