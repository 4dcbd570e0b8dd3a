import { useEffect, useReducer } from 'react';

/** Draws the component again when its window changes size, for what is placed by the window's measures. */
export function useRedrawOnResize(isOn = true, view: Window | null = window): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!isOn || !view) return;
    view.addEventListener('resize', redraw);
    return () => view.removeEventListener('resize', redraw);
  }, [isOn, view]);
}
