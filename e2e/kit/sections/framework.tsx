import { darkTheme } from 'app/theme/dark-theme';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { BorderlessButton, StandardButton } from 'libs/components/standard-buttons';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { ActionType } from 'libs/undohistory/undohistory-interfaces';
import { Groups } from 'libs/varn-groups/groups';
import { HelpContent } from 'libs/varn-help';
import { DefaultContent } from 'libs/varn-help/help-components';
import { AuditHistory } from 'libs/varn-project/audit-history';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import styled, { ThemeProvider } from 'libs/varn-styled-components';
import { CloseButton, Label, Progress } from 'libs/varn-tasks/components/common-components';
import { TaskOverview } from 'libs/varn-tasks/components/status-bar-task-overview';
import { VarnTaskManager } from 'libs/varn-tasks/varn-task-manager';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import { ToggleViewToolbarButton } from 'libs/varn-views/components/toggle-view-toolbar-button';
import { EmptyPrompt, PromptSpan, ViewToolBar } from 'libs/varn-views/components/view-common';
import { ViewHeader } from 'libs/varn-views/components/view-header';
import { WindowTitleBar } from 'libs/window-manager/components/window-components';
import { WebGLNotification } from 'services/check-webgl/webgl-notification';
import { GroupProperties } from 'services/groups/group-properties';
import { GroupPropertiesModel } from 'services/groups/group-properties-model';
import { GroupsPanel } from 'services/groups/groups-list';
import { GroupsProjectModel } from 'services/groups/groups-project-model';
import { ReleaseNotes } from 'services/help-and-support/release-notes-dialog';
import { ReleaseNotesModel } from 'services/help-and-support/release-notes-model';
import { HistoryControls } from 'services/history/history-controls';
import { HistoryNavigation } from 'services/history/history-navigation';
import { getHost, setHost } from 'shell/host/current-host';
import { Row } from '../parts';

export const title = 'Views, tasks, groups and history';

const managerWith = (...tasks: [name: string, state: Partial<TaskSource>][]) => {
  const manager = new VarnTaskManager();
  for (const [name, state] of tasks) {
    const source: TaskSource = {
      isFinished: false,
      progress: 0.62,
      progressIsIndeterminate: false,
      finishedCancelling: 'unknown',
      tryCancel: () => true,
      ...state,
    };
    const task = manager.addTask(name, () => source);
    if (name.startsWith('Cancel')) task.tryCancel();
  }
  return manager;
};
const one = managerWith(['Exporting Recording 2', {}]);
const failed = managerWith(['Importing Study.vtxpak', { error: 'The disk is full, and nothing was imported' }]);
const many = managerWith(
  ['Exporting', {}],
  ['Importing', { progressIsIndeterminate: true }],
  ['Copying', { isFinished: true }],
  ['Cancelling', {}],
  ['Calculating', { error: 'Already writing to file' }],
);

const groups = new Groups();
for (const [i, name] of ['Control', 'Endurance', 'Strength'].entries()) {
  const group = groups.createGroup(String(i), name);
  for (const subject of ['Amara', 'Bruno', 'Elif'].slice(i)) group.addSubject(new SubjectDescriptor(subject));
  groups.addGroup(group);
}
groups.savedGroups[0].setComments('Fasted for twelve hours.');
const project = {
  createSession() {},
  groups,
  recordings: { recordingHolders: [], allSubjects: ['Hugo', 'Noor'].map(name => new SubjectDescriptor(name)) },
  recordingsToDelete: new Set(),
} as unknown as FullProject;
const groupsModel = new GroupsProjectModel();
groupsModel.onCreate(project);
const groupProperties = new GroupPropertiesModel({ activeGroup: () => groups.savedGroups[0] });
groupProperties.init(groups, project.recordings as never, { uaNavigateToSubjectSet() {} });

const history = new UndoHistory();
const action = (shortDescription: string, longDescription: string, actionType: ActionType, blockUndoRedo?: string) => ({
  shortDescription,
  longDescription,
  actionType,
  blockUndoRedo,
  canBeUndone: !blockUndoRedo,
  canBeRedone: true,
});
history.actions = [
  action('Create recording', 'Recording 3', ActionType.CreateRecording, 'Action is disabled while sampling'),
  action('Add subjects to group', 'Endurance', ActionType.Group),
  action('Rename signal', 'Channel 5 to EMG', ActionType.Metadata),
  action('Create region from selection', 'across all channels', ActionType.Region),
  action('Set table group enabled', 'No group, off', ActionType.Table),
] as unknown as UndoHistory['actions'];
history.currentPositionIndex = 3;
const auditHistory = new AuditHistory();
auditHistory.appendActions([
  {
    shortDescription: 'Autoscale channel',
    longDescription: 'EMG',
    actionType: ActionType.View,
    user: '',
    date: '',
    flags: 0,
  },
]);

