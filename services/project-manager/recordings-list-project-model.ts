import { Persistable, persistableClass } from 'libs/persistence';
import { RecordingsListModel } from 'libs/recordings-navigation/recordings-list-model';
import {
  chartViewsOf,
  type ListedRecordings,
  makeRecordingsListOptions,
} from 'libs/recordings-navigation/recordings-list-options';
import { navigationUserAction } from 'libs/undohistory/navigation-history';
import type { IdOf } from 'libs/utility/id-of';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import type { Recording } from 'libs/varn-recordings/recording';
import { observableRef, runInAction } from 'mobx';
import { SelectRecordingAction, type SelectsRecordings } from './select-recording-action';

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
    const recordings = getListedRecordings(project);
    if (!recordings) return;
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

  @navigationUserAction() uaSelectRecording(recordings: SelectsRecordings, recording: Recording) {
    return new SelectRecordingAction(recordings, recording);
  }
}

/** Without the service of recordings a project has none, and nothing that answers for them. */
const getListedRecordings = ({ recordings }: FullProject): (ListedRecordings & SelectsRecordings) | undefined =>
  'getAllTags' in recordings ? (recordings as object as ListedRecordings & SelectsRecordings) : undefined;
