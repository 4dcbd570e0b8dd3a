/*
 * Renders one warning button in the status bar for each opened recording that is not the shown one
 * and has something to tell. The text is made by getMessage from the state of the recording's
 * session, and a click navigates the chart to that recording by its id. As an observer, the
 * component follows changes of the shown recording, of the list and of the messages.
 */
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { StatusBarButton, StatusBarButtonLine, StatusBarIcon } from 'libs/components/status-bar-button';
import { localise } from 'libs/localisation/localise';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { recordingsOf } from 'services/device-recording/recordings-of';

/**
 * What has become of the recordings of the project that are not shown. The chart has a button for the messages of its own one; a
 * click here shows the one that is meant.
 */
export const MessagesOfOtherRecordings = observer(function MessagesOfOtherRecordings({
  model: project,
}: {
  model?: Pick<FullProject, 'anyActiveChartView' | 'getProjectModelById' | 'recordings'>;
}) {
  const { warning } = useTheme();
  const shown = project?.anyActiveChartView?.recording;
  // Without an active chart view there is no id to leave out, so the opened recordings all stay
  // in; without a project the list is empty.
  const others = project ? recordingsOf(project).openedRecordings.filter(({ id }) => id !== shown?.id) : [];
  return others.map(recording => {
    const text = getMessage(recording);
    if (!text) return null;
    const { id: recordingId } = recording;
    const show = () => void getChartViewAccess(project)?.uaNavigateToSubjectSet(new SubjectSet({ recordingId }));
    return (
      <StatusBarButton key={recordingId} title={text} onClick={show}>
        <StatusBarIcon iconId="vki-warning" style={{ color: warning }} />
        <StatusBarButtonLine style={{ color: warning }}>{text}</StatusBarButtonLine>
      </StatusBarButton>
    );
  });
});

function getMessage({ name, status, sessionRecording: session }: Recording): string | undefined {
  // The session is looked at only once the recording is ready.
  if (status !== 'ready') return undefined;
  const { failure, latestMessage } = session;
  // A failure alone is not a stop: a session that is still running with a failure falls through to
  // its latest message, as in "Recording 4: Output #1 has been stopped."
  if (session.idle && failure) return localise('status-bar.recording-stopped', '${0} has stopped: ${1}', name, failure);
  // An absent or empty message is returned as it is, and the caller then renders no button.
  return latestMessage && `${name}: ${latestMessage}`;
}
