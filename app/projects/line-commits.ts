import type { RootStorageSys } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { type HowToHandle, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { withLivingEngine } from 'libs/zorbel/settle';
import { commitInOrder } from 'libs/zorbel-sys/qel-stream';

const kNotWritten = 'project-undo-history/not-written';
/** Milliseconds between two tries. */
const kPause = 3000;

/** What could not be written by itself goes to the disk with the next line of that file, and with a save. */
export const tellAllIsWritten = (): void => getErrorDisplay().takeBackNotification(kNotWritten);

export const kHandleUnwrittenChange: HowToHandle = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: localise('project-undo-history.not-written', 'Your changes are not saved at the moment'),
  errorMessage: message =>
    localise('project-undo-history.saved-later', '${0} The program saves them as soon as it can.', message),
  onceOnly: kNotWritten,
};

/**
 * Sees to it that lines get to the disk, while everybody goes on. What cannot be written is tried again until it is in its file;
 * the user hears of it meanwhile.
 */
export class LineCommits {
  /** Files that lack a line, in the order in which they must be written. */
  private lacking: RootStorageSys[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** The first of them must never lack what a later one has. */
  commit(files: readonly RootStorageSys[]): void {
    withLivingEngine(() => commitInOrder(files)).then(
      () => this.written(files),
      error => this.failed(files, error),
    );
  }

  private written(files: readonly RootStorageSys[]): void {
    this.lacking = this.lacking.filter(file => !files.includes(file));
    if (this.lacking.length === 0) tellAllIsWritten();
    else this.commit(this.lacking); // on the same drive, as a rule
  }

  failed(files: readonly RootStorageSys[], error: unknown): void {
    handleError(() => {
      throw error;
    }, kHandleUnwrittenChange);
    this.lacking = [...new Set([...files, ...this.lacking])]; // the project stays the first
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.commit(this.lacking), kPause);
  }
}
