// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react';
import { withOwnsPopup } from 'libs/varn-state/ui-store-mixins';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { withControlledPopup, withControlledSubProperties } from './controlled-popups';
import { withControlledOpen } from './hoc/with-controlled-open';

/**
 * The stack mixin over a bare object, so that these tests need no whole store.
 */
class Popups extends withOwnsPopup()(Object) {}

let popups: Popups;
/**
 * Looked up at each call. The mixed classes are built once, but every test gets a new stack, and a
 * stack captured when they were built would be stale.
 */
const access = () => popups;
beforeEach(() => {
  popups = new Popups();
});
afterEach(cleanup);

class SignalProperties {
  constructor(readonly signal: string) {}
}
const Controlled = withControlledPopup<SignalProperties>({
  onOpen: ({ signal }) => ({ type: 'signal', signal }),
  accessActivePopup: access,
})(SignalProperties) as unknown as new (
  signal: string,
) => { onDidFirstShow(container: unknown): void; onDidHide(): void };

// The mixin looks for an entry by its `type` alone. In the first half it finds none, so it pushes
// its own descriptor and keeps the token for the removal.
test('a popup is listed once, whoever opened it, and gone when it hides', () => {
  const byUser = new Controlled('ECG');
  byUser.onDidFirstShow(undefined);
  expect(popups.activePopups).toEqual([{ type: 'signal', signal: 'ECG' }]);
  byUser.onDidHide();
  expect(popups.activePopups).toEqual([]);

  // Here the entry is there before the popup shows. The popup takes over its token instead of
  // pushing a second entry, so the length stays 1, and hiding removes what the program had pushed.
  popups.pushActivePopup({ type: 'signal', signal: 'Pulse' });
  const byProgram = new Controlled('Pulse');
  byProgram.onDidFirstShow(undefined);
  expect(popups.activePopups.length).toBe(1);
  byProgram.onDidHide();
  expect(popups.activePopups).toEqual([]);
});

test('an active popup of the right type leads a panel that is shown to its tab', () => {
  const went: unknown[] = [];
  const container = { navigateTo: (...to: unknown[]) => went.push(to), closeActiveTab: () => undefined };
  const Panel = withControlledSubProperties<SignalProperties>({
    propertiesType: 'units',
    subPropertiesInfo: { model: ({ signal }) => signal, id: 'Unit Conversion' },
    accessActivePopup: access,
  })(SignalProperties) as unknown as new (
    signal: string,
  ) => { onDidFirstShow(container: unknown): void; dispose(): void };
  const panel = new Panel('ECG');
  // This changes the active type to `units`, but the panel has no container before it is first
  // shown, so nothing is navigated.
  popups.pushActivePopup({ type: 'units' });
  expect(went).toEqual([]);
  panel.onDidFirstShow(container);
  // `sampling` has to come first: the reaction runs only when the active type changes, and `units`
  // is still active from the push above.
  for (const type of ['sampling', 'units']) popups.pushActivePopup({ type });
  expect(went).toEqual([['ECG', 'Unit Conversion']]);
  // After this the same two pushes, which led to a tab before, must add no second navigation.
  panel.dispose();
  for (const type of ['sampling', 'units']) popups.pushActivePopup({ type });
  expect(went.length).toBe(1);
});

test('a button follows the stack and tells of the user', () => {
  const heard: unknown[] = [];
  interface ButtonProps {
    model: string;
    show?: boolean;
    onOpen?(): void;
    onDidOpen?(first: unknown, navigator: string): void;
  }
  // Holds the properties that the wrapper passed at the latest render, so the test can read `show`
  // and call the handlers as a button would.
  let button: ButtonProps | undefined;
  const Button = withControlledOpen<string, string>({
    show: (signal, stack) => stack?.activePopup?.signal === signal,
    onUserOpen: (signal, stack) => heard.push(signal, stack === popups),
    onDidOpen: (signal, first, _, navigator) => heard.push(signal, first, navigator),
    popupAccess: access,
  })((props: ButtonProps) => {
    button = props;
    return null;
  });
  render(<Button model="ECG" />);
  expect(button?.show).toBe(false);
  // `act` lets the render that the push causes finish before `show` is read again. `void` drops
  // the token that the push returns.
  act(() => void popups.pushActivePopup({ type: 'signal', signal: 'ECG' }));
  expect(button?.show).toBe(true);
  button?.onOpen?.();
  button?.onDidOpen?.('first tab', 'navigator');
  // The first two values come from `onOpen`, where `true` says that the wrapper handed over this
  // very stack. The other three come from `onDidOpen`.
  expect(heard).toEqual(['ECG', true, 'ECG', 'first tab', 'navigator']);
});
