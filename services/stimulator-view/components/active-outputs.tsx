import { StatusBarButton, StatusBarButtonLine, StatusBarIcon } from 'libs/components/status-bar-button';
import { localise } from 'libs/localisation/localise';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { StimulatorProjectModel } from '../stimulator-project-model';

const kTitle = localise(
  'stimulator-active-outputs.title',
  'Stimuli are being given. Click to show the stimulator view.',
);

/** Says in the status bar what stimulates, since the stimulator's view may be closed, or show another recording. */
export const ActiveOutputs = observer(function ActiveOutputs({ model }: { model?: StimulatorProjectModel }) {
  const theme = useTheme();
  if (!model || model.stimulatingProtocols.length === 0) return null;
  const names = model.stimulatingProtocols.map(one =>
    model.isOfShownRecording(one) ? one.name : `${one.name} (${one.recording.name})`,
  );
  return (
    <StatusBarButton title={kTitle} onClick={() => model.showStimulatingProtocols()}>
      <StatusBarIcon iconId="vki-annotation-stimulator" style={{ color: theme.otherColor('accent') }} />
      <StatusBarButtonLine>
        {localise('stimulator-active-outputs.text', 'Stimulating: ${0}', names.join(', '))}
      </StatusBarButtonLine>
    </StatusBarButton>
  );
});
