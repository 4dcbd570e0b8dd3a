import { Persistable, persistableClass } from 'libs/persistence';
import { RecordingsListModel } from 'libs/recordings-navigation/recordings-list-model';
import { chartViewsOf, makeRecordingsListOptions } from 'libs/recordings-navigation/recordings-list-options';
import { navigationUserAction } from 'libs/undohistory/navigation-history';
import type { IdOf } from 'libs/utility/id-of';
import { kNoRecordings } from 'libs/varn-project/no-recordings';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import type { Recording } from 'libs/varn-recordings/recording';
import { observableRef, runInAction } from 'mobx';
import type { Recordings } from 'services/device-recording/recordings';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { SelectRecordingAction } from './select-recording-action';

export const kProjectManager = 'ProjectManager' as IdOf<RecordingsListProjectModel>;

/** Gives a project the list in which its recordings are found. The search belongs to the project and is stored there. */
@persistableClass('RecordingsListProjectModel')
export class RecordingsListProjectModel extends Persistable implements ProjectModel {
  @observableRef accessor recordingsList: RecordingsListModel | undefined;
  project: FullProject | undefined;

  onCreate(openProject: FullProject): void {
    const project = requireFullProject(openProject);
    this.project = project;
    const { searches, groups, uiStore } = project;
    if (project.recordings === kNoRecordings) return;
    const recordings = recordingsOf(project);
    const chartViews = chartViewsOf(project);
    const select = ({ recordingId }: { recordingId: string }) => {
      const recording = recordings.get(recordingId);
      if (recording) this.uaSelectRecording(recordings, recording);
    };
    const options = makeRecordingsListOptions(select, recordings, groups, chartViews, uiStore);
    runInAction(() => {
      this.recordingsList = new RecordingsListModel(options, searches, groups, recordings, chartViews, true);
    });
  }

  onZorbelLoadComplete(project: FullProject): void {
    this.onCreate(project);
  }

  @navigationUserAction() uaSelectRecording(recordings: Recordings, recording: Recording) {
    return new SelectRecordingAction(recordings, recording);
  }
}
