/** Converts the units of recorded signals. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { type ChannelSignal, hasChannelViewSignal } from 'libs/varn-channels/channel-signals';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesSection } from 'libs/varn-properties/models/properties-plugins';
import {
  BuiltInChannelPropertySectionPriorities,
  kSignalPropertiesId,
} from 'services/lane-settings/lane-settings-interfaces';
import { kUnitConversionServiceId, kUnitPropertiesId } from './unit-conversion-interfaces';
import { UnitProperties } from './unit-properties';
import { UnitPropertiesModel } from './unit-properties-model';
import { UnitSummary } from './unit-summary';

/**
 * Metadata comes in untyped and may be null or undefined, which the empty object stands in for.
 * Both parts have to be there, as the model is built from them.
 */
const isChannelSignal = (metadata: unknown): metadata is ChannelSignal => {
  const { signal, channelView } = (metadata ?? {}) as Partial<ChannelSignal>;
  return signal !== undefined && channelView !== undefined;
};

function sectionsForProperties(properties: object, viewModelId: string): PropertiesSection[] {
  if (!hasChannelViewSignal(properties) || viewModelId !== kSignalPropertiesId) return [];
  const { channelSignal: model } = properties;
  const { signal } = model;
  // A calculated signal gets no section. Another one gets it if it has stream settings, even
  // before its first sample, or else if the dataset holds data for it: an imported signal without
  // settings but with data still has its units shown.
  if (signal.isCalculated || (!signal.streamSettings && !signal.dataset.channelHasData(signal.id))) return [];
  return [{ component: UnitSummary, model, priority: BuiltInChannelPropertySectionPriorities.Units }];
}

export class ServiceImpl extends ServiceBase {
  readonly propertiesPanels = [
    {
      id: kUnitPropertiesId,
      title: kUnitPropertiesId,
      component: UnitProperties,
      // Yields nothing unless there is a full project and the metadata names a signal together
      // with its lane.
      modelProvider(project: unknown, metadata?: unknown): UnitPropertiesModel | undefined {
        const openProject = queryFullProject(project);
        return openProject && isChannelSignal(metadata) ? new UnitPropertiesModel(openProject, metadata) : undefined;
      },
    },
  ];
  readonly propertiesSections = [{ sectionsForProperties }];
}

// Runs on import, so loading this module is what registers the panel and the section.
defineService(new ServiceImpl(kUnitConversionServiceId));
