import { ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import { WarningPopupIcon } from 'libs/components/indicators/warning-popup-icon';
import { BorderlessButton } from 'libs/components/standard-buttons';
import type { SamplingErrors } from 'libs/varn-recordings/sampling-errors';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';

interface SamplingErrorPopupButtonProps {
  vm: Pick<
    SamplingErrors,
    | 'blurDismissOption'
    | 'confirmOptions'
    | 'dismissActionText'
    | 'samplingFailedReasons'
    | 'setSamplingSettingsPopupOpen'
    | 'setShowSamplingFailedReason'
    | 'showSamplingFailedReason'
    | 'suggestedFixMsg'
  >;
  canSample(): boolean;
}

/** Shows why the last attempt to sample failed, and what can be done. There is nothing to see while there is no reason. */
export const SamplingErrorPopupButton = observer(function SamplingErrorPopupButton(
  props: SamplingErrorPopupButtonProps,
) {
  const { vm, canSample } = props;
  const theme = useTheme();
  const [isAskedFor, setIsAskedFor] = useState(false);
  useEffect(() => vm.setSamplingSettingsPopupOpen(false), []);
  if (vm.samplingFailedReasons.length === 0) return null;
  return (
    <>
      <ControlRowBetweenItemSpacer />
      <WarningPopupIcon
        messages={vm.suggestedFixMsg}
        showMessage={vm.showSamplingFailedReason}
        // Warnings that come by themselves must not cost the press that stops the recording.
        passthroughMouseEvents={!isAskedFor}
        onMessageDismissed={() => {
          vm.blurDismissOption.dismissFunction?.();
          vm.setShowSamplingFailedReason(false);
          setIsAskedFor(false);
        }}
        confirmOptions={vm.confirmOptions}
        dismissText={vm.dismissActionText}
      >
        <BorderlessButton
          icon="vki-warning"
          iconColor={theme.otherColor('warning')}
          title="Sampling Error"
          aria-label="sampling error"
          disabled={!canSample()}
          onClick={() => {
            setIsAskedFor(true);
            vm.setShowSamplingFailedReason(true);
          }}
        />
      </WarningPopupIcon>
    </>
  );
});
