/** The settings of one signal's input, which are tried out on the living signal before the recording gets them. */
import type { Signal } from 'libs/chart-dataset/signal';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { CancellableDeviceSettingsView } from 'libs/varn-devices-ui/components/cancellable-device-settings-view';
import { devicesUIPropertiesSectionPlugins } from './sampling-overview';
import { makeSignalSamplingSettingsViewModel } from './view-model';

/**
 * The id is handed to the service's constructor below, and the panel has an id constant of its
 * own, so either can change without the other.
 */
const kSignalSamplingSettingsServiceId = 'Signal Sampling Settings';
const kSignalSamplingSettingsViewId = 'Signal Sampling Settings';
const kSignalSamplingSettingsTitle = 'Sampling';

export class ServiceImpl extends ServiceBase {
  readonly propertiesSections = devicesUIPropertiesSectionPlugins;
  readonly propertiesPanels = [
    {
      id: kSignalSamplingSettingsViewId,
      title: kSignalSamplingSettingsTitle,
      component: CancellableDeviceSettingsView,
      // The metadata comes in untyped, so each step down to the stream settings is optional:
      // without metadata, without a signal or with settings that are not valid the result is
      // undefined and no view model is made. The later cast to Signal holds because settings can
      // only have been read from a signal that exists.
      modelProvider(_project: unknown, metadata?: unknown) {
        const signal = (metadata as { signal?: Signal } | undefined)?.signal;
        const streamSettings = signal?.streamSettings;
        return streamSettings?.isValid
          ? makeSignalSamplingSettingsViewModel(signal as Signal, streamSettings)
          : undefined;
      },
    },
  ];
}

// Runs when the module is loaded, so importing it is what registers the service.
defineService(new ServiceImpl(kSignalSamplingSettingsServiceId));
