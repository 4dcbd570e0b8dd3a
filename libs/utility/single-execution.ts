/**
 * Declares that calls of an asynchronous method never overlap on one object. Of a call that comes while another runs:
 * - "queue" lets it wait its turn;
 * - "debounce" does so too, but joins it to a call that waits already, whose arguments count;
 * - "ignore" drops it and answers with the result of the run in progress.
 *
 * Methods declared with the same key take turns with each other. A run must not wait for a call that would queue behind it.
 */
import { PromiseWithResolve } from './promise';

export interface SingleExecutionOptions {
  queueMode?: 'queue' | 'debounce' | 'ignore';
  key?: string;
}

interface Call {
  work: () => Promise<unknown>;
  result: PromiseWithResolve<unknown>;
}

interface Turns {
  running: Call | undefined;
  waiting: Call[];
}

const turnsByKey = new Map<string, WeakMap<object, Turns>>();

export function singleExecution({ queueMode = 'queue', key }: SingleExecutionOptions = {}) {
  const turnsOf = (key !== undefined && turnsByKey.get(key)) || new WeakMap<object, Turns>();
  if (key !== undefined) turnsByKey.set(key, turnsOf);

  return <This extends object, Args extends unknown[], R>(
    method: (this: This, ...args: Args) => Promise<R>,
    _context: ClassMethodDecoratorContext<This, (this: This, ...args: Args) => Promise<R>>,
  ) =>
    function (this: This, ...args: Args): Promise<R> {
      let turns = turnsOf.get(this);
      if (!turns) {
        turns = { running: undefined, waiting: [] };
        turnsOf.set(this, turns);
      }
      const work = () => method.apply(this, args);
      return take(turns, work, queueMode).result.promise as Promise<R>;
    };
}

/** The call whose result the caller gets: its own, or the one it was folded into. */
function take(turns: Turns, work: Call['work'], queueMode: SingleExecutionOptions['queueMode']): Call {
  if (turns.running && queueMode === 'ignore') return turns.running;
  if (turns.running && queueMode === 'debounce' && turns.waiting.length) return turns.waiting[0];

  const call = { work, result: new PromiseWithResolve<unknown>() };
  if (turns.running) turns.waiting.push(call);
  else void run(turns, call);
  return call;
}

async function run(turns: Turns, call: Call): Promise<void> {
  turns.running = call;
  let settle: () => void;
  try {
    const value = await call.work();
    settle = () => call.result.resolve(value);
  } catch (error) {
    settle = () => call.result.reject(error);
  }
  // The next run has begun when the callers of this one go on.
  turns.running = turns.waiting.shift();
  if (turns.running) void run(turns, turns.running);
  settle();
}
