/*
 * Opens the tab in which a protocol is configured, and finds out later which protocol that is. The
 * protocol travels with the stimulator model in one ConfigurationTabModel, which becomes the model
 * of the tab. The tab id links the two directions: it is given when the tab is made and compared
 * when the selected tab is read.
 */
import { localise } from 'libs/localisation/localise';
import type { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { TabPanelModel } from 'libs/varn-properties/models/tab-panel-model';
import { runInAction } from 'mobx';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { ProtocolConfigurationTab } from './stimulator-protocol-configuration-tab';

export const kStimulatorProtocolConfigurationTabId = 'stimulator-protocol-configuration-tab';
const kTitle = localise('stimulator-contents.protocol-configuration.tab-title', 'Protocol Configuration');

export interface ConfigurationTabModel {
  readonly protocol: StimulatorProtocol;
  readonly model: StimulatorModel;
}

/** One protocol is edited at a time. */
export function openConfigurationTab(
  protocol: StimulatorProtocol,
  tabs: HierarchicalPanelAreaModel,
  model: StimulatorModel,
): void {
  // One action for all steps, so that MobX reactions run after the last selection and not in
  // between.
  runInAction(() => {
    tabs.selectTab(0);
    const tabModel: ConfigurationTabModel = { protocol, model };
    tabs.add(
      new TabPanelModel(
        kStimulatorProtocolConfigurationTabId,
        kTitle,
        ProtocolConfigurationTab,
        tabModel as object,
        1,
        true,
        false,
      ),
    );
    tabs.selectTab(1);
  });
}

/** The protocol that is being edited. */
export function getConfiguredProtocol({ selectedTab }: HierarchicalPanelAreaModel): StimulatorProtocol | undefined {
  // The id has to match before the cast below, since tabs of other kinds may carry other models.
  if (selectedTab?.tabId !== kStimulatorProtocolConfigurationTabId) return undefined;
  return (selectedTab.model as ConfigurationTabModel | undefined)?.protocol;
}
