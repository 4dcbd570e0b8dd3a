/**
 * Notes which plug-in is being called: should the window hang, the next one knows from whom it did not come back. An endless
 * loop leaves no other chance to tell.
 */
import { leaveNote, takeNote } from 'libs/utility/notes-of-window';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { makePluginDescriptor, type PluginDescriptor } from './plugins-util';

const kNote = 'plug-in being called';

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
  const file = takeNote(kNote);
  return file && getHost().facts.restartedAfter === 'hang' ? makePluginDescriptor(file) : undefined;
}

function note(file: Path | undefined): void {
  if (file === called) return;
  called = file;
  leaveNote(kNote, file);
}
