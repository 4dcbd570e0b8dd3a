import { PrimaryActionButton } from 'libs/components/action-buttons';
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { InlineWarning } from 'libs/components/inline-warning';
import { InfoContent, InfoText, MessageWithIcon, NotificationContent } from 'libs/components/message-texts';
import { NotificationButton } from 'libs/components/notification-button';
import { OpenFileButton } from 'libs/components/open-file-button';
import { Text } from 'libs/components/text/text';
import { WarningText } from 'libs/components/text/warning-text';
import { WarningPopupButton } from 'libs/components/warning-popup-button';
import icon from '../../../app/icon.svg?url';
import { Row } from '../parts';

export const title = 'Messages';

export default function Messages() {
  return (
    <>
      <WarningText message="The recording could not be saved" />
      <InlineWarning
        showWarning
        title="Signals have different rates"
        messages={['Choose a rate that every unit offers.', 'Or remove a signal.']}
      />
      <InfoContent intent="info" content={<Text>Settings match the range of the outputs.</Text>} />
      <InfoContent intent="warning" iconId="vki-schedule" content={<Text>The next recording starts at 14:30.</Text>} />
      <InfoText
        icon="vki-sampling-control"
        text="Annotations can be added while sampling by pressing F4 or using Sampling Control."
      />
      <br />
      <MessageWithIcon
        iconType="vki-warning"
        iconIntent="warning"
        titleText="The waveform could not be loaded"
        messages={['Its file is missing.']}
      />
      <br />
      <NotificationContent
        intent="info"
        iconId="vki-info-inverse"
        titleText="Recording has stopped"
        messageText="The simulated unit was disconnected. All data is saved."
        actionButtons={[
          <NotificationButton key="ok" isDefaultButton>
            continue
          </NotificationButton>,
          <NotificationButton key="more">show details</NotificationButton>,
        ]}
      />
      <br />
      <OpenFileButton
        filePath="/home/ada/Documents/A recording with quite a long name indeed.zip"
        icon={icon}
        title="Open project location"
        onClick={() => undefined}
      />
      <EmptyPrompt style={{ height: 120 }}>
        <PromptSpan>This recording has no data yet</PromptSpan>
      </EmptyPrompt>
      <Row>
        <PrimaryActionButton text="Recording Devices..." />
        <WarningPopupButton
          buttonText="Delete"
          messages={[
            {
              message: {
                title: 'Delete the protocol?',
                details: 'Its stages and variables go with it. You can undo this.',
                checkbox: { checked: false, onDismiss: () => undefined },
              },
            },
          ]}
          confirmOptions={[{ text: 'delete', onConfirm: () => undefined }]}
          dismissText="cancel"
          appearFrom="top"
        />
      </Row>
    </>
  );
}
