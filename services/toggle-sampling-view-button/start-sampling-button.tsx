import { kActsAtPress } from 'libs/components/acts-at-press';
import { pressedAt } from 'libs/components/pressed-at';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import { startOrStop } from 'libs/varn-recordings/active-recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { findStimulatorModel } from 'services/stimulator-view/util/stimulator-model-access';
import { gMeasuringPerformance } from './measuring-performance';
import { getRecordingButtonInfo } from './recording-button-info';
import type { SamplingButtonVM } from './sampling-button-vm';

const kHelpContent = (
  <HelpContent
    title={localise('sampling-button.help.title', 'Start and stop recording')}
    content={[
      {
        icon: 'click',
        content: localise('sampling-button.help.content', 'Click to start recording your signals, and again to stop.'),
      },
    ]}
  />
);

/** Nothing moves when "Start" becomes "Stop". In a narrow header the recording's name needs the room. */
const kMinimumWidth = 'min(96px, 25cqw)';

interface StartSamplingButtonProps {
  vm: SamplingButtonVM;
  className?: string;
}

/** Starts and stops the sampling of a recording. */
export const StartSamplingButton = observer(function StartSamplingButton({ vm, className }: StartSamplingButtonProps) {
  const { icon, iconColor, secondIcon, titleText, text, disabled, disabledReason } = getRecordingButtonInfo(vm);
  // Nothing else in the window may stop the stimuli.
  const stopsStimuli =
    vm.recording.isRecording && findStimulatorModel(vm.recording)?.devices.anyProtocolsAreStimulating;
  const isShownWithIcon = !gMeasuringPerformance.measuringPerformance;
  return (
    <Wrapper className={className} {...hoverHelp(kHelpContent)}>
      <StandardButton
        {...kOncePerGesture}
        {...(stopsStimuli && kActsAtPress)}
        aria-controls="recording-toolbar-button"
        aria-pressed={vm.recording.isRecording}
        aria-label="Start and stop recording"
        title={titleText}
        icon={isShownWithIcon ? icon : undefined}
        iconColor={isShownWithIcon ? iconColor : undefined}
        secondIcon={secondIcon}
        disabled={disabled}
        disabledReason={disabledReason}
        text={text}
        straightRightEdge
        style={{ minWidth: kMinimumWidth }}
        onClick={press => void startOrStop(vm.recording, one => one.toggleRecording(), pressedAt(press.nativeEvent))}
      />
    </Wrapper>
  );
});

/** Where the toolbar has too little room, its other tools are scrolled away below this one. */
const Wrapper = styled.span`
  position: sticky;
  z-index: 1;
  right: 0;
  left: 0;
  display: inline-flex;
  flex: none;
`;
