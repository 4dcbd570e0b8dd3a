/*
 * Provides the buttons that navigate a pane, among them one that repeats its action while the
 * mouse holds it. A press acts at once and starts a delay, after which an interval takes over
 * until release, leaving or unmounting stops both. The timers and the newest handler are kept in
 * refs, so renders during a hold neither restart nor lose them.
 */
import { Glyph } from 'libs/components/glyph';
import styled from 'libs/varn-styled-components';
import { type ReactNode, useEffect, useRef } from 'react';

export const kInitialDelay = 500;
export const kRepeatInterval = 100;

interface RepeatableNavigationButtonProps {
  onRepeat(): void;
  title: string;
  children?: ReactNode;
}

/** Acts at the press, and again and again while it is held. The keyboard presses it once. */
export function RepeatableNavigationButton({ onRepeat, title, children }: RepeatableNavigationButtonProps) {
  // The interval outlives the render that started it. Through this ref it calls the handler of the
  // newest render, not the one from the time of the press.
  const latest = useRef(onRepeat);
  latest.current = onRepeat;
  const delay = useRef<ReturnType<typeof setTimeout>>(undefined);
  const interval = useRef<ReturnType<typeof setInterval>>(undefined);
  // Clears both timers, as a hold may be in either phase. Clearing one that is unset or has run
  // out does nothing.
  const stop = () => {
    clearTimeout(delay.current);
    clearInterval(interval.current);
  };
  // Without this, a button removed during a hold would go on acting.
  useEffect(() => stop, []);

  // Stopping first keeps a second press without a release from leaving two intervals running. A
  // hold of one second acts at 0, 600, 700, 800, 900 and about 1000 ms.
  const press = () => {
    stop();
    latest.current();
    delay.current = setTimeout(() => {
      interval.current = setInterval(() => latest.current(), kRepeatInterval);
    }, kInitialDelay);
  };
  return (
    <NavigationButton
      title={title}
      aria-label={title}
      onMouseDown={press}
      onMouseUp={stop}
      onMouseLeave={stop}
      // A click of the mouse has a count; the press has acted for it.
      onClick={({ detail }) => detail === 0 && latest.current()}
    >
      {children}
    </NavigationButton>
  );
}

export const NavigationIcon = ({ iconId }: { iconId: string }) => <Glyph iconId={iconId} style={{ fontSize: 12 }} />;

export const NavigationButton = styled.button.attrs({ type: 'button' })`
  display: grid;
  flex: none;
  place-items: center;
  box-sizing: border-box;
  width: 25px;
  height: 100%;
  padding: 0;
  border: 0;
  background: transparent;
  color: ${({ theme }) => theme.textColor(2)};
  font-family: UIFontsemibold, sans-serif;
  font-size: 10px;
  white-space: nowrap;

  &:hover:not(:disabled) {
    background: ${({ theme }) => theme.uiColor(0)};
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
  &:disabled {
    opacity: 0.5;
  }
`;
