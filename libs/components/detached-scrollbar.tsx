/**
 * A scroll bar that moves no content of its own. The owner gives the length of the range and the position, and hears where
 * the user has moved it.
 */
import styled from 'libs/varn-styled-components';
import { useLayoutEffect, useRef } from 'react';

type Direction = 'horizontal' | 'vertical';

interface DetachedScrollbarProps {
  direction: Direction;
  /** Pixels, as is `max`. */
  position: number;
  max: number;
  /** `isBeforeFirstUpdate` holds until the bar has taken over a change of its properties. */
  onScroll?: (offset: number, isBeforeFirstUpdate: boolean) => void;
  /** The bar stands already where the new position says. */
  positionChangeWasFromItself?: boolean;
  narrow?: boolean;
  className?: string;
}

/** Gives the bar its range: `max` long and one pixel across. Nothing for a range without an end. */
export function getDummyContentSize(direction: Direction, max: number): { width?: number; height?: number } {
  if (!Number.isFinite(max)) return {};
  return direction === 'horizontal' ? { width: max, height: 1 } : { width: 1, height: max };
}

export default function DetachedScrollbar({
  direction,
  position,
  max,
  onScroll,
  positionChangeWasFromItself,
  narrow,
  className,
}: DetachedScrollbarProps) {
  const element = useRef<HTMLDivElement>(null);
  const drawn = useRef<unknown[]>(undefined);
  const outsideChangeIsHandled = useRef(false);
  const knownLength = useRef<number>(undefined);
  const isDisplaced = useRef(false);
  const offset = direction === 'horizontal' ? 'scrollLeft' : 'scrollTop';
  const length = direction === 'horizontal' ? 'clientWidth' : 'clientHeight';

  /** A bar that grows is pushed back by the browser, until it is given its new range. That was not the user. */
  const isResized = () => {
    const before = knownLength.current;
    knownLength.current = element.current?.[length];
    if (knownLength.current === before) return false;
    isDisplaced.current = true;
    return true;
  };

  outsideChangeIsHandled.current = false;
  useLayoutEffect(() => {
    const isFirst = !drawn.current;
    const hasChanged = drawn.current?.some((value, i) => value !== [position, direction, max][i]);
    drawn.current = [position, direction, max];
    isResized();
    if (element.current && (isDisplaced.current || (hasChanged && !positionChangeWasFromItself))) {
      element.current[offset] = position;
      // Until the range has grown too, there may be no such place.
      isDisplaced.current = position > max - (knownLength.current ?? 0) + 1;
    }
    outsideChangeIsHandled.current = !isFirst;
  });

  const report = () => {
    if (isResized()) return;
    const now = element.current?.[offset] ?? position;
    const isAtEnd = now >= max - (knownLength.current ?? 0) - 1;
    if (isDisplaced.current && isAtEnd) return; // the browser has pushed it there
    isDisplaced.current = false;
    // Browsers keep whole pixels, so a position that was just written comes back a little different.
    if (Math.abs(now - position) < 1 || now === Math.trunc(position)) return;
    onScroll?.(now, !outsideChangeIsHandled.current);
  };

  return (
    <Track ref={element} className={className} onScroll={report} $direction={direction} $narrow={narrow}>
      <Range style={getDummyContentSize(direction, max)} />
    </Track>
  );
}

const Track = styled.div<{ $direction: Direction; $narrow?: boolean }>`
  position: relative;
  overflow: ${({ $direction }) => ($direction === 'horizontal' ? 'scroll hidden' : 'hidden scroll')};
  ${({ theme, $narrow }) => ($narrow ? theme.getNarrowThemedScrollbarCss() : theme.getDefaultThemedScrollbarCss())}
`;

const Range = styled.div`
  position: absolute;
  top: 0;
  left: 0;
`;
