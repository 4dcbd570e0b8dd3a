import { type RefObject, useEffect, useRef } from 'react';

/**
 * Holds what was typed into a field and not committed yet. It is committed when the field is removed, too: a press elsewhere may
 * do that before the field has lost the focus.
 */
export function useUncommitted(commit: (text: string) => void): RefObject<string | undefined> {
  const uncommitted = useRef<string>(undefined);
  const latest = useRef(commit);
  useEffect(() => {
    latest.current = commit;
  });
  useEffect(
    () => () => {
      if (uncommitted.current !== undefined) latest.current(uncommitted.current);
    },
    [],
  );
  return uncommitted;
}
