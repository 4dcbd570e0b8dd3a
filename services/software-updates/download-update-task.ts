/*
 * Turns the shell's messages about one download into the state of a task that others can watch.
 * Listening starts in the constructor, so progress counts from the moment the task is made.
 * Completion, an error and cancelling all end by dropping the listeners and the wait for an
 * answer, after which later messages no longer change the task.
 */
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import { kDownloadSucceeded } from './update-notifications';
import { stopWaitingForAnswer } from './update-requests';
import { whenIdle } from './when-idle';

/** Follows the download of a new version, which the main process carries out. */
export class DownloadUpdateTask implements TaskSource {
  isFinished = false;
  progress = 0;
  readonly progressIsIndeterminate = false;
  finishedCancelling: TaskSource['finishedCancelling'] = 'unknown';
  error: string | undefined;
  /**
   * Calling one of these removes the listener that was registered with it.
   */
  private readonly stops: (() => void)[];

  constructor(
    readonly version: string,
    private readonly file: Path,
  ) {
    const { messages } = getShell();
    this.stops = [
      messages.on('update-download-progress', share => {
        this.progress = Number(share);
      }),
      messages.on('update-download-error', text => {
        this.error = String(text);
        this.stopListening();
      }),
      messages.on('update-download-complete', () => this.complete()),
    ];
  }

  /**
   * Sends the request and reports success at once, without waiting for a reply.
   */
  tryCancel(): boolean {
    getShell().messages.send('cancel-update-download');
    this.finishedCancelling = 'success';
    this.stopListening();
    return true;
  }

  private complete(): void {
    this.isFinished = true;
    // The last progress message may have been below 1, so the full share is set here.
    this.progress = 1;
    this.stopListening();
    const { version, file } = this;
    // The notice is held back until nothing is at work, while the task itself counts as finished
    // straight away.
    whenIdle(() => getLightNotificationStore().showNotification(kDownloadSucceeded, { version, file }));
  }

  private stopListening(): void {
    for (const stop of this.stops) stop();
    stopWaitingForAnswer();
  }
}
