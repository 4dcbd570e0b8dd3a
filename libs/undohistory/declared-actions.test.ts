/*
 * Runs declared, dynamic, navigation and untracked actions on small models and checks what reaches
 * the undo history. Dials belong to a recording and are changed through decorated methods, whose
 * steps land in a fresh project history made for each test. Some steps are also written to JSON,
 * read back and applied to a second recording with the same dial ids, which shows that they find
 * their objects by id and not by reference. The last test uses a view whose steps must stay out of
 * the project history.
 */
import { Persistable, persistableClass } from 'libs/persistence';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { addVarnApi } from 'libs/varn-api/varn-api';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { ActionType, recordingAction, recordingActionAsync } from '.';
import { dynamicRecordingAction, type RecordingActionHolder } from './dynamic-actions';
import {
  getNavigationUndoHistory,
  NavigationUserAction,
  navigationAction,
  navigationUserAction,
  setNavigationUndoHistory,
} from './navigation-history';
import { readUserAction } from './stored-actions';
import { UndoHistory } from './undo-history';
import { setProjectUndoHistory } from './undo-history-access';
import { UntrackedUserAction, untrackedUserAction } from './untracked-user-action';
import { writeUserAction } from './user-action-read';

let history: UndoHistory;
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  history = new UndoHistory();
  setProjectUndoHistory(history);
});
afterEach(() => setProjectUndoHistory());

interface Recording {
  id: string;
  isSampling: boolean;
  dials: Dial[];
}

const getTarget = ({ recording, dialId }: { recording: Recording; dialId: string }) => {
  const dial = recording.dials.find(({ id }) => id === dialId);
  if (!dial) throw new Error(`There is no dial ${dialId}`);
  return dial;
};

@persistableClass('Test-Dial')
class Dial extends Persistable {
  /**
   * Finds the dial in the recording handed over, so a step that was read back acts on that
   * recording's dials. An unknown id throws.
   */
  static fromId(id: string, _project: unknown, source: Recording) {
    return getTarget({ recording: source, dialId: id });
  }

  id = '';
  value = 0;
  declare recording: Recording;

  @recordingAction({
    actionUuid: 'Test-SetDial',
    actionName: 'Set dial',
    actionType: ActionType.Setting,
    schema: z.object({ dialId: z.string(), before: z.number(), value: z.number() }),
    // Runs before the action is made, so the error for a negative value leaves both dial and
    // history as they were. The value of this moment is stored for undo.
    store(this: Dial, value: number) {
      if (value < 0) throw new Error('A dial cannot be negative');
      return { recording: this.recording, inputs: { dialId: this.id, before: this.value, value } };
    },
    getTarget,
    do: ({ target, value }) => target.set(value),
    undo: ({ target, before }) => target.set(before),
    getDescriptions: ({ value }) => ({ short: 'Set dial', long: `to ${value}` }),
    collapseRepeatedActions: {
      actionCanBeCollapsed: () => true,
      // Leaves `before` out on purpose: after setting 1 and then 2 on a dial at 0, the merged step
      // has value 2 and still restores 0.
      updateToLatestState: ({ value }) => ({ value }),
    },
    blockUndoRedo: ({ recording }) => (recording.isSampling ? 'Action is disabled while sampling' : undefined),
  })
  uaSet(_value: number): void {}

  @recordingActionAsync({
    actionUuid: 'Test-SpinDial',
    actionName: 'Spin dial',
    actionType: ActionType.Setting,
    schema: z.object({ dialId: z.string() }),
    store(this: Dial) {
      return { recording: this.recording, inputs: { dialId: this.id } };
    },
    getTarget,
    do: async ({ target }) => target.set(target.value + 10),
    undo: async ({ target }) => target.set(target.value - 10),
    getDescriptions: () => ({ short: 'Spin dial' }),
  })
  async uaSpin(): Promise<void> {}

  @dynamicRecordingAction('Dial', {
    actionType: ActionType.Setting,
    do(this: Dial, recording: Recording, by: number, others: Dial[]) {
      const before = this.value;
      if (by > 99) throw new Error('too far');
      this.set(before + by);
      // The inner calls get an empty list, so the turning stops one level down. They add no steps
      // of their own, which is why undo below has to turn the others back too.
      for (const other of others) other.uaTurn(recording, by, []);
      return { before, others };
    },
    undo(_recording, { before, others }) {
      // Worked out from the present value and not from the argument, so it also holds for merged
      // turns: from 0 by 1 and then by 5 gives 6 - 0 = 6.
      const by = this.value - before;
      this.set(before);
      for (const other of others) other.set(other.value - by);
    },
    getDescriptions(_recording, _result, [by]) {
      if (by === 77) throw new Error('no words');
      return { short: 'Turn dial', long: `by ${by}` };
    },
    canBeCollapsed: () => true,
  })
  uaTurn(_recording: Recording, _by: number, _others: Dial[]): void {}

  set(value: number): void {
    this.value = value;
  }
}

