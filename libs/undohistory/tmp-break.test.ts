/*
 * Sets slow steps against one another and prints how they come out. Two tests begin a repeatable
 * title change while another is still being undone or done, then print the title, the number of
 * actions and the position. The last adds an effect from within a running one and prints the order
 * of events.
 */
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import { expect, test, vi } from 'vitest';
import { ActionType, ProjectUserActionV2, userActionClass } from '.';
import { actionExtender } from './action-extender';
import { z } from 'zod';
import { Notebook } from './testing/notebook';
import { UndoHistory } from './undo-history';
import { setProjectUndoHistory } from './undo-history-access';
import { StoredUndoHistory } from 'app/projects/stored-undo-history';

const turn = () => new Promise(resolve => setTimeout(resolve));

@userActionClass('Tmp-SlowSet')
class SlowSet extends ProjectUserActionV2<Notebook, { title: string }> {
  static schema = z.object({ title: z.string(), original: z.string() });
  title = ''; original = '';
  override storeInputs(i: { title: string }) { this.title = i.title; this.original = this.getProject().title; }
  getActionType() { return ActionType.Data; }
  getDescriptions() { return { short: 'Slow set', long: this.title }; }
  async do() { await turn(); this.getProject().title = this.title; }
  override async undo() { await turn(); this.getProject().title = this.original; }
  override get collapseRepeatedActions() {
    // Only the title is taken over. `original` stays that of the earlier action, so one undo goes
    // back to before the whole run.
    return { actionCanBeCollapsed: () => true, updateToLatestState: (n: SlowSet) => { this.title = n.title; } };
  }
}

test('merge into action being undone', async () => {
  const history = new UndoHistory(); setProjectUndoHistory(history);
  const n = new Notebook();
  await history.execute(new SlowSet({ project: n, inputs: { title: 'a' } }));
  const undone = history.undo();
  // Begins before the undo has ended. The history refuses to merge into the action it is undoing,
  // so this one gets a step of its own.
  const done = history.execute(new SlowSet({ project: n, inputs: { title: 'b' } }));
  await undone; await done; await turn();
  console.log('MERGE', n.title, history.actions.length, history.currentPositionIndex);
});

test('two quick slow repeatables', async () => {
  const history = new UndoHistory(); setProjectUndoHistory(history);
  const n = new Notebook();
  const a = history.execute(new SlowSet({ project: n, inputs: { title: 'a' } }));
  // 'a' enters the list only when it has ended, so 'b' finds nothing to merge with yet.
  const b = history.execute(new SlowSet({ project: n, inputs: { title: 'b' } }));
  await a; await b;
  console.log('QUICK', n.title, history.actions.length, history.currentPositionIndex);
  await history.undo(); console.log(n.title, history.currentPositionIndex);
  await history.undo(); console.log(n.title, history.currentPositionIndex);
});

test('nested add', async () => {
  const q = new LazyEffects();
  const log: string[] = [];
  q.add(async () => {
    log.push('outer starts');
    q.add(async () => { log.push('inner starts'); await turn(); log.push('inner ends'); }, 'inner');
    // Longer than the one turn the inner effect takes, so the log tells whether the two overlap.
    await turn(); await turn(); await turn();
    log.push('outer ends');
  }, 'outer');
  await q.completeActiveEffect();
  console.log('NESTED', log);
});
