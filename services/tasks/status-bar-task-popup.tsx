import { Text } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';
import {
  CloseButton,
  kCloseButtonWidth,
  kProgressBarWidth,
  Label,
  Progress,
} from 'libs/varn-tasks/components/common-components';
import type { VarnTaskManager } from 'libs/varn-tasks/varn-task-manager';
import { observer } from 'mobx-react-lite';

const kRowHeight = 28;

/** All tasks, each with its progress beside its name. */
export const StatusBarTaskPopup = observer(function StatusBarTaskPopup({ model }: { model: VarnTaskManager }) {
  const { tasks } = model;
  if (tasks.length === 0) return <Text>No tasks in progress</Text>;
  return (
    <Columns>
      <Names>
        {tasks.map(task => {
          const showInFolder = task.onClick();
          return (
            <Row key={task.id}>
              <Label title={showInFolder ? 'Click to show in folder' : task.name} onClick={showInFolder}>
                {task.name}
              </Label>
            </Row>
          );
        })}
      </Names>
      <ProgressColumn>
        {tasks.map(task => (
          <Row key={task.id}>
            <Progress task={task} />
            <CloseButton task={task} taskManager={model} />
          </Row>
        ))}
      </ProgressColumn>
    </Columns>
  );
});

const Columns = styled.div`
  display: flex;
  gap: 8px;
`;

const Names = styled.div`
  flex: 1;
  min-width: 0;
`;

const ProgressColumn = styled.div`
  flex: none;
  width: ${kProgressBarWidth + kCloseButtonWidth}px;
`;

const Row = styled.div`
  display: flex;
  align-items: center;
  justify-content: space-between;
  height: ${kRowHeight}px;
`;
