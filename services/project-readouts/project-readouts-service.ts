/** Readouts: small windows with the value of a signal, or with the time, in large digits. */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesSection } from 'libs/varn-properties/models/properties-plugins';
import { setTimeReadoutWindowAccess } from 'services/chart/pane/components/time-axis/time-readout-window';
import {
  BuiltInChannelPropertySectionPriorities,
  hasChannelSignalPropertiesModel,
  isChannelPropertiesModel,
  kChannelSettingsPropertiesId,
  kSignalPropertiesId,
} from 'services/lane-settings/lane-settings-interfaces';
import { ProjectReadouts } from './project-readouts';
import { getReadoutServiceContextMenu, getReadoutsMenu } from './readout-menus';
import { getReadoutsAccess, kRecordingsReadoutProjectModelId } from './readouts-access';
import {
  makeShowChannelReadoutsModel,
  makeShowSignalReadoutModel,
  ShowReadoutChannelPropertiesAction,
  ShowReadoutSignalPropertiesAction,
} from './show-readout-actions';

const kRecordingsReadoutServiceId = 'Recordings Readouts';

/**
 * Shared by the channel's and the signal's section, so that both take the same rank in their
 * lists.
 */
const priority = BuiltInChannelPropertySectionPriorities.ShowReadouts;

/**
 * Called with models of different views, so the view's id and the model's shape must both fit
 * before a section is made. A view that is neither of the two gets an empty list.
 */
function sectionsForProperties(model: object, viewModelId: string): PropertiesSection[] {
  if (viewModelId === kChannelSettingsPropertiesId && isChannelPropertiesModel(model)) {
    // A channel without signals has nothing a readout could show.
    if (model.channel.signals.length === 0) return [];
    return [
      {
        component: ShowReadoutChannelPropertiesAction,
        model: makeShowChannelReadoutsModel(model),
        priority,
        category: 'signals',
      },
    ];
  }
  // Channel settings whose model failed the check above also end here, and get nothing since their
  // id is another one.
  if (viewModelId !== kSignalPropertiesId || !hasChannelSignalPropertiesModel(model)) return [];
  return [
    {
      component: ShowReadoutSignalPropertiesAction,
      model: makeShowSignalReadoutModel(model),
      priority,
      category: 'signals',
    },
  ];
}

export class ServiceImpl extends ServiceBase {
  /**
   * The id is shared with readouts-access, by which the menus find the model again. The factory
   * makes a new one at each call, so projects do not share their managers.
   */
  readonly models = [{ id: kRecordingsReadoutProjectModelId, modelFactory: () => new ProjectReadouts() }];
  readonly propertiesSections = [{ sectionsForProperties }];

  getContextMenuItems(options: object): ContextMenuItem[] {
    // The current project steps in only where the options leave it undefined.
    const { project = getProject() } = options as { project?: FullProject };
    const readouts = getReadoutsAccess(project as FullProject | undefined);
    return readouts ? getReadoutServiceContextMenu(readouts, options) : [];
  }

  /**
   * Unlike the context menu, this does not fall back to the current project: without readouts for
   * the one given, the menu is empty.
   */
  getMenu(project?: FullProject): MenuItemTemplate[] {
    const readouts = getReadoutsAccess(project);
    return readouts ? getReadoutsMenu(readouts) : [];
  }
}

// Hands the chart's time axis a lookup, not a readout: it is evaluated at each call, so it follows
// the shown recording, and gives undefined while there is none.
setTimeReadoutWindowAccess(project => getReadoutsAccess(project as FullProject)?.getTimeReadout());
// Registration happens on import, so loading this module is enough to make the service known.
defineService(new ServiceImpl(kRecordingsReadoutServiceId));
