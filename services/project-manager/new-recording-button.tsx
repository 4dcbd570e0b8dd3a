import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import { observer } from 'mobx-react-lite';

/** A recording with the settings of the one that is shown. */
export const NewRecordingButton = observer(function NewRecordingButton() {
  const project = getProject();
  const text = localise('new-recording-button.text', 'New recording');
  const create = () =>
    void handleErrorAsync(async () => project?.createSessionFromActiveRecording(), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: localise('new-recording-button.failed', 'The recording was not created'),
    });
  return (
    <StandardButton
      {...kOncePerGesture}
      icon="vki-add"
      text={text}
      aria-label={text}
      title={localise('new-recording-button.title', 'Create a recording with the settings of the current one')}
      disabled={!project || project.recordingIsLoading}
      onClick={create}
    />
  );
});
