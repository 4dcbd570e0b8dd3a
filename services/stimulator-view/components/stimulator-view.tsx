/** The view in which stimulus protocols are put together and run. */
import { kOncePerGesture } from 'libs/components/presses';
import { Option, Select } from 'libs/components/select';
import { BorderlessButton, StandardButton } from 'libs/components/standard-buttons';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { kChartViewTitle, kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getDevices } from 'libs/varn-devices/devices';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { PanelArea } from 'libs/varn-properties/components/panel-area';
import { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { TabPanelModel } from 'libs/varn-properties/models/tab-panel-model';
import type { Recording } from 'libs/varn-recordings/recording';
import styled from 'libs/varn-styled-components';
import { ViewToolBar } from 'libs/varn-views/components/view-common';
import { ViewHeader } from 'libs/varn-views/components/view-header';
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { getSamplingControlWindow } from 'modules/sampling/sampling-control/sampling-control-access';
import { kStimulatorWidgetName, samplingControlWindowId } from 'modules/sampling/sampling-control-constants';
import { useContext, useEffect, useMemo, useState } from 'react';
import type { StimulatorDevices } from '../stimulator-devices';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { kUnreadableStimulator } from '../util/stimulator-model-access';
import { kStartModes, kStimulatorViewKey } from '../util/stimulator-types-and-utilities';
import { clickHelp } from './click-help';
import { TabAreaContext } from './contexts';
import { EmptyStimulatorPlaceholder } from './empty-stimulator-placeholder';
import { getConfiguredProtocol, openConfigurationTab } from './open-configuration-tab';
import { openWidget } from './open-widget';
import { ProtocolOverviewTab } from './protocol-overview-tab';
import { StimulationGlobalControls } from './stimulator-protocol-stimulation-controls';
import { type HoldsStimulatorModels, useStimulatorModel } from './use-stimulator-model';

interface StimulatorViewHost extends HoldsStimulatorModels {
  readonly project: FullProject;
  readonly viewVisible: boolean;
  readonly stimulatorViewModel: { readonly recording: Recording | undefined } | undefined;
  uaSetViewVisible(visible: boolean): unknown;
}

export const StimulatorView = observer(function StimulatorView({ host }: { host: StimulatorViewHost }) {
  const recording = host.stimulatorViewModel?.recording;
  const model = useStimulatorModel(host, recording);
  return (
    <Column aria-label={kStimulatorViewTitle}>
      <ViewHeader
        viewTitle={kStimulatorViewTitle}
        viewSubtitle={recording?.name}
        viewIconId="vki-stimulator"
        propertiesViewKey={kStimulatorViewKey}
        headerContent={<StimWidgetButton project={host.project} />}
        hasToolbar
        onCloseClick={() => host.uaSetViewVisible(!host.viewVisible)}
      />
      {model === 'unreadable' && <EmptyStimulatorPlaceholder message={kUnreadableStimulator} />}
      {model && model !== 'unreadable' && <Stimulator key={model.recording.id} model={model} />}
      {!recording && (
        <EmptyStimulatorPlaceholder
          message={localise(
            'stimulator-view.noRecordingPlaceholder',
            'Open the ${0} to use Stimulator settings',
            kChartViewTitle,
          )}
        />
      )}
    </Column>
  );
});

const StimWidgetButton = observer(function StimWidgetButton({ project }: { project: FullProject }) {
  const window = getSamplingControlWindow(project);
  useEffect(() => {
    if (!window) console.warn(`Could not find window of id: ${samplingControlWindowId}`);
  }, [window]);
  if (!window) return null;
  const title = localise('stimulator-view.widget-button.title', 'Control stimulation from a small window');
  const open = async () => {
    // The window's model is there once it was opened.
    if (!window.isOpen) await window.open();
    openWidget(kStimulatorWidgetName);
  };
  return <StandardButton icon="vki-sampling-control" title={title} aria-label={title} onClick={() => void open()} />;
});

/** The protocols of one recording, and the one that is being edited. */
export const Stimulator = observer(function Stimulator({ model }: { model: StimulatorModel }) {
  const [tabs] = useState(() => {
    const title = localise('stimulator-contents.protocol-overview.tab-title', 'Protocols');
    return new HierarchicalPanelAreaModel([
      new TabPanelModel(
        'stimulator-protocol-overview-tab',
        title,
        ProtocolOverviewTab,
        { model } as object,
        1,
        true,
        false,
      ),
    ]);
  });
  const tabArea = useMemo(
    () => ({
      tabs,
      model,
      openConfigurationTab: (protocol: StimulatorProtocol) => openConfigurationTab(protocol, tabs, model),
    }),
    [tabs, model],
  );
  // An undo may take away the protocol that is being edited.
  useEffect(
    () =>
      reaction(
        () => {
          const protocol = getConfiguredProtocol(tabs);
          return protocol !== undefined && !model.protocols.includes(protocol);
        },
        isGone => isGone && tabs.selectTab(0),
      ),
    [tabs, model],
  );
  return (
    <TabAreaContext value={tabArea}>
      <Toolbar>
        <StartModeControls devices={model.devices} />
        <Group>
          <StimulationGlobalControls devices={model.devices} />
          <Note intent="muted" relativeSize={-1}>
            {localise('stimulator-global-controls.affordance', 'all enabled protocols')}
          </Note>
        </Group>
      </Toolbar>
      <PanelArea model={tabs} sizedExplicitly={false} extraContent={<AddNewProtocolButton />} />
    </TabAreaContext>
  );
});

const kStartModeTitle = localise('stimulator-startmode-dropdown.title', 'Select the start mode for stimulation');
const kStartModeHelp = clickHelp(
  kStartModeTitle,
  localise(
    'stimulator-startmode-dropdown.help',
    'Choose whether enabled protocols start with the recording, or when you start them.',
  ),
);

const StartModeControls = observer(function StartModeControls({ devices }: { devices: StimulatorDevices }) {
  const { startMode, recordingIsSampling } = devices;
  const isSearching = getDevices().searchStatus.type === 'started';
  return (
    <Group {...kStartModeHelp}>
      <UILabel htmlFor="stimulator-select-start-mode" title={kStartModeTitle}>
        {localise('stimulator-contents.StartModeControls.startmode-label', 'Start/stop stimulation:')}
      </UILabel>
      <Select
        id="stimulator-select-start-mode"
        title={kStartModes[startMode]}
        value={startMode}
        disabled={recordingIsSampling || isSearching}
        onChange={({ target }) => devices.uaSetStartMode(Number.parseInt(target.value, 10))}
      >
        {Object.entries(kStartModes).map(([mode, text]) => (
          <Option key={mode} value={mode}>
            {text}
          </Option>
        ))}
      </Select>
    </Group>
  );
});

const AddNewProtocolButton = observer(function AddNewProtocolButton() {
  const tabArea = useContext(TabAreaContext);
  if (!tabArea) return null;
  const { tabs, model } = tabArea;
  const title = localise('stimulator-contents.AddNewProtocolButton.helpTitle', 'Create a new protocol');
  const create = async () => {
    await model.uaCreateNewProtocol();
    if (model.mostRecentProtocol) tabArea.openConfigurationTab(model.mostRecentProtocol);
  };
  return (
    <BorderlessButton
      {...clickHelp(
        title,
        localise('stimulator-contents.AddNewProtocolButton.helpContent', 'Click to add a new stimulator protocol.'),
      )}
      {...kOncePerGesture}
      intent="info"
      icon="vki-add"
      text={localise('stimulator-contents.AddNewProtocolButton.title', 'New protocol')}
      title={title}
      disabled={getConfiguredProtocol(tabs) !== undefined}
      disabledReason={localise(
        'stimulator-contents.AddNewProtocolButton.disabledReason',
        'cannot create new protocol while editing an existing protocol',
      )}
      onClick={() => void create()}
    />
  );
});

const Column = styled.section`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
  min-height: 0;
  background: ${({ theme }) => theme.backgroundColor(5)};
`;

const Toolbar = styled(ViewToolBar)`
  flex-wrap: wrap;
  gap: 6px 16px;
  padding: 6px 12px;
`;

const Note = styled(Text)`
  padding: 4px 6px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
`;

const Group = styled.div`
  display: flex;
  flex-wrap: wrap;
  align-items: center;
  gap: 6px 8px;
`;
