import { StandardButton } from 'libs/components/standard-buttons';
import { observer } from 'mobx-react-lite';
import { getSamplingControlWindow } from 'modules/sampling/sampling-control/sampling-control-access';
import { kSamplingControlDescription } from 'modules/sampling/sampling-control-constants';

/** Opens and closes the sampling control window. It continues the button that starts sampling. */
export const ToggleSamplingControlButton = observer(function ToggleSamplingControlButton() {
  const window = getSamplingControlWindow();
  if (!window) return null;
  return (
    <StandardButton
      icon="vki-sampling-control"
      title={kSamplingControlDescription}
      aria-label={kSamplingControlDescription}
      aria-pressed={window.isOpen}
      isToggledOn={window.isOpen}
      straightLeftEdge
      {...window.buttonProps}
    />
  );
});
