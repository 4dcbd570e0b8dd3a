/** The part of the sampling control window that steers the enabled protocols while they are used. */

import { InlineTip } from 'libs/components/inline-tip';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { is } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import {
  SamplingControlWidget,
  WidgetTitleBar,
  WidgetTitleBarIcon,
  WidgetTitleBarText,
} from 'modules/sampling/sampling-control/widget-frame';
import { kStimulatorControlAriaTitle, kStimulatorWidgetName } from 'modules/sampling/sampling-control-constants';
import { ISamplingControlWidget } from 'modules/sampling/sampling-control-widget';
import { useState } from 'react';
import type { StimulatorModel } from '../../stimulator-model';
import type { StimulatorProtocol } from '../../stimulator-protocol';
import { getStimulatorViewAccess, kUnreadableStimulator } from '../../util/stimulator-model-access';
import { Line } from '../layout';
import { sortProtocols } from '../sort-protocols';
import { AlertsContent, getAlerts } from '../stimulator-alerts';
import { useStimulatorModel } from '../use-stimulator-model';
import { ProtocolGlobalControls } from './global-controls';
import { ProtocolTile } from './protocol-tile';

/**
 * Decides whether there is anything to steer: nothing without a model or an active recording, a
 * notice when the model is unreadable, and otherwise the full widget.
 */
export const StimulatorControlWidget = observer(function StimulatorControlWidget() {
  // There may be no project, hence the undefined in the cast and the guard two lines below.
  const project = getProject() as FullProject | undefined;
  const recording = getActiveRecording(project);
  // Called before the early return and also without a project, because React needs the same hooks
  // in the same order on each render.
  const model = useStimulatorModel(project && getStimulatorViewAccess(project), recording);
  if (!model || !recording) return null;
  // The key makes React build the widget anew for another recording. Local state, such as the name
  // remembered by OtherStimulation, does not carry over.
  return model === 'unreadable' ? <UnreadableWidget /> : <Widget key={recording.id} model={model} />;
});

const WidgetTitle = () => (
  <>
    <WidgetTitleBarIcon iconId="vki-stimulator" />
    <Title>{localise('stimulator-control-widget.panel-title-bar.title', kStimulatorWidgetName)}</Title>
  </>
);

/**
 * Uses the same frame and title id as the full widget, so the frame is labelled by its title in
 * both cases. Only one of the two is rendered at a time, which keeps the id unique.
 */
const UnreadableWidget = () => (
  <SamplingControlWidget labelledBy={kStimulatorControlAriaTitle}>
    <WidgetTitleBar id={kStimulatorControlAriaTitle}>
      <WidgetTitle />
    </WidgetTitleBar>
    <Text intent="muted" lineHeightInEm={1.4}>
      {kUnreadableStimulator}
    </Text>
  </SamplingControlWidget>
);

/**
 * Lays out the title bar, the global controls, the alerts line and one tile per enabled protocol,
 * with the notice about another recording last. Lines that change by themselves either keep a
 * fixed height or stand at the end.
 */
const Widget = observer(function Widget({ model }: { model: StimulatorModel }) {
  const { devices } = model;
  // Spread into a new array first, so that sorting works on a copy and not on the model's own
  // collection.
  const protocols = sortProtocols([...model.enabledProtocols]);
  // Goes over all protocols of the model, not just the enabled ones with a tile, so a protocol
  // that is enabled later follows the last choice too.
  const expandAll = (isExpanded: boolean) => {
    for (const protocol of model.protocols) protocol.setPanelTileExpanded(isExpanded);
  };
  const collapse = localise('stimulator-control-widget.collapse-all', 'Collapse all protocols');
  const expand = localise('stimulator-control-widget.expand-all', 'Expand all protocols');
  const { otherStimulatingRecording: other } = devices;
  return (
    <SamplingControlWidget labelledBy={kStimulatorControlAriaTitle}>
      <WidgetTitleBar id={kStimulatorControlAriaTitle}>
        <WidgetTitle />
        <StandardButton
          size="small"
          icon="vki-list-collapse"
          title={collapse}
          aria-label={collapse}
          onClick={() => expandAll(false)}
        />
        <StandardButton
          size="small"
          icon="vki-list-expand"
          title={expand}
          aria-label={expand}
          onClick={() => expandAll(true)}
        />
      </WidgetTitleBar>
      <ProtocolGlobalControls model={model} />
      <AlertsTile protocols={protocols} />
      {protocols.length === 0 && (
        <Text intent="muted" lineHeightInEm={1.4}>
          {localise('stimulator-control-widget.no-protocols', 'No stimulus protocol is enabled.')}
        </Text>
      )}
      {protocols.map(protocol => (
        <ProtocolTile key={protocol.id} protocol={protocol} devices={devices} />
      ))}
      <OtherStimulation name={other?.name} />
    </SamplingControlWidget>
  );
});

/** Always one line: alerts come while somebody steers a stimulus, and nothing may move under the pointer then. */
const AlertsTile = observer(function AlertsTile({ protocols }: { protocols: readonly StimulatorProtocol[] }) {
  // One flat list over all protocols; a protocol without alerts adds nothing. Its length alone
  // chooses between the muted text and the warning with its tip.
  const alerts = protocols.flatMap(getAlerts);
  const title = localise('stimulator-control-widget.alerts', 'Some outputs need attention');
  return (
    <AlertsLine>
      {alerts.length === 0 ? (
        <Text intent="muted">{localise('stimulator-control-widget.no-alerts', 'No output needs attention')}</Text>
      ) : (
        <>
          <InlineTip intent="warning" title={title} tooltip={title}>
            <AlertsContent alerts={alerts} />
          </InlineTip>
          <Text intent="warning" forceSingleLine>
            {title}
          </Text>
        </>
      )}
    </AlertsLine>
  );
});

/**
 * It comes and goes while somebody steers a stimulus. Nothing may move under the pointer then: it stands below all that can be pressed,
 * and its room stays, since a window that is scrolled to its end would move up.
 */
function OtherStimulation({ name }: { name: string | undefined }) {
  // The last name seen, kept after the other recording has stopped, so that the hidden text still
  // fills the same room.
  const [latest, setLatest] = useState(name);
  // Setting state while rendering makes React repeat the render at once, before anything is
  // painted. The comparison ends the repetition. For the names none, A, none, B the result is
  // nothing, A shown, A hidden, B shown.
  if (name !== undefined && name !== latest) setLatest(name);
  // Until there has been a name no room is taken.
  if (latest === undefined) return null;
  return (
    <Text intent="warning" lineHeightInEm={1.4} style={{ visibility: name === undefined ? 'hidden' : 'visible' }}>
      {localise(
        'stimulator-control-widget.stimulating-elsewhere',
        '"${0}" is stimulating. Choose it in the list of recordings to see and stop its stimuli.',
        latest,
      )}
    </Text>
  );
}

/**
 * A fixed height, so the line does not change when the tip with its icon replaces the plain text.
 */
const AlertsLine = styled(Line)`
  height: 24px;
`;

/**
 * Takes the free width, which moves the collapse and expand buttons to the far end of the title
 * bar.
 */
const Title = styled(WidgetTitleBarText)`
  flex: 1;
`;

/**
 * Holds only constants and the component. Project and recording are not passed in here; the
 * component looks them up when it renders.
 */
@is(ISamplingControlWidget)
export class StimulatorControl {
  readonly name = kStimulatorWidgetName;
  readonly priority = 20;
  readonly component = StimulatorControlWidget;
}
