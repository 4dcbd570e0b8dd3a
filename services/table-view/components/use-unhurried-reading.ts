import { Slices } from 'libs/utility/slices';
import { Reaction } from 'mobx';
import { useEffect, useReducer, useRef } from 'react';
import { flushSync } from 'react-dom';

const kLeastMsBetween = 100;
/** After a change in all recordings each header has hundreds of values to look at: one is drawn after the other. */
const drawings = new Slices();

/**
 * For what changes hundreds of times a second, such as values that arrive one by one. The component reads what it shows through
 * the first function, and is drawn again at once after a quiet time, but only now and then while changes go on. The second
 * function draws it in any case.
 */
export function useUnhurriedReading(): [read: <Value>(work: () => Value) => Value, redraw: () => void] {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const state = useRef<{ reaction?: Reaction | undefined; timer?: ReturnType<typeof setTimeout>; lastRead: number }>({
    lastRead: 0,
  });
  useEffect(
    () => () => {
      clearTimeout(state.current.timer);
      state.current.reaction?.dispose();
      state.current.reaction = undefined;
    },
    [],
  );
  const read = <Value>(work: () => Value): Value => {
    const { current } = state;
    current.reaction ??= new Reaction('unhurried reading', () => {
      clearTimeout(current.timer);
      const draw = () => drawings.add(() => flushSync(redraw));
      current.timer = setTimeout(draw, Math.max(0, current.lastRead + kLeastMsBetween - performance.now()));
    });
    const found: Value[] = [];
    current.reaction.track(() => {
      found.push(work());
    });
    current.lastRead = performance.now();
    return found[0] as Value;
  };
  return [read, redraw];
}
