/**
 * Files that reach the window from outside, opened by the system or dropped, wait here for their turn: the program may still be
 * starting, and the user may be at work in a dialog, which another project would take away. What follows from one file is over before
 * the next is opened.
 */

import { singleExecution } from 'libs/utility/single-execution';
import { findShell } from 'libs/varn-project/find-shell';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kProjectDialogModalId } from 'libs/varn-state/components/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import type { Path } from 'shell/host/host';

const kLookAgainMs = 100;

class OutsideFiles {
  /** The newest file, until it is done with. */
  private last: { file: Path; opened: Promise<void> } | undefined;

  /** Somebody who sees nothing happen opens the file again: the window may lie behind others, with a question. */
  open(file: Path, work: () => Promise<void>): Promise<void> {
    if (this.last?.file === file) return this.last.opened;
    const opened = this.openInTurn(work).finally(() => {
      if (this.last?.opened === opened) this.last = undefined;
    });
    this.last = { file, opened };
    return opened;
  }

  @singleExecution()
  private async openInTurn(work: () => Promise<void>): Promise<void> {
    // One dialog may give way to another, but never leaves a gap for a timer.
    while (isTaken()) await new Promise(resolve => setTimeout(resolve, kLookAgainMs));
    await work();
  }
}

/** The list of projects takes no work with it. */
function isTaken(): boolean {
  const modal = getAppModalAccess().active;
  const isDialogOpen = (modal && modal.options.modalId !== kProjectDialogModalId) || findShell()?.dialogs.isOpen;
  const manager = getProjectManager();
  const isStarting = !manager || getUIStore()?.appStatus === AppStatus.Initialize;
  return Boolean(isStarting || manager.projectBusy || isDialogOpen);
}

const outsideFiles = new OutsideFiles();

/** Settles as the work does, when its turn has come. */
export const openInTurn = (file: Path, work: () => Promise<void>): Promise<void> => outsideFiles.open(file, work);
