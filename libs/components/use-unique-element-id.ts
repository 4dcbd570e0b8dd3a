import { useEffect, useState } from 'react';

const taken = new Set<string>();

function take(wanted: string): string {
  let id = wanted;
  for (let number = 2; taken.has(id); number++) id = `${wanted}-${number}`;
  taken.add(id);
  return id;
}

/** For elements with a fixed id that may stand on a page more than once: all but the first get a number after it. */
export function useUniqueElementId(wanted: string): string {
  const [id] = useState(() => take(wanted));
  useEffect(() => {
    taken.add(id);
    return () => {
      taken.delete(id);
    };
  }, [id]);
  return id;
}
