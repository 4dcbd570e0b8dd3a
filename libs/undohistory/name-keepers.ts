/**
 * Models may keep something under the name of a signal, a subject, a region type or a group: what is left out of a table, or
 * who belongs to a group. They follow when such a name changes, in the same step of the history, and undo puts back exactly
 * what the step made them change. The same holds for what is kept under the unit of a signal.
 *
 * Whoever changes a name announces it, once it is changed. A keeper hears of all changes of a step together, at its end, so
 * that two signals may exchange their names. Changes outside any step, such as those of inputs that were found, reach it a
 * moment later.
 *
 * What users choose by name without a step of its own is followed with `named-choices.ts`.
 */
import { isPromise } from 'libs/utility/promise-util';
import { handleError } from 'libs/varn-errors/handle-error';
import { runInAction } from 'mobx';
import { z } from 'zod';

const SignalNamesSchema = z.object({ name: z.string(), subject: z.string() });

const SignalUnitSchema = z.object({
  /** Without prefix. */
  name: z.string(),
  /** What makes the recorded values those of the unit. Absent where they are calculated in the unit. */
  line: z.object({ factor: z.number(), offset: z.number() }).optional(),
});
export type SignalUnit = z.infer<typeof SignalUnitSchema>;

const NameChangeSchema = z.discriminatedUnion('of', [
  /** The signal of one recording has another name, another subject, or both. */
  z.object({
    of: z.literal('signal'),
    recordingId: z.string(),
    /** Tells the signal from others of the recording. */
    id: z.string(),
    from: SignalNamesSchema,
    to: SignalNamesSchema,
  }),
  z.object({
    of: z.enum(['region type', 'group']),
    id: z.string(),
    from: z.string(),
    to: z.string(),
    /** Which of the names another one has as well, before and after: the thing joins that one, or parts from it again. */
    othersHave: z.enum(['from', 'to']).optional(),
  }),
  /** Data of the signal, or those to come, have another unit. Others of it, and signals of the same name, may keep theirs. */
  z.object({
    of: z.literal('unit'),
    recordingId: z.string(),
    id: z.string(),
    signalName: z.string(),
    /** Those of the newest data first. */
    from: z.array(SignalUnitSchema),
    to: SignalUnitSchema,
  }),
]);

export type NameChange = z.infer<typeof NameChangeSchema>;
export type SignalNameChange = Extract<NameChange, { of: 'signal' }>;

export interface NameKeeper<Former = unknown> {
  /** Stored with actions: never change it. */
  readonly key: string;
  readonly schema: z.ZodType<Former>;
  /**
   * Takes the new names over. Answers what `putBack` needs, as plain data, or nothing when nothing was kept under them. Where
   * something may come under the new names without a step, it always answers.
   */
  follow(changes: readonly NameChange[]): Former | undefined;
  /** `changes` are those that it followed. */
  putBack(former: Former, changes: readonly NameChange[]): void;
}

export const FollowedNamesSchema = z.object({
  changes: z.array(NameChangeSchema),
  /** What each keeper answered, under its key. Undo asks only these. */
  former: z.record(z.string(), z.unknown()),
});
/** Stored with the action that changed the names. */
export type FollowedNames = z.infer<typeof FollowedNamesSchema>;

interface ActionWithNames {
  followedNames?: FollowedNames | undefined;
}

const keepers = new Set<NameKeeper>();
/** Of the steps under way, the newest last. */
const steps: NameChange[][] = [];
let outsideSteps: NameChange[] = [];
let whenSettled: (() => void)[] = [];

/** As its undo makes it. */
export function reverseChange(change: NameChange): NameChange {
  if (change.of === 'signal') return { ...change, from: change.to, to: change.from };
  if (change.of === 'unit') return { ...change, from: [change.to], to: change.from[0] ?? change.to };
  const { from, to, othersHave } = change;
  return { ...change, from: to, to: from, othersHave: othersHave && (othersHave === 'from' ? 'to' : 'from') };
}

/** Else whatever is kept under the old name may mean those that still have it. */
export const isOldNameGone = (change: NameChange): boolean =>
  change.of === 'signal' || (change.of !== 'unit' && change.othersHave !== 'from');

