/** What starts, restarts and stops the stimulus of one protocol, or of all that are enabled. */
import { PrimaryActionButton } from 'libs/components/action-buttons';
import { kActsAtPress } from 'libs/components/acts-at-press';
import { useAnsweredPresses } from 'libs/components/answered-presses';
import { pressedAt } from 'libs/components/pressed-at';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { kCommonTxtGeneralStop } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type MouseEvent, useState } from 'react';
import type { StimulatorDevices } from '../stimulator-devices';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { clickHelp } from './click-help';
import {
  getSamplingDisabledState,
  getStartStopButtonDisabledState,
  getStimulatingDisabledState,
  getStopButtonDisabledState,
} from './disabled-states';

export { ProtocolContext, ProtocolContextWrapper, TabAreaContext } from './contexts';
export { getStartStopButtonDisabledState } from './disabled-states';

const kPendingMs = 250;
/** Who has waited longer in front of a window that hung may have stopped everything in its notice. */
const kLateMs = 2000;
const isLate = (press: MouseEvent): boolean => Date.now() - pressedAt(press.nativeEvent) > kLateMs;
const kKey = 'stimulator-protocol-stimulation-controls';

const kStimulate = localise(`${kKey}.StimulateButton.start`, 'Stimulate');
const kStart = {
  title: localise(`${kKey}.StartStopButton.helpTitle.start`, 'Start stimulus output for this protocol'),
  help: localise(
    `${kKey}.StartStopButton.helpContent.start`,
    'Start stimulus output for this protocol, through the selected output(s).',
  ),
};
const kRestart = {
  title: localise(`${kKey}.RestartButton.helpTitle`, 'Restart stimulus output for this protocol'),
  help: localise(`${kKey}.RestartButton.helpContent`, 'Restart stimulus output for this protocol.'),
};
const kStop = {
  title: localise(`${kKey}.StartStopButton.helpTitle.stop`, 'Stop stimulus output for this protocol'),
  help: localise(`${kKey}.StartStopButton.helpContent.stop`, 'Stop the stimulus output for this protocol.'),
};

interface ButtonProps {
  protocol: StimulatorProtocol;
  devices: StimulatorDevices;
  useCompactButtons?: boolean;
  className?: string;
}

/** Starts the protocol's stimulus, or begins it anew. */
export const StimulateButton = observer(function StimulateButton({
  protocol,
  devices,
  useCompactButtons,
  className,
}: ButtonProps) {
  const [isPending, setPending] = useState(false);
  const answerPress = useAnsweredPresses();
  const theme = useTheme();
  const { title, help } = protocol.isStimulating ? kRestart : kStart;
  const stimulate = () => {
    setPending(true);
    setTimeout(() => setPending(false), kPendingMs);
    if (protocol.isStimulating) protocol.restartStimulus();
    else protocol.startStimulus();
  };
  return (
    <PrimaryActionButton
      {...clickHelp(title, help)}
      {...getStartStopButtonDisabledState(protocol, devices)}
      {...(protocol.isStimulating && kOncePerGesture)}
      className={className}
      icon="vki-media-playback"
      iconColor={theme.otherColor(isPending ? 'transparent' : 'white')}
      text={useCompactButtons ? undefined : kStimulate}
      title={title}
      aria-label={title}
      onClick={press => isLate(press) || answerPress(press, stimulate)}
    />
  );
});

export const StopStimulusButton = observer(function StopStimulusButton({
  protocol,
  devices,
  useCompactButtons,
}: ButtonProps) {
  return (
    <StandardButton
      {...clickHelp(kStop.title, kStop.help)}
      {...getStopButtonDisabledState(protocol, devices)}
      {...kActsAtPress}
      icon="vki-media-stop"
      text={useCompactButtons ? undefined : kCommonTxtGeneralStop}
      title={kStop.title}
      aria-label={kStop.title}
      onClick={() => protocol.stopStimulus()}
    />
  );
});

export const StimulusControls = (props: ButtonProps) => (
  <Buttons>
    <StimulateButton {...props} />
    <StopStimulusButton {...props} />
  </Buttons>
);

const kStartAll = localise('stimulator-global-controls.start', 'Start stimulus output of all enabled protocols');
const kRestartAll = localise('stimulator-global-controls.restart', 'Restart stimulus output of all enabled protocols');
const kStopAll = localise('stimulator-global-controls.stop', 'Stop stimulus output of all enabled protocols');

/** For all enabled protocols. */
export const StimulationGlobalControls = observer(function StimulationGlobalControls({
  devices,
  widthConstrained,
}: {
  devices: StimulatorDevices;
  widthConstrained?: boolean;
}) {
  const isStimulating = devices.anyProtocolsAreStimulating;
  const answerPress = useAnsweredPresses();
  const title = isStimulating ? kRestartAll : kStartAll;
  return (
    <Buttons>
      <StandardButton
        {...clickHelp(title, title)}
        {...getSamplingDisabledState(devices)}
        {...(isStimulating && kOncePerGesture)}
        icon="vki-media-playback"
        text={widthConstrained ? undefined : kStimulate}
        title={title}
        aria-label={title}
        onClick={press => isLate(press) || answerPress(press, () => devices.stimulateAll())}
      />
      <StandardButton
        {...clickHelp(kStopAll, kStopAll)}
        {...getStimulatingDisabledState(devices)}
        {...kActsAtPress}
        icon="vki-media-stop"
        text={widthConstrained ? undefined : kCommonTxtGeneralStop}
        title={kStopAll}
        aria-label={kStopAll}
        onClick={() => devices.stopStimulus()}
      />
    </Buttons>
  );
});

const Buttons = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 4px;
`;
