import { TMessageSeverity } from 'engine/protocol/enums';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { StatusBarButton, StatusBarButtonLine, StatusBarIcon } from 'libs/components/status-bar-button';
import { localise } from 'libs/localisation/localise';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { nameFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import {
  getNotificationsStore,
  type NotificationOptions,
  notificationMessage,
} from 'libs/varn-state/notifications-store';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';

/**
 * What the devices of recordings say that are not shown, the latest error of each or else its latest warning. The chart has a
 * button for those of its own recording; a click here shows the one that is meant.
 */
export const MessagesOfOtherRecordings = observer(function MessagesOfOtherRecordings({
  model: project,
}: {
  model?: Pick<FullProject, 'anyActiveChartView' | 'getProjectModelById'>;
}) {
  const { warning } = useTheme();
  const shownId = project?.anyActiveChartView?.recording?.id;
  const latest = new Map<string, NotificationOptions>();
  for (const { options } of getNotificationsStore().anyNotificationsIn('sampling')) {
    const { metadata: id } = options;
    if (id && id !== shownId && (isError(options) || !isError(latest.get(id)))) latest.set(id, options);
  }
  return [...latest].map(([recordingId, options]) => {
    const name = nameFromRecordingId(recordingId);
    const [details = ''] = notificationMessage(options).details?.split('\n') ?? [];
    const text = isError(options)
      ? localise('status-bar.recording-stopped', '${0} has stopped: ${1}', name, details)
      : `${name}: ${details}`;
    const show = () => void getChartViewAccess(project)?.uaNavigateToSubjectSet(new SubjectSet({ recordingId }));
    return (
      <StatusBarButton key={recordingId} title={text} onClick={show}>
        <StatusBarIcon iconId="vki-warning" style={{ color: warning }} />
        <StatusBarButtonLine style={{ color: warning }}>{text}</StatusBarButtonLine>
      </StatusBarButton>
    );
  });
});

const isError = (options: NotificationOptions | undefined) => options?.severity === TMessageSeverity.kMessageError;
