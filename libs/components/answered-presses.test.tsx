// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { useAnsweredPresses } from './answered-presses';
import { renderInTheme } from './testing/render-in-theme';
import { UISwitch } from './ui-switch';

function Steps({ name }: { name: string }) {
  const [count, setCount] = useState(0);
  const answerPress = useAnsweredPresses();
  return (
    <button type="button" onClick={press => answerPress(press, () => setCount(count + 1))}>
      {`${name} ${count}`}
    </button>
  );
}
function Switch() {
  const [isOn, setOn] = useState(true);
  return <UISwitch ariaIdentifier="Output" isOn={isOn} onClick={() => setOn(!isOn)} />;
}

/** Two presses that the window takes so much later. */
function pressAfter(delay: number, button: Element): void {
  // Here events have another clock than in a browser.
  const timeStamp = { value: performance.now() - delay };
  const presses = [1, 2].map(() =>
    Object.defineProperty(new MouseEvent('click', { bubbles: true }), 'timeStamp', timeStamp),
  );
  for (const press of presses) act(() => void button.dispatchEvent(press));
}

test('quick steps in a busy window all count', () => {
  renderInTheme(<Steps name="Output" />);
  pressAfter(100, screen.getByRole('button'));
  expect(screen.getByRole('button').textContent).toBe('Output 2');
  cleanup();
});

test.each([
  ['a step', <Steps key="steps" name="Output" />, ['Output 1', 'Output 2']],
  ['a switch', <Switch key="switch" />, ['Output: Off', 'Output: On']],
])('of the presses on %s that a window takes after a hang only the first one counts', (_name, control, expected) => {
  const { unmount } = renderInTheme(control);
  const button = screen.getByRole('button');
  const look = () => button.getAttribute('aria-label') ?? button.textContent;
  pressAfter(1000, button);
  expect(look()).toBe(expected[0]);
  fireEvent.click(button);
  expect(look()).toBe(expected[1]);
  unmount();
});
