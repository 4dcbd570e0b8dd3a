import { NavigationUserAction } from 'libs/undohistory/navigation-history';
import type { Recording } from 'libs/varn-recordings/recording';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { Recordings } from 'services/device-recording/recordings';

/** Shows the properties of a recording in the sidebar. */
export class SelectRecordingAction extends NavigationUserAction {
  readonly shortDescription = 'Select recording';
  readonly originalActivePropertiesId = getUIStore()?.idOfActiveProperties;

  constructor(
    readonly recordings: Recordings,
    readonly recording: Recording,
  ) {
    super();
  }

  get longDescription(): string {
    return this.recording.dataset.metadata.name;
  }

  do(): void {
    this.recordings.selectRecording(this.recording);
  }
  undo(): void {
    getUIStore()?.persistentStore?.activeProperties.set(this.originalActivePropertiesId);
  }
}
