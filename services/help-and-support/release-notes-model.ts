/*
 * Reads the release notes through the host and keeps them in an observable, so that observers
 * redraw when the text arrives.
 */
import { getReleaseNotesPath } from 'libs/varn-config';
import { observable, runInAction } from 'mobx';
import { getHost } from 'shell/host/current-host';

export class ReleaseNotesModel {
  /** Markdown; absent until it was read. */
  @observable accessor releaseNotesSource: string | undefined;

  create(): void {}

  async fetchContent(): Promise<void> {
    const source = await getHost().loadText(getReleaseNotesPath('release-notes.md'));
    // What follows an await runs outside of an action, so the write is wrapped in one for MobX.
    runInAction(() => {
      this.releaseNotesSource = source;
    });
  }
}
