import { StatusBarButton, StatusBarButtonLine, StatusBarIcon } from 'libs/components/status-bar-button';
import { localise } from 'libs/localisation/localise';
import { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { StimulatorProjectModel } from '../stimulator-project-model';

const kTitle = localise(
  'stimulator-active-outputs.title',
  'Stimuli are being given. Click to show the stimulator view.',
);

/** Says in the status bar what stimulates, since the stimulator's view may be closed. */
export const ActiveOutputs = observer(function ActiveOutputs({ model }: { model?: StimulatorProjectModel }) {
  const theme = useTheme();
  const names = model?.namesOfStimulatingProtocols ?? [];
  if (!model || names.length === 0) return null;
  return (
    <StatusBarButton title={kTitle} onClick={() => !model.viewVisible && model.uaSetViewVisible(true)}>
      <StatusBarIcon iconId="vki-annotation-stimulator" style={{ color: theme.otherColor('accent') }} />
      <StatusBarButtonLine>
        {localise('stimulator-active-outputs.text', 'Stimulating: ${0}', names.join(', '))}
      </StatusBarButtonLine>
    </StatusBarButton>
  );
});
