/**
 * How the main window ends. The window stays until the page has decided: first nothing may be at work that the user wants to
 * keep, then the services close the project and themselves.
 */
import { confirmClose, endQuestions, isConfirmingClose } from 'app/projects/confirm-close';
import { confirmEndOfOtherRuns } from 'app/projects/other-runs';
import type { ProjectManager } from 'app/projects/project-manager';
import { getErrorObject, handleErrorAsync } from 'libs/varn-errors/handle-error';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getShell } from 'shell/page/current-shell';
import { type AfterFailure, unloadAppAsync } from './unload';

type State = 'open' | 'asking' | 'closing';

let state: State = 'open';

export function handleClosing(): void {
  window.addEventListener('beforeunload', event => {
    if (getShell().isReloading) return;
    event.preventDefault();
    // Not from within: the page stands still until the browser has its answer.
    setTimeout(() => void handleErrorAsync(close), 0);
  });
  getShell().messages.on('end-session', () => end({ asksWhenItFails: false }));
}

async function close(): Promise<void> {
  if (state !== 'open' || isConfirmingClose()) {
    // The question may lie behind another window.
    if (state !== 'closing') getShell().messages.send('windowFocus', getShell().windowId);
    return;
  }
  state = 'asking';
  let isConfirmed = false;
  try {
    const manager = getProjectManager() as ProjectManager | undefined;
    isConfirmed = (await confirmClose()) && (!manager || (await confirmEndOfOtherRuns(manager)));
  } finally {
    if (state === 'asking') state = 'open';
  }
  if (isConfirmed) await end({ asksWhenItFails: true });
}

/** Once, however often it is asked for. */
async function end({ asksWhenItFails }: { asksWhenItFails: boolean }): Promise<void> {
  if (state === 'closing') return;
  state = 'closing';
  const askAgain = endQuestions(); // the open project waits for their answers
  // From now on a second start waits for this program's end instead of handing its files over.
  getShell().messages.send('closing', true);
  if (await unloadAppAsync(asksWhenItFails ? askHowToGoOn : async () => 'go on')) {
    await getShell().destroy();
    return;
  }
  state = 'open';
  askAgain();
  getShell().messages.send('closing', false);
  (getProjectManager() as ProjectManager | undefined)?.goBackToProject();
}

async function askHowToGoOn(error: Error, canStay: boolean): Promise<AfterFailure> {
  const answers: AfterFailure[] = canStay ? ['try again', 'stay', 'go on'] : ['try again', 'go on'];
  const answer = await getShell().dialogs.messageBox({
    type: 'error',
    title: 'Varnel Tarvix could not close the project.',
    message: getErrorObject(error).message,
    detail: 'Whatever waits to be written, recorded data too, is lost if you close anyway.',
    buttons: canStay ? ['Try again', 'Back to the project', 'Close anyway'] : ['Try again', 'Close anyway'],
    defaultId: 0,
    cancelId: canStay ? 1 : 0,
  });
  return answers[answer] ?? 'try again';
}
