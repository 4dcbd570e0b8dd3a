/*
 * Shows property panels, the buttons that open them and export dialogs, using small models in
 * place of a real chart. Tab models wrap a Channel and the View that draws it; the panel area
 * models hold the tabs and which one is selected. They are made at module level, so the selected
 * tabs outlast a render of the section. The export dialogs share one frozen task, which the second
 * of them overrides to show a failure.
 */
import { ExportModal } from 'libs/components/export/export-progress';
import { type ExportTask, ExportTypes, ExportViewModel } from 'libs/components/export/export-view-model';
import { Row as FormRow, RowLabel } from 'libs/components/forms';
import { NumberInput } from 'libs/components/number-input';
import { PanelArea } from 'libs/varn-properties/components/panel-area';
import { ChannelHeaderButton } from 'libs/varn-properties/components/show-button';
import { ShowInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import { ShowInSidebarButton } from 'libs/varn-properties/components/show-in-sidebar-button';
import { makePropertiesViewActionButton } from 'libs/varn-properties/components/view-action-button';
import { withPropertiesViewSection } from 'libs/varn-properties/components/view-section';
import { HierarchicalPanelAreaModel, PanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import { TabPanelModel } from 'libs/varn-properties/models/tab-panel-model';
import { Row } from '../parts';

export const title = 'Properties and exports';

class Channel {
  /**
   * Undefined until the panel is first shown. It is a plain field, so setting it doesn't by itself
   * make React render again.
   */
  container?: PropertiesPanelsContainer;
  readonly desiredWidth = 280;
  constructor(readonly name: string) {}
  /**
   * View passes the container on to its section and button, and this is where it gets hold of one.
   */
  onDidFirstShow(container: PropertiesPanelsContainer): void {
    this.container = container;
  }
}

const Scale = withPropertiesViewSection<Channel>({
  title: 'Scale',
  subPropertiesId: 'Range',
})(() => (
  <FormRow>
    <RowLabel as="span">Maximum</RowLabel>
    <NumberInput initialValue={5} suffix=" mV" onValueChanged={() => undefined} ariaLabel="Maximum" />
  </FormRow>
));
/**
 * The label is computed from the model, so the tab named Range offers Remove Range.
 */
const Remove = makePropertiesViewActionButton<Channel, unknown>({
  description: ({ name }) => `Remove ${name}`,
  iconId: 'vki-trash',
  actionIntent: 'warn',
})();

const View = ({ model }: { model: Channel }) => (
  <div style={{ display: 'flex', flexDirection: 'column', gap: 12 }}>
    <Scale model={model} container={model.container} />
    <div>
      <Remove model={model} container={model.container} />
    </div>
  </div>
);

/**
 * Each tab gets a Channel of its own, so no two tabs share a container. The name serves as both of
 * the first two arguments. Used with map, it ignores the index passed along.
 */
const tab = (name: string) => new TabPanelModel(name, name, View, new Channel(name));

const flat = new PanelAreaModel(['Groups', 'Annotations', 'History'].map(tab));
// Moves the selection off the first tab, so the picture shows tabs on either side of the selected
// one.
flat.selectTab(1);
const path = new HierarchicalPanelAreaModel(['Channel Properties', 'Signal Sampling Settings', 'Range'].map(tab));
path.selectTab(2);
const single = new HierarchicalPanelAreaModel([tab('Selection Properties')]);

/**
 * Progress stays at 0.42 because nothing updates this object. The failed export spreads it and
 * replaces state and error, keeping the progress and both callbacks.
 */
const task: ExportTask = { state: 'running', progress: 0.42, onClick: () => undefined, tryCancel: () => true };

export default function Properties() {
  // The panels are keyed by their selected tab's title, so the three titles must differ. The
  // popup's descriptor builds its title from the id: Channel gives Channel Properties.
  return (
    <>
      <Row style={{ alignItems: 'stretch' }}>
        {[flat, path, single].map(model => (
          <div key={model.selectedTabTitle} style={{ display: 'flex', flex: '1 1 260px' }}>
            <PanelArea model={model} sizedExplicitly={false} />
          </div>
        ))}
      </Row>
      <Row>
        <ShowInSidebarButton propertiesViewModelId="Default" />
        <ChannelHeaderButton iconId="vki-maximise-channel-1" title="Maximise" aria-label="Maximise" />
        <ShowInPopupButton
          model={{}}
          propertiesViewModelId="Channel"
          hoverText="Channel properties"
          makePropertiesViewDescriptor={(model, id = '') => ({
            viewModel: new Channel(id),
            title: `${id} Properties`,
            model,
            viewModelId: id,
            component: View,
          })}
        />
      </Row>
      <Row style={{ alignItems: 'flex-start' }}>
        <ExportModal model={new ExportViewModel(task, 'Handgrip study', '/home/ada/Handgrip study.zip')} />
        <ExportModal
          model={
            new ExportViewModel(
              { ...task, state: 'error', error: 'The disk is full.' },
              'Handgrip study',
              '/home/ada/Recording 3.csv',
              ExportTypes.kExportSelection,
              'csv',
            )
          }
        />
      </Row>
    </>
  );
}
