/** The tasks in the status bar: a single one with its progress, several as a button that lists them. */
import { AppThemeProvider } from 'app/theme/app-theme-provider';
import { Spinner } from 'libs/components/spinner-new';
import { StatusBarButton, StatusBarButtonTextOnRight } from 'libs/components/status-bar-button';
import { ShowPropertiesViewInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import styled, { ThemeProvider, useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { VarnTask } from '../varn-task';
import type { VarnTaskManager } from '../varn-task-manager';
import { kTaskManagerPopupId } from '../varn-task-manager-interfaces';
import { CloseButton, kProgressBarWidth, Label, Progress } from './common-components';

interface TaskOverviewProps {
  model: VarnTaskManager;
}

/**
 * Chooses the view by the length of the list: nothing for an empty one, the task itself for one, a
 * button for more. As an observer it is drawn again when the list changes.
 */
export const TaskOverview = observer(function TaskOverview({ model }: TaskOverviewProps) {
  // singleTask is undefined both for an empty list and for two or more tasks, so the length has to
  // tell these apart below.
  const { singleTask, tasks } = model;
  if (singleTask) return <SingleTask task={singleTask} model={model} />;
  return tasks.length > 0 ? <TaskCount model={model} /> : null;
});

const SingleTask = observer(function SingleTask({ task, model }: TaskOverviewProps & { task: VarnTask }) {
  // This does not show the folder yet: it asks for the handler, which is there once the task is
  // complete and has a file. The state is read during rendering, so the label becomes clickable by
  // itself when the work ends.
  const showInFolder = task.onClick();
  return (
    <Line>
      <Texts>
        <Label
          againstDarkBackground
          title={showInFolder ? 'Click to show in folder' : task.name}
          onClick={showInFolder}
        >
          {task.name}:
        </Label>
        <Progress task={task} againstDarkBackground />
      </Texts>
      <CloseButton task={task} taskManager={model} />
    </Line>
  );
});

const TaskCount = observer(function TaskCount({ model }: TaskOverviewProps) {
  // Kept here and not in the model: when the list shrinks to one task, this component goes away
  // and the open state goes with it.
  const [isShown, setIsShown] = useState(false);
  // Has to be read outside the AppThemeProvider below. The button sits inside that provider but
  // belongs to the bar, so it is handed this theme again.
  const barTheme = useTheme();
  // Tasks that are being cancelled count as running, while the count beside it takes in the ended
  // ones too: one running and one finished task read "Busy (2 tasks)".
  const isBusy = model.runningTasks.length > 0;
  const count = model.tasks.length;
  return (
    // The bar is dark in both themes, the popup that opens from it is not.
    <AppThemeProvider>
      <ShowPropertiesViewInPopupButton
        hoverText="View tasks"
        propertiesViewModelId={kTaskManagerPopupId}
        model={model}
        popupOffsetX={0}
        appearFrom="bottom left"
        show={isShown}
        onOpen={() => setIsShown(true)}
        onClose={() => setIsShown(false)}
      >
        <ThemeProvider theme={() => barTheme}>
          <StatusBarButton aria-controls={isShown ? 'tasks-list' : undefined} toggledOn={isShown}>
            {isBusy && <Spinner mode="color" sizeInPixels={14} />}
            <StatusBarButtonTextOnRight>
              {isBusy ? `Busy (${count} tasks)` : `${count} tasks finished`}
            </StatusBarButtonTextOnRight>
          </StatusBarButton>
        </ThemeProvider>
      </ShowPropertiesViewInPopupButton>
    </AppThemeProvider>
  );
});

const Line = styled.div`
  display: flex;
  align-items: center;
  height: 100%;
  padding: 0 6px;
  gap: 4px;
`;

/**
 * The close button stands outside this box, so a long name is cut off here and cannot push it
 * away. Beside the progress bar, 200px are left for the name.
 */
const Texts = styled.div`
  display: flex;
  align-items: center;
  max-width: ${200 + kProgressBarWidth}px;
  overflow: hidden;
`;
