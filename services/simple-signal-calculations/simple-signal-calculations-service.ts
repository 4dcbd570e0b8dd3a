/** Calculations of one function, from the properties of a signal. */
import type { Signal } from 'libs/chart-dataset/signal';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { type ChannelSignal, hasChannelViewSignal } from 'libs/varn-channels/channel-signals';
import type { PropertiesSection } from 'libs/varn-properties/models/properties-plugins';
import {
  kSignalPropertiesId,
  BuiltInChannelPropertySectionPriorities as Priorities,
} from 'services/lane-settings/lane-settings-interfaces';
import { AddCalculationView, EditCalculationView } from './calculation-panels';
import { makeAddCalculationViewModel, makeEditCalculationViewModel } from './panel-view-models';
import {
  AddCalculatedSignalPropertiesAction,
  SimpleCalculationEventsViewPropertiesSection,
  SimpleCalculationViewPropertiesSection,
} from './signal-sections';
import {
  kAddCalculationPropertiesId,
  kChannelSimpleCalculationSettingsId,
  kSignalCalculationsServiceId,
} from './simple-signal-calculations-interfaces';

const makePanelModel =
  (make: typeof makeAddCalculationViewModel) =>
  (_project: unknown, metadata?: unknown): object | undefined =>
    // The sidebar has no signal to open them on.
    metadata ? make(metadata as ChannelSignal, getCalculationFunctionsCollection(), { autoscale: true }) : undefined;

/** A calculated signal whose calculation is still on its way has no channel in the engine yet. */
const hasEvents = ({ id, dataset }: Signal): boolean =>
  id.zorbelId !== undefined && dataset.datasetSys.signalHasEvents(id.zorbelId);

function sectionsForProperties(properties: object, viewModelId: string): PropertiesSection[] {
  if (!hasChannelViewSignal(properties)) return [];
  const { channelSignal: model } = properties;
  const sections: PropertiesSection[] = [];
  if (hasEvents(model.signal)) {
    const priority = Priorities.EventsDisplayOptions;
    sections.push({ component: SimpleCalculationEventsViewPropertiesSection, model, priority });
  }
  if (model.signal.calculation && viewModelId === kSignalPropertiesId) {
    sections.push({ component: SimpleCalculationViewPropertiesSection, model, priority: Priorities.Calculation });
  }
  const priority = Priorities.AddCalculation;
  sections.push({ component: AddCalculatedSignalPropertiesAction, model, priority, category: 'calculation' });
  return sections;
}

export class ServiceImpl extends ServiceBase {
  readonly propertiesPanels = [
    {
      id: kChannelSimpleCalculationSettingsId,
      title: 'Calculation',
      component: EditCalculationView,
      modelProvider: makePanelModel(makeEditCalculationViewModel),
    },
    {
      id: kAddCalculationPropertiesId,
      title: 'Add Calculation',
      component: AddCalculationView,
      modelProvider: makePanelModel(makeAddCalculationViewModel),
    },
  ];
  readonly propertiesSections = [{ sectionsForProperties }];
}

defineService(new ServiceImpl(kSignalCalculationsServiceId));
