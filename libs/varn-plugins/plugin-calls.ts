/**
 * Notes which plug-in is being called, where the note outlives the window: should that hang, the next one knows from whom
 * it did not come back. An endless loop leaves no other chance to tell.
 */
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { makePluginDescriptor, type PluginDescriptor } from './plugins-util';

const kNote = 'plug-in being called';

/** Nothing without a page, as in tests. */
const notes = (): Storage | undefined => globalThis.localStorage;

let called: Path | undefined;

/** Everything that a plug-in does in this window, it does in here. */
export function callPlugin<Result>({ absolutePath }: PluginDescriptor, work: () => Result): Result {
  const caller = called;
  note(absolutePath);
  try {
    return work();
  } finally {
    note(caller);
  }
}

/** The plug-in in which the former window hung. Answers once. */
export function takeHungPlugin(): PluginDescriptor | undefined {
  const file = notes()?.getItem(kNote);
  notes()?.removeItem(kNote);
  return file && getHost().facts.restartedAfter === 'hang' ? makePluginDescriptor(file) : undefined;
}

function note(file: Path | undefined): void {
  if (file === called) return;
  called = file;
  if (file === undefined) notes()?.removeItem(kNote);
  else notes()?.setItem(kNote, file);
}
