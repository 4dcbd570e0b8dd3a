import { observableRef, runInAction } from 'mobx';
import { nameFromRecordingId } from './recording-name-utils';

interface Wish {
  /** Its id changes when its file gets another name. */
  readonly recording: { readonly recordingId: string };
  readonly name: string;
  /** Of the action, which still has it when it is carried out in a later session. */
  readonly date: string;
}

/**
 * The names that recordings were given and that their files do not have yet, since a drive may take long to rename them. They are shown
 * from the moment at which they are given, and until then the project's file keeps them (`app/projects/stored-wishes.ts`).
 */
class WishedNames {
  /** In the order in which they were given: where recordings exchange their names, each step counts. */
  @observableRef private accessor wishes: readonly Wish[] = [];

  /** Answers what is to be called when the file has the name, or will not get it. */
  add(recording: Wish['recording'], { name, date }: Pick<Wish, 'name' | 'date'>): () => void {
    const wish = { recording, name, date };
    this.set([...this.wishes, wish]);
    return () => this.set(this.wishes.filter(other => other !== wish));
  }

  /** Of a project that closes. */
  clear(): void {
    this.set([]);
  }

  get all(): readonly Wish[] {
    return this.wishes;
  }

  private set(wishes: readonly Wish[]): void {
    runInAction(() => {
      this.wishes = wishes;
    });
  }
}

export const wishedNames = new WishedNames();

/** As the user knows the recording. */
export function nameOfRecording(recordingId: string): string {
  const wish = wishedNames.all.findLast(({ recording }) => recording.recordingId === recordingId);
  return wish?.name ?? nameFromRecordingId(recordingId);
}
