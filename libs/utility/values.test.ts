/*
 * Pins down how the basic helpers treat edge values: assertions, Maybe, Result, function
 * composition, list comparison and text clean-up. Many cases use 0, false, an empty string or NaN,
 * because the helpers differ in whether such a value counts as present. The assertion tests
 * replace console.trace and override the build kind, and both are restored after each test.
 */
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import { overrideIsProductionBuild } from 'libs/varn-config/build-kind';
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import { assert, assertExists, assertThrows, requireExists, setAssertConsoleOutputEnabled } from './assert';
import { sanitiseString } from './css-string-sanitise';
import { exists } from './filter';
import { asyncPipe, compose, pipe } from './functional';
import { type Maybe, maybe, None, Some } from './maybe';
import { Err, Ok } from './result';

describe('assertions', () => {
  let trace: MockInstance;
  const undo: (() => void)[] = [];
  beforeEach(() => {
    // Replaced by an empty function, so that calls are recorded and nothing is printed.
    trace = vi.spyOn(console, 'trace').mockImplementation(() => {});
    undo.push(overrideIsProductionBuild(false));
  });
  afterEach(() => {
    // Newest first, so that an override made inside a test is taken back before the one from
    // beforeEach.
    while (undo.length) undo.pop()?.();
    trace.mockRestore();
  });

  it('tell developers and let the caller go on', () => {
    assert('', 'empty name');
    // The check is for truth and not for presence: 0 is reported as undefined, and still handed
    // back to the caller.
    expect(assertExists(0)).toBe(0);
    expect(trace.mock.calls).toEqual([['empty name'], ['assertExists failed: undefined value']]);
  });

  it('are silent in a production build, except those that guard the caller', () => {
    undo.push(overrideIsProductionBuild(true));
    assert(false, 'never seen');
    assertExists(undefined);
    expect(trace).not.toHaveBeenCalled();
    // These throw in every build, since their callers rely on the value afterwards. An empty
    // string is refused like a missing one, and nonFatal does not prevent the throw.
    expect(() => assertThrows(null, 'no channel')).toThrow('no channel');
    expect(() => requireExists('')).toThrow('requireExists failed: undefined value');
    expect(() => requireExists(null, 'no unit', { nonFatal: true })).toThrow('no unit');
  });

  it('write nothing while their console output is off', () => {
    const restore = setAssertConsoleOutputEnabled(false);
    assert(false, 'quiet');
    // Turning the output off silences the trace only; the error is still thrown.
    expect(() => requireExists(undefined)).toThrow();
    expect(trace).not.toHaveBeenCalled();
    restore();
    assert(false, 'loud');
    // Exactly one call: the messages from the quiet time are not delivered later.
    expect(trace).toHaveBeenCalledOnce();
  });
});

describe('Maybe', () => {
  // Only undefined and null count as absent, so these falsy values must all be held.
  it.each([[0], [false], [''], [Number.NaN]])('holds %j, which is a value', value => {
    expect(maybe(value).isSome).toBe(true);
    expect(exists(value)).toBe(true);
  });

  it('is None for an absent or null value', () => {
    expect(maybe(undefined).isNone).toBe(true);
    expect(maybe(null).unwrapOrUndefined()).toBeUndefined();
  });

  it('keeps whatever a function returned', () => {
    // The result of map is not examined again: undefined stays inside a Some, and the fallback is
    // therefore not used.
    const nothing = Some(1).map(() => undefined);
    expect(nothing.isSome).toBe(true);
    expect(nothing.unwrapOr('fallback')).toBeUndefined();
  });

  it('calls only the function of its case', async () => {
    // Throws when called, so a function run in the wrong case fails the test by itself.
    const never = () => {
      throw new Error('called');
    };
    const none: Maybe<number> = None();
    expect(none.map(never).isNone && none.andThen(never).isNone && (await none.asyncMap(never)).isNone).toBe(true);
    expect(Some(1).orElseLazy(never).unwrap()).toBe(1);
    expect(none.orElseLazy(() => Some(2)).unwrap()).toBe(2);
    expect(none.orElse(3).unwrap()).toBe(3);
    expect(Some(4).matchWith({ Some: value => value + 1, None: never })).toBe(5);
    // Here the function is the held value and the argument comes from the other Some: 4 * 2 gives
    // 8.
    expect(
      Some((value: number) => value * 2)
        .ap(Some(4))
        .unwrap(),
    ).toBe(8);
  });

  it('says why it cannot be unwrapped', () => {
    expect(() => None().unwrap()).toThrow('None');
    expect(() => None().unwrap('no recording is open')).toThrow('no recording is open');
    expect(None().toResult().error).toBe('None');
    expect([Some(1).inspect(), None().inspect()]).toEqual(['Some(1)', 'None']);
  });
});

describe('Result', () => {
  it('raises the very error it was made with', () => {
    const error = new Error('disk full');
    expect(Err(error).error).toBe('disk full');
    expect(Err('late').unwrapOr(1)).toBe(1);
    // Caught by hand because the test is about identity, the same error object and not just an
    // equal message. If nothing is raised, this stays undefined and the comparison fails.
    let raised: unknown;
    try {
      Err(error).unwrap();
    } catch (caught) {
      raised = caught;
    }
    expect(raised).toBe(error);
  });

  // In contrast to Maybe, a falsy content cannot be read from an Ok: unwrapOr throws even though a
  // fallback is given.
  it.each([[undefined], [0], [false], ['']])('cannot be read when it is ok and holds %j', value => {
    expect(Ok(value).isOk).toBe(true);
    expect(() => Ok(value).unwrapOr('fallback')).toThrow('Error retrieving undefined result value');
  });

  it('has no error text when it is ok', () => {
    expect(Ok({ id: 1 }).value).toEqual({ id: 1 });
    // The pattern accepts an empty message only, whereas an empty string would be found in any
    // message.
    expect(() => Ok({}).error).toThrow(/^$/);
  });
});

describe('small helpers', () => {
  it('put functions together in the promised order', async () => {
    const half = (value: number) => value / 2;
    const next = (value: number) => value + 1;
    // compose starts with its last function, (3 + 1) / 2 = 2, and pipe with its first, 3 / 2 + 1 =
    // 2.5. Without functions the value passes through unchanged.
    expect([compose(half, next)(3), pipe(half, next)(3), compose<number>()(3)]).toEqual([2, 2.5, 3]);
    // The promise of the first step has to be awaited before next can add to its value.
    expect(await asyncPipe(async (value: number) => value / 2, next)(3)).toBe(2.5);
  });

  it('compare lists by the identity of their members', () => {
    const member = {};
    expect(arraysContainSameObjects([member, 1], [member, 1])).toBe(true);
    expect(arraysContainSameObjects([{}], [{}])).toBe(false);
    expect(arraysContainSameObjects([1], [1, 2])).toBe(false);
  });

  // Quotes, backticks and blanks go from the ends, the no-break space included, while the blank
  // between words stays.
  it.each([
    [' "Heart rate" ', 'Heart rate'],
    ["' `\u00a0", ''],
  ])('sanitise %j', (text, expected) => expect(sanitiseString(text)).toBe(expected));
});
