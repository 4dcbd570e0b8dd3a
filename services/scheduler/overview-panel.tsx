/** What the toolbar button of the schedule opens: whether it is running, and how far it has come. */
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { realTime } from 'libs/utility/real-time';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useMemo } from 'react';
import { formatCountdown, getNextRecordingFormatted, OverviewPanelVm } from './overview-vm';
import { SamplerPhase, type SamplingState } from './scheduler-interfaces';
import type { SchedulerModel } from './scheduler-model';
import { showSchedulerSettings } from './settings/show-scheduler-settings';

/**
 * Both variants of the panel label their settings button with this; the button's title differs
 * between them.
 */
const kScheduleSettings = localise('overview-panel.schedule-settings', 'Schedule settings');
const kDisableSchedule = localise('overview-panel.disable-schedule', 'Disable schedule');

/**
 * Both variants take these same props, so that the panel can hand its own on unchanged.
 */
interface OverviewPanelProps {
  model: SchedulerModel;
  close: () => void;
}

/**
 * Picks one of two bodies by `enabled`. It is read inside an observer, so that a schedule that is
 * enabled or disabled while the popover is open swaps the body in place.
 */
export const OverviewPanel = observer(function OverviewPanel(props: OverviewPanelProps) {
  const { enabled } = props.model.sampler.state;
  return (
    <Panel>
      <StyledText styleName="PopoverTitle">{localise('overview-panel.title', 'Schedule status')}</StyledText>
      {enabled ? (
        <SchedulerOverviewDetailsScheduleEnabled {...props} />
      ) : (
        <SchedulerOverviewDetailsScheduleDisabled {...props} />
      )}
    </Panel>
  );
});

/** The popover gives the focus back when it closes, which must not be after the dialog has taken it. */
function editSchedule(close: () => void): void {
  // Closing comes first, so that the popover can hand the focus back before the dialog exists.
  close();
  // The frame callback runs before the next paint, and the timeout in it moves the opening to a
  // task after that frame. Opened directly, the dialog could take the focus and lose it again to
  // the closing popover. `void` drops the result, as nobody here waits for the dialog.
  requestAnimationFrame(() => setTimeout(() => void showSchedulerSettings()));
}

const SchedulerOverviewDetailsScheduleDisabled = observer(function SchedulerOverviewDetailsScheduleDisabled({
  model,
  close,
}: OverviewPanelProps) {
  // It may be missing. The optional chaining then leads to the general explanation, as it does for
  // a recording that is idle. Only one that is running gets the hint that disabling the schedule
  // has not stopped it.
  const { sourceRecording } = model.sampler;
  return (
    <>
      <StyledText styleName="MessageTitle">
        {localise('overview-panel.disabled.title', 'No schedule is enabled')}
      </StyledText>
      <StyledText styleName="MessageBody" overrides={{ lineHeightInEm: 1.4 }}>
        {sourceRecording?.isRecording
          ? localise(
              'overview-panel.disabled.recording',
              '"${0}" is still recording and goes on until you stop it.',
              sourceRecording.name,
            )
          : localise(
              'overview-panel.disabled.body',
              'A schedule starts and stops recording by itself at the times you set.',
            )}
      </StyledText>
      <Buttons>
        <StandardButton
          size="large"
          text={kScheduleSettings}
          title={localise('overview-panel.enable.schedule', 'Edit settings and enable schedule')}
          onClick={() => editSchedule(close)}
        />
      </Buttons>
    </>
  );
});

