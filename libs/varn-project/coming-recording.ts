import { getPath } from 'libs/file-utility/path';
import type { Result } from 'libs/utility/result';
import { kRecordingsFolderName } from 'libs/varn-projects/projects-util';
import { freeRecordingName, kRecordingFileExtension } from 'libs/varn-recordings/recording-name-utils';
import { observable, runInAction } from 'mobx';
import type { FullProject } from './project-interfaces';
import type { ProjectRecording, RecordingHolder } from './recording-interfaces';

/**
 * A recording from the moment at which the user asks for it. What he does to it before it is there waits for it, in the same
 * order, and is done before anything that waits for `made`.
 */
export class ComingRecording {
  /** Not there yet. */
  @observable accessor isOnItsWay = true;
  /** When somebody has pressed "Start" for it. Who presses again before it is there takes that back. */
  @observable accessor startPressedAt: number | undefined;
  /** That it will have, as long as nobody gives it another one. */
  readonly name: string;

  constructor(
    private readonly project: FullProject,
    readonly made: Promise<Result<ProjectRecording>>,
    private readonly getHolder: () => RecordingHolder | undefined,
    /** Of which it gets the settings. */
    readonly source?: ProjectRecording,
  ) {
    this.name = freeRecordingName(project);
    void made.then(() =>
      runInAction(() => {
        this.isOnItsWay = false;
      }),
    );
  }

  get path(): string {
    const fileName = this.name + kRecordingFileExtension;
    return getPath().join(this.project.getProjectFolderPath(), kRecordingsFolderName, fileName);
  }

  /** Once it is in the project, which is somewhat earlier than it can be used. */
  get holder(): RecordingHolder | undefined {
    return this.project.recordings.recordingHolders.find(holder => holder === this.getHolder());
  }

  /** Never when it cannot be made. */
  onceThere(step: (holder: RecordingHolder) => unknown): void {
    const doStep = () => this.holder && step(this.holder);
    if (this.isOnItsWay) void this.made.then(doStep);
    else doStep();
  }
}
