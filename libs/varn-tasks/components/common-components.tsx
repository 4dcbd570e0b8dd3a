/** One task as the status bar and the list of all tasks show it. The colours are those of the theme around them. */
import { getButtonTitleWithDisabledReason } from 'libs/components/base-button';
import { Icon } from 'libs/components/icon';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import { ProgressBar } from 'libs/components/progress/progress-bar';
import { Spinner } from 'libs/components/spinner-new';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { VarnTask } from '../varn-task';
import type { VarnTaskManager } from '../varn-task-manager';

const kPadding = 5;
export const kProgressBarWidth = 120;
export const kCloseButtonWidth = 24;
const kMaxLabelWidth = 190;

interface ProgressProps {
  task: VarnTask;
  againstDarkBackground?: boolean;
}

export const Progress = observer(function Progress({ task, againstDarkBackground }: ProgressProps) {
  const theme = useTheme();
  const spinner = <Spinner mode={againstDarkBackground ? 'color' : 'monochrome'} sizeInPixels={14} />;
  const warning = theme.warning;
  switch (task.state) {
    case 'running':
      return task.progressIsIndeterminate ? (
        spinner
      ) : (
        <ProgressBar
          percentComplete={task.progress}
          aria-label={task.name}
          style={{ width: kProgressBarWidth, flex: 'none' }}
        />
      );
    case 'complete':
      return <Outcome color={theme.safeColor} icon="vki-tick" text="Complete" />;
    case 'cancelling':
      return <Outcome color={warning} before={spinner} text="Cancelling..." />;
    case 'cancelled':
      return <Outcome color={warning} text="Cancelled" />;
    case 'error':
      return <Outcome color={warning} icon="vki-warning" text={task.error ?? 'Error'} title={task.error} />;
    case 'failed cancel':
      return <Outcome color={warning} text="Failed to cancel task" />;
  }
});

interface OutcomeProps {
  text: string;
  color: string;
  icon?: string;
  before?: ReactNode;
  title?: string;
}

const Outcome = ({ text, color, icon, before, title }: OutcomeProps) => (
  <Line style={{ color }} title={title}>
    {icon ? <Icon iconId={icon} size={14} /> : before}
    <OutcomeText>{text}</OutcomeText>
  </Line>
);

const Line = styled.span`
  display: inline-flex;
  align-items: center;
  gap: 4px;
  max-width: ${kProgressBarWidth}px;
  font-size: 12px;
`;

const OutcomeText = styled.span`
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

interface LabelProps {
  againstDarkBackground?: boolean;
  title?: string;
  onClick?: () => void;
  children?: ReactNode;
}

export const Label = ({ againstDarkBackground, onClick, ...rest }: LabelProps) => (
  <LabelText
    {...rest}
    {...(onClick && { as: 'button', type: 'button' })}
    onClick={onClick}
    $againstDarkBackground={againstDarkBackground}
  />
);

const LabelText = styled.span<{ $againstDarkBackground?: boolean }>`
  box-sizing: border-box;
  min-width: 0;
  max-width: ${kMaxLabelWidth}px;
  margin: 0;
  padding: 0 ${kPadding}px 1px 0;
  overflow: hidden;
  border: none;
  background: none;
  color: ${({ theme, $againstDarkBackground }) =>
    $againstDarkBackground ? theme.statusBarTextColor : theme.lightTextColor};
  font: inherit;
  font-size: 12px;
  text-align: left;
  text-overflow: ellipsis;
  white-space: nowrap;

  &:is(button) {
    cursor: pointer;
  }
  &:is(button):hover {
    text-decoration: underline;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

interface CloseButtonProps {
  task: VarnTask;
  taskManager: VarnTaskManager;
}

/** Cancels what runs, and takes a failure off the list. */
export const CloseButton = observer(function CloseButton({ task, taskManager }: CloseButtonProps) {
  const { state, name, isBlocking } = task;
  if (state !== 'running' && state !== 'error') return null;
  const title = `Cancel ${name}`;
  return (
    <InlineICONButton
      size="xsmall"
      icon="vki-cross-small"
      title={getButtonTitleWithDisabledReason({
        title,
        disabled: isBlocking,
        disabledReason: 'it has to run to its end',
      })}
      aria-label={title}
      disabled={isBlocking}
      onClick={() => {
        if (state === 'running') task.tryCancel();
        else taskManager.removeTask(task);
      }}
    />
  );
});