const notes = new ReleaseNotesModel();
notes.releaseNotesSource =
  '# Varnel Tarvix 1.1\n\n## Charts\n\n- Lanes can be **maximised**.\n- Regions have names.\n\nRead [more](https://a.example).';

const view = { viewVisible: true, canToggleViewVisible: true, uaSetViewVisible: () => undefined };

export default function Framework() {
  const host = getHost();
  setHost({ ...host, facts: { ...host.facts, build: { development: true } as typeof host.facts.build } });
  const workspaceProject: object = { projectModel: {}, actionsHistory: history, auditHistory };
  setProjectManager({ workspaceProject, showProjectDialog() {} });
  return (
    <>
      <Box>
        <ViewHeader
          viewTitle="Chart"
          viewSubtitle="Recording 3"
          viewIconId="vki-datawave-1"
          propertiesViewKey="Default"
          headerContent={<StandardButton text="Start" icon="vki-media-record" />}
        />
        <ViewHeader viewTitle="Table" viewIconId="vki-tableview" hasToolbar />
        <ViewToolBar>
          <BorderlessButton icon="vki-add" text="Add column" />
        </ViewToolBar>
        <div style={{ height: 90 }}>
          <EmptyPrompt>
            <PromptSpan>Create a region to fill the table.</PromptSpan>
          </EmptyPrompt>
        </div>
        <WindowTitleBar
          title="Sampling Control"
          iconId="vki-sampling-control"
          isFocused
          onCloseButtonClick={() => undefined}
        />
      </Box>
      <br />
      <ThemeProvider theme={() => darkTheme}>
        {[one, failed, many].map((manager, i) => (
          <StatusBar key={String(i)}>
            <TaskOverview model={manager} />
          </StatusBar>
        ))}
      </ThemeProvider>
      <br />
      {many.tasks.map(task => (
        <Row key={task.id} style={{ height: 22, marginBottom: 6 }}>
          <Label title={task.name}>{task.name}</Label>
          <Progress task={task} />
          <CloseButton task={task} taskManager={many} />
        </Row>
      ))}
      <Row style={{ alignItems: 'flex-start' }}>
        <Strip>
          <HistoryControls />
          <ToggleViewToolbarButton
            getProjectModel={() => view}
            viewName="chart view"
            iconClass="vki-datawave-1"
            separator
          />
        </Strip>
        <Panel style={{ height: 300 }}>
          <HistoryNavigation />
        </Panel>
      </Row>
      <Row style={{ alignItems: 'flex-start' }}>
        <Panel style={{ height: 240 }}>
          <GroupsPanel model={groupsModel} />
        </Panel>
      </Row>
      <Panel>
        <GroupProperties model={groupProperties} />
      </Panel>
      <br />
      <Panel>
        <HelpContent
          title="Chart"
          content={[
            { icon: 'drag-horizontal', content: 'Drag left and right to select.' },
            { icon: 'scrollwheel-5', content: 'Mouse wheel to zoom around the pointer.' },
            { icon: 'drag-horizontal', shortcut: 'ctrl', content: 'Drag with control to scroll.' },
          ]}
        />
        <DefaultContent />
      </Panel>
      <br />
      <WebGLNotification />
      <br />
      <Box style={{ height: 330 }}>
        <ReleaseNotes model={notes} />
      </Box>
    </>
  );
}

const Box = styled.div`
  overflow: hidden;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  background: ${({ theme }) => theme.backgroundColor(5)};
`;

const Panel = styled.div`
  display: flex;
  flex-direction: column;
  box-sizing: border-box;
  width: 360px;
`;

const Strip = styled.div`
  width: 37px;
  background: ${({ theme }) => theme.chromeColor};
`;

const StatusBar = styled.div`
  display: flex;
  height: 22px;
  margin-bottom: 4px;
  background: ${({ theme }) => theme.backgroundColor(1)};
`;
