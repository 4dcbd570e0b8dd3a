import { EmptyPageStep } from 'libs/components/empty-page';
import { pressedAt } from 'libs/components/pressed-at';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { startOrStop } from 'libs/varn-recordings/active-recording';
import { observer } from 'mobx-react-lite';
import { getRecordingButtonInfo } from './recording-button-info';
import type { SamplingButtonVM } from './sampling-button-vm';

/** For a recording without data. Its button is that of the toolbar, in words. */
export const PressStartStep = observer(function PressStartStep({ vm }: { vm: SamplingButtonVM }) {
  const { icon, iconColor, secondIcon, titleText, text, disabled, disabledReason } = getRecordingButtonInfo(vm);
  return (
    <EmptyPageStep
      icon={icon}
      iconColor={iconColor}
      title={localise('sampling-button.press', 'Press Start')}
      text={localise(
        'sampling-button.press.text',
        'Signals appear here as they are sampled. Start waits for a recording unit.',
      )}
    >
      <StandardButton
        {...kOncePerGesture}
        secondIcon={secondIcon}
        text={text}
        title={titleText}
        disabled={disabled}
        disabledReason={disabledReason}
        onClick={press => void startOrStop(vm.recording, one => one.toggleRecording(), pressedAt(press.nativeEvent))}
      />
    </EmptyPageStep>
  );
});
