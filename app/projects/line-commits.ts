import type { RootStorageSys } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { type HowToHandle, handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { withLivingEngine } from 'libs/zorbel/settle';
import { commitInOrder } from 'libs/zorbel-sys/qel-stream';

const kNotWritten = 'project-undo-history/not-written';
/** Milliseconds between two tries. */
const kPause = 3000;

export const kHandleUnwrittenChange: HowToHandle = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: localise('project-undo-history.not-written', 'Your changes are not saved at the moment'),
  errorMessage: message =>
    localise('project-undo-history.saved-later', '${0} The program saves them as soon as it can.', message),
  onceOnly: kNotWritten,
};

/** The open files of a project. */
interface ProjectFiles {
  readonly project: RootStorageSys;
  listRecordings(): readonly RootStorageSys[];
  isInProject(recording: RootStorageSys): boolean;
  save(): Promise<void>;
}

/**
 * Sees to it that what was written to the files of a project gets to the disk, while everybody goes on: new recordings first, since
 * the project should not name one whose file lacks its snapshot, then the project, from whose lines those of the other recordings can
 * be completed. What cannot be written is tried again until it is in its file, and a recording keeps back no lines but its own. The
 * user hears of it with each of his changes that has to wait, and not with each try.
 */
export class LineCommits {
  /** Recordings whose first snapshot is not on the disk yet. */
  private readonly made = new Set<RootStorageSys>();
  private owesSave = false;
  private nextTry: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly files: ProjectFiles) {}

  /** `made`: recordings that the project names from now on. */
  commit(made: readonly RootStorageSys[] = []): void {
    for (const file of made) this.made.add(file);
    this.commitAll().catch(error => this.failed(error));
  }

  /** All that is written by now. */
  async commitAll(): Promise<void> {
    const { project } = this.files;
    const lacking = this.listLackingRecordings();
    const made = lacking.filter(file => this.made.has(file));
    const others = lacking.filter(file => !this.made.has(file));
    try {
      await this.commitInOrder([...made, project, ...others]);
    } catch {
      // What cannot be written keeps back no more than it has to.
      const groups = [...made.map(file => [file]), [project], ...others.map(file => [project, file])];
      const commits = await Promise.allSettled(groups.map(group => this.commitInOrder(group)));
      for (const commit of commits) if (commit.status === 'rejected') throw commit.reason;
    }
    if (this.owesSave) await this.makeUpForSave();
    else if (!this.isLacking) this.allIsWritten();
  }

  /** To be called before a save that names them. */
  async commitNewRecordings(): Promise<void> {
    const made = this.listLackingRecordings().filter(file => this.made.has(file));
    if (made.length > 0) await this.commitInOrder(made);
  }

  /** It comes with the next commit. */
  oweSave(): void {
    this.owesSave = true;
  }

  /** For work that ends with a save. The save is made up for when it has failed. */
  async whileSaving(work: () => unknown): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.owesSave = true;
      this.failed(error);
    }
  }

  /** All of the project was written. */
  saved(): void {
    this.owesSave = false;
    if (!this.isLacking) this.allIsWritten();
  }

  failed(error: unknown): void {
    handleError(() => {
      throw error;
    }, kHandleUnwrittenChange);
    this.tryLater();
  }

  private async makeUpForSave(): Promise<void> {
    this.owesSave = false;
    try {
      await this.files.save();
    } catch (error) {
      this.owesSave = true;
      throw error;
    }
  }

  private get isLacking(): boolean {
    return this.files.project.hasUncommitted || this.listLackingRecordings().length > 0;
  }

  /** Nobody needs a new one that has left the project before it was written. */
  private listLackingRecordings(): RootStorageSys[] {
    const isNeeded = (file: RootStorageSys) => !this.made.has(file) || this.files.isInProject(file);
    return this.files.listRecordings().filter(file => file.hasUncommitted && isNeeded(file));
  }

  private async commitInOrder(files: readonly RootStorageSys[]): Promise<void> {
    await withLivingEngine(() => commitInOrder(files));
    for (const file of files) this.made.delete(file);
  }

  private allIsWritten(): void {
    clearTimeout(this.nextTry);
    this.nextTry = undefined;
    getErrorDisplay().takeBackNotification(kNotWritten);
  }

  /** What no drive keeps back, such as a model that cannot be written, is tried again with the next change. */
  private tryLater(): void {
    clearTimeout(this.nextTry);
    this.nextTry = undefined;
    if (!this.isLacking) return;
    this.nextTry = setTimeout(() => this.commitAll().catch(() => this.tryLater()), kPause);
  }
}