function makeRecording(): Recording & { dials: [Dial, Dial] } {
  const recording = { id: 'r', isSampling: false, dials: [new Dial(), new Dial()] as [Dial, Dial] };
  recording.dials.forEach((dial, i) => {
    Object.assign(dial, { id: `dial ${i}`, recording });
  });
  return recording;
}

/**
 * An absent long description joins as an empty string, hence the trailing space in 'Spin dial '.
 */
const descriptions = () =>
  history.actions.map(({ shortDescription, longDescription }) => [shortDescription, longDescription].join(' '));
/**
 * The detour through a JSON string makes sure that only plain data survives, as in a real store.
 */
const storeAndRead = <T>(action: object): T =>
  readUserAction(JSON.parse(JSON.stringify(writeUserAction(action as never, new PersistenceContextImpl())))) as T;

test('a declared method stores its inputs and finds its object again', async () => {
  const recording = makeRecording();
  const [dial, other] = recording.dials;
  dial.uaSet(1);
  dial.uaSet(2);
  other.uaSet(3);
  await dial.uaSpin();
  expect(descriptions()).toEqual(['Set dial to 2', 'Set dial to 3', 'Spin dial ']);
  expect(() => dial.uaSet(-1)).toThrow('A dial cannot be negative');

  const again = makeRecording();
  const action = storeAndRead<{ setActionSubject(r: Recording): void; do(): void; canBeUndone: boolean }>(
    history.actions[0] as object,
  );
  // Without a recording there is nothing to ask whether it is sampling, so the block does not
  // apply yet.
  expect(action.canBeUndone).toBe(true);
  action.setActionSubject(again);
  action.do();
  expect(again.dials[0].value).toBe(2);

  // The spin is asynchronous and has to finish first: it takes the dial from 12 back to 2. The
  // next undo returns the other dial from 3 to 0, and the third is refused while sampling, so the
  // dial stays at 2.
  await history.undo();
  history.undo();
  recording.isSampling = true;
  history.undo();
  recording.isSampling = false;
  expect([dial.value, other.value]).toEqual([2, 0]);
});

test('what a described method calls of its kind is part of it, and repeats are one step', () => {
  vi.stubGlobal('window', {});
  addVarnApi({ name: 'project', api: {} });
  const recording = makeRecording();
  const [dial, other] = recording.dials;
  dial.uaTurn(recording, 1, [other]);
  dial.uaTurn(recording, 5, []);
  expect(descriptions()).toEqual(['Turn dial by 5']);
  expect(() => dial.uaTurn(recording, 100, [])).toThrow('too far');
  // Here the turn itself succeeds, from 6 to 83, and only its description fails. The dial is
  // expected at 6 afterwards, so the change has to be taken back.
  expect(() => dial.uaTurn(recording, 77, [])).toThrow('no words');
  other.uaTurn(recording, 2, []);
  // The other dial got 1 from the first turn and 2 from its own. Its turn is a second step
  // although `canBeCollapsed` says yes, since the dials differ.
  expect([history.actions.length, dial.value, other.value]).toEqual([2, 6, 3]);
  history.undo();

  // Read back, it restores what was before the first call.
  const again = makeRecording();
  // Brings the new dial to where the two merged turns had left the first one, because undo reckons
  // from the present value.
  again.dials[0].set(6);
  const read = storeAndRead<RecordingActionHolder>(history.actions[0] as object);
  expect(read.targetRecovery).toEqual({ type: 'Test-Dial', id: 'dial 0' });
  read.setActionSubject(again);
  read.undo();
  expect(again.dials[0].value).toBe(0);
  again.dials.pop();
  expect(() => read.undo()).toThrow('There is no dial dial 1');
});

test('steps of navigation and untracked steps run at once and leave the history alone', () => {
  class MoveAction extends NavigationUserAction {
    constructor(readonly view: View) {
      super();
    }
    do() {
      this.view.left++;
    }
    undo() {
      this.view.left--;
    }
  }
  class ZoomAction extends UntrackedUserAction {
    constructor(readonly view: View) {
      super();
    }
    do() {
      return ++this.view.zoom;
    }
  }
  class View {
    left = 0;
    zoom = 0;
    @navigationUserAction() move() {
      return new MoveAction(this);
    }
    @navigationAction({
      do(this: View, to: number) {
        const before = this.left;
        this.left = to;
        // What is returned here is handed to undo as `before`.
        return before;
      },
      undo(before) {
        this.left = before;
      },
    })
    moveTo(_to: number): void {}
    @untrackedUserAction uaZoom() {
      return new ZoomAction(this);
    }
  }
  const view = new View();
  view.moveTo(5);
  view.move();
  // The decorated method returns an action, but its caller gets what the action's `do` returned:
  // 1, the zoom after counting up.
  expect([view.left, view.uaZoom(), history.actions]).toEqual([6, 1, []]);

  const before = getNavigationUndoHistory();
  // With no navigation history set, the two calls below change nothing: `left` stays 6 instead of
  // going to 1 and then 2.
  setNavigationUndoHistory(undefined);
  view.moveTo(1);
  view.move();
  setNavigationUndoHistory(before);
  expect(view.left).toBe(6);
});
