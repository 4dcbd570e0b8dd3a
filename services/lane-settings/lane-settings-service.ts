/** The properties of a chart's channels, their signals and their scales. Other services add to them. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { ChannelScale } from 'libs/varn-channels/channel-scale';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesSection } from 'libs/varn-properties/models/properties-plugins';
import { ChannelProperties, ChannelPropertiesImpl, RemoveChannel } from './channel-properties';
import {
  ChannelSignalProperties,
  ChannelSignalPropertiesModel,
  RemoveSignalFromChannel,
} from './channel-signal-properties';
import {
  hasChannelSignalPropertiesModel,
  isChannelPropertiesModel,
  kChannelSettingsPropertiesId,
  kLaneSettingsService,
  kScaleSettingsPropertiesId,
  kSignalPropertiesId,
  BuiltInChannelPropertySectionPriorities as priorities,
} from './lane-settings-interfaces';
import { ScalePropertiesModel, ScaleSettings } from './scale-settings';

/**
 * The id is compared first, then the guard checks the shape of the model. Any other panel gets an
 * empty list, which the caller can spread without a check.
 */
export const channelPropertiesSections = (model: object, viewModelId: string): PropertiesSection[] =>
  viewModelId === kChannelSettingsPropertiesId && isChannelPropertiesModel(model)
    ? [{ component: RemoveChannel, priority: priorities.RemoveChannel, category: 'channel' }]
    : [];

/**
 * Priority 9 places the button after a section of 10 and before one of 8 within the line of its
 * category.
 */
export const channelSignalPropertiesSections = (model: object, viewModelId: string): PropertiesSection[] =>
  viewModelId === kSignalPropertiesId && hasChannelSignalPropertiesModel(model)
    ? [{ component: RemoveSignalFromChannel, priority: priorities.RemoveSignalFromChannel, category: 'signals' }]
    : [];

export class ServiceImpl extends ServiceBase {
  /**
   * Each id is also the viewModelId under which sections are matched, so the panel and its
   * sections must go on sharing one constant.
   */
  readonly propertiesPanels = [
    {
      id: kChannelSettingsPropertiesId,
      title: 'Channel',
      component: ChannelProperties,
      // The cast checks nothing: the second argument must be a channel view, as the constructor
      // reads its scale at once.
      modelProvider: (project: unknown, lane?: unknown) =>
        new ChannelPropertiesImpl(queryFullProject(project), lane as ChannelView),
    },
    {
      id: kSignalPropertiesId,
      title: 'Signal',
      component: ChannelSignalProperties,
      // Expects an object with channelView and signal; the constructor just stores it, and the
      // fields are read on drawing or on an action.
      modelProvider: (project: unknown, channelSignal?: unknown) =>
        new ChannelSignalPropertiesModel(queryFullProject(project), channelSignal as ChannelSignal),
    },
    {
      id: kScaleSettingsPropertiesId,
      title: 'Scale Settings',
      component: ScaleSettings,
      // A scale panel needs no project, so the first argument is passed over.
      modelProvider: (_project: unknown, scale?: unknown) => new ScalePropertiesModel(scale as ChannelScale),
    },
  ];
  readonly propertiesSections = [
    {
      // Both functions are asked for every panel. Their ids differ, so at most one of them gives a
      // section.
      sectionsForProperties: (model: object, viewModelId: string) => [
        ...channelPropertiesSections(model, viewModelId),
        ...channelSignalPropertiesSections(model, viewModelId),
      ],
    },
  ];
}

// Runs when the module is loaded, so importing it is enough to define the service.
defineService(new ServiceImpl(kLaneSettingsService));
