/** The panel on a region type: which of its signals the table shows. */

import { Spacer } from 'libs/components/forms/form-layout';
import type { ListItem } from 'libs/components/list/components/list-models';
import {
  MultiSelectDropdown,
  type MultiSelectDropdownModel,
} from 'libs/components/multi-select-dropdown/multi-select-dropdown';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { observer } from 'mobx-react-lite';
import { CopySelectionButton } from '../copy-selection-button';
import type { RegionTypeInfo } from '../table/table-channel';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableRegionDescriptor } from '../table/table-descriptors';
import type { TableModel } from '../table/table-model';
import { kTableRegionProperties } from '../table-view-interfaces';
import { Buttons, Heading, Panel } from './panel-parts';
import { AllOrNone } from './table-view-properties';
import { kMaxDropdownHeight } from './table-view-properties-model';

/**
 * Turns the channels of the selected region type into a checklist and passes each click back to
 * `regionTypeOptions`. It stores no ticks itself: the getters read `dataAccess` anew each time, so
 * the list and the stored visibility can't drift apart.
 */
export class TableRegionTypePropertiesImpl implements PropertiesPanel {
  constructor(
    readonly dataAccess: TableDataAccess,
    readonly table: TableModel,
  ) {}
  /**
   * Nothing is started here that would have to be stopped.
   */
  dispose(): void {}

  get regionDescriptor(): TableRegionDescriptor | undefined {
    return this.dataAccess.uiState.selection.activeRegion;
  }
  /**
   * Searches the enabled region types only, so the result is undefined both when nothing is
   * selected and when the selected type isn't enabled. The checklist is then empty.
   */
  get activeRegionTypeInfo(): RegionTypeInfo | undefined {
    const { regionDescriptor } = this;
    return this.dataAccess.enabledRegionTypeInfos.find(info => info.regionType === regionDescriptor?.regionType);
  }
  /** A signal with several units is one. */
  get channelItems(): ListItem[] {
    // The set drops repeated titles and keeps the order in which they first appear: Pressure in
    // mmHg and Pressure in kPa become one item. Visibility is kept by title as well, so one tick
    // stands for both.
    const info = this.activeRegionTypeInfo;
    const titles = new Set(info?.allChannelsList.map(({ title }) => title));
    return [...titles].map(title => ({
      id: title,
      name: title,
      selected: !this.dataAccess.regionTypeOptions.isChannelHidden(info?.regionType ?? '', title),
    }));
  }
  get regionChannels(): MultiSelectDropdownModel {
    return {
      list: {
        options: { type: 'checklist', maxHeight: kMaxDropdownHeight },
        items: this.channelItems,
        // `selected` is the state before the click, so its opposite is what gets stored: a click
        // on a ticked channel makes it hidden. The region type is read at the time of the click,
        // and without one nothing happens.
        onItemClicked: ({ name, selected }) => {
          const { activeRegionTypeInfo: info, dataAccess } = this;
          if (info) void dataAccess.regionTypeOptions.uaSetVisible(info.regionType, name, !selected);
        },
      },
    };
  }
  /**
   * Takes the region type from the selection and not from `activeRegionTypeInfo`, so it doesn't
   * depend on the type being enabled. All channels change in one call instead of one call for each
   * title.
   */
  setAllChannelVisibility(isVisible: boolean): void {
    const { regionDescriptor, dataAccess } = this;
    if (regionDescriptor) void dataAccess.regionTypeOptions.uaSetAllVisible(regionDescriptor.regionType, isVisible);
  }
}

/**
 * Without a project nothing is drawn, as the copy button has to be given one. Without a selected
 * region type only the heading is left out; the dropdown stays, with an empty list. The model's
 * getters are read during rendering, so the observer notices changes in the observable state
 * behind them.
 */
export const TableRegionProperties = observer(function TableRegionProperties({
  model,
}: {
  model: TableRegionTypePropertiesImpl;
}) {
  const project = getProject();
  if (!project) return null;
  const { regionDescriptor, regionChannels } = model;
  return (
    <Panel aria-label={kTableRegionProperties}>
      {regionDescriptor && (
        <Heading>{localise('table-region-properties.header', '${0} Channels:', regionDescriptor.regionType)}</Heading>
      )}
      <MultiSelectDropdown
        id="channelDropdown"
        name={localise('table-region-properties.channel.visibleChannels', 'Visible channels:')}
        heading={localise('table-region-properties.channel.selectChannels', 'Select the channels to include.')}
        itemAriaLabel="Table region channel"
        model={regionChannels}
        footer={
          <AllOrNone
            allId="showAll"
            all={localise('table-region-properties.show-all', 'Show all')}
            none={localise('table-region-properties.hide-all', 'Hide all')}
            onClick={isAll => model.setAllChannelVisibility(isAll)}
          />
        }
      />
      <Spacer />
      <Buttons>
        <CopySelectionButton
          project={project}
          copyTarget={localise('table-region-properties.copy.text', 'calculations')}
        />
      </Buttons>
    </Panel>
  );
});
