import { compareStructural, computed } from 'mobx';
import { useMemo } from 'react';

/**
 * For what follows from values that change with every frame but is itself seldom another: an observer that reads them here is
 * drawn only then. The work may use nothing but `owner`.
 */
export function useComputed<Owner, Value>(owner: Owner, work: (owner: Owner) => Value): Value {
  const value = useMemo(() => computed(() => work(owner), { equals: compareStructural }), [owner]);
  return value.get();
}
