import { z } from 'zod';
import { isOldNameGone, type NameChange, registerNameKeeper, reverseChange } from './name-keepers';

/** `Choice` is plain data. */
export interface NamedChoices<Choice> {
  /** Stored with actions: never change it. */
  readonly key: string;
  readonly schema: z.ZodType<Choice>;
  /** By what tells them apart. */
  get(): Readonly<Record<string, Choice>>;
  set(id: string, choice: Choice): void;
  /** Called when the names have changed, with those changes that leave nobody under the old name. */
  rename(choice: Choice, changes: readonly NameChange[]): Choice;
}

/**
 * For choices by name that are no steps of the history, such as what a view shows. Undo gives back those that the step has
 * changed, unless they are others by now; these may know the new names, and follow when the old ones return.
 *
 * Returns what ends it.
 */
export function followNamesInChoices<Choice>({ key, schema, ...choices }: NamedChoices<Choice>): () => void {
  const replaced = z.record(z.string(), z.object({ from: schema, to: schema }));
  const follow = (changes: readonly NameChange[], toPutBack: z.infer<typeof replaced> = {}) => {
    const changed: z.infer<typeof replaced> = {};
    const followed = changes.filter(isOldNameGone);
    for (const [id, choice] of Object.entries(choices.get())) {
      const known = toPutBack[id];
      const next = known && areEqual(known.to, choice) ? known.from : choices.rename(choice, followed);
      if (areEqual(next, choice)) continue;
      changed[id] = { from: choice, to: next };
      choices.set(id, next);
    }
    return changed;
  };
  return registerNameKeeper({
    key,
    schema: replaced,
    follow: changes => follow(changes),
    putBack: (former, changes) => void follow(changes.map(reverseChange), former),
  });
}

const areEqual = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);