const SchedulerOverviewDetailsScheduleEnabled = observer(function SchedulerOverviewDetailsScheduleEnabled({
  model,
  close,
}: OverviewPanelProps) {
  // The view model holds nothing but the model, so it is remade only for another model. Its
  // getters read the model at each render, which lets the observer follow what they touch.
  const vm = useMemo(() => new OverviewPanelVm(model), [model]);
  // Both getters compute anew at each access and are used more than once below, so they are read
  // once per render.
  const { finishingDate, sizeText } = vm;
  // It may be undefined while the schedule is enabled; the status row then keeps its label and
  // stays empty.
  const { samplingState } = model.sampler.state;
  return (
    <>
      <Row label={localise('overview-panel.status', 'Status:')}>
        {samplingState && <OverviewStatus state={samplingState} />}
      </Row>
      <Row label={localise('overview-panel.progress', 'Progress:')}>
        <Text aria-label="scheduler overview days complete">
          {vm.daysCompleted} {localise('overview-panel.panel-text.days-complete', 'day(s) complete')}
        </Text>
        <Text aria-label="scheduler overview blocks made">
          {vm.recordingsMade} {localise('overview-panel.panel-text.recordings-made', 'block(s) made')}
        </Text>
        <Text aria-label="scheduler overview finishing date">
          {finishingDate
            ? `${localise('overview-panel.panel-text.finishes', 'Finishes')} ${finishingDate}`
            : localise('overview-panel.panel-text.runs-indefinitely', 'Runs indefinitely')}
        </Text>
      </Row>
      <Row label={localise('overview-panel.size', 'Size:')}>
        <Text>
          {sizeText.size}
          {sizeText.note && (
            <Text displayMode="inline" intent="muted">
              {sizeText.note}
            </Text>
          )}
        </Text>
      </Row>
      <Buttons>
        <StandardButton
          size="large"
          text={kScheduleSettings}
          title={localise('overview-panel.edit.settings', 'View and edit schedule settings')}
          onClick={() => editSchedule(close)}
        />
        <StandardButton
          size="large"
          intent="destructive"
          text={kDisableSchedule}
          title={kDisableSchedule}
          onClick={() => model.sampler.disableScheduler()}
        />
      </Buttons>
    </>
  );
});

/**
 * Turns the phase into one or two lines. Only the two waiting phases have a time to count by, so
 * the others show a single line.
 */
const OverviewStatus = observer(function OverviewStatus({ state }: { state: SamplingState }) {
  const { phase, time, duration } = state;
  switch (phase) {
    // Here `time` is the start of the next block: the first line names it and the second counts
    // down to it. Without a time nothing is drawn.
    case SamplerPhase.WaitingToStart: {
      const next = localise('overview-panel.status.next-recording', 'Next recording');
      return time && <StatusText first={`${next} ${getNextRecordingFormatted(time)}`} second={timeTo(time)} />;
    }
    case SamplerPhase.Starting:
      return (
        <StatusText first={localise('scheduler-info-panel.status.setting-up-recording', 'Setting up recording')} />
      );
    case SamplerPhase.WaitingToStop: {
      // Here `time` is the start of the running block, so the difference is what has elapsed. Ten
      // minutes into a block of thirty it reads "10m 00s of 30m 00s". If the time or the duration
      // is missing, the first line stands alone.
      const progress = time && duration && `${formatCountdown(realTime().diff(time))} of ${formatCountdown(duration)}`;
      return <StatusText first={localise('overview-panel.status.recording', 'Recording')} second={progress} />;
    }
    case SamplerPhase.Stopping:
      return <StatusText first={localise('overview-panel.status.stop-recording.line-one', 'Stopping sampling')} />;
    // Seen only while the schedule is still enabled, as the other variant of the panel draws no
    // status.
    case SamplerPhase.ManuallyStopped:
      return (
        <StatusText
          first={localise('overview-panel.status.manual-stop.line-one', 'Last sampling interrupted by user')}
        />
      );
  }
});

/**
 * Counts towards a moment, the reverse of the difference taken for a running block. A moment that
 * has passed gives a negative duration, which `formatCountdown` shows as "00m 00s".
 */
const timeTo = (time: Parameters<typeof getNextRecordingFormatted>[0]) => formatCountdown(time.diff(realTime()));

const StatusText = ({ first, second }: { first: string; second?: string }) => (
  <>
    <Text aria-label="scheduler overview status">{first}</Text>
    {second && <Text intent="muted">{second}</Text>}
  </>
);

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <Fact>
    <Text intent="muted">{label}</Text>
    <Lines>{children}</Lines>
  </Fact>
);

const Panel = styled.div`
  display: flex;
  flex-direction: column;
  gap: 12px;
  width: 340px;
`;

/**
 * Each row is a grid of its own, so the fixed first column is what lines up the values of all
 * rows.
 */
const Fact = styled.div`
  display: grid;
  grid-template-columns: 72px 1fr;
  gap: 8px;
`;

/**
 * Digits of equal width keep the text from shifting sideways as the seconds change.
 */
const Lines = styled.div`
  display: flex;
  flex-direction: column;
  gap: 4px;
  font-variant-numeric: tabular-nums;
`;

const Buttons = styled.div`
  display: flex;
  justify-content: center;
  gap: 8px;
`;
