import { withPopup } from 'libs/components/hoc/with-popup';
import { PopupContent } from 'libs/components/popup-content';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import type { Recording } from 'libs/varn-recordings/recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { RecordedSignalSettings } from './recorded-signal-settings';

const kPopupId = 'recording sampling settings popup';
const kHeadingId = 'recording-sampling';
const signalSettingsPopupTitle = 'Recorded Signal Settings';
const signalSettingsButtonTitle = 'Recorded signal settings';

const kHelpContent = (
  <HelpContent
    title={signalSettingsPopupTitle}
    content={[{ icon: 'click', content: 'Click to set the range and rate of the signals that your devices record.' }]}
  />
);

interface HasRecording {
  recording: Recording;
}

/** Opens the settings of all signals of a recording. The menu opens them as well, and so they belong to the recording. */
export const SignalSettingsPopupButton = observer(function SignalSettingsPopupButton({ recording }: HasRecording) {
  const { sessionRecording, canSample } = recording;
  return (
    <Anchor {...hoverHelp(kHelpContent)}>
      <StandardButton
        icon="vki-stimulator-triangle"
        title={signalSettingsButtonTitle}
        aria-label={signalSettingsButtonTitle}
        aria-controls={signalSettingsButtonTitle}
        disabled={!canSample}
        disabledReason="no recording unit is ready"
        onClick={() => sessionRecording.setSamplingSettingsPopupOpen(true)}
      />
      <RecordedSignalSettingsPopup
        open={sessionRecording.samplingSettingsPopupOpen}
        recording={recording}
        onClose={() => sessionRecording.setSamplingSettingsPopupOpen(false)}
      />
    </Anchor>
  );
});

interface RecordedSignalSettingsPopupProps {
  open: boolean;
  recording: Recording | undefined;
  onClose(): void;
}

export const RecordedSignalSettingsPopup = observer(function RecordedSignalSettingsPopup(
  props: RecordedSignalSettingsPopupProps,
) {
  const { open, recording, onClose } = props;
  if (!recording) return null;
  return (
    <SettingsPopup
      show={open}
      popupId={kPopupId}
      headingId={kHeadingId}
      appearFrom="top left"
      hasArrow
      expectedHeight={200}
      offsetX={-50}
      takesFocus
      close={{ onClose, button: true }}
    >
      <StyledText id={kHeadingId} styleName="ModalTitle" overrides={{ spaceAfter: 18 }}>
        {signalSettingsPopupTitle}
      </StyledText>
      <RecordedSignalSettings deviceManager={recording.deviceManager} />
    </SettingsPopup>
  );
});

const SettingsPopup = withPopup()(({ children }: { children?: ReactNode }) => (
  <Padded>
    <div>{children}</div>
  </Padded>
));

const Anchor = styled.div`
  position: relative;
  display: inline-flex;
`;

const Padded = styled(PopupContent)`
  padding: 16px;
`;
