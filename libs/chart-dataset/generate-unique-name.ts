/** Makes names that differ from all names in use, by numbering them as a policy says. */
import { normaliseName } from 'libs/utility/alike-names';
import { type Maybe, None, Some } from 'libs/utility/maybe';

export interface NamingPolicy {
  makeUnique(baseName: string, number: number): string;
  /** None when the name does not end in a number of this policy's form. */
  detectNumber(name: string): Maybe<number>;
  withoutNumber(name: string): string;
}

/** `numberForm` matches the number at the end of a name, with its digits as the first group. */
const makePolicy = (numberForm: RegExp, makeUnique: NamingPolicy['makeUnique']): NamingPolicy => ({
  makeUnique,
  detectNumber(name) {
    const digits = numberForm.exec(name)?.[1];
    return digits === undefined ? None() : Some(Number(digits));
  },
  withoutNumber: name => name.replace(numberForm, ''),
});

/** "Signal", "Signal2" */
export const kAppendNumberPolicy = makePolicy(/(\d+)$/, (base, number) => `${base}${number}`);

/** "Stage", "Stage (2)" */
export const kAppendParenthesesPolicy = makePolicy(/ \((\d+)\)$/, (base, number) => `${base} (${number})`);

/** The same, with the base cut so that the numbered name fits. A name that is free is never cut. */
export class AppendParenthesesAndShortenNamePolicy implements NamingPolicy {
  readonly detectNumber = kAppendParenthesesPolicy.detectNumber;
  readonly withoutNumber = kAppendParenthesesPolicy.withoutNumber;

  constructor(private readonly maximumLength: number) {}

  makeUnique(baseName: string, number: number): string {
    const room = this.maximumLength - kAppendParenthesesPolicy.makeUnique('', number).length;
    return kAppendParenthesesPolicy.makeUnique(baseName.slice(0, Math.max(0, room)), number);
  }
}

/**
 * A name that is free stays as it is. With `caseSensitive` true, names that differ only in their capitals, or in how an accent is
 * written, clash as well: callers pass it in that sense.
 */
export function generateUniqueName(
  name: string,
  existingNames: readonly string[],
  policy: NamingPolicy = kAppendParenthesesPolicy,
  caseSensitive = false,
): string {
  const form = (text: string) => (caseSensitive ? normaliseName(text) : text);
  const taken = new Set(existingNames.map(form));
  const base = policy.withoutNumber(name);
  const number = policy.detectNumber(name).unwrapOr(1);
  // A number too long to count on from would give the same name for ever.
  let counter = Number.isSafeInteger(number + taken.size) ? number : 1;

  let candidate = taken.has(form(name)) ? base : name;
  while (taken.has(form(candidate)) || candidate === '') candidate = policy.makeUnique(base, counter++);
  return candidate;
}
