import { type BusyDetails, IBusyChecker, promptClose } from 'libs/busy';
import { instances } from 'libs/factory';
import { localise } from 'libs/localisation/localise';

/** Whether the open project may close: nothing is at work on it, or the user wants to stop what is. */
export async function confirmClose(): Promise<boolean> {
  for (const checker of instances(IBusyChecker)) {
    const details = checker.anyBusy();
    if (details && !(await stopActivity(details))) return false;
  }
  return true;
}

async function stopActivity(details: BusyDetails): Promise<boolean> {
  const isConfirmed = await promptClose({
    cancelButton: details.blocks
      ? localise('close-warning.waiting-for-blocking-tasks-cannot-close', 'Cannot close until tasks complete')
      : localise('close-warning.are-you-sure-you-want-to-close', 'Do not close the project'),
    ...details,
  });
  if (details.blocks || !isConfirmed) return false;
  if (details.interrupt?.()) return true;
  await promptClose({
    blocks: true,
    message: details.message,
    detail: 'Unable to close until tasks complete.',
    cancelButton: localise(
      'close-warning.waiting-for-blocking-tasks-cannot-close',
      'Cancel failed - cannot close until tasks complete',
    ),
  });
  return false;
}