/** Returns what ends it. */
export function registerNameKeeper<Former>(keeper: NameKeeper<Former>): () => void {
  const registered = keeper as NameKeeper;
  keepers.add(registered);
  return () => void keepers.delete(registered);
}

export function announceName(change: NameChange): void {
  const step = steps.at(-1);
  if (step) {
    step.push(change);
    return;
  }
  outsideSteps.push(change);
  if (outsideSteps.length > 1) return;
  queueMicrotask(() => {
    const changes = outsideSteps;
    outsideSteps = [];
    follow(netChanges(changes));
  });
}

/**
 * At once, or after the steps under way. For what drops things whose names are gone: before the keepers have heard of new
 * names, it would take from them what undo has to put back.
 */
export function whenNamesAreSettled(run: () => void): void {
  if (steps.length === 0) run();
  else whenSettled.push(run);
}

/** `repeats`: the action is done once more with later inputs, and stays one step. */
export function doWithNames(action: ActionWithNames, repeats: boolean, run: () => unknown): unknown {
  return duringStep(run, changes => {
    const earlier = repeats ? action.followedNames : undefined;
    if (changes.length === 0 && earlier) return;
    if (earlier) putBack(earlier);
    const followed = follow(netChanges([...(earlier?.changes ?? []), ...changes]));
    // Done once more, it changes what it changed before. While a lost session is restored, some keepers are not there yet.
    const known = repeats ? undefined : action.followedNames;
    action.followedNames = known ? { ...known, former: { ...known.former, ...followed?.former } } : followed;
  });
}

export function undoWithNames(action: ActionWithNames, run: () => unknown): unknown {
  return duringStep(run, changes => {
    const { followedNames } = action;
    if (followedNames) putBack(followedNames);
    // Some names may change only after their step, as those of calculated signals do.
    const isPutBack = (change: NameChange) => followedNames?.changes.some(known => isSameThing(known, change));
    follow(netChanges(changes).filter(change => !isPutBack(change)));
  });
}

/** Also when the step fails: what it has taken back by then is no change. */
function duringStep(run: () => unknown, atEnd: (changes: NameChange[]) => void): unknown {
  const changes: NameChange[] = [];
  steps.push(changes);
  const end = () => {
    steps.splice(steps.indexOf(changes), 1);
    runInAction(() => atEnd(changes));
    if (steps.length > 0) return;
    const waiting = whenSettled;
    whenSettled = [];
    for (const waits of waiting) handleError(waits);
  };
  let result: unknown;
  try {
    result = run();
  } catch (error) {
    end();
    throw error;
  }
  if (isPromise(result)) return Promise.resolve(result).finally(end);
  end();
  return result;
}

/** One keeper that fails does not keep the others from following, nor the step from being done. */
function follow(changes: readonly NameChange[]): FollowedNames | undefined {
  if (changes.length === 0) return undefined;
  const former: Record<string, unknown> = {};
  for (const keeper of keepers) {
    const changed = handleError(() => keeper.follow(changes));
    if (changed !== undefined) former[keeper.key] = changed;
  }
  return { changes: [...changes], former };
}

function putBack({ changes, former }: FollowedNames): void {
  for (const keeper of keepers) {
    if (keeper.key in former) handleError(() => keeper.putBack(keeper.schema.parse(former[keeper.key]), changes));
  }
}

/** From the first name of each thing to its last one. */
function netChanges(changes: readonly NameChange[]): NameChange[] {
  const net = new Map<string, NameChange>();
  for (const change of changes) {
    const { from } = net.get(keyOf(change)) ?? change;
    net.set(keyOf(change), { ...change, from } as NameChange);
  }
  return [...net.values()].filter(({ from, to }) => JSON.stringify(from) !== JSON.stringify(to));
}

const keyOf = (change: NameChange): string =>
  JSON.stringify([change.of, 'recordingId' in change && change.recordingId, change.id]);
const isSameThing = (a: NameChange, b: NameChange): boolean => keyOf(a) === keyOf(b);
