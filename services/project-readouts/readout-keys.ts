import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { tellThatNothingHappened } from 'libs/varn-state/light-notification-store';
import type { KeysOfWindow } from 'libs/window-manager/window-requests';

const findShown = () => getActiveRecording(getProject() as FullProject | undefined);

/** Commands reach the recording that is shown. Who has clicked on a readout of another one means that. */
export const makeReadoutKeys = (recording: Recording): KeysOfWindow => ({
  get areMeantForOthers() {
    const shown = findShown();
    return shown !== undefined && shown !== recording;
  },
  tellThatNothingWasDone() {
    const title = localise('readout-keys.nothing-done.title', 'Nothing was done');
    const message = localise(
      'readout-keys.nothing-done.text',
      'You are in a readout of “${0}”. For “${1}”, click in this window first.',
      recording.name,
      findShown()?.name,
    );
    tellThatNothingHappened('project-readouts/NOTHING_DONE', title, message);
  },
});
