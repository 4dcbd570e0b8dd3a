/*
 * Shows the toolbar button of the schedule and the popover with its status panel. Whether the
 * popover is open is kept in the scheduler model, so the button, the popover and the panel's close
 * callback all go through one setter and cannot disagree. Colour and hover help follow the
 * sampler's state, and as an observer the component renders again when the observable state it has
 * read changes.
 */
import { Popover } from 'libs/components/popover/popover';
import { PopoverContent } from 'libs/components/popover/popover-content';
import { PopoverTrigger } from 'libs/components/popover/popover-trigger';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import { getProject } from 'libs/varn-project/project-access';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { OverviewPanel } from './overview-panel';
import { getNextRecordingFormatted } from './overview-vm';
import { getSchedulerModel, SamplerPhase, type SamplingState } from './scheduler-interfaces';

const kScheduleRecording = localise('scheduler-button.title', 'Schedule recording');

/** A schedule that waits looks like a recording: the clock runs, and traces that nobody keeps. */
const helpWith = (state: SamplingState | undefined) => {
  const click = localise('scheduler-button.help', 'Click to see whether a schedule is running, and to set one up.');
  // The waiting text needs both the phase and a start time. In another phase, without a time, or
  // with the schedule off, when the caller passes undefined, the title falls back to the plain
  // one.
  const waiting =
    state?.phase === SamplerPhase.WaitingToStart && state.time
      ? localise(
          'scheduler-button.waiting',
          'Waiting until ${0}, nothing is recorded.',
          getNextRecordingFormatted(state.time),
        )
      : undefined;
  return <HelpContent title={waiting ?? kScheduleRecording} content={[{ icon: 'click', content: click }]} />;
};

/** Green while a schedule is enabled. */
export const SchedulerButton = observer(function SchedulerButton() {
  const theme = useTheme();
  const model = getSchedulerModel(getProject());
  // A project without a scheduler model, or no project at all, gets no button. The theme hook has
  // to stay above this return, since React needs the same hooks in each render.
  if (!model) return null;
  const { enabled, samplingState } = model.sampler.state;
  const setOpen = (isOpen: boolean) => model.setDisplayingOverview(isOpen);
  return (
    <Popover
      control={{ controlled: true, open: model.isDisplayingOverview, onOpenChange: setOpen }}
      showDefaultCloseButton={false}
    >
      <span {...hoverHelp(helpWith(enabled ? samplingState : undefined))}>
        <PopoverTrigger asChild>
          <StandardButton
            icon="vki-schedule"
            title={kScheduleRecording}
            aria-label={kScheduleRecording}
            backgroundColor={enabled ? theme.otherColor('success') : undefined}
            iconColor={enabled ? theme.otherColor('white') : undefined}
            onClick={() => setOpen(!model.isDisplayingOverview)}
          />
        </PopoverTrigger>
      </span>
      <PopoverContent aria-label={localise('overview-panel.title', 'Schedule status')}>
        <OverviewPanel model={model} close={() => setOpen(false)} />
      </PopoverContent>
    </Popover>
  );
});
