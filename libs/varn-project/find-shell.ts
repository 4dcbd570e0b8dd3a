import { getShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';

/** Absent where projects are opened without windows: in tests and benchmarks. */
export function findShell(): Shell | undefined {
  try {
    return getShell();
  } catch {
    return undefined;
  }
}
